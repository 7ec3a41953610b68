// Answers the requests of companies, each from its own books: who may ask for what, and wholly or not at all.
import type { Database } from '../books/database.ts'
import { YearLocked } from '../books/years.ts'
import { type ApiReply, joined, Refusal } from '../toolkit/rules/operations.ts'
import { type At, isText, noteOf, type Request, refuse, type Subsystem, type User } from './answers.ts'
import { watched } from './history.ts'
import type { Books } from './records.ts'
import { isPaused } from './shop-network.ts'
import { addTables } from './tables.ts'

/** What answers reach beyond the books. */
export type Outside = Omit<At, 'db' | 'user' | 'code'>

export function openServer<More = unknown>(subsystems: Subsystem<More>[]) {
  for (const { tables } of subsystems) addTables(tables)
  const open = joined(...subsystems.map(subsystem => subsystem.open ?? {}))
  const answers = joined(...subsystems.map(subsystem => subsystem.answers))
  const first = joined(...subsystems.map(subsystem => subsystem.first ?? {}))
  const only = Object.assign({}, ...subsystems.map(subsystem => subsystem.only)) as NonNullable<Subsystem['only']>

  return {
    endpoints: [open, answers].flatMap(table => Object.keys(table)),

    /** Gives a company the tables that it lacks, with their first rows; `then` puts more into new ones. Books of an earlier Nivra go on. */
    furnish: (books: Books, then = async (_db: Database, _isNew: (table: string) => boolean) => {}) =>
      books.db.transaction(async db => {
        const made = new Set<string>()
        for (const { tables, indexes } of subsystems) for (const table of await books.createTables(tables, indexes)) made.add(table)
        for (const [table, fill] of Object.entries(first)) if (made.has(table)) await fill(db)
        await then(db, table => made.has(table))
      }),

    /** Answers a request from the books of its company. */
    async answer(books: Books | undefined, endpoint: string, request: Request, outside: Outside & More): Promise<ApiReply> {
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
    },
  }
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
