// Writes slips in ESC/POS, which most receipt printers speak: rows one after the other, without positions.
import { type Drawing, footroom, headroom } from '../../toolkit/rules/drawing.ts'
import { dotsOf, type PackedBitmap, rowsOf } from '../../toolkit/rules/one-bit.ts'
import { type Laid, type Line, printable } from './slip.ts'

/** How texts get their style. `each`: every text sets it anew. `changes`: only what differs from the row before. `drawn`: there are no texts left. */
export type Styling = 'each' | 'changes' | 'drawn'

const [ESC, GS] = ['\x1b', '\x1d']
const byte = String.fromCharCode
const word = (value: number) => byte(value & 255, value >> 8)
const END = `\n${GS}VB\0` // to the cutter, which leaves a corner

/** Returns the commands that put on a line's style, in their order; they take it off the other way round. */
const stylesOf = ({ align, bold, size }: Partial<Line>): [command: string, value: number][] => [
  [`${ESC}a`, align === 'center' ? 1 : 0],
  [`${ESC}E`, bold ? 1 : 0],
  [`${GS}!`, size === 'large' ? 0x11 : size === 'tall' ? 0x01 : 0],
]

function raster(picture: PackedBitmap, strip = picture.height) {
  let out = ''
  for (let y = 0; y < picture.height; y += strip) {
    const part = rowsOf(picture, y, strip)
    out += `${GS}v0\0${word(part.rowBytes)}${word(part.height)}${latin1(dotsOf(part))}`
  }
  return out
}

/** Returns the bytes as a text, one character for each. */
export function latin1(bytes: Uint8Array) {
  let text = ''
  for (let at = 0; at < bytes.length; at += 0x8000) text += byte(...bytes.subarray(at, at + 0x8000))
  return text
}

/** How many bytes a QR code of each size holds, at medium correction. */
const capacity = [14, 26, 42, 62, 84, 106, 122, 152, 180, 213, 251, 287, 331, 362, 412, 450, 504, 560, 624, 666]
/** Returns the size of a text's QR code in dots, and that of each of its cells. The code of a long text has smaller cells, so that it is at most `usable` wide. */
export function codeSize(text: string, usable: number) {
  const version = capacity.findIndex(bytes => bytes >= text.length)
  const cells = 21 + 4 * Math.max(version, 0)
  const cell = Math.min(6, Math.floor(usable / cells))
  return { cell, size: cell * cells }
}
const qrCode = (text: string, usable: number) =>
  ['1A2\0', `1C${byte(codeSize(text, usable).cell)}`, '1E1', `1P0${text}`, '1Q0'].map(what => `${GS}(k${word(what.length)}${what}`).join('')

/** Returns the ESC/POS commands that print a slip and cut the paper. Each character of the text is one byte. `cols`: the number of letters in a line. */
export function escPos(rows: Laid[], cols: number, styling: Styling) {
  let out = `${ESC}@`
  let now: Partial<Line> = {}
  let align: number | undefined
  const aligned = (wanted: number) => {
    if (styling === 'drawn' || wanted !== align) out += `${ESC}a${byte(wanted)}`
    align = wanted
  }
  const change = (to: Partial<Line>) => {
    const [before, after] = [stylesOf(now), stylesOf(to)]
    const differs = after.filter(([, value], index) => value !== before[index]![1])
    const off = differs.filter(([, value]) => value === 0).reverse()
    for (const [command, value] of [...off, ...differs.filter(([, value]) => value !== 0)]) out += command + byte(value)
    now = to
  }
  for (const row of rows) {
    const isCentred = 'code' in row || ('dots' in row ? row.isLogo || styling === 'drawn' : 'line' in row && row.align === 'center')
    if (styling === 'changes') change('line' in row ? row : {})
    else aligned(isCentred ? 1 : 0)
    if ('dots' in row) out += raster(row.dots, row.isLogo ? undefined : 128)
    else if ('code' in row) out += `${qrCode(printable(row.code), cols * 12)}\n`
    else if ('rule' in row) out += `${'-'.repeat(cols)}\n`
    else {
      const text = printable(row.line).trim()
      if (styling === 'changes') out += `${text}\n`
      else if (text) {
        const [, [bold, isBold], [size, times]] = stylesOf(row) as [unknown, [string, number], [string, number]]
        out += `${bold}${byte(isBold)}${ESC}M${byte(row.small ? 1 : 0)}${size}${byte(times)}${text}\n`
      }
    }
  }
  if (styling === 'each') out += `${ESC}E\0${ESC}M\0${GS}!\0`
  return `${out}${styling === 'changes' ? '' : `${ESC}a\0`}${END}`
}

/**
 * Returns a slip's texts and ruled lines as a drawing in Nivra's own font. `cols`: the number of letters in a line. `usable`: the width in dots that the
 * printer reaches.
 */
export function drawingOf(rows: Laid[], { cols, usable }: { cols: number; usable: number }): Drawing {
  const width = Math.floor(usable / 8) * 8
  const items: Drawing['items'] = []
  let [y, before] = [0, '']
  for (const row of rows) {
    if ('rule' in row) {
      items.push({ x: 0, y: y + 7, w: width, h: 2 })
      y += 16
    } else if ('line' in row && row.line.trim()) {
      const { line, align, bold, small, size } = row
      y += headroom(line, before)
      before = line
      const cellH = small ? 18 : size ? 44 : 26
      const cellW = (width / cols) * (size === 'large' ? 2 : 1)
      const weight = size ? 700 : bold ? 600 : small ? 400 : 350
      items.push({ x: 0, y, cellW, cellH, weight, text: line, ...(align && { cx: width / 2 }) })
      y += cellH + 6 + footroom(line)
    }
  }
  return { width, height: y + 4, items, left: 0, usable: width }
}
