import { expect, test } from 'vitest'
import type { StatementRow } from '../../ledgers/operations.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { balanceSheet, forFile, type Line, profitAndLoss, type Section } from '../rules/two-sided.ts'

const year = { from: '2025-04-01', to: '2026-03-31' }
const short = (lines: Line[]) => lines.map(({ kind, text, inner, outer }) => [kind, text, inner ?? outer])
const none = { profit: 0, loss: 0 }

test('a balance sheet groups its ledgers, shows taxes with a turned balance on the other side, and names a difference between the sides', () => {
  const rows: StatementRow[] = [
    { ord_id: 2, p_name: 'Cash at Bank', per_amt: 500, stat: 1, categary_order: 6, sort_id: 2 },
    { ord_id: 1, p_name: 'Cash in Hand', per_amt: 100, stat: 1, categary_order: 6, sort_id: 1 },
    { ord_id: 22, p_name: 'CGST', per_amt: -1500, stat: 0, categary_order: 3 },
    { ord_id: 22, p_name: 'Machines', per_amt: -5, stat: 1, categary_order: 4, is_blk: 1 },
    { p_name: 'Capital\n   Asha - 60000\n   Ravi - 0', per_amt: 1795, stat: 0, categary_order: 1 },
  ]
  const bank = { id: 7, org_bank_name: 'Canara Bank', amount: 500 }
  const { sections, fileBase } = forFile(balanceSheet(rows, [bank], { profit: 50, loss: 0 }, year))!
  const [{ left, right, leftTotal, rightTotal }] = sections as [(typeof sections)[0]]
  expect(short(right)).toEqual([
    ['group', 'Fixed Assets', -5],
    ['item', 'Machines', -5],
    ['group', 'Current Assets', 2100],
    ['item', 'Cash in Hand', 100],
    ['item', 'Cash at Bank', 500],
    ['sub', 'Canara Bank : 500.00', undefined],
    ['item', 'CGST', 1500],
  ])
  expect(short(left)).toEqual([
    ['group', 'Capital', 1795],
    ['item', 'Capital', 1795],
    ['sub', 'Asha : 60,000.00', undefined],
    ['group', 'Profit & Loss A/c', 50],
    ['item', 'Current Period', 50],
    ['diff', 'Tally Difference – Correction Required', 250],
  ])
  expect([leftTotal, rightTotal, fileBase]).toEqual([2095, 2095, 'Balance_Sheet_31-Mar-26'])
  expect(right[5]!.opens).toEqual({ account: { id: 7, name: 'Canara Bank', kind: 'orgbank' } })
})

test.each([
  ['equal sides with parts of a paisa', [100.004, 50.004, 50.004], 200.012, 0],
  ['sides that differ by less than a paisa', [100.004], 100.01, 0],
  ['sides that differ by a paisa', [100], 100.01, 0.01],
])('a balance sheet compares its whole sides: %s', (_, assets, capital, difference) => {
  const rows = [...assets.map((per_amt, place) => ({ per_amt, stat: 1, categary_order: 4 + place })), { per_amt: capital, stat: 0, categary_order: 1 }]
  const [{ right, leftTotal, rightTotal }] = balanceSheet(rows, [], none, year).sections as [Section]
  expect([right.find(({ kind }) => kind === 'diff')?.outer ?? 0, leftTotal, rightTotal]).toEqual([difference, roundMoney(capital), roundMoney(capital)])
})

test('the balance sheet shows a ledger’s name as it was entered, with owners who have nothing left', () => {
  const row = { p_name: 'By Pass Road Loan - 60000\n   Toby - 60000\n   To Ravi - 0.00', per_amt: 60000, stat: 0 }
  const [, ...lines] = balanceSheet([row], [], none, year).sections[0]!.left
  expect(lines.map(({ entered, part }) => entered ?? part)).toEqual([
    'By Pass Road Loan - 60000',
    { text: 'Toby', amount: 60000 },
    { text: 'To Ravi', amount: 0 },
  ])
})

test('the gross result is carried from trading to profit and loss, where the net result closes the lighter side', () => {
  const earnings = {
    stockData: { opening: 1000, closing: 1500 },
    rows: [
      { acc_mn_id: 2, stat: 1, per_amt: 847.46, p_name: 'Sales - 947.46\n   By Sales Return - 100.00' },
      { acc_mn_id: 3, stat: 0, per_amt: 300, p_name: 'Rent 10' },
      { acc_mn_id: 3, stat: 0, per_amt: 20, p_name: 'To rent 9' },
      { acc_mn_id: 3, stat: 0, per_amt: 0, p_name: 'Nothing' },
    ],
    otherIncome: [{ income_name: 'Commission', total_amt: 40 }],
    blockPL: [{ block_name: 'Vans', total_profit: 100, total_loss: 400 }],
  }
  const { sections } = profitAndLoss(earnings, year)!
  expect(sections.map(({ left, right }) => [short(left), short(right)])).toEqual([
    [
      [
        ['ledger', 'Opening Stock', 1000],
        ['special', 'Gross Profit c/o', 1347.46],
      ],
      [
        ['ledger', 'Sales', 847.46],
        ['sub', 'Sales', 947.46],
        ['sub', 'Less: Sales Return', -100],
        ['ledger', 'Closing Stock', 1500],
      ],
    ],
    [
      [
        ['ledger', 'rent 9', 20],
        ['ledger', 'Rent 10', 300],
        ['ledger', 'Loss on Vans', 300],
        ['profit', 'Nett Profit', 767.46],
      ],
      [
        ['special', 'Gross Profit b/f', 1347.46],
        ['ledger', 'Commission', 40],
      ],
    ],
  ])
  for (const { leftTotal, rightTotal } of sections) expect(leftTotal).toBe(rightTotal)
  expect(sections.map(({ category }) => [category!.title, category!.rows.length])).toEqual([
    ['Trading Account', 3],
    ['Profit & Loss Account', 4],
  ])
  expect(profitAndLoss({ stockData: { opening: 0, closing: 0 }, rows: [], otherIncome: [], blockPL: [] }, year)).toBeUndefined()
  expect(balanceSheet([], [], none, year).sections[0]!.left).toEqual([])
})
