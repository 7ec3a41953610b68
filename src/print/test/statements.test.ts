import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import exceljs, { type Worksheet } from 'exceljs'
import { expect, onTestFinished, test } from 'vitest'
import type { Page } from '../../shell/windows.ts'
import { openScreen } from '../../test/open-screen.ts'
import { isPrivate } from '../../test/system.ts'
import { sheetName } from '../../toolkit/host/workbooks.ts'
import { statementWorkbook } from '../host/statement-workbook.ts'
import type { ExportReply } from '../operations.ts'
import type { StatementModel, TableModel, TwoSidedModel } from '../rules/statement-model.ts'
import { statementPage } from '../rules/statement-page.ts'
import { sheetOf } from '../rules/statement-sheet.ts'

const company = { name: 'Rao & <Sons>', lines: ['12, Ashoka Road'] }

async function workbook(model: StatementModel): Promise<Worksheet> {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const file = join(folder, 'made.xlsx')
  await statementWorkbook(file, { company, ...model }, 'Printed on: now')
  const read = new exceljs.Workbook()
  await read.xlsx.readFile(file)
  return read.worksheets[0]!
}
const values = (sheet: Worksheet, row: number) => (sheet.getRow(row).values as unknown[]).slice(1)
const rowOf = (sheet: Worksheet, text: string) => {
  let found = 0
  sheet.eachRow((row, number) => void (row.getCell(1).value === text && (found ||= number)))
  return found
}

const list: TableModel = {
  type: 'table',
  title: 'Sales',
  columns: [{ label: 'Sl.' }, { label: 'No' }, { label: 'Amount', align: 'right' }],
  rows: [
    { cells: [{ text: '42' }, { text: '0042' }, { text: '1,23,456.70' }] },
    { cells: [{ text: '1,23,456.70' }, { text: '=1+1' }, { text: 'Rs. 100' }, { text: 'beyond' }] },
    { kind: 'total', cells: [{ text: 'Total', span: 9 }] },
  ],
  digitsAsNumbers: true,
}

test('amounts of a list can be added up in its workbook, and texts stay texts', async () => {
  const sheet = await workbook(list)
  const first = rowOf(sheet, 'Sl.') + 1
  expect(values(sheet, first)).toEqual([42, '0042', 123456.7])
  expect(sheet.getCell(first, 3).numFmt).toBe('#,##0.00;-#,##0.00')
  expect(values(sheet, first + 1)).toEqual(['1,23,456.70', '=1+1', 'Rs. 100'])
  expect(sheet.getRow(first + 1).height).toBeUndefined() // a text beyond the last column takes no lines
  expect(sheet.getCell(first + 2, 3).master.value).toBe('Total')
  expect(sheet.views[0]).toMatchObject({ state: 'frozen', ySplit: first - 1 })
  expect(sheet.getCell(first + 2, 1).border).toMatchObject({ left: { style: 'medium' }, right: { style: 'medium' }, bottom: { style: 'medium' } })
})

test('a workbook can be sorted by the days of a list, which look as on the page', async () => {
  const shown = [
    ['07 May 2026', 'dd mmm yyyy'],
    ['07-05-2026', 'dd-mm-yyyy'],
    ['07/05/2026', 'dd/mm/yyyy'],
  ] as const
  const sheet = await workbook({ ...list, rows: [...shown.map(([text]) => ({ cells: [{ text }] })), { cells: [{ text: '31-02-2026' }] }] })
  const first = rowOf(sheet, 'Sl.') + 1
  for (const [at, [, format]] of shown.entries()) {
    const { value, numFmt } = sheet.getCell(first + at, 1)
    expect([value, numFmt.replaceAll('\\', '')]).toEqual([new Date('2026-05-07T00:00Z'), format])
  }
  expect(sheet.getCell(first + 3, 1).value).toBe('31-02-2026')
})

test('a bare workbook is the list alone: codes keep all their digits, and the sum stays below its column', async () => {
  const columns = [{ label: 'No' }, { label: 'Amount' }]
  const rows = [{ cells: ['0042', '1,250.50'] }, { cells: ['100904319456', '0'] }, { cells: ['Total', '1,250.50'] }]
  const sheet = await workbook({ ...list, bare: true, columns, rows })
  expect([1, 2, 3, 4].map(row => values(sheet, row))).toEqual([
    ['No', 'Amount'],
    ['0042', 1250.5],
    ['100904319456', 0],
    ['Total', 1250.5],
  ])
})

test('the watermark of a workbook is in the middle of its columns', async () => {
  const columns = Array.from({ length: 4 }, () => ({ width: 30 })) // 840 pixels, of which the picture takes 560
  const sheet = await workbook({ ...list, columns, watermarkPng: 'data:image/png;base64,iVBORw0KGgo=' })
  expect(sheet.getImages()[0]!.range.tl).toMatchObject({ nativeCol: 0, nativeColOff: 140 * 9525 })
})

test('a long name has room for all its lines in the workbook', async () => {
  const sheet = await workbook({
    ...list,
    columns: [{ label: 'Party', width: 42 }],
    rows: ['Anand', 'Anand Stores '.repeat(8)].map(text => ({ cells: [{ text }] })),
  })
  expect([sheet.rowCount - 3, sheet.rowCount - 2].map(row => sheet.getRow(row).height)).toEqual([undefined, 46])
})

test('an entry of a ledger takes one line in the workbook', async () => {
  const sheet = await workbook({ type: 'book', title: 'Cash Account', left: [{ date: '01 Apr 2026', text: 'To Sales', amount: 5 }] })
  expect(sheet.getRow(rowOf(sheet, '01 Apr 2026')).height).toBeUndefined()
})

const item = (inner?: number) => ({ kind: 'item' as const, text: 'Item', inner })
const statement: TwoSidedModel = {
  title: 'Balance Sheet',
  sections: [
    {
      left: [{ kind: 'group', text: 'Capital', outer: 30 }, item(10), item(20), { kind: 'sub', text: 'of it' }, { kind: 'group', text: 'Loans' }],
      leftTotal: 30,
    },
    { right: [{ kind: 'diff', text: 'Difference', outer: 0.004 }], rightTotal: 0 },
  ],
}

test('a statement has both sides in one row, underlines the last amount of each group, and always prints its totals', async () => {
  const rows = [...sheetOf(statement).rows()]
  expect(rows.map(({ cells }) => cells[1]?.rule)).toEqual([undefined, undefined, 'under', undefined, undefined, undefined, undefined, undefined, undefined])
  expect(rows.filter(({ kind }) => kind === 'section' || kind === 'last').map(({ cells }) => [cells[0]!.text, cells[2]!.amount, cells[5]!.amount])).toEqual([
    ['', 30, 0],
    ['Total', 0, 0],
  ])
  const sheet = await workbook(statement)
  const difference = sheet.getCell(sheet.rowCount - 3, 4)
  expect([difference.value, difference.font.color?.argb, sheet.getCell(sheet.rowCount - 3, 6).value]).toEqual(['Difference', 'FFC00000', null])
  expect(sheet.getCell(sheet.rowCount - 4, 1).border.left).toMatchObject({ style: 'medium' }) // the box also goes round the gap between two parts
  const page = [...statementPage({ ...statement, company }, 'Printed on: now')].join('')
  expect(page).toContain('Rao &amp; &lt;Sons&gt;')
  expect(page.match(/>0\.00</g)).toHaveLength(3)
})

test('an empty row of a list keeps the lines of its columns and the box', async () => {
  const sheet = await workbook({ ...list, rows: [{ cells: [''] }, { cells: ['42'] }] })
  expect([1, 2, 3].map(column => sheet.getCell(rowOf(sheet, 'Sl.') + 1, column).border.right?.style)).toEqual(['thin', 'thin', 'medium'])
})

test('in a PDF, a cell beyond the last column has room for its text, and numbers stay as they were given', () => {
  const rows = [{ cells: [{ text: 7, span: 4 }, { text: 'beyond' }] }]
  const page = [...statementPage({ ...list, rows }, 'Printed on: now')].join('')
  expect(page).toMatch(/>7<.*>beyond</)
  expect([...page.matchAll(/<col style="width: ([\d.]+)%/g)].map(([, width]) => Number(width) > 0)).toEqual([true, true, true, false, true])
})

test('a statement without entries has its box all round', async () => {
  const sheet = await workbook({})
  const last = [1, 2, 3, 4, 5, 6].map(column => sheet.getCell(sheet.rowCount - 2, column).border.bottom?.style)
  expect(last).toEqual(Array(6).fill('medium'))
})

test.each([
  ['P&L: 2026/27 [final]', 'P&L- 2026-27 -final-'],
  ['History', 'History '],
  ["'tis", 'tis'],
  [`${'x'.repeat(30)}'s`, 'x'.repeat(30)],
  ["''", 'Ledger'],
])('the worksheet of "%s" has a name that spreadsheet programs take', (title, name) => expect(sheetName(title, 'Ledger')).toBe(name))

test('a file is saved where the user says and then opened; when a file can’t be replaced, the user reads why', async () => {
  const { host, windows, desktop, folder, page } = await openScreen('home')
  const save = async (asked: object) => {
    const { answer } = JSON.parse(String(await host.ask('exportFinancialStatement', { format: 'xlsx', model: list, ...asked }, windows.main as Page)))
    return answer as ExportReply
  }
  const model = { ...list, fileBase: 'Sales 31-Mar-27' }
  expect(await save({ model })).toEqual({ success: true, filePath: join(folder, 'Sales_31-Mar-27.xlsx') })
  expect(desktop.asked.at(-1)).toEqual(['open', join(folder, 'Sales_31-Mar-27.xlsx')])

  const fromAddOn = { type: 'trial', title: null, groups: [{ name: 'Capital', debit: 'n/a', items: null }], totalDebit: 'n/a' }
  expect(await save({ model: fromAddOn })).toEqual({ success: true, filePath: join(folder, 'Statement.xlsx') })
  expect(await save({ model: { ...list, title: 'Gaps', rows: [{ cells: [null, 'second'] }] } })).toMatchObject({ success: true })
  expect(await save({ model: { type: 'table', rows: [{ cells: ['No', 'columns'] }] } })).toMatchObject({ success: true })

  const shared = await save({ share: true })
  expect(shared).toMatchObject({ success: true, clipboardCopied: true })
  expect(await Promise.all([save({ share: true }), save({ share: true })])).toEqual([shared, shared])
  rmSync(shared.filePath!)
  mkdirSync(join(shared.filePath!, 'of someone else'), { recursive: true })
  const again = (await save({ share: true })).filePath!
  onTestFinished(() => {
    for (const place of [shared.filePath!, dirname(again)]) rmSync(place, { recursive: true })
  })
  expect([basename(again), isPrivate(again)]).toEqual([basename(shared.filePath!), true])

  desktop.saveAs = async (_, unasked) => {
    unasked!()
    return join(folder, 'Sales (2).xlsx')
  }
  await save({})
  await page.waitForSelector(`.say-toast ::-p-text(${JSON.stringify(join(folder, 'Sales (2).xlsx'))})`)
  desktop.saveAs = async () => join(folder, 'gone', 'Sales.xlsx')
  expect(await save({})).toMatchObject({ success: false, message: expect.stringContaining('Choose another folder') })
  desktop.saveAs = async () => null
  expect(await save({})).toEqual({ success: false, canceled: true })
})
