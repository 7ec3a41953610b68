// Gives a user a new password, for `npm run database -- user NAME`. It is typed, or comes from a pipe.
import { createInterface } from 'node:readline'
import { Writable } from 'node:stream'
import type { Database } from '../../books/database.ts'
import { passwordFault } from '../../organisation/rules/user.ts'
import { setPassword } from './login.ts'

type Input = NodeJS.ReadableStream & { isTTY?: boolean }

/**
 * Asks for a user's new password in the terminal, and saves it. Adds the user when nobody has this name. Returns false when no password was entered. Throws
 * when the password isn't allowed. `hasEmail`: also asks for the address that gets his one-time passwords. `say`: prints a text.
 */
export async function changeUser(db: Database, username: string, hasEmail: boolean, { input, say }: { input: Input; say: (text: string) => unknown }) {
  let isHidden = false
  const output = new Writable({
    write(text, _encoding, done) {
      if (!isHidden) say(String(text))
      done()
    },
  })
  const terminal = createInterface({ input, output, terminal: input.isTTY })
  const lines = terminal[Symbol.asyncIterator]() // keeps lines that arrive before they are asked for
  async function answerTo(question: string, isSecret = false) {
    terminal.setPrompt(question)
    terminal.prompt()
    isHidden = isSecret
    const { value = '' } = await lines.next()
    isHidden = false
    if (isSecret) say('\n')
    return String(value)
  }
  try {
    const password = await answerTo(`The new password of ${username}: `, true)
    if (!password) return false
    const fault = passwordFault(password)
    if (fault) throw new Error(fault)
    const email = hasEmail ? await answerTo('Where one-time passwords go (nothing keeps the address): ') : ''
    await setPassword(db, username, password, email.trim())
    return true
  } finally {
    terminal.close()
  }
}
