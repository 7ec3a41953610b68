// The server of a company without a cloud: it answers inside the program, from the company's own database.
import { randomInt } from 'node:crypto'
import type { Database } from '../../books/database.ts'
import { EVERY_YEAR } from '../../books/years.ts'
import { keyHeader, type Road } from '../../core/host/cloud.ts'
import { noMailServer } from '../../print/rules/unsent.ts'
import { isText, type Letter, type Request, refuse } from '../../server/answers.ts'
import { enterOnlyAccount } from '../../server/bank-money.ts'
import type { Books } from '../../server/records.ts'
import { openServer } from '../../server/server.ts'
import { subsystems } from '../../server/subsystems.ts'
import { enteredTables } from '../../server/tables.ts'
import { type ApiReply, Refusal } from '../../toolkit/rules/operations.ts'
import { differently } from './differences.ts'
import { hashOf } from './key.ts'
import { emptyLedger } from './ledgers.ts'
import { inTwoSteps, login } from './login.ts'
import type { Post } from './mail.ts'
import { more } from './more.ts'
import { takeOver } from './old-books.ts'
import type { Own } from './profile.ts'

export const { answer, endpoints, furnish } = openServer<Own>([...subsystems, login, more], { ...differently, ...inTwoSteps })

/** Allows entries in every financial year that the company has. */
async function openYears(db: Database) {
  if ((await db.find('app_settings', { name: EVERY_YEAR })).length === 0) await db.insert('app_settings', { name: EVERY_YEAR, value: '1' })
}

/** Adds the tables and columns that a database lacks. If another program has filled the database, the first call also prepares its data for Nivra. */
export const openTables = (books: Books) =>
  furnish(books, {
    before: takeOver,
    async after(db) {
      await openYears(db)
      await enterOnlyAccount(db)
    },
  })

/** An open database. `code` tells the company's data on this PC from that of others. */
export interface Opened extends Partial<Own> {
  books: Books
  code: string
}

/** How mails and one-time passwords leave the program. */
export interface Outside {
  post?: Post
  lettersIn?: Road['lettersIn']
  newOtp?: () => string
}

/**
 * Returns the server that answers from a company's own database. `carry` answers a request. `fault` returns why the database can't be used, or null. `open`:
 * opens the database. After a failure, the next request calls `open` again.
 */
export function ownServer(open: () => Promise<Opened>, { post = noMail, newOtp = sixDigits, lettersIn }: Outside = {}) {
  let reaching: Promise<Opened> | undefined
  let opening: Promise<Opened> | undefined
  const reached = () => {
    reaching ??= open()
    reaching.catch(() => (reaching = undefined))
    return reaching
  }
  const opened = () => {
    opening ??= reached().then(async found => {
      await openTables(found.books)
      return found
    })
    opening.catch(() => (opening = undefined))
    return opening
  }

  /** Returns what to tell the user when the work fails; null when it succeeds. */
  const faultOf = (work: Promise<unknown>) =>
    work.then(
      () => null,
      error => {
        if (!(error instanceof Refusal)) console.error(error)
        return whyNot(error)
      },
    )

  /** Sends the mails of a request once its changes are saved, and returns its reply. That becomes a refusal when a mail could not be sent. */
  async function sent(reply: ApiReply, letters: Letter[]) {
    for (const letter of reply.success ? letters : [])
      try {
        await post(letter)
      } catch (error) {
        console.error(letter.subject, error)
        if (!letter.aside) return refuse(error instanceof Refusal ? error.message : 'The mail could not be sent. Try again.', 502)
      }
    // Where mails are kept as files, a one-time password can be read there, but one for somebody else hasn't reached them.
    const isKept = letters.some(({ files }) => files) && (await lettersIn?.())
    return isKept ? refuse(noMailServer, 502) : reply
  }

  return {
    /** Returns null when the database can be reached, else what to tell the user. Its tables are made ready meanwhile. */
    async reach() {
      const fault = await faultOf(reached())
      if (!fault) opened().catch(console.error)
      return fault
    },
    async carry(endpoint, { body, headers, signal }) {
      const company = await opened().catch(error => {
        throw new Refusal(whyNot(error))
      })
      const { books, code, profile = 'first', name, support = '' } = company
      if (!endpoints.includes(endpoint)) return JSON.stringify(cloudOnly)
      const request: Request = { ...(await fieldsOf(body)), secure_code: code, answer_key: new Headers(headers).get(keyHeader) }
      const key = request.desk_auth_key
      const kept = profile === 'companies' && isText(key) ? hashOf(key) : key
      const letters: Letter[] = []
      const outside = { base: '', send: (letter: Letter) => void letters.push(letter), newOtp, profile, support, name }
      const answering = answer(books, endpoint, { ...request, desk_auth_key: kept }, outside).catch((error): ApiReply => {
        if (isLost(error)) throw new Refusal(whyNot(error))
        const [, unfitting] = unfit.find(([sign]) => sign.test(error.sqlMessage)) ?? []
        if (unfitting) return refuse(unfitting)
        console.error(logged[endpoint] ?? endpoint, error.stack) // the error itself quotes the query, with every key and password in it
        return refuse(said[error.code] ?? 'The server failed', 500, { instead: insteadOf[endpoint]?.(request) })
      })
      const reply = await inTime(
        answering.then(reply => sent(reply, letters)),
        signal,
      )
      if (!reply.success && reply.status !== 500 && refusalsLogged.has(endpoint)) console.error(logged[endpoint], reply.message)
      if (endpoint === 'deleteDemoData' && reply.success) await books.beginAgain?.([...enteredTables(), 'block_sub'])
      const data = reply.data as { desk_auth_key?: string } | undefined
      // The page gets the key that it sent, not its hash.
      return JSON.stringify(isText(key) && data?.desk_auth_key === kept ? { ...reply, data: { ...data, desk_auth_key: key } } : reply)
    },

    lettersIn,
    /** As `reach`, but waits until the tables are ready, and also tells what fails there. */
    fault: () => faultOf(opened()),

    isThere: async () =>
      opened()
        .then(({ books }) => books.db.query('SELECT 1'))
        .then(
          () => true,
          () => false,
        ),

    async close() {
      await opening?.catch(() => {}) // its tables are being made ready
      await (await reaching?.catch(() => undefined))?.books.close()
    },
  } satisfies Road & Record<string, unknown>
}

const noFigures = {
  total_sales: 0,
  daily_sales: 0,
  customers: 0,
  products: 0,
  expenses: 0,
  susp: 0,
  empCnt: 0,
  total_purchase_amt: 0,
  cashRows: 0,
  bankRows: 0,
}

/** What programs get in place of an answer that fails, by endpoint. */
const insteadOf: Record<string, (request: Request) => object> = {
  getParticularTransactionsl_desk: ({ args }) => emptyLedger(Number(args?.per_id) || 0),
  getDashboardStats_desk: () => noFigures,
}

const sixDigits = () => String(randomInt(100_000, 1_000_000))

const cloudOnly = refuse('This needs Nivra’s cloud. Your company keeps its books in a database of its own.', 404)
const noMail: Post = async () => {
  throw new Refusal("Mail can't be sent from here")
}

/** True when the database didn't answer, which counts as a server that can't be reached. */
const isLost = ({ code = '', fatal }: { code?: string; fatal?: boolean }) => fatal === true || /^(PROTOCOL_|ECONN|ETIMEDOUT|EPIPE|ENOTFOUND|EHOST)/.test(code)

/** What failures begin with in the log, where that isn't the endpoint: whoever looks after such a company searches for these texts. */
const logged: Record<string, string> = {
  generateInvoice_desk: 'Error saving invoice:',
  generatepurchase_invoice_desk: 'Error saving invoice:',
  addDc_desk: 'Error saving invoice:',
  markInvoiceDeleted_desk: 'Cancel invoice error:',
  markPurchaseDeleted_desk: 'Cancel invoice error:',
  getLastInvoiceNumber_desk: 'Failed to generate invoice number:',
  getLastInvoiceNumberBlock_desk: 'Failed to generate invoice number:',
  getCustomerDetails_desk: 'DB error:',
  getpurchaseCustomerDetails_desk: 'DB error:',
  getDashboardStats_desk: 'Error fetching dashboard stats:',
  getClosingStock_desk: 'stock error',
  getParticularTransactionsl_desk: 'getParticularTransactions error',
  getBalanceSheet_desk: 'getBalanceSheet error',
  getFYFromDates_desk: 'FY detection error',
  getCurrentRatioRaw: 'Current Ratio error',
  getQuickRatio: 'Quick Ratio error',
  getGrossProfitRatio: 'Gross Profit Ratio error',
  getNetSales: 'Net Sales error',
  getStockTurnoverRatio: 'Stock Turnover Ratio error',
  deleteInvestment_desk: 'deleteInvestment error',
  deleteOtherIncome_desk: 'deleteOtherIncome error',
  updateOrganisation_desk: 'updateOrganisation error:',
  getChartData: 'Error fetching chart data:',
  getAttendanceByDate_desk: 'Fetch Error:',
  getMonthlyAttendance_desk: 'Monthly Fetch Error:',
}

/** Endpoints whose refusals are in the log, too, and not only their failures. */
const refusalsLogged = new Set([
  'getBalanceSheet_desk',
  'updateOrganisation_desk',
  'getCurrentRatioRaw',
  'getQuickRatio',
  'getGrossProfitRatio',
  'getNetSales',
  'getStockTurnoverRatio',
])

/** Errors of tables that other programs have made, for shorter texts and fewer letters. */
const unfit: [sign: RegExp, said: string][] = [
  [/^Data too long/, 'A text is too long for the company’s database'],
  [/^Incorrect string value/, 'The company’s database doesn’t know all letters of this text'],
]

const readOnly = 'The company’s database takes no entries: its server is set to read-only.'
const full = 'The disk of the company’s database is full. Make room on its server.'
const said: Record<string, string> = {
  ER_ACCESS_DENIED_ERROR: 'The database refuses this user or password. Look into database.json.',
  ER_DBACCESS_DENIED_ERROR: 'This user may not use the company’s database.',
  ER_BAD_DB_ERROR: 'There is no database with this name on the server. Look into database.json.',
  ER_OPTION_PREVENTS_STATEMENT: readOnly,
  ER_READ_ONLY_MODE: readOnly,
  ER_RECORD_FILE_FULL: full,
  ER_DISK_FULL: full,
  ENOTFOUND: 'No server has the name that stands in database.json.',
}
function whyNot(error: NodeJS.ErrnoException & { fatal?: boolean }) {
  if (error instanceof Refusal) return error.message
  const known = said[error.code ?? '']
  if (known) return known
  return isLost(error) ? 'The company’s database can’t be reached. Is its server switched on?' : `The company’s database can’t be opened: ${error.message}`
}

async function fieldsOf(body: unknown): Promise<Request> {
  if (!(body instanceof FormData)) return JSON.parse(String(body ?? '{}'))
  const fields: Request = {}
  for (const [name, value] of body)
    fields[name] = typeof value === 'string' ? value : { name: value.name, type: value.type, bytes: new Uint8Array(await value.arrayBuffer()) }
  return fields
}

const silent = 'The company’s database doesn’t answer. Try again in a moment.'
/** Fails as without an answer when the request has waited long enough. */
const inTime = <T>(work: Promise<T>, signal: AbortSignal | null | undefined) =>
  signal ? Promise.race([work, new Promise<never>((_, fail) => signal.addEventListener('abort', () => fail(new Refusal(silent)), { once: true }))]) : work
