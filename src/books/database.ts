// The database as the books see it. Names of tables and columns come from code, values always travel as values.

export type Value = string | number | null
export type Row = Record<string, Value>

export interface Database {
  query<R = Row>(sql: string, ...values: Value[]): Promise<R[]>
  /** The rows in which every field of `where` has the given value. */
  find<R = Row>(table: string, where: object): Promise<R[]>
  /** Answers the new row's `id`. Fields that the table doesn't have are a fault of the caller; undefined ones are left out. */
  insert(table: string, row: object): Promise<number>
  /** Rows in the order given, as few questions as can be. */
  insertAll(table: string, rows: readonly object[]): Promise<void>
  /** Changes such rows; undefined changes are left out. Answers how many. */
  update(table: string, where: object, changes: object): Promise<number>
  /** The same to many rows, whatever else they hold. */
  updateAmong(table: string, ids: readonly number[], changes: object): Promise<void>
  /** Adds amounts to columns of such rows; answers how many there were. */
  add(table: string, where: object, amounts: Record<string, number>): Promise<number>
  remove(table: string, where: object): Promise<number>
  /** All or nothing. The work uses the database that it gets, for one with many connections does a transaction on one of them. Inside another it is part of it. */
  transaction<T>(work: (db: Database) => Promise<T>): Promise<T>
}

/** Ids to look among: `id IN ${among(ids)}`. A list may be empty, or longer than what can be bound. */
export const among = (ids: readonly unknown[]) => `(${ids.map(id => Number(id) || 0).join(', ') || 'NULL'})`

/** The values of a group as one text. Databases agree on the comma between them alone. */
export const inOneText = (value: string, by: string) => `SUBSTR(REPLACE(GROUP_CONCAT('${by}' || ${value}), ',${by}', '${by}'), ${by.length + 1})`
