// Reads a workbook, which comes as base64, in a thread of its own (`shell/apart.ts`).
import { parentPort } from 'node:worker_threads'
import { type CellObject, type ParsingOptions, read, utils } from '@e965/xlsx'
import { addDays, sheetStart } from '../rules/calendar.ts'
import { growingRows, percent, sheetCells, sheetLimits, shownBy, TooLarge } from '../rules/read-sheet.ts'
import type { SheetCell } from '../rules/sheet-import.ts'

/** The cells of a sheet, row by row. `joined`: the places of the rows that a merged cell joins to the row above. */
export interface Sheet {
  cells: SheetCell[][]
  joined: ReadonlySet<number>
}
/** The first sheet, or why the file can't be read. */
export type Read = Sheet | { refused: string }

const begins = (file: Uint8Array, ...bytes: number[]) => bytes.every((byte, place) => file[place] === byte)
const isZip = (file: Uint8Array) => begins(file, 0x50, 0x4b)
/** True for workbooks in the old format (.xls), and for those with a password. */
const isOld = (file: Uint8Array) => begins(file, 0xd0, 0xcf, 0x11, 0xe0) || begins(file, 0x09, 0x08)

/** The text of a file, whatever its encoding. Many files called workbooks are texts: values between commas or tabs, or a web page with a table. */
function textIn(file: Uint8Array) {
  const decode = (code: string, fatal = false) => new TextDecoder(code, { fatal }).decode(file)
  if (begins(file, 0xff, 0xfe)) return decode('utf-16le')
  if (begins(file, 0xfe, 0xff)) return decode('utf-16be')
  try {
    return decode('utf-8', true)
  } catch {
    return decode('windows-1252')
  }
}
/** Turns ="0012" between commas, which some programs write so that a spreadsheet leaves it as it is, into "0012". */
const plainly = (text: string) => text.replace(/(?<=^|[,;\t|\n])(?:="([^"\n]*)"|"=""([^"\n]*)""")(?=[,;\t|\r\n]|$)/g, '"$1$2"')
const isText = (text: string) => !text.includes('\0') && (/<table/i.test(text) || /[,;\t|]/.test(text))

function shown({ t, v = '', z }: CellObject): SheetCell {
  if (t === 'e') return ''
  if (typeof v !== 'number') return String(v)
  const kind = shownBy(String(z ?? ''))
  if (kind === 'percent') return percent(v)
  return kind === 'day' ? addDays(sheetStart, v) : v
}

/** The cells of the first sheet. `raw` keeps texts as they are: else 05/04/2026 becomes 4 May, and references lose their zeros. */
function cellsIn(file: Buffer | string, options: ParsingOptions) {
  const { SheetNames, Sheets } = read(file, { ...options, dense: true })
  const { '!ref': range, '!data': held = [] } = Sheets[SheetNames[0]!] ?? {}
  if (range && utils.decode_range(range).e.c >= sheetLimits.columns) throw new TooLarge()
  const { rows, put } = growingRows()
  held.forEach((cells: CellObject[] | undefined, row) => {
    cells?.forEach((cell, column) => {
      put(row, column, shown(cell))
    })
  })
  return rows
}

function readWorkbook(base64: string): Read {
  const file = Buffer.from(base64, 'base64')
  const joined = new Set<number>()
  try {
    if (isZip(file)) return { cells: sheetCells(file, joined), joined }
    if (isOld(file)) return { cells: cellsIn(file, { type: 'buffer', cellNF: true }), joined }
    const text = textIn(file)
    if (text.split('\n', sheetLimits.cells + 1).length > sheetLimits.cells) throw new TooLarge()
    if (isText(text)) return { cells: cellsIn(plainly(text), { type: 'string', raw: true }), joined }
  } catch (error) {
    if (error instanceof TooLarge) return { refused: error.message }
    if (/password/i.test(String(error))) return { refused: 'This workbook has a password. Save it without one, and try again.' }
  }
  return { refused: 'This is no workbook that Nivra can read. Save it as an Excel workbook (.xlsx).' }
}

parentPort!.once('message', base64 => parentPort!.postMessage(readWorkbook(base64)))
