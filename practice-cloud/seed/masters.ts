// The parties of the practice companies.
import type { Database } from '../../src/books/database.ts'
import type { Company } from '../companies.ts'
import { gstin } from '../gstin.ts'
import { openedOn } from './products.ts'
import { seedStudents } from './school.ts'

/** Every company has classes, for whoever tries it as a school. */
const classes = ['LKG', 'UKG', ...Array.from({ length: 10 }, (_, year) => `Class ${year + 1}`)]

/**
 * One record feeds two places: the `cus_mas` row that `seedParties` writes and, if it has a PAN,
 * the entry in `taxpayers`. `legal` reaches the second only.
 */
interface Seeded {
  name: string
  /** The legal name, where it isn't the one over the door. */
  legal?: string
  phone: string
  addr: string
  city: string
  pin: string
  /** A GST state code; the row of the state master is looked up. */
  state: string
  /**
   * The GST number is built from this and `state`. Without it both number columns are stored as
   * empty strings and the party is left out of `taxpayers`.
   */
  pan?: string
  email?: string
  /**
   * Sets `cus_cat` to 1, and decides who is seeded for the school, which gets suppliers only.
   */
  supplier?: true
  /** 0 retailer, 1 distributor, 2 wholesaler. */
  buys?: number
}

/**
 * Fills the class list, then the parties. `state_mas` has to hold its rows beforehand, since each
 * party copies the id, code and name of its state from there.
 */
export async function seedParties(db: Database, { code }: Company) {
  // Keyed by the code as text, because the parties below carry their state as a string such as
  // '29'.
  const states = new Map((await db.query<{ id: number; st_code: string; st_name: string }>('SELECT * FROM state_mas')).map(state => [state.st_code, state]))
  for (const class_name of classes) await db.insert('class_mas', { class_name })
  // One moment for students and parties alike, taken from the opening day, so no party looks newer
  // than the company's first day of business.
  const create_date = `${openedOn()} 05:20:00`
  if (code === 'NIVRA4') await seedStudents(db, create_date)
  // For NIVRA4 this leaves four of the twelve parties, so ids that other seeds use for shop
  // customers don't point to the same people there.
  for (const party of code === 'NIVRA4' ? parties.filter(({ supplier }) => supplier) : parties) {
    // A party with a state code that the table lacks stops the seeding here, as there is nothing
    // to destructure.
    const { id, st_code, st_name } = states.get(party.state)!
    // Rows go in one at a time, in the order of the list, and the ids follow that order.
    // `tax_type` is 0 for a party in state 29, the state of the companies themselves, and 1 for
    // one elsewhere, such as the shop in Kannur with 32.
    await db.insert('cus_mas', {
      cus_name: party.name,
      cus_phone: party.phone,
      cus_addr: party.addr,
      cus_city: party.city,
      cus_pin: party.pin,
      cus_email: party.email ?? '',
      gst_num: party.pan ? gstin(party.state, party.pan) : '',
      cus_pan: party.pan ?? '',
      st_id: id,
      state_code: st_code,
      state_name: st_name,
      cus_cat: party.supplier ? 1 : 0,
      tax_type: party.state === '29' ? 0 : 1,
      cus_pr_type: party.buys ?? 0,
      create_date,
    })
  }
}

/**
 * The order matters: `orders.ts` names customers by fixed ids from 1001 on, so the first entry is
 * 1001 and the eighth 1008. Add new parties at the end, or those documents move to other
 * customers. The list also has to stay above `taxpayers`, which reads it as soon as the module
 * loads.
 */
const parties: Seeded[] = [
  {
    name: 'Ganesh Provision Stores',
    phone: '9845123401',
    addr: '27, Shivarampet',
    city: 'Mysuru',
    pin: '570001',
    state: '29',
    pan: 'AAFFG2154M',
    buys: 2,
    email: 'ganesh.stores@shop.test',
  },
  {
    name: 'Sri Venkateshwara Traders',
    phone: '9448023412',
    addr: '5, Gandhi Square',
    city: 'Mandya',
    pin: '571401',
    state: '29',
    pan: 'ABKFS8821Q',
    buys: 1,
    email: 'svtraders@shop.test',
  },
  {
    name: 'Hotel Sagar Residency',
    legal: 'Sagar Hospitality Private Limited',
    phone: '9980123423',
    addr: '112, Lokaranjan Mahal Road',
    city: 'Mysuru',
    pin: '570010',
    state: '29',
    pan: 'AAECH4410C',
    email: 'accounts@sagarresidency.test',
  },
  {
    name: 'Kaveri Super Market',
    phone: '9741123434',
    addr: '8, Kuvempunagar Double Road',
    city: 'Mysuru',
    pin: '570023',
    state: '29',
    pan: 'AALFK6603R',
    buys: 2,
  },
  {
    name: 'Malabar Spices & General Stores',
    phone: '9447012345',
    addr: '41, Fort Road',
    city: 'Kannur',
    pin: '670001',
    state: '32',
    pan: 'AAQFM3318N',
    buys: 1,
    email: 'malabar.general@shop.test',
  },
  { name: 'Annapoorna Mess', phone: '9844123456', addr: '3rd Cross, Saraswathipuram', city: 'Mysuru', pin: '570009', state: '29' },
  { name: 'Lakshmi Narayan Rao', phone: '9886123467', addr: '64, Temple Road, Jayalakshmipuram', city: 'Mysuru', pin: '570012', state: '29' },
  { name: 'Fathima Begum', phone: '9741923478', addr: '19, Mandi Mohalla', city: 'Mysuru', pin: '570021', state: '29' },
  {
    name: 'Coimbatore Agro Mills Private Limited',
    phone: '9443123489',
    addr: 'SF 212, Avinashi Road',
    city: 'Coimbatore',
    pin: '641014',
    state: '33',
    pan: 'AACCC7729J',
    supplier: true,
    email: 'sales@coimbatoreagro.test',
  },
  {
    name: 'Deccan Consumer Distributors',
    phone: '9845323490',
    addr: '9, Industrial Suburb',
    city: 'Bengaluru',
    pin: '560022',
    state: '29',
    pan: 'AAGFD5540B',
    supplier: true,
    email: 'orders@deccandist.test',
  },
  {
    name: 'Bombay Dry Fruits Company',
    phone: '9820123501',
    addr: '77, Masjid Bunder',
    city: 'Mumbai',
    pin: '400003',
    state: '27',
    pan: 'AADFB9012H',
    supplier: true,
  },
  {
    name: 'Nandi Household Products',
    phone: '9900123512',
    addr: '14, Hootagalli Industrial Area',
    city: 'Mysuru',
    pin: '570018',
    state: '29',
    pan: 'AAHFN1187K',
    supplier: true,
  },
]

/** The parties as the GST portal has them registered: one is under composition, and one has given up its number. */
export const taxpayers = parties.flatMap(({ name, legal = name, addr, city, pin, state, pan }) => {
  // Matched by the exact name in the list above. If one of the two is renamed there without a
  // change here, it turns into a regular, active taxpayer.
  const [isComposition, isCancelled] = [name === 'Kaveri Super Market', name === 'Nandi Household Products']
  // An empty array makes `flatMap` drop the party, so the three without a PAN vanish and nine
  // remain. The fourth character of a PAN tells the kind of holder: AAECH4410C has a C there and
  // becomes a private limited company, AAFFG2154M has an F and becomes a partnership.
  return !pan
    ? []
    : {
        gstin: gstin(state, pan),
        legal_name: legal,
        trade_name: name,
        status: isCancelled ? 'Cancelled' : 'Active',
        taxpayer_type: isComposition ? 'Composition' : 'Regular',
        constitution: pan[3] === 'C' ? 'Private Limited Company' : 'Partnership',
        registration_date: '01/07/2017',
        cancellation_date: isCancelled ? '31/03/2026' : '',
        address: addr,
        city,
        pincode: pin,
        state_code: state,
        pan,
        einvoice_status: isComposition || isCancelled ? 'No' : 'Yes',
      }
})
