// The tables of a company's MySQL database: what they hold, and what Nivra adds to them. Some may have been made by another program.
import type { Pool, RowDataPacket } from 'mysql2/promise'
import { readAsOwn, readingOf, type StoredColumn } from './foreign-columns.ts'
import type { Books } from './records.ts'
import type { Kind } from './tables.ts'

const kinds = { whole: 'INT DEFAULT 0', money: 'DOUBLE DEFAULT 0', text: "LONGTEXT DEFAULT ('')" }

/** How many queries are kept as they are sent to tables of other programs. */
const MOST_KEPT = 1000

/**
 * Returns functions that list a database's tables, make missing ones, and change queries so that they can read other programs' tables. `collation`: the
 * collation of texts in new tables.
 */
export function mysqlTables(pool: Pool, collation: string) {
  const read = async (sql: string) => (await pool.query<RowDataPacket[]>(sql))[0]

  const columnsOf = new Map<string, Set<string>>()
  async function readColumns() {
    const stored = (await read(`SELECT table_name AS tab, column_name AS col, data_type AS type, column_type AS whole_type, column_default AS usual,
      is_nullable AS nullable, extra, collation_name AS collation FROM information_schema.columns WHERE table_schema = DATABASE() ORDER BY ordinal_position`)) as StoredColumn[]
    for (const { tab, col } of stored) columnsOf.set(tab, (columnsOf.get(tab) ?? new Set()).add(col))
    return stored
  }
  /** The columns of other programs' tables as Nivra reads them, by table. */
  const readings = new Map<string, string>()
  const kindsOf = new Map<string, Record<string, Kind>>()
  /** The columns by which rows are looked for, by table. */
  const keysOf = new Map<string, string[]>()
  const asOwn = new Map<string, string>()
  function toAsk(sql: string) {
    if (readings.size === 0) return sql
    let known = asOwn.get(sql)
    if (known === undefined) {
      if (asOwn.size >= MOST_KEPT) asOwn.clear() // those that name ids are ever new ones
      asOwn.set(sql, (known = readAsOwn(sql, readings)))
    }
    return known
  }

  return {
    /** Returns a query as it must be sent, where tables of other programs are read in their own way. */
    toAsk,
    async columns(table: string) {
      if (!columnsOf.has(table)) await readColumns() // another PC may have made it since
      return columnsOf.get(table) ?? new Set<string>()
    },
    async names() {
      await readColumns()
      return new Set(columnsOf.keys())
    },
    has: (table: string) => columnsOf.has(table),
    /** Makes the tables and columns that are missing, and returns the names of the new tables. */
    async create(...[tables, indexes = {}]: Parameters<Books['createTables']>) {
      const keys = new Set(
        (await read('SELECT DISTINCT index_name AS name FROM information_schema.statistics WHERE table_schema = DATABASE()')).map(key => key.name),
      )
      const stored = await readColumns()
      const made: string[] = []
      for (const [table, { columns }] of Object.entries(tables)) {
        const known = columnsOf.get(table)
        const parts = [
          // Another program's table may have texts that can't be compared with those of Nivra's.
          ...Object.entries({ ...columns, del_flag: 'whole' as const }).flatMap(([name, kind]) =>
            known?.has(name) ? [] : `"${name}" ${known ? kinds[kind].replace('TEXT', `TEXT COLLATE ${collation}`) : kinds[kind]}`,
          ),
          ...(indexes[table] ?? []).flatMap(column =>
            keys.has(`${table}_${column}`) ? [] : `INDEX "${table}_${column}" ("${column}"${isText(stored, table, column, columns[column]) ? '(50)' : ''})`,
          ),
        ]
        if (!known) await pool.query(`CREATE TABLE "${table}" (id INT AUTO_INCREMENT PRIMARY KEY, ${parts.join(', ')}) COLLATE ${collation}`)
        else {
          const own = stored.filter(({ tab }) => tab === table)
          const changes = [...parts.map(part => `ADD ${part}`), ...own.flatMap(column => inParts(column) ?? mayBeLeftOut(column))]
          if (changes.length > 0) await pool.query(`ALTER TABLE "${table}" ${changes.join(', ')}`)
          const all = { ...kindsOf.get(table), ...columns } // several subsystems may name columns of one table
          kindsOf.set(table, all)
          const soughtBy = [...(keysOf.get(table) ?? []), ...(indexes[table] ?? [])]
          keysOf.set(table, soughtBy)
          const read = own.map(column => ({ name: `"${column.col}"`, as: readingOf(column, all[column.col], collation, soughtBy.includes(column.col)) }))
          const added = Object.keys(columns).flatMap(name => (known.has(name) ? [] : `"${name}"`))
          if (read.some(({ as }) => as))
            readings.set(
              table,
              [...read.map(({ name, as }) => (as ? `${as} AS ${name}` : name)), ...added, ...(known.has('del_flag') ? [] : ['del_flag'])].join(', '),
            )
        }
        columnsOf.set(table, new Set(['id', 'del_flag', ...(known ?? []), ...Object.keys(columns)]))
        if (!known) made.push(table)
      }
      return made
    },
  }
}

const isText = (stored: StoredColumn[], table: string, column: string, kind: Kind | undefined) => {
  const type = stored.find(({ tab, col }) => tab === table && col === column)?.type
  return type ? /text|blob/.test(type) : kind === 'text'
}

/** Lets the value of stock have parts of a paisa, which other programs have rounded: 5,000 screws may cost 1,234 rupees. */
const inParts = ({ col, type }: StoredColumn) => (col === 'stock_amt' && type === 'decimal' ? `MODIFY "${col}" ${kinds.money}` : undefined)

/** Lets a column of another program stay empty, for Nivra fills only those that it knows. */
const mayBeLeftOut = ({ col, type, whole_type, usual, nullable, extra }: StoredColumn) =>
  nullable === 'YES' || usual !== null || /auto_increment|generated/i.test(extra)
    ? []
    : /date|time|year/.test(type)
      ? `MODIFY "${col}" ${whole_type} NULL`
      : `ALTER "${col}" SET DEFAULT ${/char|text|blob|enum|set|json/.test(type) ? "('')" : '0'}`
