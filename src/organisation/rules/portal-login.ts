// The company's logins to the portals for e-way bills and e-invoices. The server keeps the passwords; this PC gets only the user names.

/** Sent instead of a password, to use the login that the server keeps. */
export const storedLogin = '__NIVRA_SAVED__'

export interface StoredLogin {
  saved: boolean
  username: string
}
/** The e-way bill portal, or the e-invoice portal. */
export type LoginKind = 'ewb' | 'einv'
/** The stored logins of an organisation; null for a portal without one. */
export type ToldLogin = { org_id?: number } & Record<LoginKind, StoredLogin | null>
export type LoginRow = Partial<ToldLogin>

/** Stores a login, uses the e-way bill login for e-invoices too, or removes a login. */
type Change = { username: string; password: string } | { same_as_ewb: true } | { clear: true }
export type LoginChanges = Partial<Record<LoginKind, Change>>

/** Returns the user name of the first stored login to this portal; undefined when there is none. */
export const storedUserName = (rows: readonly LoginRow[], kind: LoginKind) => rows.find(row => row[kind]?.saved)?.[kind]?.username

/** The logins in the form. `same`: e-invoices use the e-way bill login. */
export interface Typed {
  ewb: { username: string; password: string }
  einv: { username: string; password: string }
  same: boolean
}

/** What is missing in the form: the message, and the box where it must be typed. */
export interface Missing {
  title: string
  kind: LoginKind
  field: 'username' | 'password'
}

/**
 * Returns the typed portal logins that must be saved, or what is missing. `same`: true when e-invoices use the login for e-way bills. `stored`: the saved
 * logins. If a password box is empty, the saved password stays.
 */
export function loginChanges({ ewb, einv, same }: Typed, stored: LoginRow = {}): LoginChanges | Missing {
  const changes: LoginChanges = {}
  const typed = ({ username, password }: Typed['ewb']) => username !== '' || password !== ''
  if (typed(ewb)) {
    if (!ewb.username) return { title: 'E-Way Bill username is required', kind: 'ewb', field: 'username' }
    if (!ewb.password && !stored.ewb?.saved) return { title: 'Enter the E-Way Bill password', kind: 'ewb', field: 'password' }
    changes.ewb = ewb
  }
  if (same) {
    if (changes.ewb || stored.ewb?.saved) changes.einv = { same_as_ewb: true }
  } else if (typed(einv)) {
    if (!einv.username) return { title: 'E-Invoice username is required', kind: 'einv', field: 'username' }
    if (!einv.password && !stored.einv?.saved) return { title: 'Enter the E-Invoice password', kind: 'einv', field: 'password' }
    changes.einv = einv
  }
  return changes.ewb || changes.einv ? changes : { title: 'Enter a username and password to save', kind: 'ewb', field: 'username' }
}
