// Makes and opens a small company whose saves were all cut off, with the files that its PC keeps of them. Later versions must complete these saves.
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { onTestFinished } from 'vitest'
import { type Fault, practiceCloud } from '../../practice-cloud/cloud.ts'
import { openCompany } from '../../practice-cloud/companies.ts'
import { furnish } from '../../practice-cloud/server.ts'
import { aPayment, aSale } from '../billing/test/a-sale.ts'
import { bookStock } from '../books/stock.ts'
import { openHost } from '../host.ts'
import type { operations } from '../operations.ts'
import { aPurchase } from '../purchase/test/a-purchase.ts'
import { asBooked, returnRecord } from '../returns/rules/return-lines.ts'
import type { Request } from '../server/answers.ts'
import { openBooks, type SqliteBooks } from '../server/sqlite.ts'
import { columns } from '../server/tables.ts'
import { recordedDesktop, recordedPrinters } from '../shell/desktop/recorded.ts'
import type { Page } from '../shell/windows.ts'
import type { Doubt } from '../toolkit/rules/doubt.ts'
import type { Outcome } from '../toolkit/rules/operations.ts'
import { unpacked } from '../toolkit/rules/travel.ts'
import { tea } from '../vouchers/test/tea.ts'

/** The day of all these saves. Tests set their clock to it, as servers keep answers only for a time. */
export const thatDay = '2026-12-24'
/**
 * `written` and `openLeft` must agree on the first name. The second serves twice: for the records
 * in a left folder, and for the place in the PC's own folder where the host keeps them.
 */
const [booksFile, savesFolder] = ['books.txt', 'unfinished']

/**
 * Each call makes another object, so two calls stand for two different pages. What the host tells
 * such a page goes nowhere.
 */
const newPage = () => ({ tell() {} }) as unknown as Page
/**
 * The row in `user_mas` carries this key into each folder that is written, and `start` logs in
 * with it again when the folder is opened. With another key here, the login would no longer match
 * the folders that exist.
 */
const key = 'till'

/** Opens the company's cloud, and a PC without a window. */
async function open(own: SqliteBooks) {
  await furnish(own)
  // The company that has an owner gets the books handed in, so a test can look into the same `db`
  // that the cloud writes to. Other companies are opened in the usual way.
  const cloud = await practiceCloud({ open: (company, ...more) => (company.owner ? Promise.resolve(own) : openCompany(company, ...more)) })
  onTestFinished(() => cloud.close())
  const code = await cloud.consoles.desk.found({})
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))

  // Starts a host on the PC's folder and logs user 1 in. It is a separate step so that `openLeft`
  // can first put the records of the unfinished saves into that folder.
  function start() {
    const windows = { main: newPage(), warn: async () => {} }
    const around = { folder, windows, hidden: {}, apart: {}, desktop: recordedDesktop(folder), printers: recordedPrinters() }
    const host = openHost({ ...around, server: cloud.base, help: '' } as unknown as Parameters<typeof openHost>[0])
    host.session.setSecureCode(code)
    host.session.login({ user_id: 1, user_type: 1, desk_auth_key: key })
    onTestFinished(() => host.close())
    /** Asks the host as a page does. `says` answers the questions to the user. */
    return async function ask(name: keyof typeof operations, asked?: unknown, page = newPage(), says = (_doubt: Doubt) => ''): Promise<Request> {
      // An outcome holds either an answer or a doubt, which is a question to the user. A doubt is
      // answered with what `says` returns, and then the same request goes out again from the same
      // page. This repeats until an outcome has no doubt, so `says` must give ways that settle it.
      const { answer, doubt } = unpacked(String(await host.ask(name, asked, page))) as Outcome
      if (!doubt) return answer as Request
      await host.ask('answerDoubt', { ...doubt, way: says(doubt) }, page)
      return ask(name, asked, page, says)
    }
  }
  return { cloud, code, db: own.db, saves: join(folder, savesFolder), start }
}

/**
 * Opens the company that `writeLeftOver` has written into the folder `at`. `older` may put the record of a save, given its name and text, into the form of an
 * even earlier version.
 */
export async function openLeft(at: string, older = (_name: string, text: string) => text) {
  // The books are opened in memory and the records are copied to a temporary folder, so completing
  // the saves changes nothing in `at`.
  const books = openBooks(':memory:')
  let table = ''
  // Reads what `written` has made: a heading makes a table, and the rows below it go into that
  // table until the next heading. The cast to 'org_mas' only satisfies the types.
  for (const line of readFileSync(join(at, booksFile), 'utf8').split('\n').filter(Boolean)) {
    if (line.startsWith('{')) await books.db.insert(table as 'org_mas', JSON.parse(line) as object)
    else {
      // "acc_mas: a b | c | d" gives the name, "a b", "c" and "d". A table without columns of some
      // kind has an empty part there, which keeps the others in their places. This needs the
      // spaces at the end of a heading, so an editor that trims them would spoil the file.
      const [name, whole, money, text] = line.split(/: | \| /)
      // The assignment within the key also remembers the table for the rows that follow.
      await books.createTables({ [table = name!]: columns({ whole, money, text }) })
    }
  }
  const company = await open(books)
  // Must come before `start`, and fails if the folder exists already, so that these records are
  // the only ones in it.
  mkdirSync(company.saves)
  for (const name of readdirSync(join(at, savesFolder)))
    writeFileSync(join(company.saves, name), older(name, readFileSync(join(at, savesFolder, name), 'utf8')))
  return { ...company, ask: company.start() }
}

/** Returns all tables as text: a line with the columns, "acc_mas: whole | money | text", and a line for each row, without fields that are 0 or empty. */
function written(books: SqliteBooks) {
  // Reads from a copy, so that the store can be closed below while the cloud goes on using the
  // books.
  const store = new Sqlite(books.copy())
  const tables = store.pragma('table_list') as { name: string }[]
  const lines = tables.flatMap(({ name }) => {
    if (name.startsWith('sqlite_')) return []
    const found = store.pragma(`table_info("${name}")`) as { name: string; type: string }[]
    // Lists the columns of one type. `id` and `del_flag` are left out of the heading, but rows
    // still carry them when they aren't 0, so references between tables stay valid.
    const of = (kind: string) => found.flatMap(({ name, type }) => (type === kind && name !== 'id' && name !== 'del_flag' ? name : [])).join(' ')
    const rows = store.prepare(`SELECT * FROM "${name}"`).all() as object[]
    // A row { id: 3, qty: 0, note: '' } becomes {"id":3}. Null is neither 0 nor empty, so it is
    // written.
    const told = rows.map(row => JSON.stringify(Object.fromEntries(Object.entries(row).filter(([, value]) => value !== 0 && value !== ''))))
    return [`${name}: ${['INTEGER', 'REAL', 'TEXT'].map(of).join(' | ')}`, ...told]
  })
  store.close()
  return `${lines.join('\n')}\n`
}

/** Writes a small company whose saves were all cut off into the folder `at`: its books, and what its PC keeps of the saves. */
export async function writeLeftOver(at: string) {
  const books = openBooks(':memory:')
  const { cloud, code, db, saves, start } = await open(books)
  // Has to come before the first request, as both the host's session and `must` present themselves
  // as user 1 with this key.
  await db.insert('user_mas', { user_type: 1, f_name: 'Meena', desk_auth_key: key })
  for (const rights of ['menu_access', 'widget_access'] as const)
    for (const { id, user_type } of await db.find(rights, {})) if (user_type !== 1) await db.remove(rights, { id })
  const ask = start()
  // Asks the cloud directly, past the host, so the PC keeps no record of these preparations. It
  // throws on a refusal, as the later saves build on what it returns.
  async function must(endpoint: string, fields: object) {
    const body = JSON.stringify({ ...fields, user_id: 1, desk_auth_key: key, secure_code: code })
    const { success, message, data } = (await (await fetch(cloud.base + endpoint, { method: 'POST', body })).json()) as Request
    if (!success) throw new Error(`${endpoint}: ${message}`)
    return data as Request
  }

  const party = (cus_name: string, cus_cat: number, more = {}) => db.insert('cus_mas', { cus_name, cus_cat, ...more })
  async function product(prod_name: string, more = {}) {
    const prod_id = await db.insert('prod_mas', { prod_name, uom: 'Nos', ...more })
    await db.insert('prod_batch', { prod_id, prod_price: 100 })
    return prod_id
  }
  await db.insert('org_mas', { org_name: 'Meena Stores', ownership_type: '1', state_code: 29 })
  const fee = { ledg_stat: 1, spec_stat: 1 }
  const [kettle, room, library, sports] = [
    await product('Kettle'),
    await product('Room 101', fee),
    await product('Library Fee', fee),
    await product('Sports Fee', fee),
  ]
  // The test counts on this stock. Of the 100, completed sales take 4, 7, 1, 3 and 5, the purchase
  // adds 10 and the return 1, which leaves 91.
  await bookStock(db, 'entry', { prod_id: kettle, qty: 100, cost: 60, day: thatDay })
  const [customer, supplier] = [await party('Sharada Stores', 0), await party('Deccan Metals', 1)]
  const [asha, tara] = [await party('Asha Rao', 3, { class_id: 1, batch_id: 1 }), await party('Tara Kulkarni', 3, { class_id: 1, batch_id: 1 })]
  const emp_id = await db.insert('emp_mas', { emp_name: 'Ravi' })
  await must('hotelRoomSave_desk', { id: room, room_no: '101', room_type: 'Deluxe', floor_name: 'First', floor_ord: 1, max_adults: 2, room_stat: 0, descr: '' })
  const nights = { check_in: thatDay, in_time: '00:00', check_out: '2026-12-25', out_time: '11:00' }
  const guest = { id: 0, room_id: room, cus_id: customer, adults: 1, children: 0, room_rate: 100, remarks: '', facilities: [], items: [], check_in_now: 1 }
  const { id: stay } = await must('hotelBookingSave_desk', { ...guest, ...nights })

  /** The name that each file of the PC gets in the folder, by the file's own name. */
  const names = new Map<string, string>()
  // Steps with the same name come from the same page, such as a bill and its payment, or a return
  // and its refund.
  const pages: Record<string, Page> = {}
  // Runs one operation, after setting the fault that cuts it off, if any. Files that are new
  // afterwards get this name, and known files keep their first one. Whatever leaves a file has to
  // go through here under a name of its own: a file without a name couldn't be written out, and
  // two with the same name would overwrite each other.
  async function save(name: string, operation: keyof typeof operations, asked: object, cut?: [endpoint: string, Fault]) {
    if (cut) cloud.misbehave(...cut, 1)
    const answer = await ask(operation, asked, (pages[name] ??= newPage()))
    for (const file of readdirSync(saves)) if (!names.has(file)) names.set(file, name)
    return answer
  }
  // With an `id` the sale corrects that bill instead of making a new one. `more` comes last, so it
  // can replace fields of the bill.
  function sale(draft: string, prod_id: number, qty: number, { id = null as number | null, party = customer, more = {} } = {}) {
    const { bill, ...asked } = aSale(party, [[prod_id, qty, 100]], id, 0)
    const items = bill.items.map(line => ({ ...line, ledg_stat: prod_id === kettle ? 0 : 1 }))
    return { ...asked, party: 'Sharada Stores', draft, bill: { ...bill, items, ...more } }
  }
  const payment = ({ bill }: ReturnType<typeof sale>, { invoiceId, number }: Request, more = {}) => ({ ...aPayment(bill, more), invoiceId, number })
  // Saves a bill and then its payment, which needs the id and number from the first answer. `cut`
  // strikes only the payment, so the bill itself is complete.
  async function sold(name: string, qty: number, more = {}, cut?: [endpoint: string, Fault]) {
    const asked = sale(name, kettle, qty)
    const saved = await save(name, 'saveSale', asked)
    await save(name, 'saveSalePayment', payment(asked, saved, more), cut)
    return saved.invoiceId as number
  }
  // Neither is cut off, because later saves need them: the first is corrected from 2 kettles to 4,
  // the second gets a receipt and a return. The order of the sales matters too, as the test
  // expects the stay on bill 5.
  const [paid, open_] = [await sold('paid', 2), await sold('on credit', 7, { split: { in_cash: 0, in_bank: 0, in_credit: 700 } })]

  await save('sale, not paid', 'saveSale', sale('not paid', kettle, 1))
  await save('sale, never arrived', 'saveSale', sale('never arrived', kettle, 3), ['generateInvoice_desk', 'drop'])
  await save('sale, corrected', 'saveSale', sale('corrected', kettle, 4, { id: paid }), ['generateInvoice_desk', 'lost'])
  await sold('sale, paid in part', 5, {}, ['updatePerMasAmount_desk', 'drop'])
  const origins = { stay: { id: stay, clean: 1, total: 100, seen: [] } }
  await save('stay, checked out', 'saveSale', sale('stay', room, 1, { more: { origins } }), ['generateInvoice_desk', 'lost'])
  await save('purchase, without its stock', 'savePurchase', aPurchase(supplier, 'D-1', [kettle, 10, 60]), ['saveStockRowpurchase_desk', 'drop'])
  await save('fee bill, never arrived', 'saveFeeBill', sale('fees', library, 1, { party: asha }), ['generateInvoice_edu_desk', 'drop'])
  // The amounts must agree with each other: one item of 500, less no concession, is 500 net.
  const students = [{ stud_id: tara, note: '', gross_total: 500, concession_per: 0, concession_amt: 0, net_total: 500, items: [{ prod_id: sports, amt: 500 }] }]
  const sheet = { class_id: '1', batch_id: '1', acd_id: '2', inv_date: thatDay, cron_date: thatDay, students }
  await save('fee sheet', 'generateEduBill', sheet, ['generateEduBill_desk', 'lost'])
  const voucher = { ...tea, exp_amt: 120, in_cash: 120 }
  await save('expense, not in all ledgers', 'saveVoucher', { kind: 'expense', voucher, party: 'Tea', draft: 'tea' }, ['changePerMasAmount_desk', 'lost'])
  const wages = { emp_id, emp_name: 'Ravi', gross: 500, pf: 0, esi: 0, rfd: 0, lwf: 0, pf2: 0, net: 500 }
  await save('wages, never arrived', 'savePayrollDay', { date: thatDay, rows: [wages] }, ['savePayroll', 'drop'])
  // The sale on credit left 700 open in this account. The receipt below pays 300 of it.
  const [account] = await db.find('acc_mas', { inv_id: open_ })
  const receipt = { acc_id: account!.id, cus_id: customer, in_cash: 300, in_bank: 0, discount: 0, entry_date: thatDay, group_id: null, org_bank_id: 0 }
  await save('receipt', 'saveDebtorPayment', receipt, ['saveDebtorPayment_desk', 'lost'])
  const { items } = await ask('getInvoiceForSalesReturn', { invoiceIds: [open_], invoiceId: 0, customerId: 0 })
  const [of] = items
  // Takes back 1 of the 7 kettles sold on credit, with the amounts worked out from the line as it
  // was booked.
  const asked = returnRecord([{ of, most: of.qty, saved_qty: 0, ...asBooked.amountsOf({ of }, 1) }], { date: thatDay, sold: thatDay })
  const back = { kind: 'salesReturn', party: 'Sharada Stores', goods: [], draft: 'return', asked }
  // The return itself isn't cut off, since its refund needs the id from the answer. The refund of
  // 100 is the price of one kettle.
  const { sales_rt_id } = await save('return, without its refund', 'saveReturn', back)
  const refund = { sales_rt_id, in_cash: 100, in_bank: 0, in_credit: 0, org_bank_id: 0 }
  await save('return, without its refund', 'refundReturn', { kind: 'salesReturn', refund }, ['saveSalesReturnAcc_desk', 'drop'])

  const kept = readdirSync(saves).map(file => [names.get(file)!, readFileSync(join(saves, file), 'utf8')] as const)
  // Answers whose key stands in a kept record must stay, as completing that save may ask for them
  // again.
  for (const { id, answer_key } of await db.find('given_answer', {}))
    if (!kept.some(([, text]) => text.includes(answer_key))) await db.remove('given_answer', { id }) // nobody asks after it
  // The old folder goes only now, after all saves have run and their records are read. A failure
  // further up leaves it as it was.
  rmSync(at, { recursive: true, force: true })
  mkdirSync(join(at, savesFolder), { recursive: true })
  writeFileSync(join(at, booksFile), written(books))
  for (const [name, text] of kept) writeFileSync(join(at, savesFolder, name), text)
}
