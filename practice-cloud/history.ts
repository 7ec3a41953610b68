// Who made and changed what. Every write of a user leaves a row; lists, the audit trail and edit logs read them.
import { done, type Subsystem } from './answers.ts'
import { columns } from './tables.ts'

/** The kinds of records that lists and logs ask for: their tables, and the column with the day that a record of former years keeps. */
const records: Record<string, [table: string, made: string]> = {
  sales: ['bill_mas', 'created_at'],
  purchase: ['pur_order_mas', 'created_at'],
  product: ['prod_mas', 'create_date'],
  party: ['cus_mas', 'create_date'],
  expense: ['exp_mas', 'exp_date'],
  advance: ['adv_pay', 'adv_date'],
  stock_transfer: ['stk_transfer_mas', 'created_at'],
}

export const history: Subsystem = {
  tables: { history: columns({ whole: 'row_id by', text: 'what at before after' }) },
  indexes: { history: ['row_id'] },

  async seed() {},

  answers: {
    async getCreatedInfo_desk({ module, ids }, { db }) {
      const rows: Record<string, { at: string; by: string }> = {}
      const [table, made] = records[module] ?? []
      if (!table) return done({ rows })
      for (const id of ids) {
        const [found] = await db.query<{ at: string | null; by: string }>(
          `SELECT COALESCE(h.at, r.${made}) AS at, COALESCE(u.f_name, '') AS "by" FROM ${table} r
           LEFT JOIN history h ON h.row_id = r.id AND h.what = '${table}' AND h."before" IS NULL LEFT JOIN user_mas u ON u.id = COALESCE(h."by", r.created_usr) WHERE r.id = ?`,
          Number(id),
        )
        if (found?.at) rows[id] = { at: found.at, by: found.by }
      }
      return done({ rows })
    },
  },
}
