// How a server's subsystems are written: tables, first rows, and an answer for each endpoint.
import type { Database } from '../books/database.ts'
import type { HrRole } from '../hr/rules/roles.ts'
import { type ApiReply, Refusal } from '../toolkit/rules/operations.ts'
import type { Endpoint, Endpoints, Unknown } from './endpoints.ts'
import type { Table } from './tables.ts'

/** What nobody says more about. Requests come from outside in any case: a type is no check. */
export type Request = Unknown

/** What the server would send to people: mails and one-time passwords. */
export interface Letter {
  to: string
  subject: string
  text: string
  files?: { name: string; type: string; bytes: Uint8Array }[]
  /** The same with pictures, which it names as "cid:NAME". */
  html?: string
  pictures?: { name: string; type: string; bytes: Uint8Array }[]
  /** What was asked is done also when it can't be sent. */
  aside?: true
}

export interface User {
  id: number
  /** `LEFT` (`logins.ts`) of whoever has left. */
  user_type: number
  /** Who he is in HR; nothing of whom it doesn't let in. */
  role?: HrRole
  /** The employee that he is (0: none). */
  emp_id?: number
  /** As the audit trail calls them. */
  name?: string
}

/** How a company stands to its Shop Server: 0 it has none, 1 it is being set up, 2 it is live, 3 the cloud has taken over. */
export interface ShopServerState {
  status: 0 | 1 | 2 | 3
  connected: boolean
  server_name: string
  last_seen: string | null
  /** It may have one. */
  allowed?: boolean
}

/** Where a request is answered. */
export interface At {
  db: Database
  /** Who asks; before the login nobody does, and `id` is 0. */
  user: User
  code: string
  /** This server's own address. */
  base: string
  send(letter: Letter): void
  /** A new one-time password. */
  newOtp(): string
  shop?: ShopServerState
}

/** Gets the request's own fields; who asks is in `at`, with what only some servers have. What it changed is undone when it refuses. */
export type Answer<More = unknown, Asked = Request> = (request: Asked, at: At & More) => ApiReply | Promise<ApiReply>

export interface Subsystem<More = unknown> {
  tables: Record<string, Table>
  /** Columns that large tables are searched by. */
  indexes?: Record<string, string[]>
  /** By table, the first rows of any company: a table gets them when it is made. */
  first?: Record<string, (db: Database) => Promise<unknown>>
  /** By a name that nobody changes, what an earlier Nivra has left wrong in books: it is put right once, before anything new is filled in. */
  mends?: Record<string, (db: Database, isNew: (table: string) => boolean) => Promise<unknown>>
  /** Endpoints that answer before anyone is logged in. */
  open?: Record<string, Answer<More>>
  answers: { [Name in Endpoint]?: Answer<More, Endpoints[Name]> }
}

export const done = (data?: unknown, beside: object = {}): ApiReply => ({ status: 200, success: true, message: '', data, ...beside })
/** Whether something stands against a document, and `by` what. */
export const isSettled = (by: string) => done(by !== '', { by })
export const refuse = (message: string, status = 400, beside: object = {}): ApiReply => ({ status, success: false, message, ...beside })

const notes = new WeakMap<ApiReply, (db: Database) => Promise<unknown>>()
/** A refusal undoes its request; what is noted of it stays. */
export const noteOf = (reply: ApiReply) => notes.get(reply)
export function noted(reply: ApiReply, note: (db: Database) => Promise<unknown>) {
  notes.set(reply, note)
  return reply
}

/** A key or a password: a list of an empty text would read as one, and match who has none. */
export const isText = (given: unknown): given is string => typeof given === 'string' && given !== ''

/** Of several records that are saved at once, a refusal names the one that it is about. */
export const namedIn = <T>(name: string, saving: Promise<T>) =>
  saving.catch((error: unknown) => {
    throw error instanceof Refusal ? new Refusal(`${name}: ${error.message}`) : error
  })
