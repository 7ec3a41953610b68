// The practice companies, and where their books lie: each in a file, or in memory.
import { existsSync, mkdirSync, readdirSync, renameSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Company } from './answers.ts'
import { exchangeIndexes, exchangeTables } from './community.ts'
import type { Books } from './records.ts'
import { seedExchange } from './seed/exchange.ts'
import { furnish, version } from './server.ts'
import { openBooks, versionOf } from './sqlite.ts'

/** NIVRA1 is the shop to try things in, NIVRA3 a hotel with a restaurant, NIVRA4 a school; NIVRA2 is another company of other people. */
export const companies: Company[] = [
  { code: 'NIVRA1', name: 'Shree Lakshmi Traders' },
  { code: 'NIVRA2', name: 'Green Valley Stores' },
  { code: 'NIVRA3', name: 'Sri Gokula Residency' },
  { code: 'NIVRA4', name: 'Vidya Bharati School' },
]

/** Books of another version are kept under another name, and a new company begins. */
function putAside(file: string) {
  const kept = versionOf(file)
  if (kept === version) return false
  renameSync(file, `${file}.version-${kept}`)
  return true
}

const newCompanies = new Map<string, Promise<Buffer>>()
/** A new company's books are filled once and then copied. */
function newBooks(company: Company) {
  const kept = JSON.stringify(company)
  let made = newCompanies.get(kept)
  if (!made) {
    made = (async () => {
      const books = openBooks(':memory:')
      await furnish(books, company)
      books.setVersion(version)
      const copy = books.copy()
      await books.close()
      return copy
    })()
    newCompanies.set(kept, made)
  }
  return made
}

/** Opens the books of a company, of a new one too. */
export async function openCompany(company: Company, folder?: string): Promise<Books> {
  if (!folder) return openBooks(await newBooks(company))
  mkdirSync(folder, { recursive: true })
  const file = join(folder, `${company.code}.db`)
  const isKept = existsSync(file) && !putAside(file)
  if (!isKept) writeFileSync(file, await newBooks(company))
  const books = openBooks(file)
  if (isKept) await furnish(books, company)
  return books
}

/** The companies that registered themselves here. */
export const registeredIn = (folder: string) =>
  readdirSync(folder).flatMap(file => {
    const code = basename(file, '.db')
    return file.endsWith('.db') && !companies.some(company => company.code === code) && !putAside(join(folder, file)) ? code : []
  })

/** What companies share has a book beside theirs, which is no company's. */
export async function openExchange(books: ReadonlyMap<string, Books>, folder?: string): Promise<Books> {
  const exchange = openBooks(folder ? join(folder, 'exchange.book') : ':memory:')
  if (await exchange.createTables(exchangeTables, exchangeIndexes)) await seedExchange(exchange.db, code => books.get(code)!.db)
  return exchange
}
