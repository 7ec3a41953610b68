// Copies of large answers, kept on this PC for each company. Pages show them at once, while the server's answer is still on its way.
import { existsSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { Host } from '../../core/host/host.ts'
import { fileName, writeWhole } from '../../core/host/json-file.ts'
import { deleteQuietly, whenFree } from '../../shell/files.ts'
import { Refusal } from '../rules/operations.ts'

/** Answers whose copies are deleted when another login follows. All others, such as catalogues, stay for the next shift. */
const ofOneLogin = ['getDayBook']

const filesIn = (folder: string) => (existsSync(folder) ? readdirSync(folder).map(name => join(folder, name)) : [])

/**
 * Returns the function `copyOf(key)`. Its result has functions to read, replace and delete this PC's copy of an answer. `read` returns compressed bytes, or
 * null without a copy. `copyOf` throws while no company is open.
 */
export function openCopies({ folder, session }: Pick<Host, 'folder' | 'session'>) {
  const [ofCompanies, ofLogins] = [join(folder, 'read-cache'), join(folder, 'login-cache')]
  const login = () => join(ofLogins, fileName(JSON.stringify([session.getSecureCode(), session.getUserDetails()])))
  function place(key: string) {
    const company = session.getSecureCode()
    if (!company) throw new Refusal('No company is open')
    return ofOneLogin.includes(key) ? `${login()}-${fileName(key)}.gz` : join(ofCompanies, fileName(company), `${fileName(key)}.gz`)
  }

  /** Deletes the copies of other logins. The session also reports a change when the same login was only checked again. */
  const endOthers = () => {
    for (const file of filesIn(ofLogins)) if (!file.startsWith(login())) void deleteQuietly(file)
  }
  session.onChange(endOthers)
  endOthers()
  // Earlier versions kept them among the others.
  for (const company of filesIn(ofCompanies)) for (const key of ofOneLogin) void deleteQuietly(join(company, `${fileName(key)}.gz`))

  /** The copy belongs to the company and the login that ask now, also when another user is logged in before their answer comes. */
  return function copyOf(key: string) {
    const file = place(key)
    const endsWithLogin = ofOneLogin.includes(key)
    return {
      /** Returns the copy's bytes; null without a copy or a login. */
      read: () => (session.getUserDetails() && existsSync(file) ? readFileSync(file) : null),
      /** Replaces the copy, unless its login has ended. */
      write(bytes: Uint8Array) {
        if (!endsWithLogin || file === place(key)) writeWhole(file, bytes)
      },
      /** When the copy was written, as milliseconds; undefined without a copy. */
      since: () => (existsSync(file) ? statSync(file).mtimeMs : undefined),
      remove: () => whenFree(() => rmSync(file, { force: true })),
      /** Deletes a copy of this login alone, after the server has refused its user the answer. */
      removeOfLogin() {
        if (endsWithLogin) void deleteQuietly(file)
      },
    }
  }
}
