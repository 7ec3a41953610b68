// Draws a printer's stream as it would look on paper: ESC/POS or TSPL, at 8 dots a millimetre. To see a job: node scripts/run.mjs src/print/test/view.ts FILE
import JsBarcode from 'jsbarcode'
import { create } from 'qrcode'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { oneBitPng } from '../host/one-bit-files.ts'

interface Mark {
  x: number
  y: number
  w: number
  h: number
  text?: string
  bold?: boolean
  /** Black dots, row after row. */
  dots?: Markup
  /** What a scanner reads. */
  code?: string
}

export interface Sheet {
  width: number
  height: number
  marks: Mark[]
}

const bar = (x: number, y: number, w: number, h: number) => html`<rect x="${x}" y="${y}" width="${w}" height="${h}"/>`

/** Returns a picture on the paper. `isWhite`: a set bit is white. */
function raster(x: number, y: number, rowBytes: number, h: number, data: Buffer, isWhite: boolean): Mark {
  const w = rowBytes * 8
  const png = oneBitPng({ width: w, height: h, rowBytes, packed: isWhite ? data : data.map(byte => ~byte) })
  const dots = html`<image x="${x}" y="${y}" width="${w}" height="${h}" href="data:image/png;base64,${png.toString('base64')}"/>`
  return { x, y, w, h, dots }
}

function qrCode(x: number, y: number, cell: number, code: string): Mark {
  const { size, data } = create(code, { errorCorrectionLevel: 'M' }).modules
  const dots = [...data].flatMap((isDark, at) => (isDark ? bar(x + (at % size) * cell, y + Math.floor(at / size) * cell, cell, cell) : []))
  return { x, y, w: size * cell, h: size * cell, code, dots: html`${dots}` }
}

function barcode(x: number, y: number, h: number, narrow: number, code: string): Mark {
  const drawn = {} as { encodings: { data: string }[] }
  JsBarcode(drawn, code, { format: 'CODE128' })
  const lines = drawn.encodings.map(({ data }) => data).join('')
  return { x, y, w: lines.length * narrow, h, code, dots: html`${[...lines].flatMap((dark, at) => (dark === '1' ? bar(x + at * narrow, y, narrow, h) : []))}` }
}

const isTspl = (stream: Buffer) => stream.subarray(0, 5).toString('latin1') === 'SIZE '

/** `width` is that of the print head, where the stream doesn't say. */
export const sheetsOf = (stream: Buffer, width = 576) => (isTspl(stream) ? readTspl(stream) : [readEscPos(stream, width)])

function readEscPos(stream: Buffer, width: number): Sheet {
  const marks: Mark[] = []
  let [y, align, bold, small, size, cell, code] = [0, 0, false, false, 0, 3, '']
  const aligned = (w: number) => Math.max(0, [0, (width - w) / 2, width - w][align]!)
  for (let at = 0; at < stream.length; ) {
    const command = stream.subarray(at, at + 3).toString('latin1')
    const value = stream[at + 2]!
    const known: [start: string, length: number, act?: () => void][] = [
      ['\x1b@', 2],
      ['\x1ba', 3, () => (align = value)],
      ['\x1bE', 3, () => (bold = value === 1)],
      ['\x1bM', 3, () => (small = value === 1)],
      ['\x1d!', 3, () => (size = value)],
      ['\x1dV', 4],
    ]
    const found = known.find(([start]) => command.startsWith(start))
    if (found) {
      found[2]?.()
      at += found[1]
    } else if (command === '\x1dv0') {
      const [rowBytes, rows] = [stream.readUInt16LE(at + 4), stream.readUInt16LE(at + 6)]
      const end = at + 8 + rowBytes * rows
      marks.push(raster(aligned(rowBytes * 8), y, rowBytes, rows, stream.subarray(at + 8, end), false))
      y += rows
      at = end
    } else if (command === '\x1d(k') {
      const length = stream.readUInt16LE(at + 3)
      const what = stream[at + 6]!
      const data = stream.subarray(at + 7, at + 5 + length)
      if (what === 0x43) cell = data[0]!
      if (what === 0x50) code = data.subarray(1).toString('latin1')
      if (what === 0x51) {
        const symbol = qrCode(0, y, cell, code)
        marks.push(qrCode(aligned(symbol.w), y, cell, code))
        y += symbol.h
      }
      at += 5 + length
    } else {
      const end = stream.indexOf(0x0a, at)
      if (end < 0) throw new Error(`Not a command: ${stream.subarray(at, at + 8).toString('hex')}`)
      const text = stream.subarray(at, end).toString('latin1')
      const [w, h] = [(small ? 9 : 12) * ((size >> 4) + 1), (small ? 17 : 24) * ((size & 15) + 1)]
      if (/[^ -~]/.test(text)) throw new Error(`The printer has no such letters: ${JSON.stringify(text)}`)
      if (text) marks.push({ x: aligned(text.length * w), y, w: text.length * w, h, text, bold })
      y += Math.max(h + 6, 30)
      at = end + 1
    }
  }
  return { width, height: y, marks }
}

/** By the printer's own numbers. */
const fonts: Record<string, [w: number, h: number]> = { 1: [8, 12], 2: [12, 20], 3: [16, 24], 4: [24, 32], 5: [32, 48] }

function readTspl(stream: Buffer): Sheet[] {
  const sheets: Sheet[] = []
  let sheet: Sheet = { width: 0, height: 0, marks: [] }
  for (let at = 0; at < stream.length; ) {
    const end = stream.indexOf('\r\n', at)
    const line = stream.subarray(at, end).toString('latin1')
    const [, name, rest = ''] = /^(\w+) ?(.*)$/s.exec(line)!
    const fields = [...rest.matchAll(/"([^"]*)"|[^,]+/g)].map(([whole, quoted]) => quoted ?? whole.trim())
    const [x = 0, y = 0] = fields.map(Number)
    at = end + 2
    if (name === 'SIZE') sheet = { width: Number.parseFloat(fields[0]!) * 8, height: Number.parseFloat(fields[1]!) * 8, marks: [] }
    else if (name === 'BAR') sheet.marks.push({ x, y, w: Number(fields[2]), h: Number(fields[3]), dots: bar(x, y, Number(fields[2]), Number(fields[3])) })
    else if (name === 'QRCODE') sheet.marks.push(qrCode(x, y, Number(fields[3]), fields.at(-1)!))
    else if (name === 'BARCODE') sheet.marks.push(barcode(x, y, Number(fields[3]), Number(fields[6]), fields[8]!))
    else if (name === 'TEXT') {
      const [, , font, , wide, high, text = ''] = fields
      const [w, h] = fonts[font!]!
      if (text) sheet.marks.push({ x, y, w: text.length * w * Number(wide), h: h * Number(high), text })
    } else if (name === 'BITMAP') {
      const [head, , , rowBytes, rows] = /^BITMAP (\d+),(\d+),(\d+),(\d+),\d,/.exec(line)!
      const from = end - line.length + head.length
      at = from + Number(rowBytes) * Number(rows)
      sheet.marks.push(raster(x, y, Number(rowBytes), Number(rows), stream.subarray(from, at), true))
      at += 2
    } else if (name === 'PRINT') sheets.push(sheet)
    else if (!['GAP', 'DIRECTION', 'REFERENCE', 'CLS'].includes(name!)) throw new Error(`Not a command: ${JSON.stringify(line)}`)
  }
  return sheets
}

/** The texts that the printer writes in its own font, line by line. */
export function linesOf(stream: Buffer) {
  const texts = sheetsOf(stream).flatMap(({ marks }) => marks.filter(({ text }) => text !== undefined))
  return texts.map(({ text }) => text!)
}

export const drawn = (sheets: Sheet[]) => html`<!doctype html><meta charset="utf-8"><style>
body { display: flex; flex-wrap: wrap; align-items: start; gap: 16px; margin: 0; padding: 16px; background: #9aa5a3 }
svg { background: #fff } image { image-rendering: pixelated } text { font-family: "Noto Sans Mono", "DejaVu Sans Mono", monospace; white-space: pre }
</style>${sheets.map(
  ({ width, height, marks }) =>
    html`<svg width="${width}" height="${height + 24}" viewBox="0 0 ${width} ${height + 24}">${marks.map(
      ({ x, y, w, h, text, bold, dots }) =>
        dots ??
        html`<text x="${x}" y="${y + h * 0.8}" font-size="${h * 0.86}" font-weight="${bold ? 700 : 400}" textLength="${w}" lengthAdjust="spacingAndGlyphs">${text}</text>`,
    )}</svg>`,
)}`
