// What is taken and paid later, and how a saved receipt is opened again. The lists of what is pending stand with their documents.
import type { Database } from '../src/books/database.ts'
import { pending } from '../src/books/money.ts'
import { groupOf, settle } from '../src/books/settlements.ts'
import { toPaise } from '../src/toolkit/rules/inr.ts'
import { done, refuse, type Subsystem } from './answers.ts'

const sumOf = (amounts: number[]) => toPaise(amounts.reduce((sum, amount) => sum + amount, 0))

/** One payment of a group, with what its bill would owe without it. */
async function paymentIn(db: Database, group_id: unknown, acc_id: unknown) {
  const { bills, ...group } = await groupOf(db, 'sale', Number(group_id))
  const own = bills.find(bill => bill.acc_id === Number(acc_id))
  if (!own) return refuse('This receipt no longer exists')
  const now = (await pending(db, 'sale', { party: group.cus_id })).find(bill => bill.acc_id === own.acc_id)
  return done({ ...group, discount: own.discount, original_credit: sumOf([now?.final_credit ?? 0, own.in_cash, own.in_bank, own.discount]) })
}

export const settlements: Subsystem = {
  tables: {},
  async seed() {},

  answers: {
    getDebtorCustomers_desk: async ({ q }, { db }) =>
      done(
        await db.query(
          'SELECT id, cus_name FROM cus_mas WHERE del_flag = 0 AND id <> 1000 AND LOWER(cus_name) LIKE ? ORDER BY cus_name LIMIT 50',
          `%${String(q ?? '').toLowerCase()}%`,
        ),
      ),

    async saveDebtorPayment_desk({ acc_id, discount, ...receipt }, { db, user }) {
      const { cus_id, entry_date, in_cash, in_bank, org_bank_id, bank_ref_no, group_id, remarks } = receipt
      const discounts = Number(discount) > 0 ? [{ acc_id: Number(acc_id), amount: Number(discount) }] : []
      const received = { in_cash: Number(in_cash) || 0, in_bank: Number(in_bank) || 0, org_bank_id: Number(org_bank_id) || 0, bank_ref_no }
      const settlement = { ...received, cus_id: Number(cus_id), entry_date, bill: Number(acc_id), discounts, remarks, created_usr: user.id }
      return done(undefined, { group_id: await settle(db, 'sale', { ...settlement, group_id: Number(group_id) || null }) })
    },
    getGroupPaymentData_desk: ({ group_id, acc_id }, { db }) => paymentIn(db, group_id, acc_id),
    async getFullSettlementGroupData_desk({ group_id }, { db }) {
      const { bills, ...group } = await groupOf(db, 'sale', Number(group_id))
      const payments = bills.map(({ acc_id, inv_num, in_cash, in_bank }) => ({ acc_id, inv_num, amount: sumOf([in_cash, in_bank]) }))
      const discounts = bills.map(({ acc_id, inv_num, discount }) => ({ acc_id, inv_num, amount: discount }))
      return done({
        ...group,
        mode: group.in_bank > 0 ? 'bank' : 'cash',
        total_amount: sumOf([group.in_cash, group.in_bank]),
        discount_total: sumOf(discounts.map(({ amount }) => amount)),
        payments: payments.filter(({ amount }) => amount > 0),
        discounts: discounts.filter(({ amount }) => amount > 0),
      })
    },
  },
}
