// What binds this PC to a company and a user: a small database in the user-data folder.
import { existsSync, mkdirSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { whenFree } from '../../shell/files.ts'
import type { OpenClient } from '../../toolkit/rules/consoles.ts'

export interface LoggedIn {
  user_id: number
  user_type: number
  desk_auth_key: string
}

export type Session = ReturnType<typeof openSession>

/** Returns functions that read and change which company and user this PC is logged in for. All is stored in a database in `folder`. */
export function openSession(folder: string) {
  const { store, keptAs } = openStore(join(folder, 'database'))
  const listeners: (() => void)[] = []
  const user = store.prepare('SELECT user_id, user_type, desk_auth_key FROM user_mas WHERE login_stat = 1')
  const database = store.prepare('SELECT db_name FROM user_mas WHERE login_stat = 1')
  const code = store.prepare('SELECT secure_code FROM website')
  const client = store.prepare('SELECT secure_code FROM support_mode')
  let openClient: OpenClient | null = null

  /** Every change of who is logged in is one transaction; everything remembered about the former company goes with it. */
  const change =
    <Args extends unknown[]>(work: (...args: Args) => void) =>
    (...args: Args) => {
      store.transaction(() => work(...args))()
      for (const listener of listeners) listener()
    }
  const setCode = (secureCode: string) => {
    store.exec('DELETE FROM website')
    store.prepare('INSERT INTO website (secure_code) VALUES (?)').run(secureCode)
  }
  /** `db_name`: the company's own database, where it has one. */
  const setUser = ({ user_id, user_type, desk_auth_key, db_name }: LoggedIn & { db_name?: string }, secureCode: string, login_stat = 1) => {
    store.exec('DELETE FROM user_mas')
    store
      .prepare('INSERT INTO user_mas (user_id, user_type, desk_auth_key, db_name, login_stat) VALUES (?, ?, ?, ?, ?)')
      .run(user_id, user_type, desk_auth_key, db_name ?? secureCode, login_stat)
  }
  const getSecureCode = () => (code.get() as { secure_code: string } | undefined)?.secure_code || null
  const getUserDetails = () => (user.get() as LoggedIn | undefined) ?? null

  return {
    /** Where a damaged store was put aside, when that happened at this start. */
    keptAs,
    getSecureCode,
    getUserDetails,
    /** True when somebody is logged in. A store that can't be read counts as no login, so that Nivra opens all the same. */
    checkLocalLogin() {
      try {
        return user.get() !== undefined
      } catch (error) {
        console.error(error)
        return false
      }
    },
    /** The client company that a console has opened on this PC. */
    getClient: () => openClient,

    setSecureCode: change(setCode),
    login: change((who: LoggedIn & { db_name?: string }) => {
      setUser(who, getSecureCode()!)
      store.exec('DELETE FROM support_mode') // this login is the user's own, whatever a console had opened before
      openClient = null
    }),
    /** Stores what the server says of a login, unless another login has taken its place meanwhile. */
    refresh: change((asked: LoggedIn & { secure_code: string | null }, now: LoggedIn & { stat: number }) => {
      const isSame = getUserDetails()?.desk_auth_key === asked.desk_auth_key && getSecureCode() === asked.secure_code
      if (isSame) setUser({ ...now, ...(database.get() as { db_name: string }) }, asked.secure_code!, now.stat)
    }),
    logout: change(() => store.exec('UPDATE user_mas SET login_stat = 0')),
    enterClient: change((who: LoggedIn, entered: OpenClient) => {
      setCode(entered.secure_code)
      setUser(who, entered.secure_code)
      store.exec('DELETE FROM support_mode')
      store.prepare('INSERT INTO support_mode (secure_code, entered_at) VALUES (?, ?)').run(entered.secure_code, new Date().toISOString())
      openClient = entered
    }),
    /** Opens the client again that was open when Nivra ended. Before this, its login must not be used. */
    resumeClient: change((known: OpenClient) => {
      if ((client.get() as { secure_code: string } | undefined)?.secure_code === known.secure_code) openClient = known
    }),
    /** Ends the login of an open client. A user's own login stays. */
    leaveClient: change(() => {
      if (client.get()) store.exec('DELETE FROM user_mas; DELETE FROM support_mode')
      openClient = null
    }),

    onChange: (listener: () => void) => void listeners.push(listener),
    close: () => void store.close(),
  }
}

class Damaged extends Error {}

/**
 * Opens the store in `folder`. A damaged one is put aside, and a new one takes its place. One that only can't be opened now stays where it is: Nivra goes on
 * without it, and a login lasts until Nivra closes.
 */
function openStore(folder: string) {
  const file = join(folder, 'local1.db')
  try {
    mkdirSync(folder, { recursive: true })
    return { store: prepared(file), keptAs: null }
  } catch (error) {
    console.error(file, error)
    const isDamaged = error instanceof Damaged || /^SQLITE_(NOTADB|CORRUPT)/.test((error as { code?: string }).code ?? '')
    if (!isDamaged) return { store: prepared(''), keptAs: null }
    const keptAs = join(folder, `local1-damaged-${Date.now()}.db`)
    whenFree(() => renameSync(file, keptAs))
    if (existsSync(`${file}-journal`)) whenFree(() => renameSync(`${file}-journal`, `${keptAs}-journal`)) // it would be played into the new store
    return { store: prepared(file), keptAs }
  }
}

function prepared(file: string) {
  const store = new Database(file)
  try {
    const check = store.pragma('quick_check', { simple: true })
    if (check !== 'ok') throw new Damaged(String(check))
    store.exec(`
      BEGIN;
      CREATE TABLE IF NOT EXISTS website (secure_code TEXT);
      CREATE TABLE IF NOT EXISTS user_mas (user_id INTEGER, user_type INTEGER, desk_auth_key TEXT, db_name TEXT, login_stat INTEGER);
      CREATE TABLE IF NOT EXISTS support_mode (secure_code TEXT, entered_at TEXT);
      COMMIT`) // as one change a new PC writes it to the disk once, not three times
    return store
  } catch (error) {
    store.close()
    throw error
  }
}
