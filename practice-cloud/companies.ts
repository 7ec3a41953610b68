// The practice companies and their books, each in a file or in memory.
import { existsSync, mkdirSync, readdirSync, renameSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Database } from '../src/books/database.ts'
import { EVERY_YEAR } from '../src/books/years.ts'
import type { Books } from '../src/server/records.ts'
import { type Connection, connect, openBooks, versionOf } from '../src/server/sqlite.ts'
import { exchangeIndexes, exchangeTables } from './community.ts'
import { samples } from './samples.ts'
import { seedExchange } from './seed/exchange.ts'
import { furnish, version } from './server.ts'

export interface Company {
  code: string
  name: string
  /** 100,000 products, 10,000 parties, and three years with 50,000 bills each. */
  busy?: boolean
  /** The first user of a company that has registered itself. Such a company has its first rows, but no samples. */
  owner?: Record<string, string | number>
}

/** NIVRA1 is the shop to try things in, NIVRA3 a hotel with a restaurant, NIVRA4 a school; NIVRA2 is another company of other people. */
export const companies: Company[] = [
  { code: 'NIVRA1', name: 'Shree Lakshmi Traders' },
  { code: 'NIVRA2', name: 'Green Valley Stores' },
  { code: 'NIVRA3', name: 'Sri Gokula Residency' },
  { code: 'NIVRA4', name: 'Vidya Bharati School' },
]

/** A copy of what books in memory began with. */
export const begunWith = new WeakMap<Database, Buffer>()

/**
 * Runs `write` with every year open, for entries of the past: soon after the first of April most of them are in the year before. The books are no longer
 * compared with what they began with.
 */
export async function inThePast(db: Database, write: () => Promise<unknown>) {
  const [active] = await db.query<{ id: number }>('SELECT id FROM fy_mas WHERE active = 1')
  await db.update('fy_mas', {}, { active: 1 })
  await write()
  await db.update('fy_mas', {}, { active: 0 })
  await db.update('fy_mas', { id: active!.id }, { active: 1 })
  begunWith.delete(db)
}

const samplesOf = ({ code }: Company) => (companies.some(company => company.code === code) ? samples : [])
const fill = (books: Books, company: Company) =>
  furnish(books, {
    async after(db, isNew) {
      await inThePast(db, async () => {
        for (const [table, seed] of samplesOf(company)) if (isNew(table)) await seed(db, company)
      })
      if (process.env.OWN_DATABASE && isNew('app_settings')) await db.insert('app_settings', { name: EVERY_YEAR, value: '1' })
      if (samplesOf(company).length > 0) await db.remove('setup_mas', {}) // practice companies skip the first steps
      if (company.owner && isNew('user_mas')) await db.insert('user_mas', company.owner)
    },
  })

/** Renames a file with books of another version, so that the company begins anew. True when it did. */
function putAside(file: string) {
  const kept = versionOf(file)
  if (kept === version) return false
  renameSync(file, `${file}.version-${kept}`)
  return true
}

/** Connections to copies of books that nobody uses just now, with their queries ready: so a test gets its own books in a fraction of the time. */
const free = new Map<Buffer, Connection[]>()
function openCopy(of: Buffer): Books {
  const connections = free.get(of) ?? []
  free.set(of, connections)
  const connection = connections.pop() ?? connect(of)
  const tables = () => connection.store.pragma('schema_version', { simple: true })
  const first = tables()
  const books = openBooks(connection)
  return {
    ...books,
    async close() {
      const isAsBefore = tables() === first
      await books.close()
      if (isAsBefore) connections.push(connection)
    },
  }
}

const newCompanies = new Map<string, Promise<Buffer>>()
/** The books of a new company, as a file. They are filled only once. */
function newBooks(company: Company) {
  const kept = JSON.stringify(company)
  let made = newCompanies.get(kept)
  if (!made) {
    made = (async () => {
      const books = openBooks(':memory:')
      await fill(books, company)
      books.setVersion(version)
      const copy = books.copy()
      await books.close()
      return copy
    })()
    newCompanies.set(kept, made)
  }
  return made
}

/** Opens the books of a company, or makes them. With a Shop Server (`hasShop`) they get a connection of their own, for it copies what is really saved. */
export async function openCompany(company: Company, folder?: string, hasShop = false): Promise<Books> {
  if (!folder) {
    const first = await newBooks(company)
    const books = hasShop ? openBooks(first) : openCopy(first)
    begunWith.set(books.db, first)
    return books
  }
  mkdirSync(folder, { recursive: true })
  const file = join(folder, `${company.code}.db`)
  const isKept = existsSync(file) && !putAside(file)
  if (!isKept) writeFileSync(file, await newBooks(company))
  const books = openBooks(file)
  if (isKept) await fill(books, company)
  return books
}

/** The codes of the companies that have registered themselves here. */
export const registeredIn = (folder: string) =>
  readdirSync(folder).flatMap(file => {
    const code = basename(file, '.db')
    return file.endsWith('.db') && !companies.some(company => company.code === code) && !putAside(join(folder, file)) ? code : []
  })

/** Opens the book of what companies share with each other. It belongs to none of them. */
export async function openExchange(books: ReadonlyMap<string, Books>, folder?: string): Promise<Books> {
  const exchange = openBooks(folder ? join(folder, 'exchange.book') : ':memory:')
  if ((await exchange.createTables(exchangeTables, exchangeIndexes)).length > 0) await seedExchange(exchange.db, code => books.get(code)!.db)
  return exchange
}
