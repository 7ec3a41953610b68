// Opens Nivra with a practice company that has a database of its own: on MariaDB where this PC has one, else on SQLite. With `companies` all practice companies
// have one, and a one-time password follows the login.
import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { hashed } from '../src/core/host/password.ts'
import { companiesServer } from '../src/direct/server/companies.ts'
import { postFor } from '../src/direct/server/mail.ts'
import { ownServer } from '../src/direct/server/own-server.ts'
import { runProgram } from '../src/program.ts'
import { openDatabase } from '../src/server/mysql.ts'
import type { Books } from '../src/server/records.ts'
import { columns } from '../src/server/tables.ts'
import { endWith, openFolder, userFolder } from '../src/shell/folder.ts'
import { companies, openCompany } from './companies.ts'
import { practiceOtp, practicePassword, users } from './logins.ts'
import { copyRows, databaseIn, hasMariaDb, startMariaDb } from './mariadb.ts'
import { subsystems } from './server.ts'

const company = companies[0]!
const areSeveral = process.argv[2] === 'companies'
const folder = await openFolder(join(userFolder(), areSeveral ? 'practice-databases' : 'practice-database'))
const data = join(folder, 'mariadb')

/** This table is made last: when it is there, the database is complete. */
const whole = 'practice_filled'
/** Opens the practice company on MariaDB. The first time this copies all that it has. */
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
const onServer = hasMariaDb && !areSeveral
if (onServer) {
  if (!existsSync(data)) mkdirSync(data)
  end = startMariaDb(data, { keep: true })
}
const outside = { ...postFor({ mail: async () => null, hasMail: () => false }, join(folder, 'letters')), newOtp: () => practiceOtp }
const named = (code: string) => companies.find(company => company.code === code)
const several = () =>
  companiesServer(
    {
      knows: code => named(code) !== undefined,
      open: async code => ({ books: await openCompany(named(code)!, join(folder, 'books')), code, profile: 'companies', name: code.toLowerCase() }),
    },
    outside,
  )
const one = () => ownServer(async () => ({ books: await (onServer ? onMariaDb() : openCompany(company, join(folder, 'books'))), code: company.code }), outside)
const server = areSeveral ? several() : one()

process.env.NIVRA_SETTINGS_PASSWORD ??= hashed(practicePassword)
console.log(`
Nivra opens on a database of its own (${onServer ? 'MariaDB' : 'SQLite'}), without any cloud.

${areSeveral ? `  Companies  ${companies.map(({ code }) => code).join(', ')}\n` : ''}  User name  ${users[0]!.username}
  Password   ${practicePassword}
`)
runProgram({ folder, login: areSeveral ? 'login' : 'index', server: () => server })
  .then(server.close)
  .then(end)
  .then(() => process.exit(), endWith)
