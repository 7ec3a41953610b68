// Plain masters: a table whose records people add, change and delete. No two live records share a name, and a record that others use stays.
import type { Database } from '../books/database.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import type { Request } from './answers.ts'
import { useOf } from './tables.ts'

/**
 * Returns functions that list, find, add, update and remove the records of `table`. They refuse a name that another record has, and the removal of a record in
 * use. `taken` says whether another record has a name. `name`: the column of the names. `among`: an SQL condition. Names are compared only with the records
 * that meet it.
 */
export function collection(table: string, name: string, among = '1 = 1') {
  const taken = async (db: Database, value: unknown, except: unknown = 0, column = name) => {
    const wanted = String(value ?? '').trim()
    const found = await db.query(
      `SELECT id FROM ${table} WHERE LOWER(TRIM(${column})) = LOWER(?) AND id <> ? AND del_flag = 0 AND ${among}`,
      wanted,
      Number(except) || 0,
    )
    return wanted !== '' && found.length > 0
  }
  const unique = async (db: Database, record: Request, id?: number) => {
    if (record[name] !== undefined && (await taken(db, record[name], id))) throw new Refusal(`${record[name]} already exists`)
  }
  return {
    taken,
    list: <R = Request>(db: Database, order = name) => db.query<R>(`SELECT * FROM ${table} WHERE del_flag = 0 ORDER BY ${order}`),
    find: async (db: Database, id: unknown) => (await db.query<Request>(`SELECT * FROM ${table} WHERE id = ? AND del_flag = 0`, Number(id)))[0] ?? null,
    async add(db: Database, record: Request) {
      await unique(db, record)
      return db.insert(table, { ...record, id: undefined })
    },
    async update(db: Database, id: number, record: Request) {
      await unique(db, record, id)
      if (!(await db.update(table, { id, del_flag: 0 }, { ...record, id: undefined }))) throw new Refusal('This record no longer exists')
    },
    async remove(db: Database, id: number) {
      const what = await useOf(db, table, id)
      if (what) throw new Refusal(`It is used in ${what} and can't be deleted`)
      await db.update(table, { id }, { del_flag: 1 })
    },
  }
}
