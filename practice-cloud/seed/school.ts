// A school: its students by class, what they pay, and the fees of this year.
import { saveAccounts, settleBill } from '../../src/books/accounts.ts'
import { rebook } from '../../src/books/balances.ts'
import { saveBill } from '../../src/books/bills.ts'
import type { Database } from '../../src/books/database.ts'
import { student } from '../../src/masters/rules/party.ts'
import { addDays, monthStart, today } from '../../src/toolkit/rules/calendar.ts'
import { roundToRupee } from '../../src/toolkit/rules/inr.ts'
import type { Shelf } from './products.ts'

/** The school's fees. Teaching is free of GST, and what is sold beside it isn't. */
export const feeItems: [name: string, sac: string, tax: number, price: number][] = [
  ['Tuition Fee', '999210', 0, 4_500],
  ['Examination Fee', '999210', 0, 600],
  ['Library Fee', '999210', 0, 350],
  ['Sports Fee', '999210', 0, 400],
  ['Computer Lab Fee', '999293', 18, 500],
  ['School Bus', '996411', 5, 1_200],
  ['Annual Day', '999599', 18, 250],
]
/**
 * These go through stock and not offerService, as they are goods with a quantity. At places 0 and
 * 1, neither gets an older batch.
 */
export const uniforms: Shelf[] = [
  ['School Uniform Set', 'Vidya', 'Uniform', '62032200', 'Nos', 5, 1_150, 780, 40],
  ['School Bag', 'Vidya', 'Uniform', '42021200', 'Nos', 18, 690, 430, 25],
]

/**
 * Twenty first names with three last names give exactly the 60 different combinations that the
 * students need.
 */
const first = 'Aarav Ananya Bhavana Chirag Deepika Eshan Gowri Harsha Ishita Jeevan Kavya Lohith Meghana Nikhil Pranav Rachana Sanjay Tanvi Varun Yashas'.split(
  ' ',
)
const last = ['Rao', 'Shetty', 'Gowda']

/** Adds 60 students. Two of them share a name, and the last one comes from another state. */
export async function seedStudents(db: Database, create_date: string) {
  // Both states must already be in state_mas, or the first student who needs one fails.
  const [home] = await db.query<{ id: number; st_code: string; st_name: string }>("SELECT * FROM state_mas WHERE st_code = '29'")
  const [beyond] = await db.query<{ id: number; st_code: string; st_name: string }>("SELECT * FROM state_mas WHERE st_code = '32'")
  for (let place = 0; place < 60; place++) {
    const isFar = place === 59
    const state = isFar ? beyond! : home!
    // Place 41 would be Ananya Gowda, and becomes Ananya Rao like the student at place 1. They
    // differ in class: place 1 is in class 3, place 41 in class 7.
    const cus_name = place === 41 ? `${first[1]} ${last[0]}` : `${first[place % first.length]} ${last[Math.floor(place / first.length)]}`
    // Ten students in a row share a class, with roll numbers 1 to 10, which gives the classes 3 to
    // 8. Batches 1 and 2 take turns, so half of each class is in either.
    await db.insert('cus_mas', {
      cus_name,
      cus_cat: student,
      roll_no: String(1 + (place % 10)),
      class_id: 3 + Math.floor(place / 10),
      batch_id: 1 + (place % 2),
      father_name: `${first[(place * 7 + 3) % first.length]} ${last[Math.floor(place / first.length)]}`,
      cus_phone: `98451${String(34_000 + place * 37)}`,
      cus_addr: `${place + 1}, ${place % 2 ? 'Temple Road' : 'Kuvempunagar'}, Mysuru`,
      st_id: state.id,
      state_code: state.st_code,
      state_name: state.st_name,
      tax_type: isFar ? 1 : 0,
      create_date,
    })
  }
}

/** Bills a term's fees to each student. Most are unpaid, and one student hasn't paid for a year. */
export async function seedFees(db: Database) {
  // Reads the fees by ledg_stat, sorted so that positions follow feeItems: 0 is tuition and 1 the
  // examination.
  const items = await db.query<{ id: number; price: number; tax: number }>(
    'SELECT p.id, b.prod_price AS price, p.cgst + p.sgst AS tax FROM prod_mas p JOIN prod_batch b ON b.prod_id = p.id WHERE p.ledg_stat = 1 ORDER BY p.id',
  )
  const pupils = await db.query<{ id: number }>('SELECT id FROM cus_mas WHERE cus_cat = 3 ORDER BY id')
  const term = monthStart(today(new Date()))
  // Saves one bill with its accounts. Paid is the share settled in cash, from 0 to 1, and the rest
  // stays as credit.
  const bill = async (customerId: number, day: string, chosen: typeof items, paid: number) => {
    const lines = chosen.map(({ id, price, tax }) => {
      // Half of the tax in rupees, hence 200 and not 100. The lab fee of 500 at 18% gives 45 for
      // each half.
      const half = (price * tax) / 200
      return { prod_id: id, qty: 1, price, totalPrice: price, p_tot_cgst: half, p_tot_sgst: half, taxPercent: tax, ledg_stat: 1 }
    })
    const subtotal = lines.reduce((sum, { price }) => sum + price, 0)
    const half = lines.reduce((sum, { p_tot_cgst }) => sum + p_tot_cgst, 0)
    // The first five fees come to 6,350 with 45 + 45 of tax, so the bill is 6,440.
    const grandTotal = roundToRupee(subtotal + 2 * half)
    const { invoiceId: inv_id } = await saveBill(db, 'feeBill', {
      customerId,
      invDate: day,
      salesType: 0,
      created_usr: 1,
      items: lines,
      totals: { discount: 0, subtotal, cgst: half, sgst: half, grandTotal },
    })
    // The accounts must be saved before they can be settled, as settleBill takes their id. The
    // callback hands that id back to rebook.
    await rebook(db, 'feeBill', null, async () => {
      const accounts = { inv_id, date: day, inv_amt: grandTotal, cus_id: customerId, adv_inv_amt: 0, tot_cgst: half, tot_sgst: half }
      const id = await saveAccounts(db, 'feeBill', null, accounts)
      await settleBill(db, 'feeBill', id, day, { in_cash: paid * grandTotal, in_bank: 0, in_credit: (1 - paid) * grandTotal, org_bank_id: 1 })
      return id
    })
  }
  // Every third student, from the first, is billed two fees (5,100) and the others five (6,440).
  // One in four has paid in full: the student at place 3 paid 5,100, and the one at place 1 owes
  // 6,440.
  for (const [place, { id }] of pupils.entries()) await bill(id, term, items.slice(0, place % 3 === 0 ? 2 : 5), place % 4 === 3 ? 1 : 0)
  for (let month = 1; month < 12; month++) await bill(pupils[0]!.id, addDays(term, -month), [items[1]!], 0)
}

/** Adds batches, academic years and the frequencies of fees. One class has its fees assigned already. */
export async function seedFeePlans(db: Database) {
  // The students and the class fees below refer to batches as 1 and 2, so these two must be the
  // first rows of the table, in this order.
  for (const batch_name of ['2025-26', '2026-27']) await db.insert('batch_mas', { batch_name })
  for (const [academic_year, from_dt, to_dt, active] of [
    ['2025-26', '2025-06-01', '2026-04-30', 0],
    ['2026-27', '2026-06-01', '2027-04-30', 1],
  ] as const)
    await db.insert('academic_year_mas', { academic_year, from_dt, to_dt, active })
  const items = await db.query<{ id: number; price: number }>(
    'SELECT p.id, b.prod_price AS price FROM prod_mas p JOIN prod_batch b ON b.prod_id = p.id WHERE p.ledg_stat = 1 ORDER BY p.id LIMIT 5',
  )
  for (const [place, { id: prod_id, price }] of items.entries()) {
    // Tuition gets frequency 2 and the other four get 1.
    const prd_freq_id = await db.insert('prd_freq', { prod_id, freq_id: place === 0 ? 2 : 1, descr: '' })
    // Class 3 of batch 1 gets the first four fees. The fifth, for the computer lab, has a
    // frequency but isn't assigned.
    if (place < 4) await db.insert('class_fee', { class_id: 3, batch_id: 1, prd_freq_id, prod_Amt: price })
  }
}
