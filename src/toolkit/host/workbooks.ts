// Writes and reads workbooks of spreadsheet programs. Long ones are written bit by bit, so that the counter never waits for them.
import { createWriteStream } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import exceljs, { type Borders, type Style, type Worksheet } from 'exceljs'
import { type Apart, Exhausted } from '../../shell/apart.ts'
import { Refusal } from '../rules/operations.ts'
import { type SheetCell, type SheetTemplate, tooLarge } from '../rules/sheet-import.ts'
import type { Read, Sheet } from './read-sheet.ts'
import { unhurried } from './unhurried.ts'

type Side = 'top' | 'left' | 'bottom' | 'right'
/** The lines around a cell. */
export type Rules = Partial<Record<Side, 'thin' | 'medium'>>

export interface CellStyle {
  size?: number
  bold?: boolean
  italic?: boolean
  /** As in "404040". */
  colour?: string
  fill?: string
  align?: 'left' | 'right' | 'center'
  vertical?: 'top' | 'middle'
  wrap?: boolean
  /** How far the text is moved in, in steps. */
  indent?: number
  /** How numbers are shown: "#,##0.00". */
  format?: string
  rules?: Rules
}

export interface WorkbookCell {
  value?: string | number
  /** Cells that look alike share one object. */
  style?: CellStyle
  /** How many columns the cell covers. */
  span?: number
  /** How many rows the cell covers; those must follow at once. */
  down?: number
}
export interface WorkbookRow {
  /** In points. */
  height?: number
  /** The cells from the first column on; undefined where one from above covers the place. */
  cells: (WorkbookCell | undefined)[]
}

export interface WorkbookSheet {
  /** Use `sheetName`: spreadsheet programs refuse some names. */
  name: string
  /** The width of each column, in characters. */
  widths: number[]
  /** True for columns that hold codes: what is typed there stays as it is. */
  codes?: boolean[]
  /** How many rows at the top stay in view. The last of them, `heads`, are the column headings, which every printed page repeats. */
  frozen: number
  heads?: number
  landscape?: boolean
  /** The margin at the left and right, in inches. */
  margin?: number
  /** Printed at the foot of every page, in the codes of spreadsheet programs. */
  footer?: string
  rows: Iterable<WorkbookRow>
  /** A picture over the cells. `left` is in pixels, `row` counts from the top. */
  picture?: { png: string; left: number; row: number; width: number; height: number }
}

/**
 * Returns `wanted` in a form that spreadsheet programs accept as the name of a sheet: "A/B" → "A-B", at most 31 characters. `otherwise`: returned when `wanted`
 * is empty.
 */
export function sheetName(wanted: string, otherwise: string) {
  const name = wanted
    .replace(/[\\/?*[\]:]/g, '-')
    .slice(0, 31)
    .replace(/^'+|'+$/g, '')
  return !name.trim() ? otherwise : /^history$/i.test(name) ? `${name} ` : name
}

const font = 'Arial'
const styles = new WeakMap<CellStyle, Partial<Style>>()

function styleOf(style: CellStyle): Partial<Style> {
  let made = styles.get(style)
  if (!made) {
    const { size = 10, bold, italic, colour = '000000', fill, align, vertical = 'middle', wrap, indent, format, rules = {} } = style
    const border = Object.fromEntries(Object.entries(rules).map(([side, weight]) => [side, { style: weight, color: { argb: 'FF000000' } }]))
    made = {
      font: { name: font, size, bold, italic, color: { argb: `FF${colour}` } },
      alignment: { horizontal: align, vertical, wrapText: wrap, indent },
      border: border as Partial<Borders>,
      ...(fill && { fill: { type: 'pattern', pattern: 'solid', fgColor: { argb: `FF${fill}` } } }),
      ...(format && { numFmt: format }),
    }
    styles.set(style, made)
  }
  return made
}

async function writeRows(sheet: Worksheet, rows: Iterable<WorkbookRow>) {
  let number = 0
  /** The last row that a merged cell reaches: the rows up to it are written together. */
  let open = 0
  for await (const { height, cells } of unhurried(rows)) {
    const row = sheet.getRow(++number)
    if (height) row.height = height
    for (const [place, cell] of cells.entries()) {
      if (!cell) continue
      const { value, style, span = 1, down = 1 } = cell
      const placed = row.getCell(place + 1)
      if (value !== undefined && value !== '') placed.value = typeof value === 'string' && value.includes('\n') ? { richText: [{ text: value }] } : value // plain texts lose their lines in some programs
      if (style) placed.style = styleOf(style)
      if (span > 1 || down > 1) {
        sheet.mergeCells(number, place + 1, number + down - 1, place + span)
        open = Math.max(open, number + down - 1)
      }
    }
    if (number >= open) row.commit()
  }
}

function addSheet(workbook: exceljs.Workbook | exceljs.stream.xlsx.WorkbookWriter, sheet: WorkbookSheet): Worksheet {
  const { name, widths, codes = [], frozen, heads = 0, landscape = false, margin = 0.4, footer } = sheet
  const added = workbook.addWorksheet(name, {
    properties: { defaultRowHeight: 17, defaultColWidth: 9 }, // the library leaves out a column's width when it is 9
    views: [{ state: 'frozen' as const, ySplit: frozen, showGridLines: false }],
    headerFooter: { oddFooter: footer },
    pageSetup: {
      paperSize: 9, // A4
      orientation: landscape ? ('landscape' as const) : ('portrait' as const),
      fitToPage: true,
      fitToWidth: 1,
      fitToHeight: 0,
      horizontalCentered: true,
      ...(heads > 0 && { printTitlesRow: `${frozen - heads + 1}:${frozen}` }),
      margins: { left: margin, right: margin, top: 0.5, bottom: 0.5, header: 0.2, footer: 0.2 },
    },
  })
  added.columns = widths.map((width, at) => ({ width, ...(codes[at] && { style: { numFmt: '@' } }) }))
  return added
}

/** Centres a sheet on its printed pages. The library does so only for workbooks that are written at once. */
function centre(sheet: Worksheet) {
  const writer = sheet as unknown as { _write(xml: string): void; _writePageMargins(): void }
  const margins = writer._writePageMargins.bind(writer)
  writer._writePageMargins = () => {
    writer._write('<printOptions horizontalCentered="1"/>') // the format wants it just before the margins
    margins()
  }
}

/** Writes a new workbook with these sheets. Throws when the file exists already. */
export async function writeWorkbook(file: string, ...sheets: WorkbookSheet[]) {
  const about = { creator: 'Nivra', created: new Date() }
  if (sheets.some(({ picture }) => picture)) {
    // What is written bit by bit can't hold pictures.
    const workbook = Object.assign(new exceljs.Workbook(), about)
    for (const { rows, picture, widths, ...sheet } of sheets) {
      const added = addSheet(workbook, { rows, widths, ...sheet })
      await writeRows(added, rows)
      if (picture) place(added, workbook.addImage({ base64: picture.png, extension: 'png' }), widths, picture)
    }
    return writeFile(file, new Uint8Array(await workbook.xlsx.writeBuffer()), { flag: 'wx', mode: 0o600 })
  }
  const stream = createWriteStream(file, { flags: 'wx', mode: 0o600 })
  const failed = new Promise<never>((_, fail) => stream.on('error', fail))
  const workbook = new exceljs.stream.xlsx.WorkbookWriter({ ...about, stream, useStyles: true })
  const write = async () => {
    for (const sheet of sheets) {
      const added = addSheet(workbook, sheet)
      centre(added)
      await writeRows(added, sheet.rows)
      added.commit()
    }
    await workbook.commit()
  }
  await Promise.race([write(), failed])
}

/** Writes a new workbook for users to fill in. `frozen`: how many rows at the top stay in view; all unless given. */
export const writeTemplate = (file: string, { rows, ...sheet }: SheetTemplate, frozen = rows.length) =>
  writeWorkbook(file, { ...sheet, frozen, rows: rows.map(cells => ({ cells: cells.map(value => ({ value })) })) })

/** How many pixels one character of a column's width has. */
const PIXELS = 7
/** How many of the units in which workbooks place pictures make a pixel. */
const PIXEL_UNITS = 9525

function place(sheet: Worksheet, image: number, widths: number[], { left, row, width, height }: NonNullable<WorkbookSheet['picture']>) {
  let column = 0
  let edge = 0
  while (column < widths.length - 1 && edge + widths[column]! * PIXELS <= left) edge += widths[column++]! * PIXELS
  // The offset is in the file's own units: the library would take a part of a column for less than it is.
  const tl = { col: column, row, nativeCol: column, nativeColOff: Math.round((left - edge) * PIXEL_UNITS), nativeRow: row, nativeRowOff: 0 }
  sheet.addImage(image, { tl, ext: { width, height }, editAs: 'absolute' })
}

/** Starts the thread that reads workbooks, because one is about to come. */
export const expectSheet = (apart: Apart) => apart.expect('read-sheet')

/**
 * Returns a workbook's first sheet, with the rows that merged cells join. `file`: the workbook as base64. `apart`: runs the reading in another thread. Throws a
 * `Refusal` for the user when the file can't be read.
 */
export async function readJoinedSheet(apart: Apart, file: string): Promise<Sheet> {
  const read = await apart<Read>('read-sheet', file).catch((error: unknown): Read => {
    if (error instanceof Exhausted) return { refused: tooLarge }
    throw error
  })
  if ('refused' in read) throw new Refusal(read.refused)
  return read
}
/** Returns only the rows of that sheet, each as a list of cells. */
export const readSheet = async (apart: Apart, file: string): Promise<SheetCell[][]> => (await readJoinedSheet(apart, file)).cells
