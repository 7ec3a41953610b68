// Draws labels as a web page, for the preview, for PDFs and for printers with a driver. Each row of labels is a page of exactly its size.
import { isForeign } from '../../toolkit/rules/drawing.ts'
import { asMarkup, html, type Markup } from '../../toolkit/rules/html.ts'
import { barWidth, DOTS_PER_MM, type Label, type LabelBatch, type LabelLook, labelOf, labelSize, type PrintValues } from './label.ts'

/** Returns the bars of a code as ones and zeros ("1101…"); undefined when no barcode can hold it. */
export type Encode = (code: string) => string | undefined

/** For each style, in pixels: the height of the bars, and the look of the code below them. */
const bars = {
  detailed: { height: 26, size: 9, bold: false, gap: 2 },
  simple: { height: 10, size: 12, bold: false, gap: 0 },
  three: { height: 10, size: 10, bold: true, gap: 2 },
}
/** Converts to pixels of a screen, 96 to the inch. */
const pixels = (millimetres: number) => (millimetres * 96) / 25.4

function barcode(code: string, look: LabelLook, encode: Encode): Markup | undefined {
  const modules = encode(code)
  if (!modules) return
  const { height, size, bold, gap } = bars[look.style]
  const bar = pixels((barWidth(code, look) ?? 1) / DOTS_PER_MM)
  const width = modules.length * bar
  const drawn = [...modules.matchAll(/1+/g)].map(({ 0: run, index }) => html`<rect x="${index}" width="${run.length}" height="${height}"/>`)
  return html`<div class="label-code" style="width: ${width.toFixed(2)}px"><svg height="${height}" viewBox="0 0 ${modules.length} ${height}" preserveAspectRatio="none" shape-rendering="crispEdges">${drawn}</svg><span style="margin-top: ${gap}px; font: ${bold ? 700 : 400} ${size}px/${size}px Arial, Helvetica, sans-serif">${code}</span></div>`
}

const classes = { info: 'label-info-line', name: 'label-prod-name', price: 'label-mrp', tax: 'label-tax', expiry: 'label-usebefore' }

/** Returns the letter size for product and model, so that the longer of the two fits its line. It is never below 8 pixels. */
function nameSize({ above }: Label) {
  const fits = above.filter(({ kind }) => kind === 'name').map(({ text }) => Math.min(10, Math.round((126 / (0.58 * (text.length + 1))) * 10) / 10))
  return Math.max(8, Math.min(...fits))
}

function labelMarkup(label: Label, look: LabelLook, encode: Encode) {
  const line = ({ kind, key, text }: Label['above'][number]) => {
    const size = look.style === 'simple' && kind === 'name' && html` style="font-size: ${nameSize(label)}px"`
    return html`<div class="${classes[kind]}${isForeign(text) && ' deep'}"${size}>${key && html`<span class="label-key">${key}</span><span>:</span>`}<span>${text}</span></div>`
  }
  const look_ = { detailed: '', simple: ' simple pmm', three: ' simple' }[look.style]
  return html`<div class="barcode-label${look_}">${label.above.map(line)}${barcode(label.code, look, encode)}${label.below.map(line)}</div>`
}

export const LABEL_APPEARANCE_CSS = `
.barcode-label { display: flex; flex-direction: column; box-sizing: border-box; width: 50mm; height: 25mm; padding: 2px 4mm 1px; overflow: hidden; background: #fff;
  color: #000; font: 8px/8.6px Arial, Helvetica, sans-serif; text-align: left }
.barcode-label > * { flex: none }
.barcode-label .label-code { display: flex; flex: 0 1 auto; flex-direction: column; min-height: 19px; margin: 0 auto; text-align: center }
.barcode-label .label-code > * { display: block; flex: none; width: 100%; white-space: nowrap }
.barcode-label .label-code svg { flex: 0 1 auto; min-height: 7px }
.barcode-label .label-mrp { font-weight: 700; font-size: 10px; line-height: 10px; text-align: center }
.barcode-label .label-tax { font-size: 7px; line-height: 8.6px; text-align: center }
.barcode-label.simple { padding-top: 4px; justify-content: space-between }
.barcode-label.simple > div { display: flex; text-align: left }
.barcode-label.simple > .label-code { flex: 0 1 34px; margin: 0 }
.barcode-label.simple > .label-code svg { flex: 1 1 0; min-height: 7px }
.barcode-label.simple .label-prod-name { line-height: 1.12 }
.barcode-label.simple .label-prod-name > :last-child { display: -webkit-box; overflow: hidden; -webkit-box-orient: vertical; -webkit-line-clamp: 2; max-height: 2.24em; overflow-wrap: anywhere }
.barcode-label.simple .deep > :last-child { padding-right: 2px; line-height: 1.7; max-height: 3.4em }
.barcode-label .label-key { flex: none; width: 26px }
.barcode-label .label-key + span { margin-right: 2px }
.barcode-label.pmm { padding-right: 1mm; padding-left: 3mm }
.barcode-label.pmm .label-key { width: 48px }
`

/** Returns the markup of one label, as it will be printed. `values`: texts that the user typed for this print. */
export const buildLabelHtml = (batch: LabelBatch, look: LabelLook, encode: Encode, values?: PrintValues) =>
  labelMarkup(labelOf(batch, look, values), look, encode)

export interface LabelDocument {
  html: string
  pageWidthMm: number
  pageHeightMm: number
}

/**
 * Returns the web page that prints labels (`html`), and the size of its printed pages. Each page has one row of labels. `labels`: the batch of each label, in
 * the order of printing.
 */
export function labelDocument(labels: readonly LabelBatch[], look: LabelLook, encode: Encode, values?: PrintValues): LabelDocument {
  const { width, height: pageHeightMm } = labelSize(look)
  const pageWidthMm = Number((width * look.perRow).toFixed(1))
  const drawn = new Map<LabelBatch, Markup>()
  for (const batch of labels) if (!drawn.has(batch)) drawn.set(batch, buildLabelHtml(batch, look, encode, values))
  const rows = Array.from({ length: Math.ceil(labels.length / look.perRow) }, (_, row) => labels.slice(row * look.perRow, (row + 1) * look.perRow))
  const page = `@page { size: ${pageWidthMm}mm ${pageHeightMm}mm; margin: 0 } body { margin: 0 }
.label-row { display: flex; width: ${pageWidthMm}mm; height: ${pageHeightMm}mm; overflow: hidden; break-after: page } .label-row:last-child { break-after: auto }
.barcode-label { width: ${width}mm }`
  const { text } =
    html`<!doctype html><html lang="en"><head><meta charset="utf-8"><title>Barcode labels</title><style>${asMarkup(LABEL_APPEARANCE_CSS + page)}</style></head><body>${rows.map(
      row => html`<div class="label-row">${row.map(batch => drawn.get(batch))}</div>`,
    )}</body></html>`
  return { html: text, pageWidthMm, pageHeightMm }
}
