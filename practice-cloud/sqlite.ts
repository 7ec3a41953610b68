import Sqlite from 'better-sqlite3'
import type { Database, Row, Value } from '../src/books/database.ts'
import type { Table } from './tables.ts'

/** Told of every change, with the row before and after it. */
export type Watcher = (table: string, id: number, before: Row | undefined, after: Row | undefined) => void

export type BooksFile = ReturnType<typeof openBooks>

/** By which version of the tables the books in a file are kept. What a power cut left beside the file is written into it first. */
export function versionOf(file: string) {
  const store = new Sqlite(file)
  const version = store.pragma('user_version', { simple: true }) as number
  store.close()
  return version
}

/** The books of one company in an SQLite file, or in memory. */
export function openBooks(file: string | Buffer, watcher: Watcher = () => {}) {
  const store = new Sqlite(file as string)
  store.pragma('journal_mode = WAL')
  store.pragma('synchronous = NORMAL')
  const prepared = new Map<string, Sqlite.Statement>()
  const selects = new Map<string, { raw: Sqlite.Statement<unknown[], Value[]>; names: string[] }>()
  const statement = (sql: string) => {
    let known = prepared.get(sql)
    if (!known) prepared.set(sql, (known = store.prepare(sql)))
    return known
  }
  /** Rows as values, put together here one column after the other: half the time of having them built one by one. */
  function select<R = Row>(sql: string, values: unknown[]) {
    let known = selects.get(sql)
    if (!known) {
      const raw = store.prepare<unknown[], Value[]>(sql).raw()
      selects.set(sql, (known = { raw, names: raw.columns().map(({ name }) => name) }))
    }
    const { raw, names } = known
    const found = raw.all(...values)
    const blank: Row = Object.fromEntries(names.map(name => [name, null]))
    const rows = found.map(() => ({ ...blank }))
    for (const [place, name] of names.entries()) for (let row = 0; row < rows.length; row++) rows[row]![name] = found[row]![place] as Value
    return rows as R[]
  }
  const bound = (value: unknown) => (value === undefined ? null : typeof value === 'boolean' ? Number(value) : value) as Value
  const columnsOf = new Map<string, Set<string>>()
  const readColumns = (table: string) => new Set((store.pragma(`table_info("${table}")`) as { name: string }[]).map(({ name }) => name))
  /** Records come with requests: only the name of a column becomes a part of the SQL. */
  function column(table: string, name: string) {
    if (!columnsOf.has(table)) columnsOf.set(table, readColumns(table))
    if (!columnsOf.get(table)!.has(name)) throw new Error(`${table} has no column ${name}`)
    return `"${name}"`
  }
  /** The columns that a record names, and their values; undefined ones are left out. */
  function fields(table: string, row: object) {
    const names: string[] = []
    const values: Value[] = []
    for (const [name, value] of Object.entries(row)) {
      if (value === undefined) continue
      names.push(column(table, name))
      values.push(bound(value))
    }
    return { names, values }
  }
  /** An undefined value matches no row: it must never widen a change to the whole table. */
  const matching = (table: string, where: object) =>
    Object.keys(where)
      .map(name => `${column(table, name)} IS ?`)
      .join(' AND ') || '1'
  const matched = (where: object) => Object.values(where).map(bound)
  const rows = (table: string, where: object) => select(`SELECT * FROM "${table}" WHERE ${matching(table, where)}`, matched(where))
  let watched = true

  function change(table: string, where: object, sql: string, amounts: Value[]) {
    const before = watched ? rows(table, where) : []
    const { changes } = statement(sql).run(...amounts, ...matched(where))
    for (const row of before) watcher(table, row.id as number, row, rows(table, { id: row.id })[0])
    return changes
  }

  let depth = 0
  const db: Database = {
    query: async <R>(sql: string, ...given: Value[]) => select<R>(sql, given),
    async insert(table, row) {
      const { names, values } = fields(table, row)
      const { lastInsertRowid } = statement(`INSERT INTO "${table}" (${names}) VALUES (${'?, '.repeat(names.length - 1)}?)`).run(values)
      const id = Number(lastInsertRowid)
      if (watched) watcher(table, id, undefined, rows(table, { id })[0])
      return id
    },
    async update(table, where, changes) {
      const { names, values } = fields(table, changes)
      if (names.length === 0) return rows(table, where).length
      return change(table, where, `UPDATE "${table}" SET ${names.map(name => `${name} = ?`)} WHERE ${matching(table, where)}`, values)
    },
    async add(table, where, amounts) {
      const added = Object.keys(amounts)
        .map(name => column(table, name))
        .map(name => `${name} = ROUND(COALESCE(${name}, 0) + ?, 4)`)
      return change(table, where, `UPDATE "${table}" SET ${added} WHERE ${matching(table, where)}`, Object.values(amounts))
    },
    remove: async (table, where) => change(table, where, `DELETE FROM "${table}" WHERE ${matching(table, where)}`, []),
    async transaction(work) {
      const point = `level${++depth}`
      store.exec(`SAVEPOINT ${point}`)
      try {
        const result = await work(db)
        store.exec(`RELEASE ${point}`)
        return result
      } catch (error) {
        store.exec(`ROLLBACK TO ${point}; RELEASE ${point}`)
        throw error
      } finally {
        depth--
      }
    },
  }

  return {
    db,
    /** Makes the tables and columns that aren't there yet; answers whether none of the tables was. */
    createTables(tables: Record<string, Table>, indexes: Record<string, string[]> = {}) {
      let isNew = true
      selects.clear() // their rows may get more columns
      for (const [table, { columns }] of Object.entries(tables)) {
        const known = readColumns(table)
        columnsOf.delete(table)
        if (known.size === 0) {
          store.exec(`CREATE TABLE "${table}" (id INTEGER PRIMARY KEY, ${columns}, del_flag INTEGER DEFAULT 0)`)
          continue
        }
        isNew = false
        for (const column of columns.split(',')) if (!known.has(/\w+/.exec(column)![0])) store.exec(`ALTER TABLE "${table}" ADD COLUMN ${column}`)
      }
      for (const [table, columns] of Object.entries(indexes))
        for (const column of columns) store.exec(`CREATE INDEX IF NOT EXISTS "${table}_${column}" ON "${table}" ("${column}")`)
      return isNew
    },
    /** For filling a new company: no history is written. */
    async unwatched(work: () => Promise<void>) {
      watched = false
      await db.transaction(work)
      watched = true
    },
    setVersion: (version: number) => store.pragma(`user_version = ${version}`),
    copy: () => store.serialize(),
    close: () => void store.close(),
  }
}
