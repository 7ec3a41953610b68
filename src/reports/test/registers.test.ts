import { expect, test } from 'vitest'
import { openCompany } from '../../../practice-cloud/companies.ts'
import { handMonth } from '../../../practice-cloud/test/hand-month.ts'
import { dayBook } from '../../books/day-book.ts'
import { heads } from '../../books/heads.ts'
import { saveWages } from '../../books/payroll.ts'
import { registerLines, salesRegister } from '../../books/registers.ts'
import { saveDue } from '../../books/statutory.ts'
import { openScreen } from '../../test/open-screen.ts'
import { financialYear, startYear, today } from '../../toolkit/rules/calendar.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { registers } from '../../toolkit/rules/records.ts'
import { registerRows, salesLines } from '../rules/registers.ts'

const sumOf = <Row>(rows: readonly Row[], figure: (row: Row) => number) => roundMoney(rows.reduce((sum, row) => sum + figure(row), 0))

test('a month’s sales report adds up to what customers were billed, and both columns have the same total', async () => {
  const { db } = await handMonth()
  const day = today(new Date())
  const span = { from: day, to: day }
  const sales = (await registerLines(db, 1 + registers.indexOf('Sales'), span)).filter(({ tot_stat }) => tot_stat === 1)
  expect([sumOf(sales, ({ debit }) => debit), sumOf(sales, ({ credit }) => credit)]).toEqual([145_284, 0])
  const tally = await salesRegister(db, span)
  expect([sumOf(tally, ({ dr }) => dr), sumOf(tally, ({ cr }) => cr)]).toEqual([145_293.82, 145_293.82])
})

test('the accounts of GST have their usual names in a register, whatever the books call them: by these a company without GST leaves them out', async () => {
  const { db } = await handMonth()
  await db.update('per_mas', { id: heads.cgst }, { p_name: 'CGST' })
  const day = today(new Date())
  const ledgers = (await registerLines(db, 1 + registers.indexOf('Sales'), { from: day, to: day })).map(({ particulars }) => particulars)
  expect([ledgers.includes('CGST Output'), ledgers.includes('CGST')]).toEqual([true, false])
})

test('every row of the day book is in exactly one register, with ledgers that add up to it', async () => {
  const { db } = await openCompany({ code: 'NIVRA1', name: 'Shree Lakshmi Traders' })
  const day = today(new Date())
  const none = { cgst: 0, sgst: 0, other_amt: 0 }
  const [charged, paid] = [1, 4].map(nature_id => ({ ...none, nature_id, igst: nature_id === 1 ? 100 : 20 }))
  await saveDue(db, { pay_date: day, statutory_id: 1, net: 80 }, [charged!, paid!], 1)
  await saveDue(db, { pay_date: financialYear(startYear(day)).to, statutory_id: 1, net: 0 }, [charged!, { ...paid!, igst: 100 }], 1)
  // Kept back from somebody who has earned nothing, or less.
  const kept = { pf: 100, esi: 0, rfd: 0, lwf: 0, other_pf: 0 }
  const wages = [0, 60].map((gross_salary, at) => ({ ...kept, emp_id: at + 1, gross_salary, net_wages: gross_salary - 100 }))
  await saveWages(db, day, wages, 1)
  const span = { from: '0000-01-01', to: '9999-12-31' }
  const lines = (await Promise.all(registers.map((_name, at) => registerLines(db, at + 1, span)))).flat()
  const vouchers = lines.filter(({ tot_stat, voucherType }) => tot_stat === 1 && voucherType !== 'Contra' && voucherType !== 'Journal')
  const [book] = await db.query<{ lines: number; total: number }>(
    `SELECT COUNT(*) AS \`lines\`, SUM(debit + credit) AS total FROM ${dayBook} b
     WHERE txn_type NOT IN ('CONTRA', 'JOURNAL', 'OPENING') AND pass_id > 0`,
  )
  expect([vouchers.length, sumOf(vouchers, ({ debit, credit }) => debit + credit)]).toEqual([book!.lines, roundMoney(book!.total)])
  const unlike: object[] = []
  let left = 0
  for (const [at, line] of lines.entries()) {
    left += line.debit - line.credit
    if (lines[at + 1]?.tot_stat === 0) continue
    if (Math.abs(left) > 0.005 && !['Contra', 'Journal'].includes(line.voucherType)) unlike.push({ ...line, left })
    left = 0
  }
  expect(unlike).toEqual([])
})

test('a company without GST sees no ledgers of GST, and every row without a date or number has the last bill’s', () => {
  const row = (particulars: string) => ({ date: '', voucherType: '', invoiceNo: '', debit: 1, credit: 0, tot_stat: 0, particulars })
  const rows = ['CGST Output', ' sgst input @ 9%', 'IGST Output', 'Output CGST', 'Sales'].map(row)
  expect(registerRows(rows, { org_gst: ' ' }).map(({ particulars }) => particulars)).toEqual(['Output CGST', 'Sales'])
  expect(registerRows(rows, { org_gst: '29AAACA1111A1Z5' })).toHaveLength(5)
  const lines = salesLines([{ rowType: 'x' }, { rowType: 'dr', date: '2025-04-02', refNo: 'S-1' }, { cr: 1 }, { rowType: 'dr', refNo: 'S-2' }])
  expect(lines.map(({ date, refNo, isOdd }) => [date, refNo, isOdd])).toEqual([
    [undefined, undefined, true],
    ['2025-04-02', 'S-1', false],
    ['2025-04-02', 'S-1', false],
    ['2025-04-02', 'S-2', true],
  ])
})

test('the auditor chooses a register, and its total counts each voucher once', async () => {
  const { page } = await openScreen('auditor_report')
  await page.waitForSelector('#reportBody .ledger-line')
  await page.$eval('#reportType', list => {
    ;(list as HTMLSelectElement).value = '4'
    list.dispatchEvent(new Event('change'))
  })
  await page.waitForFunction(() => /^Sales Register · /.test(document.querySelector('#reportHeader')!.textContent!))
  const figures = () => page.$$eval('.list tfoot .amount', cells => cells.map(({ textContent }) => textContent))
  await expect.poll(figures).toEqual([expect.stringMatching(/^[\d,]+\.\d\d$/), '0.00'])
})
