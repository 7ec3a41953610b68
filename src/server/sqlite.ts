// Keeps the books of a company in SQLite: in a file, or in memory.
import Sqlite from 'better-sqlite3'
import type { Database, Row, Value } from '../books/database.ts'
import { inTurn } from '../toolkit/rules/in-turn.ts'
import { type Books, databaseFunctions } from './records.ts'

/** How SQLite declares each kind of column. Texts are found and sorted whatever their case, as in MySQL. */
const kinds = { whole: 'INTEGER DEFAULT 0', money: 'REAL DEFAULT 0', text: "TEXT DEFAULT '' COLLATE NOCASE" }

/** How many queries are kept ready to run again. */
const MOST_KEPT = 1000

/** Returns the version of the tables in a file of books. Changes that a power cut left beside the file are written into it first. */
export function versionOf(file: string) {
  const store = new Sqlite(file)
  const version = store.pragma('user_version', { simple: true }) as number
  store.close()
  return version
}

type RowMaker = (row: Value[]) => Row
const makers = new Map<string, RowMaker>()
/** Returns the function that makes a row from its values. It is compiled for its columns: naming them one by one takes several times as long. */
function rowMaker(names: string[]) {
  const fields = [...new Set(names)].map(name => `${JSON.stringify(name)}: row[${names.lastIndexOf(name)}]`).join()
  let make = makers.get(fields)
  if (!make) makers.set(fields, (make = new Function('row', `return { ${fields} }`) as RowMaker))
  return make
}

export type SqliteBooks = ReturnType<typeof openBooks>

/** A connection to SQLite, with its queries ready to run again. */
export interface Connection {
  store: Sqlite.Database
  prepared: Map<string, Sqlite.Statement>
  selects: Map<string, { raw: Sqlite.Statement<unknown[], Value[]>; make: RowMaker }>
  columnsOf: Map<string, Set<string>>
}

/** Opens an SQLite file and returns the connection, for `openBooks`. `file`: the path, or the file's content, which is then opened in memory. */
export function connect(file: string | Buffer): Connection {
  const store = new Sqlite(file as string)
  store.pragma('journal_mode = WAL')
  store.pragma('synchronous = NORMAL')
  return { store, prepared: new Map(), selects: new Map(), columnsOf: new Map() }
}

/**
 * Opens the books of one company in SQLite. `at`: the path of a file, the content of a file, or an open connection. On an open connection, `close` undoes all
 * changes.
 */
export function openBooks(at: string | Buffer | Connection) {
  const isLent = typeof at === 'object' && 'store' in at
  const { store, prepared, selects, columnsOf } = isLent ? at : connect(at)
  if (isLent) store.exec('BEGIN')
  let isClosed = false
  const mustBeOpen = () => {
    if (isClosed) throw new Error('These books are closed')
  }
  /** Runs SQL. */
  const exec = (sql: string) => {
    mustBeOpen()
    store.exec(sql)
  }
  const statement = (sql: string) => {
    mustBeOpen()
    let known = prepared.get(sql)
    if (!known) prepared.set(sql, (known = store.prepare(sql)))
    return known
  }
  /** The rows of a query. They are put together here from their values, in half the time that the database takes. */
  function select<R = Row>(sql: string, values: Value[]) {
    mustBeOpen()
    let known = selects.get(sql)
    if (!known) {
      if (selects.size >= MOST_KEPT) selects.clear() // those that name ids are ever new ones
      const query = store.prepare<unknown[], Value[]>(sql)
      if (!query.reader) {
        query.run(...values) // MySQL's queries may also write
        return []
      }
      const raw = query.raw()
      selects.set(sql, (known = { raw, make: rowMaker(raw.columns().map(({ name }) => name)) }))
    }
    return known.raw.all(...values).map(known.make) as R[]
  }
  function columns(table: string) {
    let known = columnsOf.get(table)
    if (!known) columnsOf.set(table, (known = new Set((store.pragma(`table_info("${table}")`) as { name: string }[]).map(({ name }) => name))))
    return known
  }

  const own = databaseFunctions({
    select: async (sql, values) => select(sql, values),
    async run(sql, values) {
      const { lastInsertRowid, changes } = statement(sql).run(...values)
      return { id: Number(lastInsertRowid), rows: changes }
    },
    columns: async table => columns(table),
  })
  let depth = 0
  const within: Database = {
    ...own,
    async transaction(work) {
      const point = `level${++depth}`
      exec(`SAVEPOINT ${point}`)
      try {
        const result = await work(within)
        exec(`RELEASE ${point}`)
        return result
      } catch (error) {
        exec(`ROLLBACK TO ${point}; RELEASE ${point}`)
        throw error
      } finally {
        depth--
      }
    },
  }
  const oneAtATime = inTurn() // transactions would mix on the one connection

  const transaction: Database['transaction'] = work => oneAtATime(() => within.transaction(work))

  return {
    db: { ...own, transaction },
    read: transaction,
    tables: async () => new Set((store.pragma('table_list') as { name: string }[]).map(({ name }) => name)),
    async createTables(tables, indexes = {}) {
      const made: string[] = []
      selects.clear() // their rows may get more columns
      for (const [table, { columns: wanted }] of Object.entries(tables)) {
        const known = columns(table)
        columnsOf.delete(table)
        const missing = Object.entries(wanted).flatMap(([name, kind]) => (known.has(name) ? [] : `"${name}" ${kinds[kind]}`))
        if (known.size === 0) store.exec(`CREATE TABLE "${table}" (id INTEGER PRIMARY KEY, ${missing.join(', ')}, del_flag INTEGER DEFAULT 0)`)
        else for (const column of missing) store.exec(`ALTER TABLE "${table}" ADD COLUMN ${column}`)
        if (known.size === 0) made.push(table)
      }
      for (const [table, columns] of Object.entries(indexes))
        for (const column of columns) store.exec(`CREATE INDEX IF NOT EXISTS "${table}_${column}" ON "${table}" ("${column}")`)
      return made
    },
    /** On a connection that was open before, this undoes all that was written. */
    async close() {
      isClosed = true
      if (isLent) store.exec('ROLLBACK')
      else store.close()
    },
    /** Notes the version of the tables. */
    setVersion: (version: number) => store.pragma(`user_version = ${version}`),
    /** Returns the whole file. */
    copy: () => store.serialize(),
    exec,
  } satisfies Books & Record<string, unknown>
}
