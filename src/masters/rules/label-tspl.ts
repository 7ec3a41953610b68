// Makes the commands for label printers. The page draws the texts as dots, in the letters of the preview; the printer itself draws the bars.
import { footroom, headroom } from '../../toolkit/rules/drawing.ts'
import type { PackedBitmap } from '../../toolkit/rules/one-bit.ts'
import { barWidth, dots, type Label, type LabelLine, type LabelLook, labelSize, MARGIN, usualModules } from './label.ts'

/** A text on the paper, in dots from the corner of its block; `y` is the top of its letters. */
export interface DrawnText {
  text: string
  x: number
  y: number
  size: number
  bold?: boolean
  /** Thickens the letters by an outline of this width. */
  stroke?: number
  /** Thickens the letters by printing them twice, one dot apart. */
  double?: boolean
}
/** Texts that reach the printer as one picture. */
export interface Block {
  width: number
  height: number
  texts: DrawnText[]
}
/** Measures texts, and draws a block as dots. The page has it only where it can draw. */
export interface Pen {
  measure(text: string, size: number, bold?: boolean): number
  draw(block: Block): PackedBitmap
}
export const PMM_FONT = 'Arial, Helvetica, sans-serif'

/** Measures of the simple style, in dots. They follow the preview, in which a pixel is a little more than two dots. */
const PMM = { keys: 98, text: 21, smallest: 17, price: 21, value: 22, top: 8, bottom: 4, gap: 2, slack: 8, bars: 44, leastBars: 14, stroke: 0.4 }
const STD = { gap: 3, top: 8, bottom: 4 }
/** A font of the printer: its name, and the width and height of a letter in dots. */
type Font = [name: string, width: number, height: number]
const fonts = { small: ['1', 8, 12], usual: ['2', 12, 20] } satisfies Record<string, Font>

// ---- commands

/** Returns a text that a command can hold between its quotes: "₹" becomes "Rs.", quotes and foreign letters are left out. */
export const tsplClean = (text: string) => text.replaceAll('₹', 'Rs.').replace(/["\r\n]|[^ -~]/g, '')

/** True when the printer can't write the code itself, so that its bars are sent as dots. */
const needsDots = (code: string) => tsplClean(code) !== code

const latin1 = (bytes: Uint8Array) => {
  let text = ''
  for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
  return text
}
const bitmap = ({ rowBytes, height, packed }: PackedBitmap, x: number, y: number) => `BITMAP ${x},${y},${rowBytes},${height},0,${latin1(packed)}`

/** Returns the bars as a picture. `modules`: ones and zeros; `narrow`: the width of one bar in dots. */
function barsOf(modules: string, narrow: number, height: number): PackedBitmap {
  const width = modules.length * narrow
  const rowBytes = Math.ceil(width / 8)
  const row = new Uint8Array(rowBytes).fill(0xff)
  for (let x = 0; x < width; x++) if (modules[Math.floor(x / narrow)] === '1') row[x >> 3]! &= ~(0x80 >> (x & 7))
  const packed = new Uint8Array(rowBytes * height)
  for (let y = 0; y < height; y++) packed.set(row, y * rowBytes)
  return { width, height, rowBytes, packed }
}

interface Place {
  x: number
  width: number
  height: number
}
type Write = (code: string, x: number, y: number, height: number) => string

// ---- texts

/** Returns the text; when it doesn't fit, cut short with "…" at its end. */
function cut(text: string, room: number, width: (text: string) => number) {
  if (width(text) <= room) return text
  let end = text.length
  while (end > 1 && width(`${text.slice(0, end)}…`) > room) end--
  return `${text.slice(0, end)}…`
}

/** Breaks a text into at most `most` lines, between words. The last line is cut short when the rest doesn't fit. `room`: the width of each line. */
function wrapped(text: string, most: number, room: (line: number) => number, width: (text: string) => number) {
  const lines: string[] = []
  let line: string | undefined
  for (const word of text.split(' ')) {
    const longer = line === undefined ? word : `${line} ${word}`
    if (line === undefined || width(longer) <= room(lines.length)) line = longer
    else {
      lines.push(line)
      line = word
    }
  }
  lines.push(line ?? '')
  const kept = lines.length > most ? [...lines.slice(0, most - 1), lines.slice(most - 1).join(' ')] : lines
  return kept.map((line, place) => cut(line, room(place), width))
}

const lineHeight = (size: number, text: string) => Math.round(size * 1.12) + footroom(text)

// ---- the simple style: a column of keys, and texts as large as fits

function simple(label: Label, { x, width, height }: Place, { measure, draw }: Pen, write: Write) {
  const room = width - PMM.keys
  const valueHeight = Math.round(PMM.value * 1.1)
  const fieldOf = ({ kind, key, text }: LabelLine, size: number, most: number) => {
    const bold = kind === 'price'
    const indent = measure(': ', size, bold)
    const widthOf = (text: string) => measure(text, size, bold)
    // The colon stays with the first word.
    const lines = wrapped(`:\u00a0${bold ? text.replace('₹', '₹ ') : text}`, most, line => room - (line > 0 ? indent : 0), widthOf)
    return {
      key: key!,
      size,
      bold,
      lines: lines.map((text, line) => ({ text, x: PMM.keys + (line > 0 ? indent : 0) })),
      height: lines.reduce((sum, line) => sum + lineHeight(size, line), 0),
    }
  }
  type Field = ReturnType<typeof fieldOf>
  const fieldsAt = (size: number, most = Number.POSITIVE_INFINITY) =>
    label.above.map(line => (line.kind === 'price' ? fieldOf(line, PMM.price, Number.POSITIVE_INFINITY) : fieldOf(line, size, most)))
  const begin = (fields: Field[]) => headroom(fields[0]?.lines[0]?.text)
  const needed = (fields: Field[]) =>
    PMM.top + begin(fields) + fields.reduce((sum, field) => sum + field.height, 0) + PMM.gap * (fields.length + 1) + PMM.bars + valueHeight + PMM.bottom
  let fields: Field[] | undefined
  for (let size = PMM.text; size >= PMM.smallest && !fields; size--) {
    const tried = fieldsAt(size)
    if (needed(tried) <= height) fields = tried
  }
  fields ??= fieldsAt(PMM.smallest, 2)
  const gap = PMM.gap + Math.min(PMM.slack, Math.floor(Math.max(0, height - needed(fields)) / (fields.length + 1)))

  const texts: DrawnText[] = []
  let top = begin(fields)
  for (const [place, { key, size, bold, lines }] of fields.entries()) {
    if (place > 0) top += gap
    for (const [line, { text, x }] of lines.entries()) {
      const look = { y: top, size, ...(bold ? { bold } : { stroke: PMM.stroke }) }
      if (line === 0) texts.push({ ...look, text: key, x: 0 })
      texts.push({ ...look, text, x })
      top += lineHeight(size, text)
    }
  }
  let y = PMM.top
  const commands = [bitmap(draw({ width, height: top, texts }), x, y)]
  y += top + gap
  const bars = Math.max(PMM.leastBars, Math.min(PMM.bars, height - PMM.bottom - y - gap - valueHeight))
  commands.push(write(label.code, x, y, bars))
  y += bars + gap
  return [...commands, bitmap(draw({ width, height: valueHeight, texts: [{ text: label.code, x: 0, y: 0, size: PMM.value }] }), x, y)]
}

// ---- the other styles: rows above and below the bars

interface TextRow {
  text: string
  size: number
  smallest?: number
  bold?: boolean
  centred?: boolean
  key?: string
  keyCol?: number
  /** Breaks a long text into up to so many lines, instead of making it smaller. */
  wrap?: number
}

const styles = {
  detailed: { gap: 1, top: 5, lineFactor: 1.08, centred: true, bars: 58 },
  three: { gap: 2, top: 6, lineFactor: 1.1, centred: false, bars: 48 },
}

/** Returns the rows above and below the bars, in the sizes of the preview. */
function rowsOf({ above, code, below }: Label, look: LabelLook): { before: TextRow[]; after: TextRow[] } {
  const sizes: Record<LabelLine['kind'], Omit<TextRow, 'text'>> = look.style === 'three'
    ? { info: { size: 17 }, name: { size: 19, wrap: 2 }, price: { size: 19, bold: true }, tax: { size: 15 }, expiry: { size: 17 } }
    : {
        info: { size: 17, smallest: 12 },
        name: { size: 17 },
        price: { size: 21, bold: true, centred: true },
        tax: { size: 15, centred: true },
        expiry: { size: 17, smallest: 12 },
      }
  const row = ({ kind, key, text }: LabelLine): TextRow => {
    const { wrap, ...size } = sizes[kind]
    return key ? { ...size, text: `: ${text}`, key, keyCol: 50, smallest: 12 } : { ...size, text, wrap }
  }
  const value = { text: code, size: look.style === 'three' ? 20 : 18, smallest: 11, bold: look.style === 'three', centred: look.style === 'detailed' }
  return { before: above.map(row), after: [value, ...below.map(row)] }
}

function standard(label: Label, look: LabelLook, { x, width, height }: Place, { measure, draw }: Pen, write: Write) {
  const { gap, top, lineFactor, centred, bars: tallest } = { ...STD, ...styles[look.style === 'three' ? 'three' : 'detailed'] }
  function blockOf(rows: TextRow[]): Block {
    const texts: DrawnText[] = []
    let y = 0
    for (const { text, size: largest, smallest = largest, bold, centred, key, keyCol = 0, wrap } of rows.filter(({ text }) => text)) {
      const widthAt = (size: number) => (text: string) => measure(text, size, bold)
      let size = largest
      while (size > smallest && widthAt(size)(text) > width - keyCol) size--
      const lines = wrap ? wrapped(text, wrap, () => width, widthAt(size)) : [cut(text, width - keyCol, widthAt(size))]
      for (const [place, line] of lines.entries()) {
        y += texts.length === 0 ? headroom(line) : place > 0 ? 1 : gap
        const at = centred ? Math.max(0, Math.round((width - widthAt(size)(line)) / 2)) : keyCol
        const drawn = { y, size, bold, double: bold }
        if (key && place === 0) texts.push({ ...drawn, text: key, x: 0 })
        texts.push({ ...drawn, text: line, x: at })
        y += Math.round(size * lineFactor) + footroom(line)
      }
    }
    return { width, height: Math.max(1, y), texts }
  }
  const { before, after } = rowsOf(label, look)
  const [above, below] = [blockOf(before), blockOf(after)]
  let y = top
  const commands = [bitmap(draw(above), x, y)]
  y += above.height + gap
  const bars = Math.max(PMM.leastBars, Math.min(tallest, height - STD.bottom - y - below.height - gap - gap))
  const own = Math.min(width, usualModules(label.code) * (barWidth(label.code, look) ?? 1))
  commands.push(write(label.code, x + (centred ? Math.max(0, Math.round((width - own) / 2)) : 0), y, bars))
  y += bars + gap
  return [...commands, bitmap(draw(below), x, y)]
}

// ---- in the printer's own letters, where the page can't draw

/** Breaks a text between words, into at most `most` lines of `room` letters. A longer word is cut into pieces. What is left over is dropped. */
export function wrapWords(text: string, room: number, most: number) {
  const lines: string[] = []
  let line = ''
  for (const word of text.split(' ').filter(Boolean)) {
    if (line && line.length + 1 + word.length <= room) line += ` ${word}`
    else {
      if (line) lines.push(line)
      for (line = word; line.length > room; line = line.slice(room)) lines.push(line.slice(0, room))
    }
  }
  return [...lines, line].filter(Boolean).slice(0, most)
}

function printed(label: Label, { x, width, height }: Place, write: Write) {
  const commands: string[] = []
  let y = STD.top
  /** Where the texts begin that have a key before them. */
  const column = Math.max(...label.above.map(({ key = '' }) => key.length)) * fonts.usual[1]
  /** Writes a line in the largest letters in which it fits. In the small ones it may take two lines. */
  function add({ kind, key, text }: LabelLine) {
    const isBold = kind === 'price'
    const said = tsplClean(text.replace(/\s+/g, ' '))
    const [left, colon] = key ? [column, 1] : [0, 0]
    const isLarge = (key || isBold) && (said.length + colon) * fonts.usual[1] <= width - left
    const [name, w, h]: Font = isLarge ? fonts.usual : fonts.small
    const say = (text: string, at: number) => {
      for (const strike of isBold ? [0, 1] : [0]) commands.push(`TEXT ${x + at + strike},${y},"${name}",0,1,1,"${text}"`)
    }
    const lines = wrapWords(said, Math.floor((width - left) / w) - colon, 2)
    for (const [place, line] of lines.entries()) {
      if (key && place === 0) {
        say(key, 0)
        say(`:${line}`, left)
      } else if (key) say(line, left + w)
      else say(line, isBold || kind === 'tax' ? Math.round((width - line.length * w) / 2) : 0)
      y += h + (place < lines.length - 1 ? 1 : STD.gap)
    }
  }
  label.above.forEach(add)
  const rest = label.below.length * (fonts.small[2] + STD.gap) + fonts.usual[2] + fonts.small[2]
  const bars = Math.max(PMM.leastBars, Math.min(58, height - y - rest))
  commands.push(write(label.code, x, y, bars))
  y += bars + STD.gap
  add({ kind: 'info', text: label.code })
  label.below.forEach(add)
  return commands
}

/**
 * Returns the commands for a label printer, as one text. `pen` draws the texts as dots. Without a pen the printer uses its own letters. `modules` returns the
 * bars of a code as ones and zeros.
 */
export function labelStream(labels: readonly Label[], look: LabelLook, pen: Pen | undefined, modules: (code: string) => string | undefined) {
  const { width, height } = labelSize(look)
  const [wide, high] = [dots(width), dots(height)]
  const write: Write = (code, x, y, barHeight) => {
    const narrow = barWidth(code, look) ?? 1
    return needsDots(code) ? bitmap(barsOf(modules(code)!, narrow, barHeight), x, y) : `BARCODE ${x},${y},"128",${barHeight},0,0,${narrow},${narrow},"${code}"`
  }
  const drawn = new Map<string, string[]>()
  function commandsOf(label: Label, place: number) {
    const at = { x: place * wide + MARGIN, width: wide - 2 * MARGIN, height: high }
    if (pen)
      try {
        return look.style === 'simple' ? simple(label, at, pen, write) : standard(label, look, at, pen, write)
      } catch {} // the pen has logged why
    return printed(label, at, write)
  }
  const once = (label: Label, place: number) => {
    const key = `${place} ${JSON.stringify(label)}`
    const known = drawn.get(key) ?? commandsOf(label, place)
    drawn.set(key, known)
    return known
  }
  const millimetres = (size: number) => `${size.toFixed(1)} mm`
  const head = [`SIZE ${millimetres(width * look.perRow)},${millimetres(height)}`, `GAP ${millimetres(2)},0 mm`, 'DIRECTION 0', 'REFERENCE 0,0', 'CLS']
  const lines: string[] = []
  // Each row of labels is a print of its own: the printer finds the gap before it, and a row can hold different labels.
  for (let from = 0; from < labels.length; from += look.perRow) lines.push(...head, ...labels.slice(from, from + look.perRow).flatMap(once), 'PRINT 1,1')
  return lines.map(line => `${line}\r\n`).join('')
}
