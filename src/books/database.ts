// The database as the books see it. Names of tables and columns come from code, values always travel as values.
import type { Rows } from './rows.ts'

export type Value = string | number | null
export type Row = Record<string, Value>

type TableName = keyof Rows
/** `find('cus_mas', …)` knows its table's columns. Where the name is worked out, the caller can say what its rows hold: `find<Entry>(table, …)`. */
type Of = string | object
type Name<T extends Of> = T extends TableName ? T : T extends string ? (string extends T ? string : TableName) : string
type RowOf<T extends Of> = T extends TableName ? Rows[T] : T extends string ? Row : T
/** Some of a row's fields: `null` is what nobody has filled in, and a boolean is kept as 0 or 1. */
export type Fields<T extends Of> = T extends TableName ? { [Column in keyof Rows[T]]?: Rows[T][Column] | boolean | null | undefined } : object

export interface Database {
  query<R = Row>(sql: string, ...values: Value[]): Promise<R[]>
  /** The rows in which every field of `where` has the given value. */
  find<T extends Of>(table: Name<T>, where: Fields<T>): Promise<RowOf<T>[]>
  /** Adds a row and returns its `id`. Fields that the table doesn't have are a fault of the caller; undefined ones are left out. */
  insert<T extends Of>(table: Name<T>, row: Fields<T>): Promise<number>
  /** Adds rows in the order given, in as few queries as can be. */
  insertAll<T extends Of>(table: Name<T>, rows: readonly Fields<T>[]): Promise<void>
  /** Changes the rows that `where` finds, and returns how many there were. Undefined changes are left out. */
  update<T extends Of>(table: Name<T>, where: Fields<T>, changes: Fields<T>): Promise<number>
  /** Makes the same changes to all rows with these ids. */
  updateAmong<T extends Of>(table: Name<T>, ids: readonly number[], changes: Fields<T>): Promise<void>
  /** Adds amounts to columns of the rows that `where` finds, and returns how many there were. */
  add<T extends Of>(table: Name<T>, where: Fields<T>, amounts: Fields<T>): Promise<number>
  /** Deletes the rows that `where` finds, and returns how many there were. */
  remove<T extends Of>(table: Name<T>, where: Fields<T>): Promise<number>
  /**
   * Runs `work`, of which either everything is written or nothing. The work must use the database that it gets, for the transaction is on one of many
   * connections. Inside another transaction it is a part of that one.
   */
  transaction<T>(work: (db: Database) => Promise<T>): Promise<T>
}

/** Returns ids as SQL to look among: `id IN ${among(ids)}`. The list may be empty, or longer than what can be bound. */
export const among = (ids: readonly unknown[]) => `(${ids.map(id => Number(id) || 0).join(', ') || 'NULL'})`

/** Returns SQL for the day of a date into which other programs on the same books also write the time. */
export const dayPart = (date: string) => `SUBSTR(${date}, 1, 10)`
/** Returns SQL that is true for such a date in a period. The period's first and last day are bound. The first is compared as it is, so that an index serves. */
export const inPeriod = (date: string) => `${date} >= ? AND ${dayPart(date)} <= ?`

/** Returns SQL that joins the values of a group into one text, with `by` between them. It replaces commas, because databases agree on no other separator. */
export const inOneText = (value: string, by: string) => `SUBSTR(REPLACE(GROUP_CONCAT('${by}' || ${value}), ',${by}', '${by}'), ${by.length + 1})`
