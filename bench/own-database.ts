// Measures the busy shop on a database of its own (MariaDB), where Nivra itself makes the answers, compared with the cloud.
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { companies, openCompany } from '../practice-cloud/companies.ts'
import { copyRows, databaseIn, hasMariaDb, startMariaDb } from '../practice-cloud/mariadb.ts'
import { subsystems } from '../practice-cloud/server.ts'
import { aSale } from '../src/billing/test/a-sale.ts'
import type { Road } from '../src/core/host/cloud.ts'
import { companiesServer } from '../src/direct/server/companies.ts'
import { ownServer } from '../src/direct/server/own-server.ts'
import { walkIn } from '../src/masters/rules/party.ts'
import { openDatabase } from '../src/server/mysql.ts'
import type { Row } from './bench.ts'
import { answerOf } from './road.ts'
import { type Cloud, openTrial, stillAtWork, type Trial } from './trial.ts'

/** The day from which on the walk-in customer's ledger has 2,000 entries. */
let since = ''
/** A server of several companies, whose databases are opened when the login names their code. Set while that row is measured. */
let anew: ReturnType<typeof companiesServer> | undefined
/**
 * Does nothing until openOwn has the address of the database. The login row therefore awaits own()
 * before it calls this.
 */
let toOpen = () => {}
/**
 * Starts MariaDB in a temporary folder, fills it from a busy shop of the practice cloud, and
 * returns it in the shape of a cloud, so that openTrial can use it like the other. The members
 * that steer a practice cloud do nothing here.
 */
async function openOwn(): Promise<Cloud> {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-own-'))
  const end = startMariaDb(folder)
  const at = await databaseIn(folder, 'busy')
  const books = await openDatabase(at)
  const shop = await openCompany({ ...companies[0]!, busy: true })
  for (const { tables, indexes } of subsystems) {
    await books.createTables(tables, indexes)
    for (const table of Object.keys(tables)) {
      stillAtWork()
      await books.db.transaction(db => copyRows(table, shop.db, db))
      await books.db.query(`ANALYZE TABLE ${table}`) // otherwise MariaDB counts the rows later, while rows are measured
    }
  }
  // Newest first, skipping 1,000, this finds the date of the walk-in customer's 1,001st newest
  // entry in acc_mas. It must be read before the shop closes.
  const [bill] = await shop.db.query<{ date: string }>(
    'SELECT date FROM acc_mas WHERE cus_id = ? AND del_flag = 0 ORDER BY date DESC LIMIT 1 OFFSET 1000',
    walkIn,
  )
  since = bill!.date.slice(0, 10)
  await shop.close()
  const one = ownServer(async () => ({ books, code: 'NIVRA1' }))
  // Each call gives a server that knows one code and opens the same database anew when asked for
  // it. The rows copied above are therefore there as well.
  const several = () =>
    companiesServer({ knows: code => code === 'NIVRA1', open: async code => ({ books: await openDatabase(at), code, profile: 'companies', name: 'db' }) })
  // Looks at `anew` on each request, so a row can switch servers while the trial stays open. Only
  // `carry` is switched: `fault` and `close` remain those of the first server.
  const road = { ...one, carry: (...asked: Parameters<Road['carry']>) => (anew ?? one).carry(...asked) }
  toOpen = () => (anew = several())
  // A fault ends the opening here, before a row could measure a server that doesn't work.
  const fault = await road.fault!()
  if (fault) throw new Error(fault)
  const none = () => undefined
  return {
    base: '',
    road,
    books: () => books.db,
    misbehave: none,
    behave: none,
    shopServer: none,
    customers: async () => {},
    lessons: async () => {},
    async close() {
      // The server closes first, while the database that it uses still runs.
      await road.close()
      await end()
    },
  }
}

/**
 * Keeps the promise, not the finished trial, so that rows which ask during the copying share one
 * database instead of starting a second.
 */
let opened: Promise<Trial> | undefined
/** Copies the shop when its first row is measured, for that takes long. */
const own = () => (opened ??= openTrial({ cloud: openOwn() }))

export function onOwnDatabase(large: Trial): Row[] {
  if (!hasMariaDb) return []
  const asked = async (trial: Trial, name: string, args: object) => {
    const from = performance.now()
    await answerOf(trial, name, args)
    return performance.now() - from
  }
  // Runs the same work on both trials. The own one is awaited before `go` starts its clock, so the
  // copying isn't part of the time.
  const row = (what: string, limit: number, go: (trial: Trial) => Promise<number>): Row => ({
    what: `${what}, on a database of the company’s own`,
    go: async () => go(await own()),
    against: { what: 'the same with the cloud', go: () => go(large) },
    limit,
    goes: 3,
  })
  // Counts on across both trials and all goes, so that no two bills carry the same draft name.
  let bills = 0
  const bill = () => {
    // Steps of 997 spread the lines without repeating a product: the first is 100, the second
    // 1,097 and the last 98,803.
    const lines = Array.from({ length: 100 }, (_, at): [number, number, number] => [100 + at * 997, 1, 100]) // from the whole catalogue
    return { ...aSale(1001, lines), draft: `bill ${++bills}` }
  }
  return [
    row('A bill of 100 lines until it can be paid', 3, trial => asked(trial, 'saveSale', bill())),
    row('Opening billing, 100,000 products', 1.5, async ({ page, origin }) => {
      await page.bringToFront()
      await page.goto(`${origin}/billing`)
      // `responseEnd` counts from the start of the page's navigation, so it is already the time
      // wanted. While the request is missing or unfinished the value is undefined or 0, and the
      // wait goes on.
      const read = await page.waitForFunction(
        () => {
          const asked = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
          return asked.find(({ name }) => name.endsWith('/host/readAndKeep'))?.responseEnd
        },
        { timeout: 60_000 },
      )
      return (await read.jsonValue()) ?? 0
    }),
    row('A party’s ledger of 2,000 entries', 3, async trial => {
      // The cloud's turn needs this too: `since` is empty until the own database has been filled,
      // and both must be asked for the same period.
      await own()
      return asked(trial, 'getParticularTransactionslnewcus', { per_id: walkIn, isCustomer: 1, categ: 0, from: since, to: '2099-03-31' })
    }),
    {
      what: 'From the code’s last letter until the password can be typed, its database not yet open',
      async go() {
        const { page, origin } = await own()
        // Comes before the page is opened, so that all its requests go to the new server.
        toOpen()
        await page.bringToFront()
        await page.goto(`${origin}/login`)
        await page.waitForSelector('#step1.active, #step2.active')
        await page.type('#secureCode', 'NIVRA')
        // Five letters are typed already. The clock covers the last one, which completes NIVRA1,
        // and the Enter after it.
        const from = performance.now()
        await page.keyboard.type('1')
        await page.keyboard.press('Enter')
        await page.waitForSelector('#step2.active')
        const time = performance.now() - from
        // Without this the next rows would still go to this server. The next go makes another,
        // whose database isn't open yet.
        await anew?.close()
        anew = undefined
        return time
      },
      limit: 500,
      goes: 5,
    },
    row('Trial balance of a year', 5, trial => asked(trial, 'getTrialBalance', { fy_id: 3, plResult: { profit: 0, loss: 0 } })),
  ]
}
