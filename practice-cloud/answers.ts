// How the practice cloud's subsystems are written: tables, first rows, and an answer for each endpoint.
import type { Database } from '../src/books/database.ts'
import { type ApiReply, Refusal } from '../src/toolkit/rules/operations.ts'
import type { Table } from './tables.ts'

// biome-ignore lint/suspicious/noExplicitAny: requests come from outside; each answer reads the fields it knows
export type Request = Record<string, any>

/** What the server would send to people: mails and one-time passwords. */
export interface Letter {
  to: string
  subject: string
  text: string
  files?: { name: string; type: string; bytes: Uint8Array }[]
}

export interface User {
  id: number
  user_type: number
}

/** How a company stands to its Shop Server: 0 it has none, 1 it is being set up, 2 it is live, 3 the cloud has taken over. */
export interface ShopServerState {
  status: 0 | 1 | 2 | 3
  connected: boolean
  server_name: string
  last_seen: string | null
}

/** Where a request is answered. */
export interface At {
  db: Database
  /** The book of what companies share with each other. */
  exchange: Database
  /** Who asks; before the login nobody does, and `id` is 0. */
  user: User
  code: string
  /** This cloud's own address. */
  base: string
  send(letter: Letter): void
  /** What the GST portal says next of how far it is with a return, before it goes on as it does. */
  portalSays?: string[]
  shop?: ShopServerState
}

/** Gets the request's own fields; who asks is in `at`. What it changed is undone when it refuses. */
export type Answer = (request: Request, at: At) => ApiReply | Promise<ApiReply>

export interface Company {
  code: string
  name: string
  /** 100,000 products, 10,000 parties, and three years with 50,000 bills each. */
  busy?: boolean
  /** The first user of a company that registered itself. It starts without an organisation, parties and products. */
  owner?: Record<string, string | number>
}

export interface Subsystem {
  tables: Record<string, Table>
  /** Columns that large tables are searched by. */
  indexes?: Record<string, string[]>
  /** The first rows of a new company. */
  seed(db: Database, company: Company): Promise<void>
  /** By table, the first rows that came later: companies that have none yet get them too. */
  seedLater?: Record<string, (db: Database) => Promise<void>>
  /** Endpoints that answer before anyone is logged in. */
  open?: Record<string, Answer>
  answers: Record<string, Answer>
  /** The user types that may ask; an endpoint that isn't named is for everybody. */
  only?: Record<string, number[]>
}

export const done = (data?: unknown, beside: object = {}): ApiReply => ({ status: 200, success: true, message: '', data, ...beside })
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
