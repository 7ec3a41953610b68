// Imports the wages of a day from a workbook.
import { ask, must } from '../../toolkit/page/ask.ts'
import { cellsIn, sheetImport } from '../../toolkit/page/sheet-import.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { SheetCell } from '../../toolkit/rules/sheet-import.ts'
import { amountFields, amountHeads, type PayrollLine, payrollLines, warnOfPaid } from '../rules/payroll-sheet.ts'
import { saveWagesOfDay } from './less-than-paid.ts'
import { suggestedWages } from './suggested-wages.ts'

/** Shows a cell as the workbook has it, without commas and month names. */
const asRead = (cell: SheetCell) => html`<span class="no-comma">${cell}</span>`
const columns: Column<PayrollLine>[] = [
  { name: 'date', head: 'Date', show: ({ date }) => asRead(date) },
  { name: 'name', head: 'Name', rest: true },
  ...amountFields.map(
    (part): Column<PayrollLine> => ({
      name: part,
      head: amountHeads[part],
      kind: 'count',
      value: ({ cells }) => cells[part],
      show: ({ cells }) => asRead(cells[part]),
    }),
  ),
]

/** Returns `template`, which saves an empty workbook for wages, and `bringIn`, which imports a filled one. `saved` is called after an import. */
export const payrollSheets = (saved: () => unknown) =>
  sheetImport<PayrollLine>({
    texts: {
      title: 'Payroll Preview',
      quiet: true,
      unread: 'Upload Failed',
      done: 'Saved',
      saved: 'Payroll imported successfully.',
      stays: true,
      take: 'Save Payroll',
      faults: 'Errors',
      locked: ['Fix Errors', 'Please correct highlighted rows before saving'],
      none: false,
    },
    template: () => ask('downloadPayTemplate'),
    async read(file) {
      const [cells, employees] = await Promise.all([cellsIn(file), must('getEmployees_master')])
      const lines = payrollLines(cells, employees)
      const date = lines.find(({ wages }) => wages)?.date
      if (date) warnOfPaid(lines, await suggestedWages(date))
      return { columns, lines, locked: lines.some(({ faults }) => faults.length > 0) }
    },
    async save(lines) {
      if (lines.length === 0) return { title: 'Not Saved', text: 'The workbook has no wages.' }
      const rows = lines.map(({ wages }) => wages!)
      const answer = await saveWagesOfDay({ date: lines[0]!.date, rows })
      if (!answer) return { title: 'Not Saved', text: 'The wages of that day are as they were.' }
      return answer.success ? undefined : { title: 'Error', text: answer.message }
    },
    saved,
  })
