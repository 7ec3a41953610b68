// Opens the company's own database, if its server is new enough.
import type { RowDataPacket } from 'mysql2/promise'
import { openDatabase } from '../../server/mysql.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import type { Opened } from './own-server.ts'
import type { Settings } from './settings.ts'

/** The oldest versions that understand the queries of the books. */
const oldest = { MariaDB: [10, 2], MySQL: [8, 0] } as const

/** Returns the message for the user when the database server is too old, else null. `version`: such as "10.11.6-MariaDB-1:10.11.6" or "8.0.36". */
export function whyTooOld(version: string) {
  const kind = /mariadb/i.test(version) ? 'MariaDB' : 'MySQL'
  const [major = 0, minor = 0] = version
    .replace(/^5\.5\.5-(?=\d+\.\d+\.\d+-MariaDB)/i, '')
    .split('.')
    .map(part => Number.parseInt(part, 10))
  const [needed, least] = oldest[kind]
  const isOld = major < needed || (major === needed && minor < least)
  return isOld ? `The company’s database runs on ${kind} ${major}.${minor}. Nivra needs MySQL 8 or MariaDB 10.2, or a newer one.` : null
}

/** Opens the company's own database. The returned `code` is the database's name. Throws a `Refusal` when the database server is too old. */
export async function openOwn({ profile, host, port, database, user, password }: Settings): Promise<Opened> {
  const books = await openDatabase({ host, port, database, user, password, connectTimeout: 5000 })
  try {
    const [server] = await books.db.query<RowDataPacket>('SELECT VERSION() AS version')
    const fault = whyTooOld(server!.version)
    if (fault) throw new Refusal(fault)
    return { books, code: database, profile }
  } catch (error) {
    await books.close()
    throw error
  }
}
