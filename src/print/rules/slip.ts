// A slip: what a receipt or a kitchen ticket says, row by row. Three writers put it out: ESC/POS and TSPL for printers, HTML for drivers and PDFs.
import { cellsOf, isForeign } from '../../toolkit/rules/drawing.ts'
import type { PackedBitmap } from '../../toolkit/rules/one-bit.ts'

export interface Style {
  align?: 'center'
  /** `drawn`: only where Nivra draws the letters itself. */
  bold?: boolean | 'drawn'
  small?: boolean
  size?: 'tall' | 'large'
}

/** Paper for letters of one width. */
export interface Grid {
  cols: number
  /** For sentences: drawn letters are narrower. */
  paragraph: number
  /** Too narrow for a table. */
  isCompact: boolean
  isDrawn: boolean
}

interface Text extends Style {
  text: string
  /** A sentence, not a line. */
  isLong?: boolean
  /** What a page has once. */
  marks?: 'data-nivra-dine'
}
/** Cells side by side; how they share a line depends on the paper. */
interface Columns extends Style {
  cells: string[]
  /** How a page shares out its width. */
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
/** For a phone to scan. */
interface Code {
  code: string
}
/** `for`: the other writers leave it out. The stamp and its like come to a page by themselves. */
export type Row = (Text | Columns | Rule | Picture | Code) & { for?: 'printers' }

/** A line as the printer writes it. */
export interface Line extends Style {
  line: string
}
export interface Dots {
  dots: PackedBitmap
  /** Stands beside the line that follows it, where there is room. */
  isLogo?: boolean
  /** Lines that the printer has no letters for: they stand among the others. */
  isText?: boolean
}
export type Laid = Line | Rule | Code | Dots

/** What the printer's own font has. */
export const printable = (text: string) => text.replace(/[^ -~]/g, '')

/** A line with letters of another script keeps all it has, for it is drawn; any other what the printer has. */
export function clean(text: unknown) {
  const line = String(text ?? '').replace(/[\t\r\n]+/g, ' ')
  return (isForeign(line) ? line.replace(/\p{Cc}/gu, '') : printable(line)).trim()
}

/** As much of it as so many letters take. */
export function cut(text: string, cells: number) {
  if (!isForeign(text)) return text.slice(0, Math.max(cells, 0))
  let kept = ''
  for (const { segment } of new Intl.Segmenter().segment(text)) {
    if (cellsOf(kept + segment) > cells) break
    kept += segment
  }
  return kept
}
export const left = (text: string, cells: number) => text + ' '.repeat(Math.max(cells - cellsOf(text), 0))
export const right = (text: string, cells: number) => ' '.repeat(Math.max(cells - cellsOf(text), 0)) + text

/** A word that is longer than a line loses its end, or goes on in the next line. */
export function wrap(text: unknown, cells: number, { splits = false } = {}): string[] {
  const lines: string[] = []
  let line = ''
  for (let word of clean(text).split(/\s+/).filter(Boolean)) {
    if (line && cellsOf(line) + 1 + cellsOf(word) <= cells) {
      line += ` ${word}`
      continue
    }
    if (line) lines.push(line)
    for (; splits && cellsOf(word) > cells; word = word.slice(cut(word, cells).length)) lines.push(cut(word, cells))
    line = cut(word, cells)
  }
  return line ? [...lines, line] : lines
}

/** One text at each side; the left one gives way. */
export function sides(one: unknown, other: unknown, cells: number) {
  const end = clean(other)
  const room = cells - cellsOf(end) - 1
  return left(cut(clean(one), room), room) + right(end, cells - room)
}

export const label = (name: string, value: string, style: Style = {}): Row => ({
  cells: [name, value],
  lines: ({ cols }) => [sides(name, value, cols)],
  ...style,
})

/** `pictures` holds those that could be brought to dots. */
export function laidOut(rows: Row[], grid: Grid, pictures: Partial<Record<Picture['picture'], PackedBitmap>> = {}): Laid[] {
  return rows.flatMap((row): Laid | Laid[] => {
    if ('picture' in row) return pictures[row.picture] ? { dots: pictures[row.picture]!, isLogo: row.picture === 'logo' } : []
    if ('rule' in row || 'code' in row) return row
    const { align, small, size } = row
    const style: Style = { align, bold: row.bold === 'drawn' ? grid.isDrawn : row.bold, small, size }
    const lines = 'cells' in row ? row.lines(grid) : wrap(row.text, row.isLong ? grid.paragraph : grid.cols, { splits: grid.isCompact })
    return lines.map(line => (typeof line === 'string' ? { ...style, line } : line))
  })
}
