// Who made and changed what. Every write of a user leaves a row; lists, the audit trail and edit logs read them.
import { columns, done, type Subsystem } from './answers.ts'

/** The kinds of records that lists and logs ask for, with their tables. */
const records: Record<string, string> = {
  sales: 'bill_mas',
  purchase: 'pur_order_mas',
  product: 'prod_mas',
  party: 'cus_mas',
  expense: 'exp_mas',
  advance: 'adv_pay',
}

export const history: Subsystem = {
  tables: { history: `${columns({ whole: 'row_id', text: 'what at' })}, "by" INTEGER, "before" TEXT, "after" TEXT` },
  indexes: { history: ['row_id'] },

  async seed() {},

  answers: {
    async getCreatedInfo_desk({ module, ids }, { db }) {
      const table = records[module]
      const rows: Record<string, { at: string; by: string }> = {}
      if (!table) return done({ rows })
      for (const id of ids) {
        const [made] = await db.query<{ at: string; by: string }>(
          `SELECT h.at, COALESCE(u.f_name, '') AS "by" FROM history h LEFT JOIN user_mas u ON u.id = h."by" WHERE h.row_id = ? AND h.what = ? AND h."before" IS NULL`,
          Number(id),
          table,
        )
        if (made) rows[id] = made
      }
      return done({ rows })
    },
  },
}
