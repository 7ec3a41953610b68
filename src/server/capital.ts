// The owners' money and loans: what came in, what was withdrawn, and whose it is.
import { rebook, save } from '../books/balances.ts'
import { among, type Database, dayPart } from '../books/database.ts'
import { CAPITAL, invested } from '../books/documents.ts'
import { groupFor } from '../books/heads.ts'
import { needAmounts, needSum, unmatched } from '../books/money.ts'
import { activeOwners } from '../books/owners.ts'
import { needChangeable, needOpenYear } from '../books/years.ts'
import { whyNotDrawn } from '../capital/rules/withdrawal.ts'
import { type Day, shownDay, startYear } from '../toolkit/rules/calendar.ts'
import { compareMoney, roundMoney, sumOf } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Request, type Subsystem } from './answers.ts'
import { columns } from './tables.ts'

interface Investment {
  id: number
  invest_date: Day
  invest_type: number
  /** What is left of the investment. */
  invest_amt: number
  invested: number
  in_bank: number
  opening_amt: number
}

const investments = (db: Database, which = '1 = 1', ...values: (string | number)[]) =>
  db.query<Investment & Request>(
    `SELECT m.*, ROUND(${invested('m')}, 2) AS invested, ROUND(${invested('m')}, 2) AS orig_amt,
            CASE WHEN m.opening_amt > 0 THEN 1 ELSE 0 END AS is_opening, t.invest_type_name
     FROM invest_mas m JOIN invest_type_mas t ON t.id = m.invest_type WHERE m.del_flag = 0 AND ${which} ORDER BY ${dayPart('m.invest_date')} DESC, m.id DESC`,
    ...values,
  )
async function findInvestment(db: Database, id: unknown) {
  const [found] = await investments(db, 'm.id = ?', Number(id) || 0)
  if (!found) throw new Refusal('Investment not found')
  return found
}
const isDrawnOn = async (db: Database, id: unknown) =>
  (await db.query('SELECT id FROM withdrawal_mas WHERE invest_own_id = ? AND del_flag = 0 LIMIT 1', Number(id) || -1)).length > 0

/**
 * Refuses when something was withdrawn from an investment. `invest_amt` follows a withdrawal late, and where an owner's capital is one sum the withdrawal may
 * name another entry: so both are checked.
 */
async function needUndrawn(db: Database, { id, invested, invest_amt }: Investment) {
  if (compareMoney(invested, invest_amt) > 0 || (await isDrawnOn(db, id))) throw new Refusal('A withdrawal is adjusted against it')
}

async function storeInvestment(db: Database, before: Investment | null, sent: Request, created_usr: number) {
  const { invest_date, investor_name, invest_descr, bank_ref_no } = sent
  const amounts = { in_cash: Number(sent.in_cash) || 0, in_bank: Number(sent.in_bank) || 0 }
  const total = roundMoney(amounts.in_cash + amounts.in_bank)
  await needOpenYear(db, invest_date)
  if (before) await needChangeable(db, before.invest_date)
  needSum(Number(sent.invest_amt) || 0, total, 'The payment')
  needAmounts(amounts.in_cash, amounts.in_bank)
  if (total <= 0) throw new Refusal('Enter the amount')
  if (before?.opening_amt) throw new Refusal('This is an opening balance. It is changed there.')
  if (before) await needUndrawn(db, before)
  const record = {
    invest_date,
    invest_type: Number(sent.invest_type),
    investor_id: Number(sent.investor_id) || 0,
    investor_name,
    invest_descr,
    bank_ref_no,
    ...amounts,
    invest_amt: total,
    org_bank_id: Number(sent.org_bank_id) || 0,
    ...unmatched(before?.in_bank ?? 0, amounts.in_bank),
  }
  return rebook(db, 'investment', before?.id ?? null, async () => {
    if (before) await db.update('invest_mas', { id: before.id }, record)
    return before?.id ?? (await db.insert('invest_mas', { ...record, created_usr }))
  })
}

const withdrawals = (db: Database, id?: number) =>
  db.query<Request>(
    `SELECT * FROM withdrawal_mas WHERE del_flag = 0 AND (? IS NULL OR id = ?) ORDER BY ${dayPart('withdraw_date')} DESC, id DESC`,
    id ?? null,
    id ?? null,
  )

/** Returns the ids of the investments that are one sum with this one: what is withdrawn may come from any of them. */
type OneSum = (db: Database, investment: number) => Promise<readonly number[]>
const alone: OneSum = async (_db, investment) => [investment]

/** Returns what is left of investments, with the withdrawal `without` not counted. Their `invest_amt` follows by a request of its own, which may be late. */
async function leftOf(db: Database, ids: readonly number[], without = 0) {
  const [all] = await db.query<{ drawn: number }>(
    `SELECT COALESCE(SUM(amt - interest), 0) AS drawn FROM withdrawal_mas WHERE invest_own_id IN ${among(ids)} AND id <> ? AND del_flag = 0`,
    without,
  )
  return sumOf([...(await investments(db, `m.id IN ${among(ids)}`)).map(({ invested }) => invested), -all!.drawn])
}

/**
 * True when an owner has this name. A withdrawal without an investment knows its owner by name alone, and under an unknown name it would be shared by all
 * owners.
 */
const isOwner = async (db: Database, name: string) =>
  (
    await db.query(
      `SELECT id FROM investor_mas WHERE LOWER(TRIM(investor_name)) = LOWER(TRIM(?)) AND del_flag = 0
       UNION ALL SELECT id FROM invest_mas WHERE LOWER(TRIM(investor_name)) = LOWER(TRIM(?)) AND invest_type = ${CAPITAL} AND del_flag = 0`,
      name,
      name,
    )
  ).length > 0

/**
 * Saves a withdrawal. The screen itself sends what follows from it. `oneSum`: refuses more than what is left of the investment and of those that are one sum
 * with it, and owners who don't exist.
 */
async function storeWithdrawal(db: Database, before: Request | null, sent: Request, created_usr: number, oneSum?: OneSum) {
  const { withdrawDate: withdraw_date, owner_name_text: owner_name, asset: asset_type, bank_ref_no } = sent
  const figures = { amt: sent.amount, in_cash: sent.in_cash, in_bank: sent.in_bank, interest: sent.interest }
  const amounts = Object.fromEntries(Object.entries(figures).map(([name, figure]) => [name, Number(figure) || 0])) as Record<keyof typeof figures, number>
  const invest_withdrawal_id = Number(sent.invest_withdrawal_id)
  needAmounts(...Object.values(amounts))
  await needOpenYear(db, withdraw_date, ...(before ? [before.withdraw_date] : []))
  if (before && (before.invest_withdrawal_id !== invest_withdrawal_id || startYear(before.withdraw_date) !== startYear(withdraw_date)))
    throw new Refusal('The type and the financial year of a withdrawal stay as they are')
  const isMoney = invest_withdrawal_id !== CAPITAL || /^cash (in hand|at bank)$/i.test(asset_type)
  const [block] = isMoney ? [] : await db.find('block_mas', { block_name: asset_type, del_flag: 0 })
  if (isMoney) needSum(amounts.amt, amounts.in_cash + amounts.in_bank + amounts.interest, 'The payment')
  else if (!block) throw new Refusal(`There is no block of assets called ${asset_type}`)
  const invest_own_id = Number(sent.owner) || 0
  if (oneSum && invest_own_id > 0) {
    const from = await oneSum(db, invest_own_id)
    const own = before && from.includes(before.invest_own_id) ? before.amt : 0 // one that was too high already can be lowered
    const refused = whyNotDrawn({ invest_withdrawal_id, invest_own_id, amt: amounts.amt }, Math.max(await leftOf(db, from, before?.id), own))
    if (refused) throw new Refusal(refused)
  }
  if (oneSum && invest_withdrawal_id === CAPITAL && !invest_own_id && owner_name !== before?.owner_name && !(await isOwner(db, String(owner_name ?? ''))))
    throw new Refusal(`There is no owner called ${owner_name} any more. Open the page again and choose one.`)
  const record = {
    withdraw_date,
    invest_withdrawal_id,
    invest_own_id,
    owner_name,
    asset_type,
    bank_ref_no,
    ...amounts,
    org_bank_id: Number(sent.org_bank_id) || 0,
    block_id: block?.id ?? 0,
    ...unmatched(before ? before.in_bank + before.interest : 0, amounts.in_bank + amounts.interest),
  }
  return save(db, 'withdrawal', before?.id ?? null, async () => {
    if (before) await db.update('withdrawal_mas', { id: before.id }, record)
    return before?.id ?? (await db.insert('withdrawal_mas', { ...record, created_usr }))
  })
}

async function findWithdrawal(db: Database, id: unknown) {
  const [found] = await withdrawals(db, Number(id) || 0)
  if (!found) throw new Refusal('This withdrawal no longer exists')
  return found
}

/**
 * Returns the request handlers that add and change owners' withdrawals. `oneSum`: returns the ids of the investments that a withdrawal may use up. The handlers
 * then refuse unknown owners, and amounts above what is left of these investments. Without `oneSum`, they accept both.
 */
export const withdrawalEntries = (oneSum?: OneSum) =>
  ({
    addWithdrawal_desk: async ({ data }, { db, user }) => done(await storeWithdrawal(db, null, data, user.id, oneSum)),
    async updateWithdrawal_desk({ data }, { db, user }) {
      await storeWithdrawal(db, await findWithdrawal(db, data.id), data, user.id, oneSum)
      return done()
    },
  }) satisfies Subsystem['answers']

/** Raises or lowers what is left of an investment. */
async function moveInvestment(db: Database, id: unknown, amount: number) {
  if (!(await db.add('invest_mas', { id: Number(id) || 0, del_flag: 0 }, { invest_amt: roundMoney(amount) }))) throw new Refusal('Investment not found')
}

export const capital: Subsystem = {
  tables: {
    invest_type_mas: columns({ whole: 'bal_map inactive', text: 'invest_type_name' }),
    investor_mas: columns({ whole: 'inactive', money: 'invest_perc', text: 'investor_name' }),
    /** The owners' shares of earlier years. The present ones are in `investor_mas`. */
    investor_share: columns({ whole: 'investor_id', money: 'invest_perc', text: 'before_day' }),
    invest_mas: columns({
      entered: true,
      keeps: { org_bank_id: 'capital' },
      whole: 'invest_type investor_id match_stat created_usr',
      money: 'invest_amt in_cash in_bank opening_amt',
      text: 'invest_date investor_name invest_descr bank_ref_no',
    }),
    withdrawal_mas: columns({
      entered: true,
      keeps: { org_bank_id: 'withdrawals' },
      whole: 'invest_withdrawal_id invest_own_id block_id match_stat created_usr',
      money: 'amt in_cash in_bank interest',
      text: 'withdraw_date owner_name asset_type bank_ref_no',
    }),
  },

  first: {
    async invest_type_mas(db) {
      await db.insert('invest_type_mas', { id: CAPITAL, invest_type_name: 'Capital', bal_map: await groupFor(db, 'capital') })
      const bal_map = await groupFor(db, 'loans')
      for (const invest_type_name of ['Secured Loans', 'Unsecured Loans']) await db.insert('invest_type_mas', { invest_type_name, bal_map })
    },
  },

  answers: {
    getInvestTypes_desk: async (_request, { db }) =>
      done(await db.query('SELECT id, invest_type_name FROM invest_type_mas WHERE del_flag = 0 AND inactive = 0 ORDER BY id')),
    getInvestors_desk: async (_request, { db }) => done(await activeOwners(db)),
    getInvestments_desk: async (_request, { db }) => done(await investments(db, 't.del_flag = 0')),
    getInvestmentBreakup_desk: async ({ typeName }, { db }) =>
      // Some databases also find "capital" when asked for "Capital".
      done((await investments(db, 't.invest_type_name = ?', typeName)).filter(({ invest_type_name }) => invest_type_name === typeName)),
    checkWithdrawal: async ({ invoiceId }, { db }) => done(await isDrawnOn(db, invoiceId)),
    addInvestment_desk: async ({ data }, { db, user }) => done(await storeInvestment(db, null, data, user.id)),
    async updateInvestment_desk({ data }, { db, user }) {
      await storeInvestment(db, await findInvestment(db, data.id), data, user.id)
      return done()
    },
    async deleteInvestment_desk({ id }, { db }) {
      const found = await findInvestment(db, id)
      if (found.opening_amt) throw new Refusal('This is an opening balance. It is deleted there.')
      await needUndrawn(db, found)
      await rebook(db, 'investment', found.id, () => db.update('invest_mas', { id: found.id }, { del_flag: 1 }))
      return done()
    },

    getWithdrawals_desk: async (_request, { db }) => done(await withdrawals(db)),
    getWithdrawalById_desk: async ({ id }, { db }) => done((await withdrawals(db, id || 0))[0] ?? null),
    getWithdrawalOwners_desk: async ({ invest_type }, { db }) =>
      done(
        (await investments(db, 'm.invest_type = ? AND m.invest_amt > 0', invest_type))
          .toReversed()
          .map(({ id, investor_name, invest_date }) => ({ id, investor_name, inv_date: shownDay(invest_date) })),
      ),
    async getWithdrawalAssets_desk(_request, { db }) {
      const blocks = await db.query('SELECT block_name AS type FROM block_mas WHERE del_flag = 0 AND blk_amt > 0 ORDER BY block_name')
      return done([{ type: 'Cash In Hand' }, { type: 'Cash At Bank' }, ...blocks])
    },
    async getOwnerCashBankBalance_desk({ owner }, { db }) {
      const [found] = await investments(db, 'm.id = ?', owner || 0)
      const cash = Math.min(found?.in_cash ?? 0, found?.invest_amt ?? 0)
      return done({ cash, bank: roundMoney((found?.invest_amt ?? 0) - cash) })
    },
    ...withdrawalEntries(alone),
    /** Deletes a withdrawal and gives back all that it has moved. */
    async deleteWithdrawal_desk({ id }, { db }) {
      const found = await findWithdrawal(db, id)
      await rebook(db, 'withdrawal', found.id, () => db.update('withdrawal_mas', { id: found.id }, { del_flag: 1 }))
      if (found.invest_own_id) await moveInvestment(db, found.invest_own_id, found.amt - found.interest)
      return done()
    },
    async updateInvestorAmount_desk({ data: { owner, amount } }, { db }) {
      await moveInvestment(db, owner, amount || 0)
      return done()
    },
  },
}
