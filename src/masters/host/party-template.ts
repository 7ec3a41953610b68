// Makes the workbook in which a company enters its customers and suppliers, with lists to choose from, notes on the headings, and instructions.
import exceljs, { type Borders, type Cell, type Fill, type Style, type Worksheet } from 'exceljs'
import { fieldsFor, type PartyField } from '../rules/party-import-schema.ts'

const colours = {
  navy: 'FF1F3A5F',
  orange: 'FFC2410C',
  blue: 'FF2F5E8E',
  needed: 'FFFFF1E6',
  alternate: 'FFF3F7FB',
  border: 'FFD0D7E2',
  white: 'FFFFFFFF',
  grey: 'FF5B6573',
  dark: 'FF1F2937',
}
const fill = (argb: string): Fill => ({ type: 'pattern', pattern: 'solid', fgColor: { argb } })
const line = { style: 'thin' as const, color: { argb: colours.border } }
const border: Partial<Borders> = { top: line, left: line, bottom: line, right: line }
const onColour = (argb: string, size = 11): Partial<Style> => ({
  font: { name: 'Calibri', size, bold: true, color: { argb: colours.white } },
  fill: fill(argb),
})
const markOf = ({ required }: PartyField) => (required ? colours.orange : colours.blue)

const headRow = 4
const firstRow = 5
const lastRow = 1004
const lastFramed = 204

function put(cell: Cell, value: string | number, style: Partial<Style>) {
  cell.value = value
  cell.style = style
}

function banner(sheet: Worksheet, row: number, columns: number, height: number, value: string, style: Partial<Style>) {
  sheet.mergeCells(row, 1, row, columns)
  put(sheet.getCell(row, 1), value, style)
  sheet.getRow(row).height = height
}

/**
 * Returns the empty workbook in which parties are entered. `states`: the names of states to choose from. `isEdu`: leaves out the column for price types, which
 * schools don't need.
 */
export function buildPartyImportTemplate({ hasGST, states, isEdu }: { hasGST: boolean; states: readonly string[]; isEdu?: boolean }) {
  const fields = fieldsFor(hasGST, isEdu)
  const workbook = Object.assign(new exceljs.Workbook(), { creator: 'NIVRA', created: new Date() })
  const sheet = workbook.addWorksheet('Import', { views: [{ state: 'frozen', xSplit: 1, ySplit: headRow, showGridLines: true }] })
  const instructions = workbook.addWorksheet('Instructions', { views: [{ showGridLines: false }] })
  const lists = workbook.addWorksheet('Lists', { state: 'veryHidden' })

  sheet.columns = fields.map(({ width, kind }) => ({ width, style: { numFmt: kind === 'amount' ? '#,##0.00' : '@' } }))
  const title = `Customer / Supplier Import — ${hasGST ? 'GST Registered' : 'Without GST'}`
  banner(sheet, 1, fields.length, 30, title, { ...onColour(colours.navy, 16), alignment: { vertical: 'middle', horizontal: 'left', indent: 1 } })
  const howTo = 'Enter one party per row from row 5. Do not rename or move the headings in row 4. See the "Instructions" sheet for the rule of every column.'
  banner(sheet, 2, fields.length, 20, howTo, {
    font: { name: 'Calibri', size: 10, italic: true, color: { argb: colours.grey } },
    alignment: { vertical: 'middle', wrapText: true },
  })
  put(sheet.getCell('A3'), '  * Mandatory', onColour(colours.orange))
  put(sheet.getCell('B3'), '  Optional', onColour(colours.blue))
  sheet.getRow(3).height = 18
  sheet.getRow(headRow).height = 34
  sheet.autoFilter = { from: { row: headRow, column: 1 }, to: { row: headRow, column: fields.length } }

  let listed = 0
  for (const [place, field] of fields.entries()) {
    const { header, required, list, kind, rule, key } = field
    const column = sheet.getColumn(place + 1)
    const head = sheet.getCell(headRow, place + 1)
    put(head, required ? `${header} *` : header, {
      ...onColour(markOf(field)),
      alignment: { horizontal: 'center', vertical: 'middle', wrapText: true },
      border,
    })
    head.note = { texts: [{ font: { bold: true }, text: `${header} — ${required ? 'Mandatory' : 'Optional'}` }, { text: `\n${rule}` }] }
    const style: Partial<Style> = { numFmt: column.numFmt, border, ...(required && { fill: fill(colours.needed) }) }
    for (let row = firstRow; row <= lastFramed; row++) sheet.getCell(row, place + 1).style = style

    const values = list === 'states' ? states : (list ?? [])
    const stop = { showErrorMessage: true, errorStyle: 'stop', errorTitle: header }
    const check = (rules: object) => validations(sheet).add(`${column.letter}${firstRow}:${column.letter}${lastRow}`, { ...stop, ...rules })
    if (values.length > 0) {
      const from = lists.getColumn(++listed)
      from.values = [key, ...values]
      const range = `Lists!$${from.letter}$2:$${from.letter}$${values.length + 1}`
      check({ type: 'list', allowBlank: !required, formulae: [range], error: 'Please pick a value from the dropdown.' })
    } else if (kind === 'amount') {
      check({ type: 'decimal', operator: 'greaterThanOrEqual', allowBlank: true, formulae: [0], error: 'Enter an amount of 0 or more.' })
    }
  }
  instruct(instructions, fields)
  return workbook
}

/** Returns the sheet's checks on ranges, which the library's types lack. A check for each cell would make the file ten times as long. */
const validations = (sheet: Worksheet) => (sheet as unknown as { dataValidations: { add(range: string, rules: object): void } }).dataValidations

const notes = [
  '1. Fill the "Import" sheet from row 5, one customer / supplier per row.',
  '2. Orange columns (marked *) are mandatory. Blue columns are optional — leave blank if not needed.',
  '3. Do not rename, delete or reorder the heading row. Extra columns you add are ignored.',
  '4. Phone, GST Number and Email must not already exist in NIVRA or repeat inside the file.',
  '5. Opening balance: fill only ONE of Opening Debit (Dr) / Opening Credit (Cr) per party, or leave both blank.',
  '6. After upload you get a preview; rows with an error are listed in red and nothing is saved until they are fixed.',
]

const allowed = ({ list, kind }: PartyField) =>
  list === 'states' ? 'Dropdown — state master list' : list ? list.join(' / ') : kind === 'amount' ? 'Number, 0 or more' : ''

function instruct(sheet: Worksheet, fields: readonly PartyField[]) {
  sheet.columns = [5, 24, 13, 64, 22, 40].map(width => ({ width }))
  banner(sheet, 1, 6, 28, 'How to fill the Customer / Supplier Import sheet', { ...onColour(colours.navy, 15), alignment: { vertical: 'middle' } })
  for (const [place, note] of notes.entries())
    banner(sheet, place + 3, 6, 18, note, {
      font: { name: 'Calibri', size: 10.5, color: { argb: colours.dark } },
      alignment: { vertical: 'middle', wrapText: true },
    })
  const tableHead = 10
  sheet.getRow(tableHead).height = 22
  for (const [place, head] of ['#', 'Column', 'Mandatory', 'Rule', 'Example', 'Allowed values'].entries())
    put(sheet.getCell(tableHead, place + 1), head, {
      ...onColour(colours.navy),
      border,
      alignment: { vertical: 'middle', ...(place === 0 ? { horizontal: 'center' } : { horizontal: 'left', indent: 1 }) },
    })
  for (const [place, field] of fields.entries()) {
    const { header, required, rule, example } = field
    const row = tableHead + 1 + place
    sheet.getRow(row).height = Math.max(20, 15 * Math.ceil(rule.length / 70) + 6)
    const style = (font: Partial<Style['font']> = {}, horizontal?: 'center'): Partial<Style> => ({
      font: { name: 'Calibri', size: 11, ...font },
      alignment: { vertical: 'top', wrapText: true, horizontal },
      border,
      fill: fill(place % 2 === 0 ? colours.alternate : colours.white),
    })
    const mark = style({ bold: true, color: { argb: markOf(field) } }, 'center')
    const cells: [string | number, Partial<Style>][] = [
      [place + 1, style({}, 'center')],
      [header, style({ bold: true })],
      [required ? 'Yes' : 'No', mark],
      [rule, style()],
      [example, style()],
      [allowed(field), style()],
    ]
    for (const [column, [value, look]] of cells.entries()) put(sheet.getCell(row, column + 1), value, look)
  }
}
