// Income that is no sale, and its types.
import { rebook } from '../books/balances.ts'
import { type Database, dayPart } from '../books/database.ts'
import { INTEREST } from '../books/documents.ts'
import { needAmounts, needSum, splitOf, writeSplit } from '../books/money.ts'
import { needUnsettled, settledBy } from '../books/settled-by.ts'
import { needOpenYear } from '../books/years.ts'
import { managers } from '../organisation/rules/lists.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { type Answer, done, isSettled, type Request, refuse, type Subsystem } from './answers.ts'
import { findEntry } from './expenses.ts'

/** The type for discounts that suppliers give. The system posts to it, so nobody renames or deletes it. */
const DISCOUNT_RECEIVED = 1
/** The type that says nothing by itself: its entries need a description. */
const OTHERS = 7
const firstTypes = ['Discount Received', 'Commission', 'Interest Received', 'Rent Received', 'Scrap Sales', 'Incentives', 'Other Income']

const typeList = (db: Database) =>
  db.query<Request>(
    `SELECT t.id, t.income_name, CASE t.id WHEN ${DISCOUNT_RECEIVED} THEN 1 ELSE 0 END AS "system",
       (SELECT COUNT(*) FROM other_income o WHERE o.inc_id = t.id AND o.del_flag = 0)
       + (SELECT COUNT(*) FROM deposit_withdrawal_mas w WHERE t.id = ${INTEREST} AND w.interest > 0 AND w.del_flag = 0) AS used
     FROM income_mas t WHERE t.del_flag = 0 ORDER BY t.income_name`,
  )

/** Other income, each entry with its present names and with how it was paid. */
async function entriesOf(db: Database, id?: number) {
  const rows = await db.query<Request>(
    `SELECT o.*, t.income_name, c.cus_name FROM other_income o LEFT JOIN income_mas t ON t.id = o.inc_id LEFT JOIN cus_mas c ON c.id = o.cus_id
     WHERE o.del_flag = 0 AND (? IS NULL OR o.id = ?) ORDER BY ${dayPart('o.other_date')} DESC, o.id DESC`,
    id ?? null,
    id ?? null,
  )
  return Promise.all(rows.map(async row => ({ ...row, ...(await splitOf(db, 'otherIncome', row.id)) })))
}

async function store(db: Database, user: number, id: number | null, data: Request) {
  const figure = (name: string) => Number(data[name]) || 0
  const { other_date, inc_descr = '', other_cus_name = '', bank_ref_no } = data
  await needOpenYear(db, other_date)
  const split = { in_cash: figure('in_cash'), in_bank: figure('in_bank'), in_credit: figure('in_credit') }
  const amounts = { other_amt: figure('other_amt'), cgst: figure('cgst'), sgst: figure('sgst') }
  needSum(amounts.other_amt + amounts.cgst + amounts.sgst, split.in_cash + split.in_bank + split.in_credit, 'The payment')
  if (amounts.other_amt >= 0) needAmounts(...Object.values(split))
  if (split.in_credit > 0 && !figure('cus_id')) throw new Refusal('Who owes this income?')
  if (figure('inc_id') === OTHERS && !inc_descr.trim()) throw new Refusal('Description required')
  const income = {
    other_date,
    inc_descr,
    other_cus_name,
    ...amounts,
    inc_id: figure('inc_id'),
    cus_id: figure('cus_id'),
    tax_type: figure('tax_type'),
    tax_id: figure('tax_id'),
  }
  if (id) await db.update('other_income', { id }, income)
  const saved = id ?? (await db.insert('other_income', { ...income, created_usr: user }))
  await writeSplit(db, 'otherIncome', saved, other_date, { ...split, org_bank_id: figure('org_bank_id'), bank_ref_no })
  return saved
}

const isPaid: Answer = async ({ invoiceId }, { db }) => isSettled(await settledBy(db, 'otherIncome', Number(invoiceId)))

export const otherIncome: Subsystem = {
  tables: {},
  first: {
    async income_mas(db) {
      for (const income_name of firstTypes) await db.insert('income_mas', { income_name })
    },
  },

  answers: {
    getIncomeTypes_desk: async (_request, { db }) => done((await typeList(db)).map(({ id, income_name }) => ({ id, income_name }))),
    getOtherIncome_desk: async (_request, { db }) => done(await entriesOf(db)),
    getOtherIncomeById_desk: async ({ id }, { db }) => done((await entriesOf(db, id || 0))[0] ?? null),
    checkOtherIncomeAdjusted: isPaid,
    addOtherIncome_desk: async ({ data }, { db, user }) => done(await store(db, user.id, null, data)),
    async updateOtherIncome_desk({ data }, { db, user }) {
      const { id, other_date } = await findEntry(db, 'otherIncome', data.id)
      await needOpenYear(db, other_date)
      await needUnsettled(db, 'otherIncome', id, 'A payment for this income has come in: it stays as it is')
      await store(db, user.id, id, data)
      return done()
    },
    async deleteOtherIncome_desk({ id }, { db }) {
      await findEntry(db, 'otherIncome', id)
      await needUnsettled(db, 'otherIncome', id, 'A payment for this income has come in: it stays')
      await rebook(db, 'otherIncome', id, () => db.update('other_income', { id }, { del_flag: 1 }))
      return done()
    },

    getIncomeTypeMaster_desk: async (_request, { db, user }) => done({ can_manage: managers.includes(user.user_type), types: await typeList(db) }),
    async saveIncomeType_desk({ id, income_name }, { db, user }) {
      const name = (income_name ?? '').trim().replace(/\s+/g, ' ')
      const types = await typeList(db)
      if (!name) return refuse('Enter the name of the income type')
      if (types.some(type => type.id !== Number(id) && type.income_name.toLowerCase() === name.toLowerCase())) return refuse(`"${name}" already exists`)
      const known = types.find(type => type.id === Number(id))
      if (id && (!known || known.system || !managers.includes(user.user_type))) return refuse('This income type can’t be renamed')
      if (known) await db.update('income_mas', { id: known.id }, { income_name: name })
      const saved = known?.id ?? (await db.insert('income_mas', { income_name: name }))
      return done({ id: saved, types: await typeList(db) })
    },
    async deleteIncomeType_desk({ id }, { db, user }) {
      const known = (await typeList(db)).find(type => type.id === id)
      if (!known || known.system || known.used || !managers.includes(user.user_type)) return refuse('This income type can’t be deleted')
      await db.update('income_mas', { id: known.id }, { del_flag: 1 })
      return done({ types: await typeList(db) })
    },
  },
}
