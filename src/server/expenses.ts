// Expenses, with what they use of advances, and those that are still in suspense.
import { findAdvance } from '../books/advances.ts'
import { rebook } from '../books/balances.ts'
import { type Database, dayPart, inPeriod } from '../books/database.ts'
import { documents, type Paid, spentSign } from '../books/documents.ts'
import { heads } from '../books/heads.ts'
import { needAmounts, needSum, splitOf, writeSplit } from '../books/money.ts'
import type { Rows } from '../books/rows.ts'
import { needUnsettled, settledBy } from '../books/settled-by.ts'
import { needOpenYear } from '../books/years.ts'
import { compareMoney, money } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { headsLike, partiesLike } from './advances.ts'
import { done, isSettled, type Request, type Subsystem } from './answers.ts'
import type { Endpoints } from './endpoints.ts'

/** Returns the expense or other income with this id. Throws a `Refusal` when there is none. */
export async function findEntry(db: Database, kind: Paid, id: unknown): Promise<Request> {
  const [entry] = await db.query<Request>(`SELECT * FROM ${documents[kind].header} WHERE id = ? AND del_flag = 0`, Number(id))
  if (!entry) throw new Refusal(kind === 'expense' ? 'Expense not found' : 'Record not found')
  return entry
}

/** Refuses when an account was deleted since a page has offered it. */
async function needHead(db: Database, id: number) {
  if ((await db.find('per_mas', { id, del_flag: 0 })).length === 0) throw new Refusal('This ledger no longer exists. Choose another one.')
}

/**
 * Uses a part of an advance, or gives it back when `amount` is below 0. `had`: what the expense has used of it before. No more than that can also be used when
 * another program has deleted the advance since.
 */
async function useAdvance(db: Database, id: number, amount: number, had = 0) {
  if (!id || amount === 0) return
  const left = amount > had ? (await findAdvance(db, id)).rem_adv_amt : had
  if (compareMoney(amount, left) > 0) throw new Refusal(`Only ₹ ${money(left)} is left of this advance`)
  await db.add('adv_pay', { id }, { rem_adv_amt: -amount })
}

type Sent = Endpoints['addExpenseFull_desk']['data']
/** The rate of 0 %, which an expense without GST is saved with. */
const NO_TAX = 1

/** Stores an expense. `before`: the advance of the saved expense that is corrected, already with its part back. */
async function store(db: Database, user: number, { id, data }: { id: number | null; data: Sent }, before?: Pick<Rows['exp_mas'], 'adv_id' | 'adv_inv_amt'>) {
  const figure = (name: keyof Sent) => Number(data[name]) || 0
  const { exp_date, exp_descr = '', party_name = '', exp_cus_name = '', invoice_doc = '', bank_ref_no } = data
  await needOpenYear(db, exp_date)
  const adv = { adv_id: figure('adv_id'), adv_inv_amt: figure('adv_inv_amt') }
  const amounts = { exp_amt: figure('exp_amt'), cgst: figure('cgst'), sgst: figure('sgst') }
  const split = { in_cash: figure('in_cash'), in_bank: figure('in_bank'), in_credit: figure('in_credit'), in_provision: figure('in_provision') }
  needSum(amounts.exp_amt + amounts.cgst + amounts.sgst, split.in_cash + split.in_bank + split.in_credit + split.in_provision + adv.adv_inv_amt, 'The payment')
  needAmounts(...Object.values(split), adv.adv_inv_amt)
  const payment = { ...split, org_bank_id: figure('org_bank_id'), bank_ref_no }
  const expense = {
    exp_date,
    exp_descr,
    party_name,
    exp_cus_name,
    invoice_doc,
    ...amounts,
    ...adv,
    per_sub_id: figure('per_sub_id') || heads.unmapped,
    cus_id: figure('cus_id'),
    tax_type: figure('tax_type'),
    tax_id: figure('tax_id') || (amounts.cgst || amounts.sgst ? 0 : NO_TAX),
  } satisfies Record<Exclude<keyof Sent, keyof typeof payment | 'id' | 'cus_name'>, unknown> // or a field of an expense would be lost here
  await needHead(db, expense.per_sub_id)
  if (id) await db.update('exp_mas', { id }, expense)
  const saved = id ?? (await db.insert('exp_mas', { ...expense, created_usr: user }))
  await useAdvance(db, adv.adv_id, adv.adv_inv_amt, before?.adv_id === adv.adv_id ? before.adv_inv_amt : 0)
  await writeSplit(db, 'expense', saved, exp_date, { ...payment, per_id: expense.per_sub_id })
  return saved
}

/** Corrects balances of accounts that grow on the credit side: expenses had raised them, but lower them. */
async function turnSides(db: Database) {
  const spent = await db.query<{ per_id: number; fy: number; amount: number }>(
    `SELECT e.per_sub_id AS per_id, y.id AS fy, SUM(e.exp_amt) AS amount FROM exp_mas e JOIN per_mas p ON p.id = e.per_sub_id AND p.status = 0
     JOIN fy_mas y ON ${dayPart('e.exp_date')} BETWEEN y.from_dt AND y.to_dt AND y.del_flag = 0
     WHERE e.del_flag = 0 AND e.inv_id = 0 GROUP BY e.per_sub_id, y.id`,
  )
  for (const { per_id, fy, amount } of spent) await db.add('per_mas_trans', { per_id, fy, del_flag: 0 }, { per_amt: -2 * amount })
}

export const expenses: Subsystem = {
  tables: {},
  mends: { 'expenses are debits on every ledger': turnSides },

  answers: {
    searchCustomers: async ({ text }, { db }) => done((await partiesLike(db, text)).slice(0, 50)),
    async searchParticular_desk({ text }, { db }) {
      if (!(text ?? '').trim()) return done([])
      // In books of other programs an advance may name no account. The expense that uses it is found by the advance's own name.
      const advances = await db.query(
        "SELECT id, adv_name AS name, 'adv' AS type FROM adv_pay WHERE del_flag = 0 AND COALESCE(cus_id, 0) = 0 AND INSTR(LOWER(adv_name), ?) > 0 ORDER BY id",
        text.toLowerCase(),
      )
      return done([...(await headsLike(db, text)), ...advances])
    },
    getExpenses_desk: async ({ from_date, to_date }, { db }) =>
      done(
        await db.query(
          `SELECT e.id, e.exp_date, e.exp_descr, e.party_name, e.exp_cus_name, e.exp_amt, e.cgst, e.sgst, e.per_sub_id, e.cus_id, c.cus_name
           FROM exp_mas e LEFT JOIN cus_mas c ON c.id = e.cus_id WHERE e.del_flag = 0 AND ${inPeriod('e.exp_date')} ORDER BY ${dayPart('e.exp_date')} DESC, e.id DESC`,
          from_date || '0000-01-01',
          to_date || '9999-12-31',
        ),
      ),
    async getExpenseById_desk({ id }, { db }) {
      const [expense] = await db.query<Request>(
        `SELECT e.*, c.cus_name, a.adv_name, a.rem_adv_amt, ${spentSign} AS exp_sign FROM exp_mas e LEFT JOIN cus_mas c ON c.id = e.cus_id
         LEFT JOIN per_mas p ON p.id = e.per_sub_id LEFT JOIN adv_pay a ON a.id = e.adv_id WHERE e.id = ? AND e.del_flag = 0`,
        id,
      )
      return done(expense ? { ...expense, ...(await splitOf(db, 'expense', expense.id)) } : null)
    },
    checkExpenseAdjusted: async ({ invoiceId }, { db }) => isSettled(await settledBy(db, 'expense', invoiceId)),
    addExpenseFull_desk: async ({ data }, { db, user }) => done(await store(db, user.id, { id: null, data })),
    async updateExpenseFull_desk({ data }, { db, user }) {
      const id = Number(data.id)
      const { exp_date, adv_id, adv_inv_amt } = await findEntry(db, 'expense', id)
      await needOpenYear(db, exp_date)
      await needUnsettled(db, 'expense', id, 'This expense was settled later and stays as it is')
      await useAdvance(db, adv_id, -adv_inv_amt)
      await store(db, user.id, { id, data }, { adv_id, adv_inv_amt })
      return done()
    },
    async deleteExpense_desk({ id }, { db }) {
      const { adv_id, adv_inv_amt } = await findEntry(db, 'expense', id)
      await needUnsettled(db, 'expense', id, 'This expense was settled later and stays')
      await rebook(db, 'expense', id, () => db.update('exp_mas', { id }, { del_flag: 1 }))
      await useAdvance(db, adv_id, -adv_inv_amt)
      return done()
    },

    getUnmappedExpenses_desk: async (_request, { db }) =>
      done(
        await db.query(
          `SELECT e.id, e.exp_date, e.exp_amt, e.exp_descr FROM exp_mas e WHERE e.per_sub_id = ? AND e.del_flag = 0 AND e.inv_id = 0
           AND EXISTS (SELECT d.id FROM exp_det d WHERE d.exp_id = e.id AND d.del_flag = 0) ORDER BY ${dayPart('e.exp_date')} DESC, e.id DESC`,
          heads.unmapped,
        ),
      ),
    getActiveParticulars_desk: async (_request, { db }) =>
      done(await db.query('SELECT id, p_name FROM per_mas WHERE apply_show = 1 AND del_flag = 0 ORDER BY p_name')),
    async mapExpenseParticular_desk({ exp_id, per_id }, { db }) {
      const expense = await findEntry(db, 'expense', exp_id)
      if (expense.per_sub_id !== heads.unmapped || !expense.exp_amt) throw new Refusal('There is nothing to map here')
      await needHead(db, per_id)
      await rebook(db, 'expense', exp_id, () => db.update('exp_mas', { id: exp_id }, { per_sub_id: per_id }))
      await db.update('exp_det', { exp_id }, { per_id })
      return done()
    },
  },
}
