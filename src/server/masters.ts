// Parties, their classes, and units.
import type { Database } from '../books/database.ts'
import { type Opening, partyOpenings, saveOpening } from '../books/openings.ts'
import { activeYear } from '../books/years.ts'
import type { Party } from '../masters/operations.ts'
import { student, walkIn } from '../masters/rules/party.ts'
import { alreadyThere, studentLike } from '../masters/rules/student.ts'
import { managers } from '../organisation/rules/lists.ts'
import { storedTime } from '../toolkit/rules/calendar.ts'
import { compareMoney } from '../toolkit/rules/inr.ts'
import { sameName } from '../toolkit/rules/name-master.ts'
import { nameSearch } from '../toolkit/rules/names.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, namedIn, type Request, refuse, type Subsystem, type User } from './answers.ts'
import { collection } from './collection.ts'
import { columns, useOf } from './tables.ts'

const parties = collection('cus_mas', 'cus_name', `cus_cat <> ${student}`)

/** True when another party has this name or GSTIN. Students may share names. */
const taken = async (db: Database, { id, cus_name, gst_num, cus_cat }: Request) =>
  Number(cus_cat) !== student && ((await parties.taken(db, cus_name, id)) || (await parties.taken(db, gst_num, id, 'gst_num')))

/** Throws a `Refusal` when the party has another opening balance on this side: whoever typed the new one may not have seen it. The same one may come again. */
async function needNoOther(db: Database, party: number, { side, debit, credit }: Opening) {
  if (!Number(debit) && !Number(credit)) return
  const [saved] = await partyOpenings(db, side, party)
  if (saved && (compareMoney(saved.debit, Number(debit) || 0) !== 0 || compareMoney(saved.credit, Number(credit) || 0) !== 0))
    throw new Refusal('This party already has an opening balance. To change it, delete it first.')
}

/**
 * Saves a party and returns its id. Without an `id` the party is new. Throws a `Refusal` when another party has the name or GSTIN, or another student the
 * same name, roll number and class. Only managers may send an opening balance.
 */
export async function saveParty(db: Database, { user_type }: User, { id, opening, class_name, ...party }: Request) {
  if ((Number(opening?.debit) || Number(opening?.credit)) && !managers.includes(user_type)) throw new Refusal('Only a manager can enter opening balances')
  if (!String(party.cus_name ?? '').trim()) throw new Refusal('Enter the name of the party')
  if (await taken(db, { id, ...party })) throw new Refusal('Customer name or GST already exists')
  if (Number(party.cus_cat) === student && Number(party.class_id)) {
    const classmates = await db.find('cus_mas', { cus_cat: student, class_id: Number(party.class_id), del_flag: 0 })
    const same = studentLike(classmates, { ...(party as Party), id: Number(id) || 0 })
    if (same) throw new Refusal(alreadyThere(same))
  }
  if (id && !(await db.update('cus_mas', { id, del_flag: 0 }, party))) throw new Refusal('This party no longer exists')
  const saved = id ? Number(id) : await db.insert('cus_mas', { ...party, create_date: storedTime(new Date()) })
  if (id && opening) await needNoOther(db, saved, opening)
  if (opening) await saveOpening(db, saved, { ...opening, date: opening.date ?? (await activeYear(db)).from_dt })
  return saved
}

/** Returns all parties in the order of their names; students also have the name of their class. */
export const listedParties = (db: Database) =>
  db.query('SELECT c.*, k.class_name FROM cus_mas c LEFT JOIN class_mas k ON k.id = c.class_id AND k.del_flag = 0 WHERE c.del_flag = 0 ORDER BY c.cus_name')

export const firstUnits = ['Nos', 'Pcs', 'Kg', 'Gm', 'Ltr', 'Pkt', 'Box', 'Bag', 'Dozen', 'Mtr', 'Tin', 'Btl']

/** Adds the usual units that a company lacks. */
export async function addUnits(db: Database) {
  const own = await db.find('uom_mas', {})
  for (const uom_name of firstUnits) if (!own.some(unit => sameName(unit.uom_name, uom_name))) await db.insert('uom_mas', { uom_name })
}

export const masters: Subsystem = {
  tables: {
    cus_mas: columns({
      whole: 'st_id cus_cat tax_type cus_pr_type class_id batch_id created_usr',
      text: 'cus_name cus_phone cus_addr cus_pin cus_city gst_num cus_email cus_pan state_code state_name p_class roll_no father_name create_date community_code',
    }),
    class_mas: columns({ text: 'class_name descr' }),
    uom_mas: columns({ text: 'uom_name' }),
  },

  first: {
    cus_mas: db => db.insert('cus_mas', { id: walkIn, cus_name: 'Walk-in Customer', cus_cat: 0 }),
    uom_mas: addUnits,
  },

  answers: {
    getCustomers_desk: async (_request, { db }) => done(await listedParties(db)),
    getPartyList_desk: async (_request, { db }) => done(await listedParties(db)),
    getCustomersBySearch_desk: async ({ q }, { db }) => {
      const customers = await listedParties(db)
      return done(nameSearch(customers, ({ cus_name }) => cus_name)(q ?? ''))
    },
    checkCustomerDuplicate: async ({ customer }, { db }) => done(await taken(db, customer)),
    deleteCusValidation: async ({ id }, { db }) => done({ delete_val: id === walkIn || (await useOf(db, 'cus_mas', id)) !== null }),
    async addCustomer_desk({ customer }, { db, user }) {
      await saveParty(db, user, { ...customer, id: undefined })
      return done()
    },
    async updateCustomer_desk({ customer }, { db, user }) {
      if (!Number(customer.id)) return refuse('This party no longer exists') // without an id it would be added
      await saveParty(db, user, customer)
      return done()
    },
    async deleteCustomer_desk({ id }, { db }) {
      if (id === walkIn) return refuse("The walk-in customer can't be deleted")
      await parties.remove(db, id)
      return done()
    },
    async bulkImportCustomers({ rows }, { db, user }) {
      for (const { error_description, opening_debit, opening_credit, ...customer } of rows) {
        // Students may share names, but a workbook whose answer got lost comes once more.
        const { cus_cat, cus_name, cus_phone } = customer
        if (cus_cat === student && (await db.find('cus_mas', { cus_cat: student, cus_name, cus_phone, del_flag: 0 })).length > 0)
          return refuse(`${cus_name} is there already`)
        const opening = { side: 'sales', debit: opening_debit, credit: opening_credit }
        await namedIn(customer.cus_name, saveParty(db, user, { ...customer, opening }))
      }
      return done()
    },
    getClasses_desk: async (_request, { db }) => done(await db.query('SELECT id, class_name, descr FROM class_mas WHERE del_flag = 0 ORDER BY id')),
    getUoms_desk: async (_request, { db }) => done(await db.query('SELECT id, uom_name FROM uom_mas WHERE del_flag = 0 ORDER BY uom_name')),
  },
}
