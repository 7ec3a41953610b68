// Nivra for a company that keeps its books in a database of its own: `npm run database`.
import { join } from 'node:path'
import { createInterface } from 'node:readline/promises'
import { setPassword } from './direct/server/login.ts'
import { openOwn } from './direct/server/open.ts'
import { furnish, ownServer } from './direct/server/own-server.ts'
import { databaseSettings } from './direct/server/settings.ts'
import { runProgram } from './program.ts'
import { openDesktop } from './shell/desktop/desktop.ts'
import { endWith, openFolder, userFolder } from './shell/folder.ts'

// Apart from what a company with a cloud leaves on this PC.
const folder = join(userFolder(), 'database')
const [what, name] = process.argv.slice(2)

/** Asks for the password of a user; a new name becomes a user. */
async function changeUser(username: string) {
  const settings = databaseSettings(await openFolder(folder), openDesktop(folder).secrets)
  const { books } = await openOwn(await settings())
  await furnish(books)
  const terminal = createInterface({ input: process.stdin, output: process.stderr })
  const password = await terminal.question(`The new password of ${username}: `)
  terminal.close()
  if (password) await setPassword(books.db, username, password)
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
else
  runProgram({
    folder,
    login: 'index',
    server(desktop) {
      const settings = databaseSettings(folder, desktop.secrets)
      return ownServer(async () => openOwn(await settings()))
    },
  }).then(() => process.exit(), endWith)
