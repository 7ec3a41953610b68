// Who made and changed what. Every write of a user leaves a row; lists, the audit trail and edit logs read them.
import { done, type Subsystem } from './answers.ts'
import { fieldsOf, kinds, readParticulars } from './particulars.ts'
import { columns } from './tables.ts'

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
         WHERE r.id IN (SELECT value FROM json_each(?))`,
        JSON.stringify(ids.map(Number)),
      )
      return done({ rows: Object.fromEntries(found.filter(({ at }) => at).map(({ id, at, by }) => [id, { at, by }])) })
    },
    async getDeepFilterData_desk({ module, ids }, { db }) {
      const kind = kinds[module]
      return done(kind ? { fields: fieldsOf(kind), rows: await readParticulars(db, kind, ids) } : { fields: [], rows: {} })
    },
  },
}
