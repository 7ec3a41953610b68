// Deposits: money that is paid into a Pigmy, RD or FD account, and what comes back of it with interest.
import { rebook } from '../books/balances.ts'
import type { Database } from '../books/database.ts'
import { INTEREST } from '../books/documents.ts'
import { needAmounts, needSum, unmatched } from '../books/money.ts'
import { needChangeable, needOpenYear } from '../books/years.ts'
import { AT_BANK, IN_HAND, isBank, whyNotReceived } from '../capital/rules/withdrawal.ts'
import { type Day, shownDay } from '../toolkit/rules/calendar.ts'
import { roundMoney } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Request, type Subsystem } from './answers.ts'
import { keptNames } from './kept-names.ts'
import { columns } from './tables.ts'

interface Deposit {
  id: number
  deposit_date: Day
  deposit_type: number
  depositor_name: string
  orig_amt: number
  withdrawn: number
  withdraw_count: number
  in_bank: number
  /** What is left of the deposit. */
  deposit_amt: number
}

const deposits = async (db: Database, which = '1 = 1', ...values: (string | number)[]) =>
  (
    await db.query<Deposit & Request>(
      `SELECT d.*, ROUND(d.in_cash + d.in_bank, 2) AS orig_amt, t.deposit_type_name, COALESCE(w.withdrawn, 0) AS withdrawn, COALESCE(w.times, 0) AS withdraw_count
       FROM deposit_mas d JOIN deposit_type_mas t ON t.id = d.deposit_type
       LEFT JOIN (SELECT deposit_id, ROUND(SUM(amt - interest), 2) AS withdrawn, COUNT(*) AS times FROM deposit_withdrawal_mas WHERE del_flag = 0 GROUP BY deposit_id) w
         ON w.deposit_id = d.id
       WHERE d.del_flag = 0 AND ${which} ORDER BY d.deposit_date DESC, d.id DESC`,
      ...values,
    )
  ).map(row => ({ ...row, deposit_amt: roundMoney(row.orig_amt - row.withdrawn) }))

async function findDeposit(db: Database, id: unknown) {
  const [found] = await deposits(db, 'd.id = ?', Number(id) || 0)
  if (!found) throw new Refusal('This deposit no longer exists')
  return found
}
const needUntouched = ({ withdraw_count }: Deposit) => {
  if (withdraw_count > 0) throw new Refusal('Money was taken out of this deposit already')
}

async function storeDeposit(db: Database, before: Deposit | null, sent: Request, created_usr: number) {
  const { deposit_date, deposit_descr, bank_ref_no } = sent
  const depositor_name = String(sent.depositor_name ?? '').trim()
  const amounts = { in_cash: Number(sent.in_cash) || 0, in_bank: Number(sent.in_bank) || 0 }
  await needOpenYear(db, deposit_date)
  if (before) await needChangeable(db, before.deposit_date)
  needAmounts(amounts.in_cash, amounts.in_bank)
  needSum(Number(sent.deposit_amt) || 0, amounts.in_cash + amounts.in_bank, 'The payment')
  if (!Number(sent.deposit_type) || !depositor_name || !(amounts.in_cash + amounts.in_bank > 0)) throw new Refusal('Type, depositor and amount are needed')
  const record = {
    deposit_date,
    deposit_type: Number(sent.deposit_type),
    depositor_name,
    deposit_descr,
    bank_ref_no,
    ...amounts,
    ...unmatched(before?.in_bank ?? 0, amounts.in_bank),
  }
  return rebook(db, 'deposit', before?.id ?? null, async () => {
    const deposit = { ...record, org_bank_id: Number(sent.org_bank_id) || 0 }
    if (before) await db.update('deposit_mas', { id: before.id }, deposit)
    return before?.id ?? (await db.insert('deposit_mas', { ...deposit, created_usr }))
  })
}

interface Withdrawal {
  id: number
  withdraw_date: Day
  deposit_id: number
  amt: number
  interest: number
  in_bank: number
}

const withdrawals = (db: Database, id?: number) =>
  db.query<Withdrawal & Request>(
    `SELECT w.*, d.deposit_type AS deposit_type_id, t.deposit_type_name, d.depositor_name FROM deposit_withdrawal_mas w
     JOIN deposit_mas d ON d.id = w.deposit_id JOIN deposit_type_mas t ON t.id = d.deposit_type
     WHERE w.del_flag = 0 AND (? IS NULL OR w.id = ?) ORDER BY w.withdraw_date DESC, w.id DESC`,
    id ?? null,
    id ?? null,
  )
async function findWithdrawal(db: Database, id: unknown) {
  const [found] = await withdrawals(db, Number(id) || 0)
  if (!found) throw new Refusal('This withdrawal no longer exists')
  await needChangeable(db, found.withdraw_date)
  return found
}

/** Makes sure that there is a type of income for interest: old books may lack it, and somebody may have deleted it while nothing was in it. */
async function needInterestType(db: Database) {
  const [type] = await db.find('income_mas', { id: INTEREST })
  if (!type) await db.insert('income_mas', { id: INTEREST, income_name: 'Interest Received' })
  else if (type.del_flag) await db.update('income_mas', { id: INTEREST }, { del_flag: 0 })
}

async function storeWithdrawal(db: Database, before: Withdrawal | null, sent: Request, created_usr: number) {
  const { withdraw_date, withdraw_descr, bank_ref_no } = sent
  const [amt, interest] = [Number(sent.amt) || 0, Number(sent.interest) || 0]
  await needOpenYear(db, withdraw_date)
  const deposit = await findDeposit(db, sent.deposit_id)
  const asset_type = isBank(sent.asset_type) ? AT_BANK : IN_HAND
  const left = roundMoney(deposit.deposit_amt + (before?.deposit_id === deposit.id ? before.amt - before.interest : 0))
  const refused = whyNotReceived({ amt, interest, asset_type, org_bank_id: sent.org_bank_id }, left)
  if (refused) throw new Refusal(refused.text)
  if (withdraw_date < deposit.deposit_date) throw new Refusal(`The deposit was made on ${shownDay(deposit.deposit_date)}`)
  const in_bank = asset_type === AT_BANK ? amt : 0
  const record = {
    withdraw_date,
    withdraw_descr,
    bank_ref_no,
    deposit_id: deposit.id,
    amt,
    interest,
    asset_type,
    in_cash: asset_type === IN_HAND ? amt : 0,
    in_bank,
    org_bank_id: asset_type === AT_BANK ? Number(sent.org_bank_id) : 0,
    ...unmatched(before?.in_bank ?? 0, in_bank),
  }
  if (interest > 0) await needInterestType(db)
  return rebook(db, 'depositWithdrawal', before?.id ?? null, async () => {
    if (before) await db.update('deposit_withdrawal_mas', { id: before.id }, record)
    return before?.id ?? (await db.insert('deposit_withdrawal_mas', { ...record, created_usr }))
  })
}

const types = keptNames({
  word: 'deposit type',
  table: 'deposit_type_mas',
  column: 'deposit_type_name',
  used: '(SELECT COUNT(*) FROM deposit_mas d WHERE d.deposit_type = t.id)',
  endpoints: { read: 'getDepositTypeMaster_desk', save: 'saveDepositType_desk', turn: 'setDepositTypeActive_desk', remove: 'deleteDepositType_desk' },
})

export const depositBooks: Subsystem = {
  tables: {
    deposit_type_mas: columns({ whole: 'inactive', text: 'deposit_type_name' }),
    deposit_mas: columns({
      entered: true,
      keeps: { org_bank_id: 'deposits' },
      whole: 'deposit_type match_stat created_usr',
      money: 'in_cash in_bank',
      text: 'deposit_date depositor_name deposit_descr bank_ref_no',
    }),
    deposit_withdrawal_mas: columns({
      entered: true,
      keeps: { org_bank_id: 'deposits' },
      whole: 'deposit_id match_stat created_usr',
      money: 'amt interest in_cash in_bank',
      text: 'withdraw_date asset_type withdraw_descr bank_ref_no',
    }),
  },

  first: {
    async deposit_type_mas(db) {
      for (const deposit_type_name of ['Pigmy', 'Recurring Deposit', 'Fixed Deposit']) await db.insert('deposit_type_mas', { deposit_type_name })
    },
  },

  answers: {
    ...types.answers,
    getDepositTypes_desk: async (_request, { db }) =>
      done(await db.query('SELECT id, deposit_type_name FROM deposit_type_mas WHERE del_flag = 0 AND inactive = 0 ORDER BY id')),
    getDepositorNames_desk: async (_request, { db }) =>
      done(
        (await db.query<{ name: string }>('SELECT DISTINCT depositor_name AS name FROM deposit_mas WHERE del_flag = 0 ORDER BY name')).map(({ name }) => name),
      ),
    getDeposits_desk: async (_request, { db }) => done(await deposits(db)),
    addDeposit_desk: async (deposit, { db, user }) => done(await storeDeposit(db, null, deposit, user.id)),
    async updateDeposit_desk(deposit, { db, user }) {
      const before = await findDeposit(db, deposit.id)
      needUntouched(before)
      await storeDeposit(db, before, deposit, user.id)
      return done()
    },
    async deleteDeposit_desk({ id }, { db }) {
      const found = await findDeposit(db, id)
      needUntouched(found)
      await rebook(db, 'deposit', found.id, () => db.update('deposit_mas', { id: found.id }, { del_flag: 1 }))
      return done()
    },

    getDepositsForWithdrawal_desk: async ({ deposit_type, include_id }, { db }) =>
      done(
        (await deposits(db, 'd.deposit_type = ?', deposit_type))
          .filter(({ id, deposit_amt }) => deposit_amt > 0 || id === include_id)
          .toReversed()
          .map(({ id, depositor_name, deposit_date, deposit_amt: os_amt }) => ({ id, depositor_name, dep_date: shownDay(deposit_date), os_amt })),
      ),
    getDepositWithdrawals_desk: async (_request, { db }) => done(await withdrawals(db)),
    getDepositWithdrawalById_desk: async ({ id }, { db }) => done((await withdrawals(db, id || 0))[0] ?? null),
    addDepositWithdrawal_desk: async (withdrawal, { db, user }) => done(await storeWithdrawal(db, null, withdrawal, user.id)),
    async updateDepositWithdrawal_desk(withdrawal, { db, user }) {
      await storeWithdrawal(db, await findWithdrawal(db, withdrawal.id), withdrawal, user.id)
      return done()
    },
    async deleteDepositWithdrawal_desk({ id }, { db }) {
      const found = await findWithdrawal(db, id)
      await rebook(db, 'depositWithdrawal', found.id, () => db.update('deposit_withdrawal_mas', { id: found.id }, { del_flag: 1 }))
      return done()
    },
  },
}
