// A company's own database for a test: on MariaDB where there is one, else on SQLite.
import { inject, onTestFinished } from 'vitest'
import type { PracticeCloud } from '../../../practice-cloud/cloud.ts'
import { newDatabase } from '../../../practice-cloud/test/mariadb.ts'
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

/** Of every user that a test makes. */
export const password = 'Monsoon 26'

/** `fill` puts into the database what was there before Nivra. `on` is the folder of a server; without one the books are on SQLite. */
export async function openOwn({ fill = async (_at: Parameters<typeof openDatabase>[0]) => {}, on = inject('mariadb') } = {}) {
  const at = on ? await newDatabase(on) : undefined
  if (at) await fill(at)
  const books = at ? await openDatabase(at) : openBooks(':memory:')
  const road = ownServer(async () => ({ books, code: 'OWN' }))
  onTestFinished(road.close)
  const fault = await road.fault!()
  if (fault) throw new Error(fault)
  /** Another PC, and the user that this makes: it asks as screens do, and saves as the host does. */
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

/** The same for `openScreen`. */
export const asCloud = ({ road, db }: Awaited<ReturnType<typeof openOwn>>) =>
  ({ base: road.base, road, books: () => db, close: async () => {} }) as unknown as PracticeCloud
