// Nivra for a company that keeps its books in a database of its own: `npm run database`.
import { join } from 'node:path'
import { createInterface } from 'node:readline/promises'
import { Writable } from 'node:stream'
import { companiesServer } from './direct/server/companies.ts'
import { setPassword } from './direct/server/login.ts'
import { postFor } from './direct/server/mail.ts'
import { openOwn } from './direct/server/open.ts'
import { openTables, ownServer } from './direct/server/own-server.ts'
import { databaseSettings, type Settings } from './direct/server/settings.ts'
import { runProgram } from './program.ts'
import { openDesktop } from './shell/desktop/desktop.ts'
import { endWith, openFolder, userFolder } from './shell/folder.ts'

// Apart from what a company with a cloud leaves on this PC.
const folder = join(userFolder(), 'database')
const [what, name, code = ''] = process.argv.slice(2)
const settings = databaseSettings(folder, openDesktop(folder).secrets)

/** What can't be read is said by the login of a single company. */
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
async function changeUser(username: string) {
  await openFolder(folder)
  const isOneOfSeveral = settings.profile() === 'companies'
  if (isOneOfSeveral && !settings.knows(code)) throw new Error(`Whose user is it? npm run database -- user ${username} CODE`)
  const { books } = await openOwn(await (isOneOfSeveral ? settings.of(code) : settings.own()))
  await openTables(books)
  let isHidden = false
  const output = new Writable({
    write(text, _encoding, done) {
      if (!isHidden) process.stderr.write(text)
      done()
    },
  })
  const terminal = createInterface({ input: process.stdin, output, terminal: process.stdin.isTTY })
  const typed = terminal.question(`The new password of ${username}: `)
  isHidden = true // what is typed now
  const password = await typed
  isHidden = false
  console.error()
  const email = isOneOfSeveral && password ? await terminal.question('Where one-time passwords go (nothing keeps the address): ') : ''
  terminal.close()
  if (password) await setPassword(books.db, username, password, email.trim())
  console.log(password ? `${username} can log in now.` : 'Nothing was changed.')
  await books.close()
}

if (what === 'user' && name)
  changeUser(name).then(
    () => process.exit(),
    ({ message }) => {
      console.error(message)
      process.exit(1)
    },
  )
else {
  const outside = { post: postFor(settings, join(folder, 'letters')) }
  const server = severalCompanies()
    ? companiesServer({ knows: settings.knows, open: async code => openOne(await settings.of(code), code) }, outside)
    : ownServer(async () => openOne(await settings.own()), outside)
  runProgram({ folder, login: severalCompanies() ? 'login' : 'index', server: () => server }).then(() => process.exit(), endWith)
}
