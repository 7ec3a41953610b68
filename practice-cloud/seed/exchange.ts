// What companies share at first: NIVRA1 and NIVRA2 are partners, and a supplier of NIVRA1 uses Nivra, too.
import type { Database } from '../../src/books/database.ts'
import { billSettledBy } from '../../src/books/settled-by.ts'
import type { SharedBillLine, SharedBillPayload } from '../../src/community/rules/shared-bill.ts'
import { hasReturns } from '../../src/server/purchase.ts'
import { addDays, today } from '../../src/toolkit/rules/calendar.ts'
import { roundMoney, roundToRupee } from '../../src/toolkit/rules/inr.ts'
import { gstin } from '../gstin.ts'

/** Companies without books in this cloud: only the shared book knows them. */
const others: [code: string, name: string, pan: string, phone: string, city: string, state?: string][] = [
  ['DECCAN', 'Deccan Consumer Distributors', 'AAGFD5540B', '9845323490', 'Bengaluru'],
  ['MALABR', 'Malabar Spices & General Stores', 'AAQFM3318N', '9447012345', 'Kannur', '32'],
  ['KAVERI', 'Kaveri Super Market', 'AALFK6603R', '9741123434', 'Mysuru'],
  ['AGROML', 'Coimbatore Agro Mills Private Limited', 'AACCC7729J', '9443123489', 'Coimbatore', '33'],
  ['HOSURD', 'Hosur Road Wholesale', 'AAHFH7712C', '9845441200', 'Bengaluru'],
]

/**
 * The row read from org_mas. It is spread into community_profile as it is, so the field names must
 * match both the aliases in the query and the columns of that table.
 */
interface Company {
  org_name: string
  gstin: string
  phone: string
  city: string
}

/** Fills the book of what companies share. `books` returns the books of a company by its code, for its partners are also its customers. */
export async function seedExchange(exchange: Database, books: (code: string) => Database) {
  const pair = ['NIVRA1', 'NIVRA2']
  // Promise.all keeps the order of pair whichever query ends first, and the loop over pair below
  // relies on that. Both books must already hold their org_mas row.
  const known = await Promise.all(
    pair.map(async secure_code => {
      const [org] = await books(secure_code).query<Company>('SELECT org_name, org_gst AS gstin, org_phone AS phone, org_city AS city FROM org_mas LIMIT 1')
      return { secure_code, ...org! }
    }),
  )
  for (const company of known) await exchange.insert('community_profile', { ...company, opt_in: 1 })
  // A company without a state gets 29, and its GSTIN is built from that state and its PAN.
  for (const [secure_code, org_name, pan, phone, city, state = '29'] of others)
    await exchange.insert('community_profile', { secure_code, org_name, gstin: gstin(state, pan), phone, city, opt_in: 1 })
  // Three of the other companies have a profile but no partnership, so they can be found without
  // being linked to anyone.
  for (const [from_code, to_code, status] of [
    ['NIVRA2', 'NIVRA1', 'accepted'],
    ['DECCAN', 'NIVRA1', 'accepted'],
    ['MALABR', 'NIVRA1', 'pending'],
  ])
    await exchange.insert('community_partner', { from_code, to_code, status })

  // Each of the two becomes a customer in the books of the other: place 0 takes known[1], and
  // place 1 takes known[0].
  for (const [place, code] of pair.entries()) {
    const { secure_code: community_code, org_name: cus_name, gstin: gst_num, phone: cus_phone, city: cus_city } = known[1 - place]!
    const where = { st_id: 28, state_code: '29', state_name: 'Karnataka', cus_cat: 0, tax_type: 0 }
    // A GSTIN starts with two digits for the state, followed by the ten characters of the PAN,
    // which slice(2, 12) cuts out.
    await books(code).insert('cus_mas', { cus_name, cus_phone, cus_city, gst_num, cus_pan: gst_num.slice(2, 12), community_code, ...where })
  }
  // Links a customer that the books already have, found by name. It must happen before seedBills,
  // which looks for purchases by this community_code.
  await books('NIVRA1').update('cus_mas', { cus_name: 'Deccan Consumer Distributors' }, { community_code: 'DECCAN' })
  await seedBills(exchange, books('NIVRA1'))
}

/**
 * Built from the same state and PAN as the DECCAN profile, so that bill and profile show the same
 * GSTIN.
 */
const deccan = { name: 'Deccan Consumer Distributors', gstin: gstin('29', 'AAGFD5540B') }

/** Sends NIVRA1 two bills: one that still waits, and one whose goods were corrected after it was booked. */
async function seedBills(exchange: Database, db: Database) {
  const day = today(new Date())
  const ago = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()
  const line = (name: string, hsn: string, qty: number, rate: number, tax_percent: number) => ({
    name,
    hsn,
    qty,
    rate,
    amount: roundMoney(qty * rate),
    tax_percent,
  })
  // Amounts are without tax, and rounding waits until the sum is complete. The goods below come to
  // 4,632, and with 18 % tax to 5,465.76 before roundToRupee.
  const totalOf = (items: SharedBillLine[]) => roundToRupee(items.reduce((sum, { amount, tax_percent }) => sum + amount + (amount * tax_percent) / 100, 0))
  // Stores a bill from DECCAN with its content as JSON. By default the whole total is on credit;
  // beside comes last, so it adds the status and can replace any column set before it.
  const send = (source_inv_no: string, txn_date: string, items: SharedBillLine[], beside: object) => {
    const grand_total = totalOf(items)
    const payload: SharedBillPayload = { items, from_org: deccan, source_inv_no, txn_date, payment: { cash: 0, bank: 0, credit: grand_total } }
    const ends = { direction: 'sales_to_purchase', from_code: 'DECCAN', to_code: 'NIVRA1', doc_type: 'invoice' }
    return exchange.insert('community_txn', { ...ends, source_inv_no, txn_date, grand_total, payload: JSON.stringify(payload), created_at: ago(0), ...beside })
  }
  const goods = [
    line('Surf Excel Easy Wash 1.5 kg', '34022010', 12, 198, 18),
    line('Vim Dishwash Bar 300 g', '34013019', 48, 23.5, 18),
    line('Comfort Fabric Conditioner 860 ml', '38099190', 6, 188, 18),
  ]
  await send('DCD/2604', addDays(day, -1), goods, { source_ref: 2604, status: 'pending' })

  // Newest purchases first, with what was paid in cash and by bank, which the corrected bill needs
  // further down.
  const purchases = await db.query<{ id: number; inv_num: string; inv_date: string; cash: number; bank: number }>(
    `SELECT b.id, b.inv_num, b.inv_date, d.in_cash AS cash, d.in_bank AS bank FROM pur_order_mas b JOIN cus_mas c ON c.id = b.cus_id
     JOIN pur_acc_mas a ON a.inv_id = b.id JOIN pur_acc_det d ON d.acc_id = a.id
     WHERE c.community_code = 'DECCAN' AND b.del_flag = 0 ORDER BY b.inv_date DESC, b.id DESC`,
  )
  /** True for purchases that can't be corrected any more, because something was returned or paid later. */
  const isFixed = async (id: number) => (await hasReturns(db, id)) || (await billSettledBy(db, 'purchase', id)) !== ''
  let bought: (typeof purchases)[number] | undefined
  // Takes the newest purchase that is not fixed. Once one is found, the test on bought comes first
  // and spares the queries of isFixed.
  for (const purchase of purchases) if (!bought && !(await isFixed(purchase.id))) bought = purchase
  // Without such a purchase NIVRA1 gets just the waiting bill.
  if (!bought) return
  const items = await db.query<SharedBillLine>(
    `SELECT p.prod_name AS name, p.hsn_code AS hsn, d.qty, d.price AS rate, d.tot_price AS amount, d.tax_percent
     FROM pur_order_det d JOIN prod_mas p ON p.id = d.prod_id WHERE d.bill_mas_id = ? ORDER BY d.id`,
    bought.id,
  )
  const [first, ...rest] = items
  // The first line gets two more pieces and a new amount: 10 at 40 would go from 400 to 480. The
  // other lines stay.
  const corrected = [{ ...first!, qty: first!.qty + 2, amount: roundMoney((first!.qty + 2) * first!.rate) }, ...rest]
  const total = totalOf(corrected)
  // What was paid stays paid, so the change falls on the credit: a new total of 1,180 with 500
  // paid by bank leaves 680.
  const update: SharedBillPayload = {
    items: corrected,
    from_org: deccan,
    payment: { cash: bought.cash, bank: bought.bank, credit: roundMoney(total - bought.cash - bought.bank) },
  }
  // The bill itself keeps the items as they were booked, and the correction travels beside it in
  // the update columns. target_ref points to the purchase in the books of NIVRA1.
  await send(bought.inv_num, bought.inv_date, items, {
    source_ref: 2588,
    status: 'accepted',
    responded_at: ago(3),
    target_ref: bought.id,
    has_update: 1,
    update_payload: JSON.stringify(update),
    update_grand_total: total,
    update_at: ago(0),
  })
}
