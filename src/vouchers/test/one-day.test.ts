// Enters, corrects and deletes a voucher of each kind, and compares what all ledgers have of it with figures worked out by hand. It asks as pages do, so that
// `npm run other-cloud` tries the same with the second voice.
import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import type { StatementRow } from '../../ledgers/operations.ts'
import { openScreen } from '../../test/open-screen.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { tea } from './tea.ts'

const day = today(new Date())
const byBank = { org_bank_id: 1, bank_ref_no: 'UTR 7' }
const advance = { id: null, adv_date: day, description: '', adv_stat: 0, ...byBank }
const income = { ...byBank, id: null, other_date: day, inc_id: 2, inc_descr: '', cus_id: 1001, other_cus_name: '', tax_type: 0, tax_id: 0, cgst: 9, sgst: 9 }
const contra = { ...byBank, id: null, contra_date: day, contra_stat: '0', contra_bank: 'Bank', contra_bank_id: 1, to_bank_id: 0, contra_desc: '' }
const line = (dr_cr: number, led_id: number, amount: number) => {
  const none = { ref_type: null, ref_no: null, ref_acc_id: null, ref_party_id: null, ref_date: null }
  return { dr_cr, led_src: 'head', led_id, amount, ...none }
}
const ofDay = { from_date: day, to_date: day, fromDate: day, toDate: day }

interface Kind {
  saves: string
  lists: string
  reads?: string
  deletes: string
  of?: unknown
  /** Returns the entry as its page sends it, made of the saved one. */
  opened?: (saved: never) => object
}
const voucher = (lists: string, reads: string, deletes: string, of?: unknown): Kind => ({ saves: 'saveVoucher', lists, reads, deletes, of })
const kinds = {
  expense: voucher('getExpenses', 'getExpenseById', 'deleteExpense', ofDay),
  otherIncome: voucher('getOtherIncome', 'getOtherIncomeById', 'deleteOtherIncome'),
  advance: voucher('getAdvances', 'getAdvanceById', 'deleteAdvance', 13),
  contra: {
    saves: 'addContra',
    lists: 'getContras',
    deletes: 'deleteContra',
    opened: ({ to_bank, contra_stat, ...saved }: { to_bank: number; contra_stat: number }) => ({
      ...saved,
      contra_stat: String(contra_stat),
      contra_bank_id: to_bank,
      to_bank_id: 0,
    }),
  },
  journal: {
    saves: 'jvSave',
    lists: 'jvList',
    reads: 'jvGet',
    deletes: 'jvDelete',
    of: ofDay,
    opened: ({ jv_date, ...saved }: { jv_date: string }) => ({ ...saved, jvDate: jv_date }),
  },
} satisfies Record<string, Kind>

test.each<[kind: keyof typeof kinds, entry: object, moves: object, change: object, then: object]>([
  [
    'expense',
    { ...tea, ...byBank, exp_amt: 100.5, cgst: 9, sgst: 9, in_cash: 20, in_bank: 30.5, in_credit: 68 },
    { 'Repairs & Maintenance': 100.5, 'Input CGST': 9, 'Input SGST': 9, 'Cash In Hand': -20, 'Cash At Bank': -30.5, 'Outstanding Expenses': 68 },
    { exp_amt: 200.5, in_cash: 120 },
    { 'Repairs & Maintenance': 200.5, 'Input CGST': 9, 'Input SGST': 9, 'Cash In Hand': -120, 'Cash At Bank': -30.5, 'Outstanding Expenses': 68 },
  ],
  [
    'otherIncome',
    { ...income, other_amt: 100, in_cash: 20, in_bank: 30, in_credit: 68 },
    { Commission: 100, 'Output CGST': 9, 'Output SGST': 9, 'Cash In Hand': 20, 'Cash At Bank': 30, 'Other Income Receivable': 68 },
    { other_amt: 50, in_cash: 0, in_bank: 0 },
    { Commission: 50, 'Output CGST': 9, 'Output SGST': 9, 'Other Income Receivable': 68 },
  ],
  [
    'advance',
    { ...advance, per_sub_id: 13, cus_id: 1001, adv_amt: 500, in_cash: 200, in_bank: 300 },
    { 'Advance from Customers': 500, 'Cash In Hand': 200, 'Cash At Bank': 300 },
    { adv_amt: 300, in_cash: 0 },
    { 'Advance from Customers': 300, 'Cash At Bank': 300 },
  ],
  [
    'contra',
    { ...contra, contra_amt: 2000 },
    { 'Cash In Hand': -2000, 'Cash At Bank': 2000 },
    { contra_amt: 20.5 },
    { 'Cash In Hand': -20.5, 'Cash At Bank': 20.5 },
  ],
  [
    'journal',
    { id: null, jvDate: day, narration: '', lines: [line(1, 110, 800), line(0, 1, 800)] },
    { Rent: 800, 'Cash In Hand': -800 },
    { lines: [line(1, 110, 90.5), line(0, 1, 90.5)] },
    { Rent: 90.5, 'Cash In Hand': -90.5 },
  ],
])('%s: all ledgers follow when one is entered, corrected and deleted', async (name, entry, moves, change, then) => {
  const { host, windows, cloud } = await openScreen('home')
  const ask = async (operation: string, args?: unknown) => {
    const { answer, failed } = JSON.parse(String(await host.ask(operation as never, args as never, windows.main)))
    expect(failed).toBeUndefined()
    return answer
  }
  const { saves, lists, reads, deletes, of, opened = saved => saved }: Kind = kinds[name]
  const save = (sent: object) => ask(saves, saves === 'saveVoucher' ? { kind: name, voucher: sent, party: '', draft: name } : sent)
  const [year] = await ask('getFinancialYears')
  const balances = async () => {
    const rows: StatementRow[] = await ask('getTrialBalance', { fy_id: year.id, plResult: { profit: 0, loss: 0 } })
    return new Map(rows.map(({ p_name, per_amt }) => [p_name!, per_amt!]))
  }
  const before = await balances()
  const moved = async () => {
    const now = [...(await balances())].map(([ledger, amount]) => [ledger, roundMoney(amount - (before.get(ledger) ?? 0))] as const)
    return Object.fromEntries(now.filter(([, amount]) => amount !== 0))
  }

  const listed = async () => {
    const answer = await ask(lists, of)
    return answer.data ?? answer
  }
  const known = new Set((await listed()).map(({ id }: { id: number }) => id))
  expect(await save(entry)).toMatchObject({ success: true })
  expect(await moved()).toEqual(moves)

  const made = (await listed()).filter(({ id }: { id: number }) => !known.has(id))
  expect(made).toHaveLength(1)
  const read = async () => (reads ? ask(reads, made[0].id) : (await listed()).find(({ id }: { id: number }) => id === made[0].id))
  expect(await save({ ...opened((await read()) as never), ...change })).toMatchObject({ success: true })
  expect(await moved()).toEqual(then)
  if ('bank_ref_no' in entry) expect(await read()).toMatchObject({ bank_ref_no: 'UTR 7' })

  expect(await ask(deletes, made[0].id)).toMatchObject({ success: true })
  expect([await moved(), await disagreements(cloud.books())]).toEqual([{}, []])
})
