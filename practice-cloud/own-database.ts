// Opens Nivra with a practice company that keeps its books in a database of its own: on MariaDB where this PC has one, else on SQLite.
import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { ownServer } from '../src/direct/server/own-server.ts'
import { runProgram } from '../src/program.ts'
import { openDatabase } from '../src/server/mysql.ts'
import type { Books } from '../src/server/records.ts'
import { columns } from '../src/server/tables.ts'
import { endWith, openFolder, userFolder } from '../src/shell/folder.ts'
import { companies, openCompany } from './companies.ts'
import { practicePassword, users } from './logins.ts'
import { copyRows, databaseIn, hasMariaDb, startMariaDb } from './mariadb.ts'
import { subsystems } from './server.ts'

const company = companies[0]!
const folder = await openFolder(join(userFolder(), 'practice-database'))
const data = join(folder, 'mariadb')

/** Is there when all else is. */
const whole = 'practice_filled'
/** The first time it is filled with what the practice company has. */
async function onMariaDb(): Promise<Books> {
  const books = await openDatabase(await databaseIn(data, 'practice'))
  if ((await books.tables()).has(whole)) return books
  const sample = await openCompany(company)
  for (const { tables, indexes } of subsystems) await books.createTables(tables, indexes)
  for (const table of subsystems.flatMap(({ tables }) => Object.keys(tables))) {
    await books.db.remove(table, {})
    await copyRows(table, sample.db, books.db)
  }
  await sample.close()
  await books.createTables({ [whole]: columns({}) })
  return books
}

let end = async () => {}
if (hasMariaDb) {
  if (!existsSync(data)) mkdirSync(data)
  end = startMariaDb(data, { keep: true })
}
const server = ownServer(async () => ({ books: await (hasMariaDb ? onMariaDb() : openCompany(company, join(folder, 'books'))), code: company.code }))

console.log(`
Nivra opens on a database of its own (${hasMariaDb ? 'MariaDB' : 'SQLite'}), without any cloud.

  User name  ${users[0]!.username}
  Password   ${practicePassword}
`)
runProgram({ folder, login: 'index', server: () => server })
  .then(server.close)
  .then(end)
  .then(() => process.exit(), endWith)
