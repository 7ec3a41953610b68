// Turns pictures and texts into dots for printers, on a canvas. Runs in the hidden page.
import { type Drawing, type TextLine, widthInCells } from '../rules/drawing.ts'
import { type Ink, type PackedBitmap, to1BitPacked } from '../rules/one-bit.ts'

/** Letters narrow enough for a roll, in the fonts that systems bring. */
const family = 'Bahnschrift, "Segoe UI", "Helvetica Neue", "Noto Sans", Arial, sans-serif'

function canvas(width: number, height: number) {
  const surface = new OffscreenCanvas(width, height)
  const context = surface.getContext('2d', { willReadFrequently: true })!
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, height)
  context.fillStyle = '#000'
  return context
}

/** The canvas in black and white, with its bytes as base64 for the way to the host. */
function packed(context: OffscreenCanvasRenderingContext2D, ink: Ink) {
  const { width, height } = context.canvas
  const bitmap: PackedBitmap = to1BitPacked(context.getImageData(0, 0, width, height), ink)
  let text = ''
  for (let at = 0; at < bitmap.packed.length; at += 0x8000) text += String.fromCharCode(...bitmap.packed.subarray(at, at + 0x8000))
  return { ...bitmap, packed: btoa(text) }
}

/** A picture that is to be printed. */
export interface Wanted extends Ink {
  source: string
  /** In dots; without it the picture keeps its size. The width follows, rounded to whole steps. */
  height?: number
  step?: number
  /** A picture that would be wider than so many dots becomes smaller. */
  widest?: number
}

async function picture({ source, height, step = 1, widest = Number.POSITIVE_INFINITY, ...ink }: Wanted) {
  const image = new Image()
  image.src = source
  await image.decode()
  const { naturalWidth, naturalHeight } = image
  if (!naturalWidth || !naturalHeight) throw new Error('The picture has no size')
  const tall = Math.max(1, Math.min(height ?? naturalHeight, Math.floor((widest * naturalHeight) / naturalWidth)))
  const wide = Math.max(1, Math.round((naturalWidth / naturalHeight) * tall))
  const context = canvas(Math.max(step, Math.round(wide / step) * step), tall)
  context.imageSmoothingQuality = 'high'
  context.drawImage(image, 0, 0, context.canvas.width, tall)
  return packed(context, ink)
}

type Align = 'left' | 'right' | 'center'

/** Splits a line at wider gaps: more than one blank was there to fill up a column. */
const phrasesOf = (text: string) =>
  [...text.matchAll(/\S+(?: \S+)*/g)].map(({ 0: words, index }) => {
    const from = widthInCells(text.slice(0, index))
    return { words, from, to: from + widthInCells(words) }
  })
const isNumeric = (words: string) => /^(?=.*\d)[\d\s.,%xX/:+-]+$/.test(words.replace(/^Rs\./, ''))

function drawLine(context: OffscreenCanvasRenderingContext2D, { x, y, cellW, cellH, text, weight, cx, room }: TextLine, left: number, usable: number) {
  const size = cellH > 30 ? Math.round(cellH * 0.8) : Math.max(17, Math.round(cellH * 1.15))
  context.font = `${weight} ${size}px ${family}`
  context.fontStretch = 'semi-condensed'
  const baseline = y + Math.round(cellH / 2 + size * 0.36)
  /** Draws words at a place, squeezed where they are too wide, and returns their width. */
  function place(words: string, at: number, align: Align, room: number) {
    context.textAlign = align
    const { width } = context.measureText(words)
    const squeeze = room > 4 && width > room ? room / width : 1
    context.setTransform(squeeze, 0, 0, 1, at, baseline)
    context.fillText(words, 0, 0)
    context.resetTransform()
    return width * squeeze
  }
  if (cx !== undefined) return void place(text.trim(), cx, 'center', room ?? usable)
  const phrases = phrasesOf(text)
  /** Where the words before end. */
  let taken = 0
  for (const [index, { words, from, to }] of phrases.entries()) {
    const [before, next] = [phrases[index - 1], phrases[index + 1]]
    if (before && (!next || words.length <= 4 || isNumeric(words))) {
      const end = x + to * cellW
      place(words, end, 'right', end - taken - 6)
      taken = end
    } else {
      const start = x + from * cellW
      const width = place(words, start, 'left', (next ? x + next.from * cellW : left + usable) - start - 6)
      taken = Math.max(x + to * cellW, start + width)
    }
  }
}

const texts = (drawings: Drawing[]) =>
  drawings.map(({ width, height, items, left, usable }) => {
    const context = canvas(Math.max(8, Math.ceil(width / 8) * 8), Math.max(1, Math.ceil(height)))
    for (const item of items) {
      if ('text' in item) drawLine(context, item, left, usable)
      else context.fillRect(item.x, item.y, item.w, item.h)
    }
    return packed(context, { threshold: 150, edge: 0 })
  })

Object.assign(globalThis, { nivraDots: { picture, texts } })
