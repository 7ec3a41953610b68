import { once } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { setTimeout } from 'node:timers/promises'
import { expect, inject, onTestFinished, test } from 'vitest'
import { openDatabase } from '../../src/server/mysql.ts'
import type { Books } from '../../src/server/records.ts'
import { columns } from '../../src/server/tables.ts'
import { today } from '../../src/toolkit/rules/calendar.ts'
import { disagreements } from '../agree/disagreements.ts'
import { answer, furnish } from '../server.ts'
import { newDatabase } from './mariadb.ts'

test.skipIf(!inject('mariadb'))(
  'a company can begin on MySQL; PCs that bill at the same moment get different numbers, and older books get new columns',
  async () => {
    const at = await newDatabase(inject('mariadb'))
    const [till, other] = [await openDatabase(at), await openDatabase(at)]
    await furnish(till)
    await till.db.insert('user_mas', { user_type: 1, desk_auth_key: 'till' })

    const totals = { discount: 0, subtotal: 0, cgst: 0, sgst: 0, grandTotal: 0 }
    const request = { user_id: 1, desk_auth_key: 'till', data: { customerId: 1000, invDate: today(new Date()), salesType: 0, items: [], totals } }
    const bill = (books: Books) => answer(books, 'generateInvoice_desk', request, { base: '', send: () => {}, newOtp: () => '', exchange: books.db })
    await Promise.all([till, other, till, other].map(bill))
    const numbers = await till.db.query<{ inv_num: string }>('SELECT inv_num FROM bill_mas ORDER BY inv_num')
    expect(numbers.map(({ inv_num }) => inv_num.split('/').at(-1))).toEqual(['1', '2', '3', '4'])
    expect(await disagreements(till.db)).toEqual([])
    const [turn] = await till.db.transaction(db => db.query('SELECT IS_USED_LOCK(MD5(DATABASE())) = CONNECTION_ID() AS mine')) // as PCs with an earlier Nivra take it
    expect(turn).toEqual({ mine: 1 })

    await other.createTables({ bill_mas: columns({ whole: 'tables', text: 'waiter' }) }, { bill_mas: ['waiter'] })
    expect(await other.db.find<object>('bill_mas', { id: 1, waiter: '' })).toMatchObject([{ tables: 0 }])
    await till.close()
    await other.close()
  },
)

/**
 * A router between a PC and its database. After a restart it has lost all connections: each ends when something is next sent on it. `fall`: the server has no
 * power until then.
 */
async function aRouter(socketPath: string) {
  const known = new Set<() => void>()
  const pcs = new Set<Socket>()
  let isDark = false
  const router = createServer(pc => {
    if (isDark) return
    pcs.add(pc)
    const server = connect(socketPath)
    for (const end of [pc, server]) end.on('error', () => {})
    pc.pipe(server).pipe(pc)
    known.add(() => {
      pc.unpipe()
      server.destroy()
      pc.on('data', () => pc.resetAndDestroy()).resume()
    })
  }).listen(0, '127.0.0.1')
  await once(router, 'listening')
  onTestFinished(() => void router.close())
  const restart = () => {
    for (const forget of known) forget()
    known.clear()
    isDark = false
  }
  const fall = () => {
    for (const pc of pcs) pc.unpipe()
    isDark = true
  }
  return { restart, fall, host: '127.0.0.1', port: (router.address() as AddressInfo).port }
}

test.skipIf(!inject('mariadb'))(
  'after a break of the network the first read and the first save work, also when the server’s power went during a save',
  async () => {
    const { socketPath, ...at } = await newDatabase(inject('mariadb'))
    const { restart, fall, ...router } = await aRouter(socketPath)
    const { db, createTables, close } = await openDatabase({ ...at, ...router, idleTimeout: 300, connectTimeout: 500 }) // shorter than usual, to save time
    await createTables({ tea: columns({ text: 'name' }) })
    await Promise.all(Array.from({ length: 10 }, () => db.query('SELECT SLEEP(0.1)')))
    restart()
    await setTimeout(1500)
    expect(await db.query('SELECT name FROM tea')).toEqual([])
    expect(await db.transaction(db => db.insert<object>('tea', { name: 'Assam' }))).toBe(1)

    const saves = ['Nilgiri', 'Darjeeling'].map(name =>
      db.transaction(async db => {
        fall()
        await db.insert<object>('tea', { name })
      }),
    )
    expect(await Promise.allSettled(saves)).toMatchObject(saves.map(() => ({ status: 'rejected', reason: { code: 'ETIMEDOUT' } })))
    restart()
    expect(await db.transaction(db => db.insert<object>('tea', { name: 'Assam' }))).toBe(2)
    await close()
  },
)
