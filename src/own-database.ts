// Nivra for a company that keeps its books in a database of its own: `npm run database`.
import { join } from 'node:path'
import { changeUser } from './direct/server/change-user.ts'
import { companiesServer } from './direct/server/companies.ts'
import { postFor } from './direct/server/mail.ts'
import { openOwn } from './direct/server/open.ts'
import { openTables, ownServer } from './direct/server/own-server.ts'
import { databaseSettings, type Settings } from './direct/server/settings.ts'
import { runProgram } from './program.ts'
import { openDesktop } from './shell/desktop/desktop.ts'
import { endWith, openFolder, userFolder } from './shell/folder.ts'

// A folder of its own, apart from what a company with a cloud leaves on this PC.
const folder = join(userFolder(), 'database')
const [what, name, code = ''] = process.argv.slice(2)
const settings = databaseSettings(folder, openDesktop(folder).secrets)

/** True when this PC opens several companies. When the settings can't be read it is false, and the login of a single company says so. */
function severalCompanies() {
  try {
    return settings.profile() === 'companies'
  } catch {
    return false
  }
}
async function openOne(at: Settings & { name?: string }, code = at.database) {
  return { ...(await openOwn(at)), code, name: at.name, support: settings.sender() }
}

/** Asks for the password of a user; a new name becomes a user. */
async function openUser(username: string) {
  await openFolder(folder)
  const isOneOfSeveral = settings.profile() === 'companies'
  if (isOneOfSeveral && !settings.knows(code)) throw new Error(`Whose user is it? npm run database -- user ${username} CODE`)
  const { books } = await openOwn(await (isOneOfSeveral ? settings.companyWith(code) : settings.onlyCompany()))
  await openTables(books)
  const isDone = await changeUser(books.db, username, isOneOfSeveral, { input: process.stdin, say: text => process.stderr.write(text) })
  console.log(isDone ? `${username} can log in now.` : 'Nothing was changed.')
  await books.close()
}

if (what === 'user' && name)
  openUser(name).then(
    () => process.exit(),
    ({ message }) => {
      console.error(message)
      process.exit(1)
    },
  )
else {
  const outside = postFor(settings, join(folder, 'letters'))
  const server = severalCompanies()
    ? companiesServer({ knows: settings.knows, open: async code => openOne(await settings.companyWith(code), code) }, outside)
    : ownServer(async () => openOne(await settings.onlyCompany()), outside)
  runProgram({ folder, login: severalCompanies() ? 'login' : 'index', server: () => server }).then(() => process.exit(), endWith)
}
