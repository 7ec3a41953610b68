// Lays out the rows of a slip: a receipt or a kitchen ticket. Three writers print them: ESC/POS and TSPL for printers, HTML for drivers and PDFs.
import { isForeign, widthInCells } from '../../toolkit/rules/drawing.ts'
import type { PackedBitmap } from '../../toolkit/rules/one-bit.ts'

export interface Style {
  align?: 'center'
  /** `drawn`: bold only where Nivra draws the letters itself. */
  bold?: boolean | 'drawn'
  small?: boolean
  size?: 'tall' | 'large'
}

/** How much room a line has, counted in letters of one width. */
export interface Grid {
  cols: number
  /** How many letters a line of a sentence takes: drawn letters are narrower. */
  paragraph: number
  /** True when the paper is too narrow for a table. */
  isCompact: boolean
  isDrawn: boolean
  /** True in TSPL, which has no bold letters: larger ones stand out instead. */
  isTspl: boolean
}

interface Text extends Style {
  text: string
  /** True for a sentence, which may wrap. */
  isLong?: boolean
  /** Marks what a page may have only once. */
  marks?: 'data-nivra-dine'
}
/** Cells side by side; how they share a line depends on the paper. */
interface Columns extends Style {
  cells: string[]
  /** How the cells share the width of a page. */
  kind?: 'item' | 'item two' | 'dish' | 'dish head'
  lines(grid: Grid): (string | Line)[]
}
interface Rule {
  rule: true
}
/** The company's logo or signature. */
interface Picture {
  picture: 'logo' | 'signature'
}
/** The text of a QR code, for a phone to scan. */
interface Code {
  code: string
}
/** A row of a slip. `for`: only printers get this row, in their own commands, or only pages. */
export type Row = (Text | Columns | Rule | Picture | Code) & { for?: 'printers' | 'pages' }

/** A line as the printer writes it. */
export interface Line extends Style {
  line: string
}
export interface Dots {
  dots: PackedBitmap
  /** The logo is printed beside the line that follows, where there is room. */
  isLogo?: boolean
  /** True for lines as a picture, as the printer has no letters for them. They are printed among the others. */
  isText?: boolean
}
export type Laid = Line | Rule | Code | Dots

/** How signs are written that the printer's own font lacks. */
const signs: Record<string, string> = { '₹': 'Rs.', '‘': "'", '’': "'", '“': '"', '”': '"', '×': 'x', '·': '-', '½': ' 1/2', '¼': ' 1/4', '¾': ' 3/4' }
/** Returns the text in letters of the printer's own font: "Café, 7–10" becomes "Cafe, 7-10". Leaves out what can't be written in them. */
export const printable = (text: string) =>
  text.replace(/\p{Pd}/gu, '-').replace(/[^ -~]/g, sign => signs[sign] ?? sign.normalize('NFKD').replace(/[^ -~]/g, ''))

/**
 * Returns a value as one line of text for a slip, in letters that the printer's own font has. A text in another script keeps all its letters,
 * because Nivra draws such lines.
 */
export function clean(text: unknown) {
  const line = String(text ?? '').replace(/[\t\r\n]+/g, ' ')
  return (isForeign(line) ? line.replace(/\p{Cc}/gu, '') : printable(line)).trim()
}

/** Returns the beginning of a text. `cells`: how many letters fit. */
export function cut(text: string, cells: number) {
  if (!isForeign(text)) return text.slice(0, Math.max(cells, 0))
  let kept = ''
  for (const { segment } of new Intl.Segmenter().segment(text)) {
    if (widthInCells(kept + segment) > cells) break
    kept += segment
  }
  return kept
}
/** Fills the text with blanks on its right, up to so many cells. */
export const padAfter = (text: string, cells: number) => text + ' '.repeat(Math.max(cells - widthInCells(text), 0))
/** Fills the text with blanks on its left, up to so many cells. */
export const padBefore = (text: string, cells: number) => ' '.repeat(Math.max(cells - widthInCells(text), 0)) + text

/** Splits a text into lines of at most `cells` letters. A longer word loses its end. With `splits`, the end goes into the next line. */
export function wrap(text: unknown, cells: number, { splits = false } = {}): string[] {
  const lines: string[] = []
  let line = ''
  for (let word of clean(text).split(/\s+/).filter(Boolean)) {
    if (line && widthInCells(line) + 1 + widthInCells(word) <= cells) {
      line += ` ${word}`
      continue
    }
    if (line) lines.push(line)
    while (splits && widthInCells(word) > cells) {
      const part = cut(word, cells)
      if (part === '') break // one joined letter that is wider than the line
      lines.push(part)
      word = word.slice(part.length)
    }
    line = cut(word, cells)
  }
  return line ? [...lines, line] : lines
}

/** Returns a line of `cells` letters, with the text `one` at its left end and `other` at its right end. The left text is cut when both don't fit. */
export function sides(one: unknown, other: unknown, cells: number) {
  const end = clean(other)
  const room = cells - widthInCells(end) - 1
  return padAfter(cut(clean(one), room), room) + padBefore(end, cells - room)
}

/** Returns a row with a name on the left and its value on the right. */
export const label = (name: string, value: string, style: Style = {}): Row => ({
  cells: [name, value],
  lines: ({ cols }) => [sides(name, value, cols)],
  ...style,
})

/**
 * Returns the rows of a slip as lines that fit the paper. `grid`: the answer of `gridOf`. `pictures`: the logo and the signature as dots, if they are to be
 * printed.
 */
export function laidOut(rows: Row[], grid: Grid, pictures: Partial<Record<Picture['picture'], PackedBitmap>> = {}): Laid[] {
  return rows.flatMap((row): Laid | Laid[] => {
    if (row.for === 'pages') return []
    if ('picture' in row) return pictures[row.picture] ? { dots: pictures[row.picture]!, isLogo: row.picture === 'logo' } : []
    if ('rule' in row || 'code' in row) return row
    const { align, small, size } = row
    const style: Style = { align, bold: row.bold === 'drawn' ? grid.isDrawn : row.bold, small, size }
    const lines = 'cells' in row ? row.lines(grid) : wrap(row.text, row.isLong ? grid.paragraph : grid.cols, { splits: grid.isCompact })
    return lines.map(line => (typeof line === 'string' ? { ...style, line } : line))
  })
}
