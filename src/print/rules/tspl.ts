// Writes slips in TSPL, the language of label printers, which some receipt printers speak too: everything has its position on a page.
import { type Drawing, footroom, headroom, type TextLine, widthInCells } from '../../toolkit/rules/drawing.ts'
import { type PackedBitmap, rowsOf } from '../../toolkit/rules/one-bit.ts'
import { codeSize, latin1 } from './esc-pos.ts'
import { type Laid, type Line, printable, wrap } from './slip.ts'

const [MARGIN, GAP, CELL] = [12, 6, 12]

export interface TsplPage {
  /** The width of the page, in dots. */
  width: number
  /** The width that the printer reaches, in millimetres. */
  paper: number
  cols: number
  /** How bold plain text is where Nivra draws it. Without this, bold lines stand out. */
  weight?: number
}

type Placed =
  | { text: Line; x: number; y: number; font: '1' | '2'; wide: number; high: number; cx?: number; room?: number }
  | { bar: true; x: number; y: number; w: number; h: number }
  | { dots: PackedBitmap; x: number; y: number }
  | { code: string; x: number; y: number; cell: number }

/** Returns in `all` every row of a slip with its position on the page, and the page's `height`, both in dots. */
function positioned(rows: Laid[], { width }: TsplPage) {
  const all: Placed[] = []
  const usable = width - 2 * MARGIN
  let [y, before] = [MARGIN, '']
  const centred = (own: number, from = 0) => Math.max(MARGIN, from + Math.round((width - from - own) / 2))
  /** The logo, while the lines beside it are placed. */
  let logo: { right: number; bottom: number; lines: number } | undefined
  const rest = [...rows]
  for (let row = rest.shift(); row; row = rest.shift()) {
    if ('rule' in row) {
      all.push({ bar: true, x: MARGIN, y: y + 4, w: usable, h: 2 })
      y += 16
    } else if ('code' in row) {
      const { size, cell } = codeSize(row.code, usable)
      all.push({ code: row.code, x: centred(size), y, cell })
      y += size + 2 * GAP
    } else if ('dots' in row) {
      const { width: own, height } = row.dots
      const end = row.isLogo ? rest.findIndex(next => !isName(next)) : 0
      const name = rest.slice(0, end).filter(isName)
      const beside = linesWithin(name, usable - own - 2 * MARGIN)
      all.push({ dots: row.dots, x: beside.length > 0 || row.isText ? MARGIN : centred(own), y })
      if (beside.length > 0) {
        rest.splice(0, name.length, ...beside)
        logo = { right: MARGIN + own, bottom: y + height + GAP, lines: beside.length }
      } else y += height + GAP
    } else {
      const { line, align, small, size } = row
      y += headroom(line, before)
      before = line
      const [wide, high] = [size === 'large' ? 2 : 1, size ? 2 : 1]
      const own = textWidth(row)
      const from = logo?.right ?? 0
      const x = align === 'center' ? centred(own, from) : MARGIN
      if (line.trim())
        all.push({ text: row, x, y, font: small ? '1' : '2', wide, high, ...(align && { cx: (from + width) / 2, room: width - from - 2 * MARGIN }) })
      y += (small ? 12 : 20) * high + GAP + footroom(line)
      if (logo && --logo.lines === 0) {
        y = Math.max(y, logo.bottom)
        logo = undefined
      }
    }
  }
  return { all, height: y }
}

const letterWidth = ({ size, small }: Line) => (small ? 8 : CELL) * (size === 'large' ? 2 : 1)
const textWidth = (row: Line) => widthInCells(row.line.trim()) * letterWidth(row)

/** True for a line of the company's name, which stands below the logo in larger letters. */
const isName = (row: Laid): row is Line => 'line' in row && row.size !== undefined

/** Returns the company's name in lines of at most `width` dots; none when one of its words is longer. */
function linesWithin(name: Line[], width: number): Line[] {
  if (name.length === 0) return []
  const text = name.map(({ line }) => line.trim()).join(' ')
  const lines = wrap(text, Math.floor(width / letterWidth(name[0]!)))
  return lines.join(' ') === text ? lines.map(line => ({ ...name[0]!, line })) : []
}

/** Returns a text without quotes: what follows one would run as a command. */
const quoted = (text: string) => printable(text).trim().replaceAll('"', "'")

function written(one: Placed) {
  if ('text' in one) return `TEXT ${one.x},${one.y},"${one.font}",0,${one.wide},${one.high},"${quoted(one.text.line)}"`
  if ('bar' in one) return `BAR ${one.x},${one.y},${one.w},${one.h}`
  if ('code' in one) return `QRCODE ${one.x},${one.y},M,${one.cell},A,0,"${quoted(one.code)}"`
  return bitmap(one.dots, one.x, one.y)
}
const bitmap = ({ rowBytes, height, packed }: PackedBitmap, x: number, y: number) => `BITMAP ${x},${y},${rowBytes},${height},0,${latin1(packed)}`

const millimetres = (height: number) => Math.ceil((height + 16) / 8) + 2

/**
 * Returns the TSPL commands that print a slip. Each character of the text is one byte. `drawn`: a picture that is printed instead of all texts and ruled lines.
 */
export function tspl(rows: Laid[], page: TsplPage, drawn?: PackedBitmap) {
  const { all, height } = positioned(rows, page)
  const strips: string[] = []
  for (let y = 0; drawn && y < drawn.height; y += 200) strips.push(bitmap(rowsOf(drawn, y, 200), 0, y))
  const commands = drawn ? [...strips, ...all.filter(one => !('text' in one || 'bar' in one)).map(written)] : all.map(written)
  const head = [`SIZE ${page.paper.toFixed(1)} mm,${millimetres(height)} mm`, 'GAP 0,0', 'DIRECTION 0', 'REFERENCE 0,0', 'CLS']
  return [...head, ...commands, 'PRINT 1,1'].map(line => `${line}\r\n`).join('')
}

/** Returns a slip's texts and ruled lines as a drawing in Nivra's own font, stretched to the width of the paper. Pictures and QR codes aren't in it. */
export function drawingOfPage(rows: Laid[], page: TsplPage): Drawing {
  const { all, height } = positioned(rows, page)
  const usable = page.width - 2 * MARGIN
  const stretch = Math.max(1, usable / (page.cols * CELL))
  const items = all.flatMap((one): Drawing['items'] => ('text' in one ? [item(one, stretch, page.weight)] : 'bar' in one ? [one] : []))
  return { width: page.paper * 8, height: height + 12, items, left: MARGIN, usable }
}

function item({ text, x, y, font, wide, high, cx, room }: Extract<Placed, { text: Line }>, stretch: number, weight = 0): TextLine {
  const [w, h] = font === '1' ? [8, 12] : [CELL, 20]
  const own = wide > 1 || high > 1 ? 700 : weight || (text.bold ? 600 : font === '1' ? 400 : 350)
  return {
    x: MARGIN + (x - MARGIN) * stretch,
    y,
    cellW: w * wide * stretch,
    cellH: h * high,
    text: text.line,
    weight: own,
    ...(cx !== undefined && { cx, room }),
  }
}
