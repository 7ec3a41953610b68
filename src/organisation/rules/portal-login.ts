// The company's logins to the portals for e-way bills and e-invoices. The server keeps them; this PC knows their user names.

/** Sent as the password, it stands for the login that the server keeps. */
export const storedLogin = '__NIVRA_SAVED__'

export interface StoredLogin {
  saved: boolean
  username: string
}
export type LoginKind = 'ewb' | 'einv'
/** One that isn't stored may be missing. */
export type ToldLogin = { org_id?: number } & Record<LoginKind, StoredLogin | null>
export type LoginRow = Partial<ToldLogin>

/** To store one, to use the first for both, or to take it away. */
type Change = { username: string; password: string } | { same_as_ewb: true } | { clear: true }
export type LoginChanges = Partial<Record<LoginKind, Change>>

/** The user name of the first that is stored. */
export const storedUserName = (rows: readonly LoginRow[], kind: LoginKind) => rows.find(row => row[kind]?.saved)?.[kind]?.username || undefined

export interface Typed {
  ewb: { username: string; password: string }
  einv: { username: string; password: string }
  same: boolean
}

/** What a save sends, or what is missing. An empty password keeps the stored one. */
export function changesOf({ ewb, einv, same }: Typed, stored: LoginRow = {}): LoginChanges | string {
  const changes: LoginChanges = {}
  const typed = ({ username, password }: Typed['ewb']) => username !== '' || password !== ''
  if (typed(ewb)) {
    if (!ewb.username) return 'E-Way Bill username is required'
    if (!ewb.password && !stored.ewb?.saved) return 'Enter the E-Way Bill password'
    changes.ewb = ewb
  }
  if (same) {
    if (changes.ewb || stored.ewb?.saved) changes.einv = { same_as_ewb: true }
  } else if (typed(einv)) {
    if (!einv.username) return 'E-Invoice username is required'
    if (!einv.password && !stored.einv?.saved) return 'Enter the E-Invoice password'
    changes.einv = einv
  }
  return changes.ewb || changes.einv ? changes : 'Enter a username and password to save'
}
