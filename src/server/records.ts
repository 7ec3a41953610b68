// Finds and writes records by their fields, in any database that keeps the books.
import { among, type Database, type Row, type Value } from '../books/database.ts'
import type { Table } from './tables.ts'

/** The books of one company. */
export interface Books {
  db: Database
  /** Runs work that should only read: it waits for nobody. If it writes after all, it begins anew as a transaction. */
  read<T>(work: (db: Database) => Promise<T>): Promise<T>
  tables(): Promise<Set<string>>
  /** Makes the tables and columns that are missing. Returns the names of the new tables. */
  createTables(tables: Record<string, Table>, indexes?: Record<string, string[]>): Promise<string[]>
  /** Lets the ids of emptied tables begin with 1 again, where the database doesn't by itself. */
  beginAgain?(tables: string[]): Promise<void>
  close(): Promise<void>
}

/** What each kind of database does in its own way. */
export interface Connection {
  select<R>(sql: string, values: Value[]): Promise<R[]>
  /** Returns the id of a new row, and how many rows were met. */
  run(sql: string, values: Value[]): Promise<{ id: number; rows: number }>
  columns(table: string): Promise<Set<string>>
}

/** A value as the database takes it. Anything but a plain value is an error: a list in a request would count as several values, an object as SQL. */
function bound(value: unknown): Value {
  if (value === undefined || value === null || Number.isNaN(value)) return null
  if (typeof value === 'boolean') return Number(value)
  if (typeof value === 'string' || typeof value === 'number') return value
  throw new Error(`${JSON.stringify(value)} is no value for a database`)
}

/** How many rows or ids one query has at most. */
const MOST_ROWS = 100
const MOST_IDS = 5000

/** Returns all functions of a `Database` except `transaction`. They work with the three functions that a connection offers. */
export function databaseFunctions({ select, run, columns }: Connection): Omit<Database, 'transaction'> {
  /** Fields as columns and values. Only the name of a known column gets into the SQL: requests bring records with any fields. */
  async function named(table: string, fields: [name: string, value: unknown][]) {
    const known = await columns(table)
    return fields.map(([name, value]) => {
      if (!known.has(name)) throw new Error(`${table} has no column ${name}`)
      return { name: `"${name}"`, value: bound(value) }
    })
  }
  /** The columns that a record names, and their values; undefined ones are left out. */
  const given = (table: string, row: object) =>
    named(
      table,
      Object.entries(row).filter(([, value]) => value !== undefined),
    )
  /** The condition that finds rows with these values. An undefined value matches no row: it must never widen a change to the whole table. */
  async function matching(table: string, where: object) {
    const fields = await named(table, Object.entries(where))
    if (Object.values(where).includes(undefined)) return { which: '0 = 1', values: [] }
    const conditions = fields.map(({ name, value }) => (value === null ? `${name} IS NULL` : `${name} = ?`))
    return { which: conditions.join(' AND ') || '1 = 1', values: fields.flatMap(({ value }) => value ?? []) }
  }
  async function change(table: string, where: object, sql: string, amounts: Value[]) {
    const { which, values } = await matching(table, where)
    return (await run(`${sql} WHERE ${which}`, [...amounts, ...values])).rows
  }
  async function find<R>(table: string, where: object) {
    const { which, values } = await matching(table, where)
    return select<R>(`SELECT * FROM "${table}" WHERE ${which}`, values)
  }

  return {
    query: async <R = Row>(sql: string, ...values: Value[]) => select<R>(sql, values.map(bound)),
    find,
    async insert(table, row) {
      const fields = await given(table, row)
      const names = fields.map(({ name }) => name)
      const { id } = await run(
        `INSERT INTO "${table}" (${names}) VALUES (${names.map(() => '?')})`,
        fields.map(({ value }) => value),
      )
      return id
    },
    async insertAll(table, rows) {
      for (let at = 0; at < rows.length; ) {
        const names = (await given(table, rows[at]!)).map(({ name }) => name).join()
        const values: Value[][] = []
        for (; at < rows.length && values.length < MOST_ROWS; at++) {
          const fields = await given(table, rows[at]!)
          if (fields.map(({ name }) => name).join() !== names) break // columns that a row leaves out get the table's own value
          values.push(fields.map(({ value }) => value))
        }
        await run(`INSERT INTO "${table}" (${names}) VALUES ${values.map(row => `(${row.map(() => '?')})`).join(', ')}`, values.flat())
      }
    },
    async update(table, where, changes) {
      const fields = await given(table, changes)
      if (fields.length === 0) return (await find(table, where)).length
      return change(
        table,
        where,
        `UPDATE "${table}" SET ${fields.map(({ name }) => `${name} = ?`)}`,
        fields.map(({ value }) => value),
      )
    },
    async updateAmong(table, ids, changes) {
      const fields = await given(table, changes)
      for (let at = 0; at < ids.length; at += MOST_IDS)
        await run(
          `UPDATE "${table}" SET ${fields.map(({ name }) => `${name} = ?`)} WHERE id IN ${among(ids.slice(at, at + MOST_IDS))}`,
          fields.map(({ value }) => value),
        )
    },
    async add(table, where, amounts) {
      const fields = await given(table, amounts)
      return change(
        table,
        where,
        `UPDATE "${table}" SET ${fields.map(({ name }) => `${name} = ROUND(COALESCE(${name}, 0) + ?, 4)`)}`,
        fields.map(({ value }) => value),
      )
    },
    remove: async (table, where) => change(table, where, `DELETE FROM "${table}"`, []),
  }
}
