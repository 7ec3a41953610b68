// Draws a statement or a list as a workbook.
import { type CellStyle, type Rules, sheetName, type WorkbookCell, type WorkbookRow, type WorkbookSheet, writeWorkbook } from '../../toolkit/host/workbooks.ts'
import { daysFrom, sheetStart } from '../../toolkit/rules/calendar.ts'
import { typedDay } from '../../toolkit/rules/conditions.ts'
import type { StatementModel, TableModel } from '../rules/statement-model.ts'
import { type Cell, isShownDay, type Look, type Sheet, type SheetRow, sheetOf } from '../rules/statement-sheet.ts'
import { cellOf } from '../rules/table-row.ts'

const amounts = '#,##0.00;-#,##0.00'
const [voice, mark] = ['404040', '9E9E9E']

const looks: Record<Look, CellStyle> = {
  bold: { bold: true },
  detail: { italic: true, size: 9, colour: voice },
  carried: { bold: true, italic: true },
  difference: { bold: true, colour: 'C00000' },
}

/** Returns the style of a cell from column `at` up to, but without, `end`. At the edges it closes the box around the report. */
const edged = ({ columns, divider }: Sheet, at: number, end: number, { rules, ...look }: CellStyle): CellStyle => ({
  ...look,
  rules: { ...rules, ...(at === 0 && { left: 'medium' }), ...((end === columns.length || end === divider) && { right: 'medium' }) },
})

/** Returns the sheet for headings and sums: a statement's two sides are divided only between their lines. */
const undivided = (sheet: Sheet): Sheet => (sheet.layout === 'sides' ? { ...sheet, divider: undefined } : sheet)

/** Adds a cell to its row, over as many columns as it covers. */
function put(row: WorkbookRow['cells'], sheet: Sheet, { value, span = 1, down }: WorkbookCell, look: (at: number, end: number) => CellStyle) {
  const at = row.length
  const end = Math.min(at + span, sheet.columns.length)
  row.push({ value, span: end - at, down, style: look(at, end) })
  for (let covered = at + 1; covered < end; covered++) row.push(undefined)
}

const amountText = /^-?\d[\d,]*(\.\d+)?$/

/** Returns the day in a text such as "07 May 2026" or "07/05/2026" as workbooks store it, with the number format that shows the same text. */
function dayCell(text: string) {
  const [, mark, month] = /^\d\d([ /-])([A-Z][a-z]{2}|\d\d)\1\d{4}$/.exec(text) ?? []
  const day = mark && typedDay(text, '')
  return day ? { value: daysFrom(sheetStart, day), format: `dd\\${mark}${month!.replace(/./g, 'm')}\\${mark}yyyy` } : undefined
}

/** Returns the value of a cell, with its number format. In lists figures and days are texts, which are read back. */
function figure({ text = '', amount, align }: Cell, digitsAsNumbers = false): Pick<WorkbookCell, 'value'> & Pick<CellStyle, 'format'> {
  if (amount !== undefined) return { value: amount ?? undefined, format: amounts }
  const value = text.trim()
  if (align === 'right' && amountText.test(value)) return { value: Number(value.replaceAll(',', '')), format: amounts }
  return dayCell(value) ?? { value: digitsAsNumbers && /^[1-9]\d{0,14}$/.test(value) ? Number(value) : value }
}

/** Returns the row's height for as many lines as its longest text takes; undefined for one line. */
function heightOf(cells: Cell[], widths: number[]) {
  let column = 0
  let most = 1
  for (const { text = '', span = 1 } of cells) {
    if (column >= widths.length) break // what has no column isn't in the workbook
    const width = Math.max(1, widths.slice(column, column + span).reduce((sum, one) => sum + one, 0) - 2)
    const lines = text.split('\n').reduce((sum, line) => sum + (isShownDay(line) ? 1 : Math.max(1, Math.ceil(line.length / width))), 0)
    most = Math.max(most, lines)
    column += span
  }
  return most > 1 ? 14 * most + 4 : undefined
}

const ruled: Partial<Record<NonNullable<SheetRow['kind']>, Rules>> = {
  last: { top: 'thin', bottom: 'medium' },
  section: { top: 'thin', bottom: 'thin' },
  sum: { top: 'thin', bottom: 'thin' },
}

function bodyLook(sheet: Sheet, kind: SheetRow['kind'], { look, amount, align = 'left', indent, rule }: Cell, format?: string): CellStyle {
  const { model, layout } = sheet
  const { grid, rowLines } = model.type === 'table' ? model : {}
  const isTotal = kind === 'last' || kind === 'section'
  return {
    ...(look && looks[look]),
    ...(isTotal && { bold: true, size: kind === 'last' ? 11 : 10 }),
    ...(grid && kind === 'group' && { fill: 'F2F2F2' }),
    align: amount === undefined ? align : 'right',
    vertical: !isTotal && (layout === 'table' || layout === 'book') ? 'top' : 'middle',
    wrap: amount === undefined,
    indent,
    format,
    rules: {
      left: 'thin',
      right: 'thin',
      ...(kind && ruled[kind]),
      ...((grid || rowLines) && ruled.sum),
      ...(rule === 'under' && { bottom: 'thin' }),
      ...(rule === 'over' && { top: 'thin' }),
    },
  }
}

function* bodyRows(sheet: Sheet): Iterable<WorkbookRow> {
  const { model, columns } = sheet
  const digitsAsNumbers = model.type === 'table' && model.digitsAsNumbers
  const widths = columns.map(({ width }) => width)
  /** Styles that were made before: long lists need only a few. */
  const known = new Map<string, CellStyle>()
  for (const { kind, cells } of sheet.rows()) {
    if (kind === 'gap') {
      const edge = (at: number) => ({ style: edged({ ...sheet, divider: 0 }, at, at + 1, {}) })
      yield { cells: columns.map((_, at) => (at === 0 || at === columns.length - 1 ? edge(at) : undefined)) }
      continue
    }
    const height = kind === 'last' || kind === 'section' ? 20 : heightOf(cells, widths)
    const row: WorkbookRow['cells'] = []
    for (const cell of cells) {
      if (row.length >= columns.length) break
      const { value, format } = figure(cell, digitsAsNumbers)
      put(row, sheet, { value, span: cell.span }, (at, end) => {
        const key = `${at} ${end} ${kind} ${cell.look} ${cell.align} ${cell.indent} ${cell.rule} ${format}`
        let look = known.get(key)
        if (!look) known.set(key, (look = edged(kind ? undivided(sheet) : sheet, at, end, bodyLook(sheet, kind, cell, format))))
        return look
      })
    }
    yield { height, cells: row }
  }
}

const everySide: Rules = { top: 'thin', left: 'thin', bottom: 'thin', right: 'thin' }

/** Returns the columns' headings. A cell over several rows leaves its columns to them. */
function headRows(sheet: Sheet): WorkbookRow[] {
  /** The style of each place that a heading from above covers. */
  const covered = new Map<string, CellStyle | undefined>()
  const widths = sheet.columns.map(({ width }) => width)
  const whole = undivided(sheet)
  return sheet.heads.map(({ cells }, number) => {
    const row: WorkbookRow['cells'] = []
    for (const { text, span = 1, down = 1 } of cells) {
      while (covered.has(`${number} ${row.length}`)) row.push({ style: covered.get(`${number} ${row.length}`) })
      const place = row.length
      const size = down > 1 && sheet.layout === 'sides' ? 11 : 10
      put(row, sheet, { value: text, span, down }, (at, end) => edged(whole, at, end, { bold: true, size, align: 'center', wrap: true, rules: everySide }))
      for (let below = number + 1; below < number + down; below++) covered.set(`${below} ${place}`, row[place]!.style)
    }
    return { height: heightOf(cells, widths), cells: row }
  })
}

/** Returns the rows for name, address, title and period, each over all columns. */
function titleRows(sheet: Sheet): WorkbookRow[] {
  const { model, title, period, columns } = sheet
  const line = (value: string, look: CellStyle = {}, height?: number): WorkbookRow => {
    const cells: WorkbookRow['cells'] = []
    put(cells, sheet, { value, span: columns.length }, (at, end) => edged(sheet, at, end, { ...look, align: 'center', wrap: true }))
    return { height, cells }
  }
  const { name = '', lines = [] } = model.company ?? {}
  const below: CellStyle = { rules: { bottom: 'thin' } }
  const address = lines.filter(Boolean)
  return [
    line(name, { size: 14, bold: true, rules: { top: 'medium', ...(address.length === 0 && below.rules) } }, 20),
    ...address.map((text, place) => line(text, place === address.length - 1 ? below : {})),
    line(title, { size: 13, bold: true }, 20),
    ...(period === undefined ? [] : [line(period)]),
    line(''),
  ]
}

/** Returns the rows with a line below the last one. An empty row gets a height: without one it would lose its lines. */
function* closed(rows: Iterable<WorkbookRow>): Iterable<WorkbookRow> {
  let held: WorkbookRow | undefined
  for (const row of rows) {
    if (held) yield held
    held = { ...row, height: row.height ?? (row.cells.some(cell => cell?.value) ? undefined : 17) }
  }
  if (held) yield { ...held, cells: held.cells.map(cell => cell && { ...cell, style: { ...cell.style, rules: { ...cell.style?.rules, bottom: 'medium' } } }) }
}

const footers = { sides: 3, trial: 1 }

function footRow({ layout, columns }: Sheet, stamp: string): WorkbookRow {
  const half = layout === 'sides' || layout === 'trial' ? footers[layout] : Math.max(1, Math.floor(columns.length / 2))
  return {
    cells: [
      { value: 'NIVRA', span: half, style: { size: 8, bold: true, colour: mark, align: 'left' } },
      ...Array<undefined>(half - 1).fill(undefined),
      { value: stamp, span: Math.max(1, columns.length - half), style: { size: 8, italic: true, colour: voice, align: 'right' } },
    ],
  }
}

const picture = { width: 560, height: 300 }

/**
 * Returns the value of a cell in a bare workbook. What the page shows as a figure is a number. Codes that begin with 0 or have more than 11 digits stay texts:
 * as numbers they would lose digits.
 */
function bareCell(text: string): WorkbookCell {
  const value = text.replace(/\s+/g, ' ').trim()
  const digits = value.replace(/[₹, ]/g, '')
  const { value: day, format } = dayCell(value) ?? {}
  if (day !== undefined) return { value: day, style: { format } }
  return { value: /^-?(0|[1-9]\d{0,10})(\.\d+)?$/.test(digits) ? Number(digits) : value }
}
/** Returns the rows of a bare workbook: the headings, and the list. */
function* bareRows({ columns, rows }: TableModel): Iterable<WorkbookRow> {
  yield { cells: columns.map(({ label }) => ({ value: label, style: { bold: true } })) }
  for (const { cells } of rows)
    yield { cells: cells.map(cellOf).flatMap(({ text = '', span = 1 }) => [bareCell(String(text)), ...Array<undefined>(span - 1).fill(undefined)]) }
}

/** Writes a statement or list as an Excel workbook to the path `file`. `stamp`: the line that says who made the workbook, and when. */
export function statementWorkbook(file: string, model: StatementModel, stamp: string) {
  if (model.type === 'table' && model.bare) {
    const widths = model.columns.map(({ width = 14 }) => width)
    return writeWorkbook(file, { name: sheetName(model.title ?? '', 'Sheet'), widths, frozen: 1, rows: bareRows(model) })
  }
  const sheet = sheetOf(model)
  const { layout, columns } = sheet
  const titles = titleRows(sheet)
  const heads = headRows(sheet)
  const frozen = titles.length + heads.length
  const widths = columns.map(({ width }) => width)
  function* report() {
    yield* titles
    yield* heads
    yield* bodyRows(sheet)
  }
  function* rows() {
    yield* closed(report())
    yield { cells: [] }
    yield footRow(sheet, stamp)
  }
  const workbook: WorkbookSheet = {
    name: sheetName(layout === 'trial' ? 'Trial Balance' : (model.title ?? ''), layout === 'sides' ? 'Statement' : 'Ledger'),
    widths,
    frozen,
    heads: heads.length,
    landscape: model.type === 'table' && model.orientation === 'landscape',
    margin: layout === 'trial' ? 0.5 : 0.4,
    footer: '&L&8&K9E9E9ENIVRA&R&8Page &P of &N',
    rows: rows(),
  }
  if (model.type === 'table' && model.watermarkPng?.startsWith('data:image/png;base64,')) {
    const last = frozen + model.rows.length
    workbook.picture = {
      ...picture,
      png: model.watermarkPng,
      left: Math.max(0, (widths.reduce((sum, width) => sum + width * 7, 0) - picture.width) / 2),
      row: frozen + Math.max(0, Math.floor((last - frozen - 1) / 2) - 3),
    }
  }
  return writeWorkbook(file, workbook)
}
