// Reads the first sheet of a workbook (.xlsx). The file comes from outside, so too large a one is refused before all of it is in memory.
import { DecodeUTF8, type Unzipped, unzipSync } from 'fflate'
import { SaxesParser, type SaxesTagPlain } from 'saxes'
import { type SheetCell, tooLarge } from './sheet-import.ts'

/** Thrown for a workbook that is too large. */
export class TooLarge extends Error {
  override message = tooLarge
}

/** The limits for a workbook: 100,000 rows with 26 columns are fine. No program makes sheets with more columns than these. */
export const sheetLimits = { columns: 16_384, cells: 3_000_000, letters: 200_000_000, elements: 30_000_000, bytes: 400_000_000 }

const CHUNK = 1 << 20
const nameOf = ({ name }: { name: string }) => name.slice(name.indexOf(':') + 1) // some programs write <x:row>

/** Reads an XML file within the workbook piece by piece; a missing one counts as empty. `close` gets the text of each element. */
function read(file: Uint8Array | undefined, open: (name: string, attributes: Record<string, string>) => void, close: (name: string, text: string) => void) {
  if (!file) return
  const parser = new SaxesParser({ position: false, xmlns: false })
  let text = ''
  let elements = 0
  parser.on('opentag', (tag: SaxesTagPlain) => {
    if (++elements > sheetLimits.elements) throw new TooLarge()
    text = ''
    open(nameOf(tag), tag.attributes)
  })
  parser.on('text', more => void (text += more))
  parser.on('cdata', more => void (text += more))
  parser.on('closetag', tag => {
    close(nameOf(tag), text)
    text = ''
  })
  const decoder = new DecodeUTF8(piece => void parser.write(piece))
  for (let from = 0; from < file.length; from += CHUNK) decoder.push(file.subarray(from, from + CHUNK), from + CHUNK >= file.length)
  parser.close()
}

/** The files within the workbook for which `isWanted` is true, by their names. */
function partsOf(file: Uint8Array, isWanted: (name: string) => boolean): Unzipped {
  let bytes = 0
  return unzipSync(file, {
    filter({ name, originalSize }) {
      if (!isWanted(name)) return false
      bytes += originalSize
      if (bytes > sheetLimits.bytes) throw new TooLarge()
      return true
    },
  })
}

/** The text of a cell. Characters that XML can't hold are written in it as "_x000D_". */
const plainText = (text: string) => text.replace(/_x([0-9A-F]{4})_/g, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))

function sharedStrings(file: Uint8Array | undefined) {
  const strings: string[] = []
  let text = ''
  let isReading = false // how a text is pronounced stands beside it
  read(
    file,
    name => {
      if (name === 'si') text = ''
      if (name === 'rPh') isReading = true
    },
    (name, piece) => {
      if (name === 't' && !isReading) text += piece
      if (name === 'rPh') isReading = false
      if (name === 'si') strings.push(plainText(text))
    },
  )
  return strings
}

/** As what a cell shows its number; undefined: as a number. */
type Shown = 'day' | 'percent' | undefined

/** Returns what a cell with this number format shows: 'day' for a date or time ("dd-mm-yyyy"), 'percent' for "0%", undefined for a plain number. */
export function shownBy(format: string): Shown {
  const signs = format.replace(/"[^"]*"|\\.|\[[^\]]*\]/g, '')
  return /[ymdhs]/i.test(signs) ? 'day' : signs.includes('%') ? 'percent' : undefined
}

/** Writes a share as percent: 0.05 → "5%". */
export const percent = (share: number) => `${Number((share * 100).toPrecision(12))}%`

/** For each cell style, as what it shows a number. */
function stylesIn(file: Uint8Array | undefined) {
  const formats = new Map<number, Shown>([9, 10].map(id => [id, 'percent']))
  for (const [first, last] of [
    [14, 22],
    [27, 36],
    [45, 47],
    [50, 58],
  ] as const)
    for (let id = first; id <= last; id++) formats.set(id, 'day')
  const styles: Shown[] = []
  let isCells = false
  read(
    file,
    (name, { numFmtId, formatCode = '' }) => {
      const id = Number(numFmtId)
      if (name === 'numFmt') formats.set(id, shownBy(formatCode))
      if (name === 'cellXfs') isCells = true
      if (name === 'xf' && isCells) styles.push(formats.get(id))
    },
    name => {
      if (name === 'cellXfs') isCells = false
    },
  )
  return styles
}

/** The place of a cell by its name, with row and column counted from 0: "B3" is row 2, column 1. */
function placeOf(ref: string) {
  let column = 0
  let at = 0
  for (let code = ref.charCodeAt(0); code > 64; code = ref.charCodeAt(++at)) column = column * 26 + code - 64
  return { row: Number(ref.slice(at)) - 1, column: column - 1 }
}

/** The path of the first sheet within the workbook, and whether its days count from 1904 instead of 1900. */
function firstSheet(file: Uint8Array) {
  const parts = partsOf(file, name => /^xl\/(workbook\.xml|_rels\/workbook\.xml\.rels)$/.test(name))
  const sheets = new Map<string, string>()
  read(
    parts['xl/_rels/workbook.xml.rels'],
    (_, { Id = '', Type = '', Target = '' }) => {
      if (Type.endsWith('/worksheet')) sheets.set(Id, Target.startsWith('/') ? Target.slice(1) : `xl/${Target}`)
    },
    () => {},
  )
  let path: string | undefined
  let from1904 = false
  read(
    parts['xl/workbook.xml'],
    (name, attributes) => {
      if (name === 'workbookPr') from1904 = /^(1|true)$/.test(attributes.date1904 ?? '')
      if (name === 'sheet') path ??= sheets.get(attributes['r:id'] ?? '')
    },
    () => {},
  )
  if (!path) throw new Error('No sheet')
  return { path, from1904 }
}

/** Returns an empty table of cells (`rows`), which grows with each `put(row, column, cell)`. */
export function growingRows() {
  const rows: SheetCell[][] = []
  let held = 0
  let letters = 0
  return {
    rows,
    /** Sets a cell; `row` and `column` count from 0. Missing rows and cells before it are added, empty. Throws `TooLarge` when the table becomes too large. */
    put(row: number, column: number, shown: SheetCell) {
      const before = rows[row]?.length ?? 0
      held += Math.max(0, column + 1 - before)
      letters += String(shown).length
      if (column >= sheetLimits.columns || row + held > sheetLimits.cells || letters > sheetLimits.letters) throw new TooLarge()
      while (rows.length <= row) rows.push([])
      const cells = rows[row]!
      while (cells.length < column) cells.push('')
      cells[column] = shown
    },
  }
}

/**
 * Returns the cells of a workbook's first sheet as they are shown, row by row, with the empty rows. `joined` gets the places of the rows that a merged cell joins
 * to the row above. Throws `TooLarge` for a workbook that is too large.
 */
export function sheetCells(file: Uint8Array, joined = new Set<number>()): SheetCell[][] {
  const { path, from1904 } = firstSheet(file)
  const parts = partsOf(file, name => [path, 'xl/sharedStrings.xml', 'xl/styles.xml'].includes(name))
  const strings = sharedStrings(parts['xl/sharedStrings.xml'])
  const styles = stylesIn(parts['xl/styles.xml'])
  const firstDay = Date.UTC(from1904 ? 1904 : 1899, from1904 ? 0 : 11, from1904 ? 1 : 30)

  const { rows, put } = growingRows()
  let row = -1
  let column = -1
  let type = ''
  let style = 0
  let value = ''

  function shown(): SheetCell {
    if (type === 's') return strings[Number(value)] ?? ''
    if (type === 'str' || type === 'inlineStr') return plainText(value)
    if (type === 'b') return String(value === '1')
    if (type === 'd') return value.slice(0, 10)
    const number = Number.parseFloat(value)
    if (type === 'e' || Number.isNaN(number)) return ''
    if (styles[style] === 'percent') return percent(number)
    return styles[style] === 'day' ? dayOf(firstDay + Math.round(number * 86_400_000)) : number
  }

  read(
    parts[path],
    (name, { r, t = '', s = '0', ref }) => {
      if (name === 'row') {
        row = r ? Number(r) - 1 : row + 1
        column = -1
      } else if (name === 'c') {
        column = r ? placeOf(r).column : column + 1
        type = t
        style = Number(s)
        value = ''
      } else if (name === 'mergeCell' && ref) {
        // Every cell of a merged one shows what it shows.
        const [from, to = from] = ref.split(':').map(placeOf)
        const first = rows[from!.row]?.[from!.column] ?? ''
        if (first === '') return
        for (let row = from!.row; row <= to!.row; row++) {
          if (row > from!.row) joined.add(row)
          for (let column = from!.column; column <= to!.column; column++) put(row, column, first)
        }
      }
    },
    (name, text) => {
      if (name === 'v' || name === 't') value += text
      else if (name === 'c' && value !== '') put(row, column, shown())
    },
  )
  return rows
}

function dayOf(time: number) {
  const day = new Date(time)
  return Number.isNaN(day.getTime()) ? '' : day.toISOString().slice(0, 10)
}
