// `database.json` in the user-data folder: which database is the company's. People fill it in; the password in it is sealed from the first start on.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { jsonFile } from '../../core/host/json-file.ts'
import type { Secrets } from '../../shell/desktop/secrets.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import { type Profile, profiles } from './profile.ts'

interface Kept {
  /** "books.example.com", or with its port "192.168.1.10:3307". */
  server: string
  database: string
  user: string
  /** As it was typed, or sealed. */
  password: string | { sealed: string }
  /** Whose ways the company goes on with; "first" where nothing is said. */
  profile?: string
}
export interface Settings {
  host: string
  port: number
  database: string
  user: string
  password: string
  profile: Profile
}

const empty: Kept = { server: '', database: '', user: '', password: '' }

const isProfile = (name: string): name is Profile => (profiles as readonly string[]).includes(name)

export function databaseSettings(folder: string, secrets: Secrets) {
  const path = join(folder, 'database.json')
  const file = jsonFile<Kept>(path, ({ server, database, user }) => [server, database, user].every(field => typeof field === 'string'), 2)

  /** Read anew each time: whoever has just filled it in needn't start Nivra again. */
  return async (): Promise<Settings> => {
    if (!existsSync(path)) file.write(empty)
    const kept = file.read()
    if (!kept) throw new Refusal(`${path} can't be read. It needs "server", "database", "user" and "password".`)
    const missing = (['server', 'database', 'user'] as const).filter(field => !kept[field].trim())
    if (missing.length > 0) throw new Refusal(`Nivra doesn't know the company's database yet: enter ${missing.join(', ')} and password in ${path}.`)
    const profile = kept.profile?.trim() || 'first'
    if (!isProfile(profile)) throw new Refusal(`${path} has a profile that Nivra doesn't know: ${profile}. It can be ${profiles.join(' or ')}.`)
    const { password } = kept
    const [host, port] = kept.server.trim().split(':')
    const at = { host: host!, port: Number(port) || 3306, database: kept.database.trim(), user: kept.user.trim(), profile }
    if (typeof password === 'object' && password) {
      const opened = await secrets.unseal(Buffer.from(String(password.sealed), 'base64'))
      if (opened === null) throw new Refusal(`The password in ${path} was sealed on another PC, or for another user. Enter it there again.`)
      return { ...at, password: opened }
    }
    const sealed = password && (await secrets.seal(String(password)))
    if (sealed) file.write({ ...kept, password: { sealed: sealed.toString('base64') } })
    return { ...at, password: String(password ?? '') }
  }
}
