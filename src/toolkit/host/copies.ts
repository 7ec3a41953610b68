// Copies of heavy answers, which pages show at once, kept as they are sent. Each company has its own.
import { existsSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { Host } from '../../core/host/host.ts'
import { fileName, writeWhole } from '../../core/host/json-file.ts'
import { tidy, whenFree } from '../../shell/files.ts'
import { Refusal } from '../rules/operations.ts'

/** Catalogues are there for the next shift, too. These copies end with the login that read them. */
const ofOneLogin = ['getDayBook']

const filesIn = (folder: string) => (existsSync(folder) ? readdirSync(folder).map(name => join(folder, name)) : [])

export function openCopies({ folder, session }: Pick<Host, 'folder' | 'session'>) {
  const [ofCompanies, ofLogins] = [join(folder, 'read-cache'), join(folder, 'login-cache')]
  const login = () => join(ofLogins, fileName(JSON.stringify([session.getSecureCode(), session.getUserDetails()])))
  function place(key: string) {
    const company = session.getSecureCode()
    if (!company) throw new Refusal('No company is open')
    return ofOneLogin.includes(key) ? `${login()}-${fileName(key)}.gz` : join(ofCompanies, fileName(company), `${fileName(key)}.gz`)
  }

  /** The session also tells when the same login was only looked at again. */
  const endOthers = () => {
    for (const file of filesIn(ofLogins)) if (!file.startsWith(login())) void tidy(file)
  }
  session.onChange(endOthers)
  endOthers()
  // Earlier versions kept them among the others.
  for (const company of filesIn(ofCompanies)) for (const key of ofOneLogin) void tidy(join(company, `${fileName(key)}.gz`))

  /** The copy of the company and the login that ask, whoever is logged in when their answer comes. */
  return (key: string) => {
    const file = place(key)
    const endsWithLogin = ofOneLogin.includes(key)
    return {
      read: () => (session.getUserDetails() && existsSync(file) ? readFileSync(file) : null),
      write(bytes: Uint8Array) {
        if (!endsWithLogin || file === place(key)) writeWhole(file, bytes)
      },
      /** When it was kept. */
      since: () => (existsSync(file) ? statSync(file).mtimeMs : undefined),
      end: () => whenFree(() => rmSync(file, { force: true })),
      /** Whoever may not read it any more doesn't keep it either. */
      refused() {
        if (endsWithLogin) void tidy(file)
      },
    }
  }
}
