// Answers the requests of companies, each from its own books: who may ask for what, and wholly or not at all.
import type { Database } from '../src/books/database.ts'
import { YearLocked } from '../src/books/years.ts'
import { type ApiReply, joined, Refusal } from '../src/toolkit/rules/operations.ts'
import { advances } from './advances.ts'
import { analytics } from './analytics.ts'
import type { At, Company, Request, Subsystem, User } from './answers.ts'
import { isText, noteOf, refuse } from './answers.ts'
import { assets } from './assets.ts'
import { bankBooks } from './bank.ts'
import { beatClaims } from './beat-claims.ts'
import { beatReports } from './beat-reports.ts'
import { beats } from './beats.ts'
import { billing } from './billing.ts'
import { billingAddons } from './billing-addons.ts'
import { capital } from './capital.ts'
import { community } from './community.ts'
import { contra } from './contra.ts'
import { core } from './core.ts'
import { dashboard } from './dashboard.ts'
import { depositBooks } from './deposits.ts'
import { dining } from './dining.ts'
import { employeeBooks } from './employees.ts'
import { eway } from './eway.ts'
import { expenses } from './expenses.ts'
import { fees } from './fees.ts'
import { fieldOrders } from './field-orders.ts'
import { filing } from './filing.ts'
import { floor } from './floor.ts'
import { frame } from './frame.ts'
import { reserveFunds } from './funds.ts'
import { gst } from './gst.ts'
import { gstr1Filing } from './gstr1-filing.ts'
import { gstr2b } from './gstr2b.ts'
import { gstr3bFiling } from './gstr3b-filing.ts'
import { guests } from './guest-page.ts'
import { history, watched } from './history.ts'
import { hotel } from './hotel.ts'
import { investorMaster } from './investors.ts'
import { journals } from './journals.ts'
import { masters } from './masters.ts'
import { menu } from './menu.ts'
import { notes } from './notes.ts'
import { onboarding } from './onboarding.ts'
import { openingBooks } from './openings.ts'
import { orderCodes } from './order-codes.ts'
import { orders } from './orders.ts'
import { organisation } from './organisation.ts'
import { otherIncome } from './other-income.ts'
import { particularMaster } from './particular-master.ts'
import { payrollBooks } from './payroll.ts'
import { counter } from './pos.ts'
import { printing } from './print.ts'
import { production } from './production.ts'
import { productMaster } from './products.ts'
import { purchase } from './purchase.ts'
import { purchaseOrders } from './purchase-orders.ts'
import type { Books } from './records.ts'
import { releaseNotes } from './release-notes.ts'
import { reports } from './reports.ts'
import { returns } from './returns.ts'
import { settlements } from './settlements.ts'
import { isPaused, shopNetwork } from './shop-network.ts'
import { staffApp } from './staff-app.ts'
import { statements } from './statements.ts'
import { statutoryBooks } from './statutory.ts'
import { stock } from './stock.ts'
import { school } from './students.ts'
import { addTables } from './tables.ts'
import { tally } from './tally.ts'
import { taxes } from './taxes.ts'
import { people } from './users.ts'
import { visits } from './visits.ts'
import { vouchers } from './vouchers.ts'
import { warranty } from './warranty.ts'
import { webshop } from './webshop.ts'

// biome-ignore format: a line for each, so that subsystems are added side by side
export const subsystems: Subsystem[] = [
  core,
  history,
  organisation,
  vouchers,
  employeeBooks,
  advances,
  expenses,
  otherIncome,
  contra,
  journals,
  particularMaster,
  capital,
  investorMaster,
  depositBooks,
  reserveFunds,
  taxes,
  assets,
  masters,
  productMaster,
  purchase,
  billing,
  billingAddons,
  fees,
  school,
  stock,
  production,
  webshop,
  printing,
  statements,
  analytics,
  reports,
  frame,
  dashboard,
  people,
  notes,
  releaseNotes,
  orders,
  settlements,
  returns,
  warranty,
  purchaseOrders,
  gst,
  filing,
  gstr2b,
  gstr1Filing,
  gstr3bFiling,
  openingBooks,
  eway,
  bankBooks,
  tally,
  counter,
  dining,
  visits,
  floor,
  hotel,
  orderCodes,
  menu,
  guests,
  statutoryBooks,
  payrollBooks,
  staffApp,
  onboarding,
  beatClaims,
  beats,
  beatReports,
  fieldOrders,
  community,
  shopNetwork,
]

for (const { tables } of subsystems) addTables(tables)
const open = joined(...subsystems.map(subsystem => subsystem.open ?? {}))
const answers = joined(...subsystems.map(subsystem => subsystem.answers))
const only = Object.assign({}, ...subsystems.map(subsystem => subsystem.only)) as NonNullable<Subsystem['only']>
export const endpoints = [open, answers].flatMap(table => Object.keys(table))

/** How the tables keep stock and money. Raise it when books that were kept otherwise can't go on. */
export const version = 12

/** Gives a company the tables that it lacks, and fills the subsystems that are new to it: books of an earlier Nivra go on. */
export const furnish = (books: Books, company: Company) =>
  books.db.transaction(async db => {
    const unfilled: Subsystem[] = []
    for (const subsystem of subsystems) if (await books.createTables(subsystem.tables, subsystem.indexes)) unfilled.push(subsystem)
    for (const subsystem of unfilled) await subsystem.seed(db, company)
    for (const [table, seed] of subsystems.flatMap(({ seedLater = {} }) => Object.entries(seedLater)))
      if ((await db.query(`SELECT id FROM ${table} LIMIT 1`)).length === 0) await seed(db)
  })

/** Answers a request from the books of its company. `outside` is what answers reach beyond them. */
export async function answer(
  books: Books | undefined,
  endpoint: string,
  request: Request,
  outside: Pick<At, 'base' | 'send' | 'portalSays' | 'exchange' | 'shop'>,
): Promise<ApiReply> {
  if (!books) return refuse('Invalid Secure Code', 404)
  const { user_id, user_type, desk_auth_key: key, secure_code: code, ...own } = request
  return wholly(books.db, async db => {
    if (Object.hasOwn(open, endpoint)) return open[endpoint]!(request, { ...outside, db, user: { id: 0, user_type: 0 }, code })
    if (!Object.hasOwn(answers, endpoint)) return refuse(`There is no ${endpoint}`, 404)
    const [user] = isText(key)
      ? await db.query<User>('SELECT id, user_type FROM user_mas WHERE id = ? AND desk_auth_key = ? AND del_flag = 0', Number(user_id), key)
      : []
    if (!user) return refuse('Please log in again', 401)
    if (only[endpoint] && !only[endpoint].includes(user.user_type)) return refuse('You are not allowed to do this', 403)
    const watch = watched(db, user)
    const reply = await answers[endpoint]!(own, { ...outside, db: watch.db, user, code })
    if (isPaused(outside.shop) && watch.hasWritten()) return refuse('Saving is paused while the Shop Server is offline', 423)
    if (reply.success) await watch.end(endpoint)
    return reply
  })
}

class Undone extends Error {
  constructor(readonly reply: ApiReply) {
    super(reply.message)
  }
}

/** A request that is refused leaves nothing behind. */
async function wholly(db: Database, work: (db: Database) => Promise<ApiReply>): Promise<ApiReply> {
  try {
    return await db.transaction(async db => {
      const reply = await work(db)
      if (!reply.success) throw new Undone(reply)
      return reply
    })
  } catch (error) {
    if (error instanceof Undone) {
      const note = noteOf(error.reply)
      if (note) await db.transaction(note)
      return error.reply
    }
    if (error instanceof YearLocked) return refuse(error.message, 403, { fy_locked: true })
    if (error instanceof Refusal) return refuse(error.message)
    throw error
  }
}
