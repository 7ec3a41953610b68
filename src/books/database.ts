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
  /** Answers the new row's `id`. Fields that the table doesn't have are a fault of the caller; undefined ones are left out. */
  insert<T extends Of>(table: Name<T>, row: Fields<T>): Promise<number>
  /** Rows in the order given, as few questions as can be. */
  insertAll<T extends Of>(table: Name<T>, rows: readonly Fields<T>[]): Promise<void>
  /** Changes such rows; undefined changes are left out. Answers how many. */
  update<T extends Of>(table: Name<T>, where: Fields<T>, changes: Fields<T>): Promise<number>
  /** The same to many rows, whatever else they hold. */
  updateAmong<T extends Of>(table: Name<T>, ids: readonly number[], changes: Fields<T>): Promise<void>
  /** Adds amounts to columns of such rows; answers how many there were. */
  add<T extends Of>(table: Name<T>, where: Fields<T>, amounts: Fields<T>): Promise<number>
  remove<T extends Of>(table: Name<T>, where: Fields<T>): Promise<number>
  /** All or nothing. The work uses the database that it gets, for one with many connections does a transaction on one of them. Inside another it is part of it. */
  transaction<T>(work: (db: Database) => Promise<T>): Promise<T>
}

/** Ids to look among: `id IN ${among(ids)}`. A list may be empty, or longer than what can be bound. */
export const among = (ids: readonly unknown[]) => `(${ids.map(id => Number(id) || 0).join(', ') || 'NULL'})`

/** The values of a group as one text. Databases agree on the comma between them alone. */
export const inOneText = (value: string, by: string) => `SUBSTR(REPLACE(GROUP_CONCAT('${by}' || ${value}), ',${by}', '${by}'), ${by.length + 1})`
