// Reads tables that another program has made as Nivra's own: a day without its time, a missing number as 0, and a missing text as an empty one, which can be
// compared. The tables themselves don't change.
import type { Kind } from './tables.ts'

export interface StoredColumn {
  tab: string
  col: string
  type: string
  /** The column's default, as SQL. */
  usual: string | null
  nullable: 'YES' | 'NO'
  /** The type with its length: "varchar(50)". */
  whole_type: string
  extra: string
  /** The collation of its texts. Null: the column has none. */
  collation: string | null
}

/** True for columns of which Nivra needs the time, too. */
const isMoment = (column: string) => /^(entry|stock|use|create)_date$|_at$/.test(column)

/**
 * Returns SQL that reads a column of another program's table as Nivra expects it, for example with 0 where nothing is stored. Undefined when the column can be
 * read as it is. `kind`: whether Nivra has whole numbers, amounts or texts in the column. `own`: the collation of Nivra's texts. `isKey`: true when rows are
 * looked for by the column.
 */
export function readingOf({ col, type, usual, nullable, collation }: StoredColumn, kind: Kind | undefined, own: string, isKey: boolean) {
  if (['datetime', 'timestamp'].includes(type) && !isMoment(col)) return `DATE("${col}")`
  const compared = collation && collation !== own ? `CONVERT("${col}" USING ${own.split('_')[0]}) COLLATE ${own}` : undefined
  const mayMiss = nullable === 'YES' && (usual === null || usual === 'NULL')
  if (collation && mayMiss && kind === 'text') return `COALESCE(${compared ?? `"${col}"`}, '')`
  // Numbers that rows are looked for by stay as they are, or their keys would be of no use.
  if (kind === 'text' || kind === undefined || isKey || !(mayMiss || collation)) return compared
  return collation ? `(COALESCE(NULLIF(${compared ?? `"${col}"`}, ''), 0) + 0)` : `COALESCE("${col}", 0)` // some programs keep numbers as texts
}

const words = 'WHERE|ON|USING|JOIN|LEFT|RIGHT|INNER|CROSS|ORDER|GROUP|HAVING|LIMIT|UNION|SET|FOR'
const source = new RegExp(`\\b(FROM|JOIN)\\s+("?)(\\w+)\\2(?![\\w(."])(?:\\s+(?:AS\\s+)?(?!(?:${words})\\b)(\\w+))?`, 'gi')

/**
 * Returns the query `sql`, changed so that it reads other programs' tables as Nivra expects them. `readings`: a Map from a table's name to the SQL of its
 * columns. Tables that aren't in it are read as they are.
 */
export const readAsOwn = (sql: string, readings: ReadonlyMap<string, string>) =>
  sql.replace(source, (whole, word: string, _quote: string, table: string, alias: string | undefined) => {
    const columns = readings.get(table)
    return columns ? `${word} (SELECT ${columns} FROM "${table}") ${alias ?? `"${table}"`}` : whole
  })
