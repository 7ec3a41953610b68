// What a subsystem of a server consists of: tables, first rows, and an answer for each endpoint.
import type { Database } from '../books/database.ts'
import type { HrRole } from '../hr/rules/roles.ts'
import { type ApiReply, Refusal } from '../toolkit/rules/operations.ts'
import type { Endpoint, Endpoints, Unknown } from './endpoints.ts'
import type { Table } from './tables.ts'

/** A request whose fields no type lists. Requests come from outside, so a type guarantees nothing. */
export type Request = Unknown

/** A message to a person, such as a mail or a one-time password. */
export interface Letter {
  to: string
  subject: string
  text: string
  files?: { name: string; type: string; bytes: Uint8Array }[]
  /** `text` as HTML, which names its pictures as "cid:NAME". */
  html?: string
  pictures?: { name: string; type: string; bytes: Uint8Array }[]
  /** The request succeeds even when this letter can't be sent. */
  aside?: true
}

export interface User {
  id: number
  /** `LEFT` (`logins.ts`) for somebody who has left. */
  user_type: number
  /** The user's role in HR. HR lets nobody in without one. */
  role?: HrRole
  /** The employee to whom this login belongs (0: none). */
  emp_id?: number
  /** The name in the audit trail. */
  name?: string
}

/** The state of a company's Shop Server. `status`: 0 there is none, 1 it is being set up, 2 it is live, 3 the cloud has taken over. */
export interface ShopServerState {
  status: 0 | 1 | 2 | 3
  connected: boolean
  server_name: string
  last_seen: string | null
  /** The company may have a Shop Server. */
  allowed?: boolean
}

/** What an answer works with: the company's books, the user who asks, and the server's means. */
export interface At {
  db: Database
  /** The user who asks. Before the login his `id` is 0. */
  user: User
  code: string
  /** This server's own address. */
  base: string
  send(letter: Letter): void
  /** A new one-time password. */
  newOtp(): string
  shop?: ShopServerState
}

/** Answers a request. `at` also has what only some servers offer (`More`). When the answer refuses, all that it wrote is undone. */
export type Answer<More = unknown, Asked = Request> = (request: Asked, at: At & More) => ApiReply | Promise<ApiReply>

export interface Subsystem<More = unknown> {
  tables: Record<string, Table>
  /** Columns that large tables are searched by. */
  indexes?: Record<string, string[]>
  /** The first rows of a table, by its name. They are written when a company gets the table. */
  first?: Record<string, (db: Database) => Promise<unknown>>
  /** Repairs of what an earlier Nivra has left wrong in the books, by names that never change. Each runs once, before first rows are written. */
  mends?: Record<string, (db: Database, isNew: (table: string) => boolean) => Promise<unknown>>
  /** Endpoints that answer before anyone is logged in. */
  open?: Record<string, Answer<More>>
  answers: { [Name in Endpoint]?: Answer<More, Endpoints[Name]> }
}

/** Returns the reply to a request that succeeded: `data` is its answer, and the fields of `beside` are put next to `data`. */
export const done = (data?: unknown, beside: object = {}): ApiReply => ({ status: 200, success: true, message: '', data, ...beside })
/** Returns the reply that says whether a document is settled. `by`: what has settled it; empty when nothing has. */
export const isSettled = (by: string) => done(by !== '', { by })
/** Returns the reply to a request that is refused, whose changes are then undone. The fields of `beside` are put next to `message`. */
export const refuse = (message: string, status = 400, beside: object = {}): ApiReply => ({ status, success: false, message, ...beside })

const notes = new WeakMap<ApiReply, (db: Database) => Promise<unknown>>()
/** Returns the work that `noted` has added to a refusal; undefined when there is none. */
export const noteOf = (reply: ApiReply) => notes.get(reply)
/**
 * Returns the refusal `reply`, and adds `note` to it. The server first undoes the request's changes, and then runs `note`. So what `note` writes stays, such as
 * a count of wrong codes.
 */
export function noted(reply: ApiReply, note: (db: Database) => Promise<unknown>) {
  notes.set(reply, note)
  return reply
}

/** True for a text that isn't empty. Test each key and password with this: a list like [''] would match users who have none. */
export const isText = (given: unknown): given is string => typeof given === 'string' && given !== ''

/** Returns the result of `saving`. If `saving` is refused, puts `name` before the message: "Tea: Enter the price". */
export const namedIn = <T>(name: string, saving: Promise<T>) =>
  saving.catch((error: unknown) => {
    throw error instanceof Refusal ? new Refusal(`${name}: ${error.message}`) : error
  })
