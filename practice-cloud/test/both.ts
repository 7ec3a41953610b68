// Books that SQLite and MariaDB keep side by side: both must answer every question in the same way.
import { isDeepStrictEqual } from 'node:util'
import { inject } from 'vitest'
import type { Database, Row, Value } from '../../src/books/database.ts'
import { openDatabase } from '../../src/server/mysql.ts'
import type { Books } from '../../src/server/records.ts'
import type { Company } from '../companies.ts'
import { openCompany } from '../companies.ts'
import { copyRows } from '../mariadb.ts'
import { subsystems } from '../server.ts'
import { newDatabase } from './mariadb.ts'

/** Opens a company's books in SQLite and MariaDB at once, which must answer alike. Where MariaDB isn't installed, SQLite keeps them alone. */
export async function openOnBoth(company: Company): Promise<Books> {
  const one = await openCompany(company)
  const folder = inject('mariadb')
  if (!folder) return one
  const other = await openDatabase(await newDatabase(folder))
  for (const { tables, indexes } of subsystems) await other.createTables(tables, indexes)
  for (const table of new Set(subsystems.flatMap(({ tables }) => Object.keys(tables)))) await copyRows(table, one.db, other.db)
  const db = alike(one.db, other.db)
  return {
    ...one,
    db,
    read: db.transaction,
    async close() {
      await one.close()
      await other.close()
    },
  }
}

function alike(one: Database, other: Database): Database {
  /** Asks both. `shape` picks what must be the same in their answers. */
  async function both<T>(what: string, ask: (db: Database) => Promise<T>, shape: (answer: T) => unknown = answer => answer) {
    const answer = await ask(one)
    const otherwise = await ask(other)
    if (!isDeepStrictEqual(shape(answer), shape(otherwise)))
      throw new Error(`SQLite and MySQL differ: ${what}\n${JSON.stringify(answer)}\n${JSON.stringify(otherwise)}`)
    return answer
  }
  return {
    query: <R>(sql: string, ...values: Value[]) => both(sql, db => db.query<R>(sql, ...values), /ORDER BY(?!.*FROM)/s.test(sql) ? shapes : anyOrder),
    find: (table, where) => both(table, db => db.find(table, where), anyOrder),
    async insert(table, row) {
      const id = await one.insert(table, row)
      await other.insert(table, { ...row, id }) // after a deletion each would continue with another id
      return id
    },
    async insertAll(table, rows) {
      for (const row of rows) await this.insert(table, row)
    },
    update: (table, where, changes) => both(table, db => db.update(table, where, changes)),
    updateAmong: (table, ids, changes) => both(table, db => db.updateAmong(table, ids, changes)),
    add: (table, where, amounts) => both(table, db => db.add(table, where, amounts)),
    remove: (table, where) => both(table, db => db.remove(table, where)),
    transaction: work => one.transaction(one => other.transaction(other => work(alike(one, other)))),
  }
}

/** Sums may differ in their last digits. */
const shapes = (rows: unknown[]) =>
  rows.map(row =>
    Object.entries(row as Row)
      .map(([name, value]) => `${name} ${typeof value === 'number' ? Number(value.toPrecision(12)) : value}`)
      .sort()
      .join('\n'),
  )
const anyOrder = (rows: unknown[]) => shapes(rows).sort()
