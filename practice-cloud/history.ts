// Who made and changed what. Every write of a user leaves a row; lists, the audit trail and edit logs read them.
import { among, type Database, type Row } from '../src/books/database.ts'
import { storedTime } from '../src/toolkit/rules/calendar.ts'
import { done, type Subsystem } from './answers.ts'
import { fieldsOf, kinds, readParticulars } from './particulars.ts'
import { columns } from './tables.ts'

/** What is kept to be faster, and what nobody may read again. */
const kept = ['stock_worth', 'portal_login', 'portal_paper']

/** A company's database for a user's request: what it changes leaves its row. */
export function noted(db: Database, by: number): Database {
  const note = (what: string, row_id: number, before?: Row, after?: Row) =>
    db.insert('history', {
      what,
      row_id,
      at: storedTime(new Date()),
      by,
      before: before ? JSON.stringify(before) : null,
      after: after ? JSON.stringify(after) : null,
    })
  async function change(table: string, where: object, write: () => Promise<number>) {
    const before = kept.includes(table) ? [] : await db.find(table, where)
    const count = await write()
    for (const row of before) await note(table, Number(row.id), row, (await db.find(table, { id: row.id }))[0])
    return count
  }
  return {
    ...db,
    async insert(table, row) {
      const id = await db.insert(table, row)
      if (!kept.includes(table)) await note(table, id, undefined, (await db.find(table, { id }))[0])
      return id
    },
    update: (table, where, changes) => change(table, where, () => db.update(table, where, changes)),
    add: (table, where, amounts) => change(table, where, () => db.add(table, where, amounts)),
    remove: (table, where) => change(table, where, () => db.remove(table, where)),
    transaction: work => db.transaction(db => work(noted(db, by))),
  }
}

export const history: Subsystem = {
  tables: { history: columns({ whole: 'row_id by', text: 'what at before after' }) },
  indexes: { history: ['row_id'] },

  async seed() {},

  answers: {
    async getCreatedInfo_desk({ module, ids }, { db }) {
      const kind = kinds[module]
      if (!kind) return done({ rows: {} })
      const found = await db.query<{ id: number; at: string | null; by: string }>(
        `SELECT r.id, COALESCE(h.at, r.${kind.made}) AS at, COALESCE(u.f_name, '') AS "by" FROM ${kind.table} r
         LEFT JOIN history h ON h.row_id = r.id AND h.what = '${kind.table}' AND h."before" IS NULL LEFT JOIN user_mas u ON u.id = COALESCE(h."by", r.created_usr)
         WHERE r.id IN ${among(ids)}`,
      )
      return done({ rows: Object.fromEntries(found.filter(({ at }) => at).map(({ id, at, by }) => [id, { at, by }])) })
    },
    async getDeepFilterData_desk({ module, ids }, { db }) {
      const kind = kinds[module]
      return done(kind ? { fields: fieldsOf(kind), rows: await readParticulars(db, kind, ids) } : { fields: [], rows: {} })
    },
  },
}
