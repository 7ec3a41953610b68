// Workbooks that users fill in and bring back. One table of fields gives the template, and finds its columns again in any sheet with such headings.
//
//   const sheet: Sheet<'name' | 'qty'> = { name: 'Opening Stock', notes: ['Fill in …'], fields: { name: { head: 'Product Name', width: 40 }, … }, isHead }
//   templateOf(sheet, products.map(({ prod_name }) => ({ name: prod_name })))
//   recordsIn(sheet, rows)   // [{ row: 4, cells: { name: 'Tata Salt', qty: 12 } }, …], or nothing without usable headings

/** Numbers stay numbers; an empty cell is an empty text. */
export type SheetCell = string | number

export const tooLarge = 'This workbook is too large. Split it into parts of 100,000 rows.'

export interface SheetField {
  head: string
  /** In characters. */
  width: number
  /** Whether a heading, in lower case, is this field's; only its own when left out. */
  known?: (heading: string) => boolean
  /** The template tells it; it isn't read when the workbook comes back. */
  told?: true
  /** Codes, whose zeros count: spreadsheet programs keep them as they are typed. */
  code?: true
}

export interface Sheet<Name extends string> {
  name: string
  /** Lines above the headings. */
  notes: string[]
  fields: Record<Name, SheetField>
  /** The headings may stand in any row, and of two for one field the right one counts. */
  loose?: true
  /** Whether a row is the one with the headings, by the fields found in it. */
  isHead: (found: ReadonlySet<Name>) => boolean
}

export interface SheetTemplate {
  name: string
  widths: number[]
  /** Which columns hold codes. */
  codes: boolean[]
  rows: SheetCell[][]
}

const fieldsOf = <Name extends string>({ fields }: Sheet<Name>) => Object.entries(fields) as [Name, SheetField][]

/** `has`: the columns that this company needs. */
export function templateOf<Name extends string>(
  sheet: Sheet<Name>,
  records: Partial<Record<Name, SheetCell>>[],
  has: (name: Name) => boolean = () => true,
): SheetTemplate {
  const fields = fieldsOf(sheet).filter(([name]) => has(name))
  return {
    name: sheet.name,
    widths: fields.map(([, { width }]) => width),
    codes: fields.map(([, { code = false }]) => code),
    rows: [...sheet.notes.map(note => [note]), fields.map(([, { head }]) => head), ...records.map(record => fields.map(([name]) => record[name] ?? ''))],
  }
}

/** What a cell says; nothing where it holds a 0. */
export const textIn = (cell: SheetCell | undefined) => (cell ? String(cell).trim() : '')

/** With single spaces: most texts have no others, and stay as they are. */
export const singleSpaced = (cell: SheetCell | undefined) =>
  String(cell ?? '')
    .replace(/\s{2,}|[^\S ]/g, ' ')
    .trim()

/** Texts are compared in lower case, with single spaces. */
export const plain = (cell: SheetCell | undefined) => singleSpaced(cell).toLowerCase()

export interface SheetRecord<Name extends string> {
  /** Its row in the sheet, from 1. */
  row: number
  cells: Record<Name, SheetCell>
}

/** A row of the workbook as it will be taken. */
export interface SheetLine {
  row: number
  /** Why it can't be taken. */
  faults: string[]
  /** What the user should know of a row that can. */
  warning?: string
}

/** Headings stand among the first rows that a sheet has filled, where it doesn't say otherwise. */
const headWithin = 15

const readFields = <Name extends string>(sheet: Sheet<Name>) => fieldsOf(sheet).filter(([, { told }]) => !told)

/** The row with the headings, from 0, and the columns of those that are there. */
export function headsIn<Name extends string>(sheet: Sheet<Name>, rows: readonly SheetCell[][]) {
  const top = rows.findIndex(cells => cells.some(cell => cell !== ''))
  for (const [place, headings] of rows.slice(0, sheet.loose ? undefined : top + headWithin).entries()) {
    const texts = headings.map(plain)
    const columns = new Map<Name, number>()
    for (const [name, { head, known = (heading: string) => heading === plain(head) }] of readFields(sheet)) {
      const column = sheet.loose ? texts.findLastIndex(known) : texts.findIndex(known)
      if (column >= 0) columns.set(name, column)
    }
    if (sheet.isHead(new Set(columns.keys()))) return { place, columns }
  }
}

export function recordsIn<Name extends string>(sheet: Sheet<Name>, rows: readonly SheetCell[][]): SheetRecord<Name>[] | undefined {
  const heads = headsIn(sheet, rows)
  if (!heads) return
  const columns = readFields(sheet).map(([name]) => [name, heads.columns.get(name) ?? -1] as const)
  return rows.slice(heads.place + 1).map((given, below) => {
    const cells = {} as Record<Name, SheetCell>
    for (const [name, column] of columns) cells[name] = given[column] ?? ''
    return { row: heads.place + below + 2, cells }
  })
}
