// Workbooks that users fill in and bring back. One table of fields makes the template, and finds its columns again in any sheet with such headings.
//
//   const sheet: Sheet<'name' | 'qty'> = { name: 'Opening Stock', notes: ['Fill in …'], fields: { name: { head: 'Product Name', width: 40 }, … }, isHead }
//   templateOf(sheet, products.map(({ prod_name }) => ({ name: prod_name })))
//   recordsIn(sheet, rows)   // [{ row: 4, cells: { name: 'Tata Salt', qty: 12 } }, …], or undefined without usable headings

/** What a cell shows. Numbers stay numbers; an empty cell is an empty text. */
export type SheetCell = string | number

export const tooLarge = 'This workbook is too large. Split it into parts of 100,000 rows.'

export interface SheetField {
  head: string
  /** The width of the column, in characters. */
  width: number
  /** True for other headings of this field, in lower case unless the sheet is `exact`; without this only `head` counts. */
  known?: (heading: string) => boolean
  /** The template shows the field for information; it isn't read when the workbook comes back. */
  told?: true
  /** The column holds codes, whose zeros count: spreadsheet programs must keep them as they are typed. */
  code?: true
}

export interface Sheet<Name extends string> {
  name: string
  /** Lines of text above the headings. */
  notes: string[]
  fields: Record<Name, SheetField>
  /** The headings may be in any row. Where two fit one field, the right-hand one counts. */
  loose?: true
  /** The headings are in this row, and count only as they are written here: a column under any other heading is empty. */
  exact?: number
  /** The headings are looked for in this row first: a note above them may read like one. */
  usual?: number
  /** True when a row has the headings, judging by the fields found in it. */
  isHead: (found: ReadonlySet<Name>) => boolean
}

export interface SheetTemplate {
  name: string
  widths: number[]
  /** True for columns that hold codes. */
  codes: boolean[]
  rows: SheetCell[][]
}

const fieldsOf = <Name extends string>({ fields }: Sheet<Name>) => Object.entries(fields) as [Name, SheetField][]

/**
 * Returns the sheet that users download to fill in: notes, headings, and a row for each of `records`. `has`: returns false for a column that this company
 * doesn't need.
 */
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

/** The text of a cell; empty also for a 0. */
export const textIn = (cell: SheetCell | undefined) => (cell ? String(cell).trim() : '')

/** Returns the text of a cell with single blanks between its words, and none around them. */
export const singleSpaced = (cell: SheetCell | undefined) =>
  String(cell ?? '')
    .replace(/\s{2,}|[^\S ]/g, ' ')
    .trim()

/** The text of a cell for comparing: in lower case, with single blanks. */
export const comparableCell = (cell: SheetCell | undefined) => singleSpaced(cell).toLowerCase()

export interface SheetRecord<Name extends string> {
  /** The number of its row in the sheet, from 1. */
  row: number
  cells: Record<Name, SheetCell>
  /** The row is empty, also under other headings. */
  isEmpty?: boolean
}

/** A row of a workbook, checked before it is saved. */
export interface SheetLine {
  row: number
  /** Why the row can't be saved; empty when it can. */
  faults: string[]
  /** What the user should know about a row that can be saved. */
  warning?: string
}

/** Headings are looked for in so many rows from the first filled one on, unless the sheet is `loose`. */
const headWithin = 15

const readFields = <Name extends string>(sheet: Sheet<Name>) => fieldsOf(sheet).filter(([, { told }]) => !told)

/**
 * Finds the row with the headings of a sheet; undefined without one. `place`: the row's place, counted from 0. `columns`: a map from each field to the place of
 * its column.
 */
export function headsIn<Name extends string>(sheet: Sheet<Name>, rows: readonly SheetCell[][]) {
  const top = rows.findIndex(cells => cells.some(cell => cell !== ''))
  const read = sheet.exact ? String : comparableCell
  const anywhere = [...rows.keys()].slice(0, sheet.loose ? undefined : top + headWithin)
  const places = sheet.exact ? [sheet.exact - 1] : sheet.usual ? [sheet.usual - 1, ...anywhere] : anywhere
  for (const place of places) {
    const texts = rows[place]?.map(read)
    if (!texts) continue
    const columns = new Map<Name, number>()
    for (const [name, { head, known = (heading: string) => heading === read(head) }] of readFields(sheet)) {
      const column = sheet.loose ? texts.findLastIndex(known) : texts.findIndex(known)
      if (column >= 0) columns.set(name, column)
    }
    if (sheet.isHead(new Set(columns.keys()))) return { place, columns }
  }
}

/**
 * Returns a record for each row below the headings of a sheet, even for an empty row. `cells`: the cells by field. `row`: the number of the row in spreadsheet
 * programs. Undefined when there are no usable headings.
 */
export function recordsIn<Name extends string>(sheet: Sheet<Name>, rows: readonly SheetCell[][]): SheetRecord<Name>[] | undefined {
  const heads = headsIn(sheet, rows)
  if (!heads) return
  const columns = readFields(sheet).map(([name]) => [name, heads.columns.get(name) ?? -1] as const)
  return rows.slice(heads.place + 1).map((given, below) => {
    const cells = {} as Record<Name, SheetCell>
    for (const [name, column] of columns) cells[name] = given[column] ?? ''
    return { row: heads.place + below + 2, cells, isEmpty: given.every(cell => comparableCell(cell) === '') }
  })
}
