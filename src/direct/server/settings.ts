// Reads `database.json` in the user-data folder, which names the company's database, or those of several companies. People fill it in; its passwords are sealed
// at the first start.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { jsonFile } from '../../core/host/json-file.ts'
import type { Secrets } from '../../shell/desktop/secrets.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import { type Profile, profiles } from './profile.ts'

interface Account {
  /** "books.example.com", or with its port "192.168.1.10:3307". */
  server: string
  /** Missing where a mail server needs no login. */
  user?: string
  /** The password as it was typed, or sealed. */
  password?: string | { sealed: string }
}
interface Access extends Account {
  user: string
  database: string
}
interface Company extends Access {
  name: string
  /** The code that users type: six letters and digits. */
  code: string
}
interface Mail extends Account {
  /** The sender: "books@example.com". */
  from: string
}
interface Kept extends Access {
  /** The kind of program whose ways the company continues; "first" when this is missing. */
  profile?: string
  /** The companies of the profile "companies", which has no other database. */
  companies?: Company[]
  mail?: Mail
}

export interface Settings {
  host: string
  port: number
  database: string
  user: string
  password: string
  profile: Profile
}
export interface MailSettings {
  host: string
  port: number
  user: string
  password: string
  from: string
}

const empty: Access = { server: '', database: '', user: '', password: '' }
/** The codes of the companies; the first six are to be filled in. */
const codes = ['', '', '', '', '', '', 'TEST07', 'TEST08', 'TEST09', 'TEST10', 'TEST11', 'TEST12', 'TEST13', 'TEST14', 'TEST15', 'ADMINS']
const rows = (): Company[] => codes.map((code, place) => ({ name: place ? `db${place + 1}` : 'db', code, ...empty }))

const isProfile = (name: string): name is Profile => (profiles as readonly string[]).includes(name)
const isAccess = (found: object | undefined) => ['server', 'database', 'user'].every(field => typeof (found as Record<string, unknown>)?.[field] === 'string')
const isWhole = ({ profile, companies, ...own }: Kept) =>
  profile === 'companies' ? companies === undefined || (Array.isArray(companies) && companies.every(isAccess)) : isAccess(own)

/**
 * Returns functions that read the settings in `database.json`. `onlyCompany`: how to reach the company's database. `companyWith`: the same for one of several
 * companies. `mail`: the mail server, or null. Creates the file in `folder` when it is missing, and encrypts the passwords in it.
 */
export function databaseSettings(folder: string, secrets: Secrets) {
  const path = join(folder, 'database.json')
  const file = jsonFile<Kept>(path, isWhole, 2)

  /** Reads the file at each use, so that nobody must start Nivra again after filling it in. */
  function read() {
    if (!existsSync(path)) file.write(empty)
    const kept = file.read()
    if (!kept) throw new Refusal(`${path} can't be read. It needs "server", "database", "user" and "password".`)
    const profile = kept.profile?.trim() || 'first'
    if (!isProfile(profile)) throw new Refusal(`${path} has a profile that Nivra doesn't know: ${profile}. It can be ${profiles.join(', ')}.`)
    if (profile === 'companies' && !kept.companies) file.write({ ...kept, companies: rows() })
    return { ...kept, profile }
  }

  const hasMail = () => Boolean(read().mail?.server)

  /** Returns the account that `find` picks, with its password as text. A password that was typed is sealed in the file. */
  async function opened(find: (kept: Kept) => Account | undefined) {
    const { server, user = '', password } = find(read())!
    const [host, port] = server.trim().split(':')
    const at = { host: host!, port: Number(port) || 0, user: user.trim() }
    if (typeof password === 'object' && password) {
      const text = await secrets.unseal(Buffer.from(password.sealed, 'base64'))
      if (text === null) throw new Refusal(`The password in ${path} was sealed on another PC, or for another user. Enter it there again.`)
      return { ...at, password: text }
    }
    const sealed = password && (await secrets.seal(password))
    const now = sealed && file.read()
    if (now) {
      find(now)!.password = { sealed: sealed.toString('base64') }
      file.write(now)
    }
    return { ...at, password: password ?? '' }
  }

  async function access(find: (kept: Kept) => Access | undefined, whose: string): Promise<Settings> {
    const kept = read()
    const own = find(kept)!
    const missing = (['server', 'database', 'user'] as const).filter(field => !own[field].trim())
    if (missing.length > 0) throw new Refusal(`Nivra doesn't know ${whose} database yet: enter ${missing.join(', ')} and password in ${path}.`)
    const { port, ...at } = await opened(find)
    return { ...at, port: port || 3306, database: own.database.trim(), profile: kept.profile }
  }

  /** Returns the sender of mails, who is also asked for help. This doesn't need the password. */
  function sender() {
    const { mail } = read()
    return (mail?.server && (mail.from || mail.user)) || ''
  }

  const company = (code: string) => read().companies?.findIndex(row => code !== '' && row.code === code) ?? -1

  return {
    profile: () => read().profile,
    /** Returns the access to the company's database. Throws when the file lacks a part of it. */
    async onlyCompany() {
      if (read().profile === 'companies') throw new Refusal('Nivra looks after several companies now. Close it, and open it again.')
      return access(kept => kept, "the company's")
    },
    /** True when a company has this code, with the same capital letters. */
    knows: (code: string) => company(code) >= 0,
    /** The same for the company with this code, which must be known: ask `knows` first. */
    async companyWith(code: string) {
      const place = company(code)
      return { ...(await access(kept => kept.companies![place], `the ${code}`)), name: read().companies![place]!.name }
    },
    hasMail,
    /** Returns the account for mails; null where they are kept as files. */
    async mail(): Promise<MailSettings | null> {
      return hasMail() ? { ...(await opened(kept => kept.mail)), from: sender() } : null
    },
    sender,
  }
}
export type DatabaseSettings = ReturnType<typeof databaseSettings>
