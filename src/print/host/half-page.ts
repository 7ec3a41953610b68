// Saves paper: makes two PDFs of a document, one with the upper halves of its pages and one with the lower halves, each on the upper half of a sheet. The
// pages' content is only clipped and moved. A PDF that isn't as the browser writes it is printed as it is.
import { inflateSync } from 'node:zlib'
import { endsAbove, findCutY } from './half-page-cut.ts'

/** In points. The upper edge of a sheet can't be printed, and its middle stays free: printers feed unevenly. */
const [SHEET_W, SHEET_H, PAD_TOP, PAD_BOTTOM] = [595.28, 841.89, 14, 12]
const ROOM = SHEET_H / 2 - PAD_TOP - PAD_BOTTOM

export interface PdfPage {
  number: number
  generation: number
  body: string
  mediaBox: string
  contents: string
  /** Left, bottom, right, top. */
  box: [x0: number, y0: number, x1: number, y1: number]
}
interface Pdf {
  /** The file's bytes, one character for each. */
  text: string
  size: number
  root: string
  info?: string
  id?: string
  table: number
  offsets: Map<number, number>
  pages: PdfPage[]
}
type Part = 'top' | 'bottom' | 'fit' | 'blank'

const isLandscape = ({ box: [x0, y0, x1, y1] }: PdfPage) => x1 - x0 >= y1 - y0

/**
 * Returns the PDFs that print a document on half sheets: first the upper halves of its pages, then the lower halves. There is only one PDF if each page fits
 * half a sheet: a landscape page, or a short bill. Undefined when the document can't be cut.
 */
export function makeHalfPageJobs(bytes: Uint8Array): Buffer[] | undefined {
  try {
    const pdf = readPdf(Buffer.from(bytes).toString('latin1'))
    if (!pdf) return
    const { pages } = pdf
    const drawn = new Map(pages.map(page => [page, streamsOf(pdf, page)]))
    const cuts = new Map(pages.map(page => [page, isLandscape(page) ? 0 : findCutY(page, drawn.get(page))]))
    const job = (upright: Part, wide: Part) => buildJob(pdf, page => [isLandscape(page) ? wide : upright, cuts.get(page)!])
    const isShort = pages.every(page => isLandscape(page) || endsAbove(cuts.get(page)!, drawn.get(page)))
    return isShort ? [job('top', 'fit')] : [job('top', 'fit'), job('bottom', 'blank')]
  } catch (error) {
    console.error('half-page PDF compose failed — printing full page:', error)
  }
}

function readPdf(text: string): Pdf | undefined {
  const table = Number(/^\s*(\d+)/.exec(text.slice(text.lastIndexOf('startxref') + 9))?.[1] ?? Number.NaN)
  if (!text.startsWith('xref', table)) return
  const trailerAt = text.indexOf('trailer', table)
  const trailer = text.slice(trailerAt, text.lastIndexOf('startxref'))
  const size = /\/Size\s+(\d+)/.exec(trailer)?.[1]
  const root = /\/Root\s+(\d+\s+\d+\s+R)/.exec(trailer)?.[1]
  if (trailerAt < 0 || /\/(Encrypt|Prev)\b/.test(trailer) || !size || !root) return
  const offsets = readTable(text.slice(table + 4, trailerAt))
  if (!offsets) return
  const pages = readPages(text, offsets)
  if (!pages?.length) return
  return {
    text,
    size: Number(size),
    root,
    info: /\/Info\s+(\d+\s+\d+\s+R)/.exec(trailer)?.[1],
    id: /\/ID\s*(\[[^\]]*\])/.exec(trailer)?.[1],
    table,
    offsets,
    pages,
  }
}

function readTable(table: string) {
  const offsets = new Map<number, number>()
  let next = 0
  for (const line of table.split(/\r\n|\r|\n/).map(line => line.trim())) {
    const entry = /^(\d{10})\s+\d{5}\s+([nf])$/.exec(line)
    const section = /^(\d+)\s+\d+$/.exec(line)
    if (entry) {
      if (entry[2] === 'n') offsets.set(next, Number(entry[1]))
      next++
    } else if (section) next = Number(section[1])
    else if (line) return
  }
  return offsets
}

/** Returns the pages; undefined when one of them is turned, or has its size or content elsewhere. */
function readPages(text: string, offsets: Map<number, number>) {
  const pages: PdfPage[] = []
  for (const [number, offset] of [...offsets].toSorted(([one], [other]) => one - other)) {
    const [head, found, generation] = /^(\d+)\s+(\d+)\s+obj\s*/.exec(text.slice(offset, offset + 40)) ?? []
    if (!head || Number(found) !== number) continue
    const end = text.indexOf('endobj', offset)
    const body = text.slice(offset + head.length, end).trim()
    if (end < 0 || !/^<<\s*\/Type\s*\/Page(?!\w)/.test(body)) continue
    const [mediaBox, sides] = /\/MediaBox\s*\[\s*([^\]]*?)\s*\]/.exec(body) ?? []
    const [contents] = /\/Contents\s*(?:\[[^\]]*\]|\d+\s+\d+\s+R)/.exec(body) ?? []
    const box = sides?.split(/\s+/).map(Number) ?? []
    if (/\/Rotate\s+-?[1-9]/.test(body) || !mediaBox || !contents || box.length !== 4 || box.some(Number.isNaN)) return
    pages.push({ number, generation: Number(generation), body, mediaBox, contents, box: box as PdfPage['box'] })
  }
  return pages
}

const references = (text: string) => [...text.matchAll(/(\d+)\s+\d+\s+R/g)].map(([, number]) => Number(number))

/** Returns the page's drawing commands; undefined when part of them can't be read. */
function streamsOf(pdf: Pdf, { contents }: PdfPage) {
  try {
    const streams = references(contents).map(number => readStream(pdf, number))
    return streams.includes(undefined) ? undefined : streams.map(stream => `${stream}\n`).join('')
  } catch (error) {
    console.error('half-page cut search failed — cutting at the middle:', error)
  }
}

function readStream({ text, offsets }: Pdf, number: number) {
  const offset = offsets.get(number)
  const from = offset === undefined ? -1 : text.indexOf('stream', offset)
  if (from < 0) return
  const dictionary = text.slice(offset, from)
  const [, stated, elsewhere] = /\/Length\s+(\d+)(\s+\d+\s+R)?/.exec(dictionary) ?? []
  const at = elsewhere ? offsets.get(Number(stated)) : undefined
  const length = elsewhere ? /obj\s*(\d+)/.exec(text.slice(at, at! + 60))?.[1] : stated
  const start = from + 6 + /^\r?\n?/.exec(text.slice(from + 6, from + 8))![0].length
  const data = text.slice(start, length === undefined ? text.indexOf('endstream', start) : start + Number(length))
  if (/\/Filter\s*\/FlateDecode/.test(dictionary)) return inflateSync(Buffer.from(data, 'latin1')).toString('latin1')
  return dictionary.includes('/Filter') ? undefined : data
}

/** Returns how the page moves and shrinks, and which part of it shows. */
function placement([x0, y0, x1, y1]: PdfPage['box'], part: Exclude<Part, 'blank'>, cut: number) {
  const width = x1 - x0
  const [from, to] = part === 'fit' ? [y0, y1] : part === 'top' ? [cut, y1] : [y0, cut]
  const height = to - from
  const scale = part === 'fit' ? Math.min(SHEET_W / width, ROOM / height) : Math.min(1, SHEET_W / width, ROOM / Math.max(y1 - cut, cut - y0))
  const x = (SHEET_W - width * scale) / 2 - scale * x0
  const y = SHEET_H - PAD_TOP - height * scale - scale * from
  return { transform: [scale, 0, 0, scale, x, y], clip: [x0, from, width, height] }
}

const written = (numbers: number[]) => numbers.map(number => String(Number(number.toFixed(4)) + 0)).join(' ')

/** Returns the PDF with an update at its end, which gives every page a new size and puts its content between two short streams. */
function buildJob({ text, size, root, info, id, table, pages }: Pdf, partOf: (page: PdfPage) => [Part, cut: number]) {
  const end = text.endsWith('\n') ? text.length : text.length + 1
  let update = ''
  let next = size
  const offsets = new Map<number, number>()
  const object = (number: number, generation: number, body: string) => {
    offsets.set(number, end + update.length)
    update += `${number} ${generation} obj\n${body}\nendobj\n`
  }
  const stream = (data: string) => {
    object(next, 0, `<</Length ${data.length}>>\nstream\n${data}\nendstream`)
    return `${next++} 0 R`
  }
  for (const page of pages) {
    const [part, cut] = partOf(page)
    const place = part === 'blank' ? undefined : placement(page.box, part, cut)
    const open = stream(place ? `q\n${written(place.transform)} cm\n${written(place.clip)} re W n\n` : 'q\n0 0 0 0 re W n\n')
    const close = stream('\nQ\n')
    const own = page.contents
      .replace(/^\/Contents\s*\[?/, '')
      .replace(/\]$/, '')
      .trim()
    const body = page.body
      .replace(page.mediaBox, () => `/MediaBox [0 0 ${SHEET_W} ${SHEET_H}]`)
      .replace(page.contents, () => `/Contents [${open} ${own} ${close}]`)
      .replace(/\/(CropBox|BleedBox|TrimBox|ArtBox)\s*\[[^\]]*\]/g, '')
      .replace(/\/Annots\s*(\[[^\]]*\]|\d+\s+\d+\s+R)/g, '')
    object(page.number, page.generation, body)
  }
  const entries = [...offsets]
    .toSorted(([one], [other]) => one - other)
    .map(([number, offset]) => `${number} 1\n${String(offset).padStart(10, '0')} 00000 n \n`)
  const trailer = [`<</Size ${next}`, `/Root ${root}`, info && `/Info ${info}`, id && `/ID ${id}`, `/Prev ${table}>>`].filter(Boolean).join('\n')
  const whole = `${text}${text.endsWith('\n') ? '' : '\n'}${update}xref\n${entries.join('')}trailer\n${trailer}\nstartxref\n${end + update.length}\n%%EOF\n`
  return Buffer.from(whole, 'latin1')
}
