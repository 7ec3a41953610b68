import { expect, test } from 'vitest'
import { stockValue, stockValues } from '../../src/books/stock-value.ts'
import { netResult } from '../../src/frame/rules/net-result.ts'
import type { Request } from '../../src/server/answers.ts'
import { addDays, today } from '../../src/toolkit/rules/calendar.ts'
import { openTill } from './till.ts'

const day = today(new Date())

test("a period's sums are the same on Home's tiles, in the statements and in the cash book", async () => {
  const { db, must, sell, ask } = await openTill({ onBoth: true })
  await sell({ party: 1001, lines: [[1, 10, 260, 5]], cash: 1000 })
  const read = async (endpoint: string, fields: object = {}) => (await must(endpoint, fields)).data
  const [stats, daily] = [await read('getDashboardStats_desk'), await read('getDailyCashBank_desk')]
  const { widgets } = await read('getDashboardPeriodReport_desk', { from_date: day, to_date: day })
  expect(widgets.sales).toEqual([{ d: day, cnt: expect.any(Number), amt: stats.daily_sales, in: stats.daily_sales, out: 0 }])
  const now = await read('getDashboardPeriodBalances_desk', { from_date: day, to_date: day, view: 'day' })
  expect(now).toMatchObject({ to: day, cash: { closing: stats.cashRows, rows: [{ amt: daily.dailyCash }] }, bank: { closing: stats.bankRows } })
  expect(await read('getAIPeriodSummary_desk', { from_date: day, to_date: day })).toMatchObject({
    sales: { amount: stats.daily_sales, count: widgets.sales[0].cnt },
    cash: { net: daily.dailyCash, closing_balance: stats.cashRows },
    bank: { net: daily.dailyBank, closing_balance: stats.bankRows },
  })
  const cus_id = await db.insert('cus_mas', { cus_name: 'Who owes a commission alone' })
  await must('addOtherIncome_desk', { data: { other_date: day, inc_id: 1, other_amt: 500, in_credit: 500, cus_id } })
  const ledgers = await read('getLedgerBalance_desk', { fromDate: day, toDate: day, balances: true })
  const sum = (...groups: string[]) =>
    ledgers
      .filter(({ main_head, p_name }: Request) => groups.includes(main_head) || groups.includes(p_name))
      .reduce((sum: number, { per_amt }: Request) => sum + per_amt, 0)
  expect(sum('Customers') - sum('Suppliers')).toBeCloseTo(
    sum('Debtors', 'Other Income Receivable', 'Advance to Suppliers') - sum('Advance from Customers', 'Creditors'),
    2,
  )

  for (const { id: fy_id, from_dt, to_dt } of await read('getFinancialYears_desk')) {
    const [stockData, rows, otherIncome, blockPL] = [
      await read('getStockPLData_desk', { fy_id }),
      await read('getTradingPL_desk', { fy_id }),
      await read('getOtherIncomePL_desk', { fy_id }),
      await read('getBlockProfitLoss_desk', { fy_id }),
    ]
    const { profit, loss } = netResult({ stockData, rows, otherIncome, blockPL })
    for (const view of ['day', 'month']) {
      const { pl, stock } = await read('getDashboardPeriodBalances_desk', { from_date: from_dt, to_date: to_dt, view })
      expect(pl.total).toBeCloseTo(profit - loss, 2)
      expect([stock.opening, stock.closing]).toEqual([stockData.opening, stockData.closing])
      expect([pl.rows.length, pl.daysCut, pl.monthsCut]).toEqual(view === 'day' ? [31, true, false] : [12, false, false])
    }
  }
  const asked = (to_date: string) => ask('getDashboardPeriodBalances_desk', { from_date: '0001-01-01', to_date, view: 'day' })
  expect(await asked('275760-01-01')).toMatchObject({ success: false, message: '275760-01-01 is no date' })
  expect((await asked('9999-12-31')).data.cash.closing).toBe(stats.cashRows)
  const seen = (await ask('getDashboardPeriodReport_desk', { from_date: '', to_date: '' }, 5)).data.widgets
  expect(Object.keys(seen)).toEqual(['sales']) // a Sales Person has no other tile that counts here
})

test('the worth of the stock over many days is that of each single day, also with returns and with goods that were sold before they arrived', async () => {
  const { db } = await openTill()
  const rows = [
    ['stock_mas', 5, 10],
    ['stock_use_mas', 8],
    ['stock_mas', 6, 12],
    ['stock_use_mas', -2],
    ['stock_mas', -1, 12],
    ['stock_use_mas', 1],
  ] as const
  for (const [place, [table, qty, stock_amt]] of rows.entries())
    for (const prod_id of qty < 0 ? [90] : [90, 91]) {
      const date = `${addDays(day, place - 20)} 10:00:00`
      await db.insert(
        table,
        table === 'stock_mas' ? { kind: 'entry', prod_id, qty, stock_amt, stock_date: date } : { kind: 'sale', prod_id, qty, use_date: date },
      )
    }
  const days = Array.from({ length: 25 }, (_, place) => addDays(day, place - 22))
  const single = []
  for (const each of days) single.push(await stockValue(db, each))
  expect(await stockValues(db, days)).toEqual(single)
})

test('what was repaid in a period includes payments of interest alone', async () => {
  const { db, must } = await openTill()
  const repaid = async () => (await must('getDashboardPeriodReport_desk', { from_date: day, to_date: day })).data.widgets.withdrawal[0]?.out ?? 0
  const before = await repaid()
  await db.insert('withdrawal_mas', { withdraw_date: day, invest_withdrawal_id: 2, amt: 500, interest: 500, org_bank_id: 1 })
  expect(await repaid()).toBe(before + 500)
})
