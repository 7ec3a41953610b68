// A company's own database for a test: on MariaDB where there is one, else on SQLite.
import { inject, onTestFinished } from 'vitest'
import type { PracticeCloud } from '../../../practice-cloud/cloud.ts'
import { newDatabase } from '../../../practice-cloud/test/mariadb.ts'
import { aSale, day } from '../../billing/test/a-sale.ts'
import { bookStock, stockOf } from '../../books/stock.ts'
import { openCloud } from '../../core/host/cloud.ts'
import { dispatcher } from '../../core/host/dispatcher.ts'
import type { Session } from '../../core/host/session.ts'
import { operations } from '../../operations.ts'
import type { Request } from '../../server/answers.ts'
import { openDatabase } from '../../server/mysql.ts'
import { openBooks } from '../../server/sqlite.ts'
import type { Page } from '../../shell/windows.ts'
import { setPassword } from '../server/login.ts'
import { ownServer } from '../server/own-server.ts'
import type { Profile } from '../server/profile.ts'

/** The password of every user that a test makes. */
export const password = 'Monsoon 26'

/** Opens a company's own database. `fill` puts in what was there before Nivra. `on` is the folder of a server; without one the books are on SQLite. */
export async function openOwn({ fill = async (_at: Parameters<typeof openDatabase>[0]) => {}, on = inject('mariadb'), profile = 'first' as Profile } = {}) {
  const at = on ? await newDatabase(on) : undefined
  if (at) await fill(at)
  const books = at ? await openDatabase(at) : openBooks(':memory:')
  const road = ownServer(async () => ({ books, code: 'OWN', profile }))
  onTestFinished(road.close)
  const fault = await road.fault!()
  if (fault) throw new Error(fault)
  /** Adds another PC with a new user. It sends requests as screens do, and saves as the host does. */
  async function login(username = 'meena') {
    await setPassword(books.db, username, password)
    const reply = JSON.parse(await road.carry('login', { body: JSON.stringify({ username, password }) }))
    const session = { getUserDetails: () => reply.data, getSecureCode: () => 'NIVRA1' } as unknown as Session
    const cloud = openCloud(road, session)
    const { ask } = dispatcher(operations, {}, cloud, { call: async () => ({ status: 401 }) })
    return {
      cloud,
      async ask(name: string, args?: unknown): Promise<Request> {
        const { answer, failed } = await ask(name, args, {} as Page)
        if (failed !== undefined) throw new Error(`${name}: ${failed}`)
        return answer as Request
      },
    }
  }
  return { road, db: books.db, at, login }
}

/** Opens an empty company with a customer and a product, of which 30 are in stock. */
export async function aCompany(asked?: Parameters<typeof openOwn>[0]) {
  const own = await openOwn(asked)
  const { db } = own
  const pc = await own.login()
  await db.insert('org_mas', { org_name: 'Meena Textiles', comp_inv: 'COMP', ownership_type: '1', state_code: 29 })
  await db.insert('prod_mas', { prod_name: 'Saree', cgst: 9, sgst: 9 })
  await db.insert('prod_batch', { prod_id: 1, prod_price: 100 })
  await bookStock(db, 'entry', { prod_id: 1, qty: 30, cost: 60, day })
  const party = await db.insert('cus_mas', { cus_name: 'कावेरी', cus_cat: 0 })
  const sale = (qty: number, invNum: string, tax = 18) => {
    const sold = aSale(party, [[1, qty, 100]], null, tax)
    return { ...sold, bill: { ...sold.bill, invNum } }
  }
  const balances = async () =>
    Object.fromEntries(
      (await db.query<{ per_id: number; per_amt: number }>('SELECT per_id, per_amt FROM per_mas_trans WHERE per_amt <> 0')).map(row => [
        row.per_id,
        row.per_amt,
      ]),
    )
  return { ...own, ...pc, party, sale, balances, stock: () => stockOf(db, 1, day) }
}

/** Returns the same company for `openScreen`. */
export const asCloud = ({ road, db }: Awaited<ReturnType<typeof openOwn>>) => ({ road, books: () => db, close: async () => {} }) as unknown as PracticeCloud
