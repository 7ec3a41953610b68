// A company's own database beside the cloud: the same busy shop on MariaDB, whose answers are made in the program itself.
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { companies, openCompany } from '../practice-cloud/companies.ts'
import { copyRows, databaseIn, hasMariaDb, startMariaDb } from '../practice-cloud/mariadb.ts'
import { subsystems } from '../practice-cloud/server.ts'
import { aSale } from '../src/billing/test/a-sale.ts'
import { ownServer } from '../src/direct/server/own-server.ts'
import { openDatabase } from '../src/server/mysql.ts'
import { unpacked } from '../src/toolkit/rules/travel.ts'
import type { Row } from './bench.ts'
import { type Cloud, openTrial, type Trial } from './trial.ts'

async function openOwn(): Promise<Cloud> {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-own-'))
  const end = startMariaDb(folder)
  const books = await openDatabase(await databaseIn(folder, 'busy'))
  const shop = await openCompany({ ...companies[0]!, busy: true })
  for (const { tables, indexes } of subsystems) {
    await books.createTables(tables, indexes)
    for (const table of Object.keys(tables)) {
      await books.db.transaction(db => copyRows(table, shop.db, db))
      await books.db.query(`ANALYZE TABLE ${table}`) // else it finds out by itself, some time later
    }
  }
  await shop.close()
  const road = ownServer(async () => ({ books, code: 'NIVRA1' }))
  const fault = await road.fault!()
  if (fault) throw new Error(fault)
  const none = () => undefined
  return {
    ...{ base: road.base, road, books: () => books.db, misbehave: none, behave: none, shopServer: none, customers: async () => {}, lessons: async () => {} },
    async close() {
      await road.close()
      await end()
    },
  }
}

let opened: Promise<Trial> | undefined
/** It takes its time, so only who measures these rows waits for it. */
const own = () => (opened ??= openTrial({ cloud: openOwn() }))
export const closeOwn = async () => (await opened)?.close()

export function onOwnDatabase(large: Trial): Row[] {
  if (!hasMariaDb) return []
  const asked = async ({ host, windows }: Trial, name: string, args: object) => {
    const from = performance.now()
    const { answer, failed } = unpacked(String(await host.ask(name, args, windows.main))) as { answer: { success?: boolean }; failed?: string }
    if (failed !== undefined || answer.success === false) throw new Error(`${name}: ${failed ?? JSON.stringify(answer)}`)
    return performance.now() - from
  }
  const row = (what: string, limit: number, go: (trial: Trial) => Promise<number>): Row => ({
    what: `${what}, on a database of the company’s own`,
    go: async () => go(await own()),
    against: { what: 'the same with the cloud', go: () => go(large) },
    limit,
    goes: 5,
  })
  let bills = 0
  const bill = () => {
    const lines = Array.from({ length: 100 }, (_, at): [number, number, number] => [100 + at * 997, 1, 100]) // from the whole catalogue
    return { ...aSale(1001, lines), draft: `bill ${++bills}` }
  }
  return [
    row('A bill of 100 lines until it can be paid', 3, trial => asked(trial, 'saveSale', bill())),
    row('Opening billing, 100,000 products', 1.5, async ({ page, origin }) => {
      await page.bringToFront()
      await page.goto(`${origin}/billing`)
      const read = await page.waitForFunction(
        () => {
          const asked = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
          return asked.find(({ name }) => name.endsWith('/host/readAndKeep'))?.responseEnd
        },
        { timeout: 60_000 },
      )
      return (await read.jsonValue()) ?? 0
    }),
    row('Trial balance of a year', 5, trial => asked(trial, 'getTrialBalance', { fy_id: 3, plResult: { profit: 0, loss: 0 } })),
  ]
}
