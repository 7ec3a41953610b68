// Draws a slip as a page, for printers that take only what their driver draws, and for PDFs.
import { isForeign } from '../../toolkit/rules/drawing.ts'
import { asMarkup, html, type Markup } from '../../toolkit/rules/html.ts'
import { picture } from './pieces.ts'
import type { Roll, ThermalFont } from './roll.ts'
import type { Row } from './slip.ts'
import { dineLook } from './stamp.ts'

export interface SlipPage extends Roll {
  title: string
  font: ThermalFont
  /** The size of the letters, in pixels. */
  size?: number
  pictures?: { logo?: string; signature?: string; code?: string }
}

const fonts: Record<ThermalFont, string> = {
  classic: 'Arial, Helvetica, sans-serif',
  modern: 'Bahnschrift, "Segoe UI", "Helvetica Neue", "Noto Sans", Arial, sans-serif; font-stretch: semi-condensed',
}

/** The page is as wide as the roll and as long as its content. */
const style = ({ paper, printable, font, size = 12 }: SlipPage) => html`
@page { size: ${paper}mm auto; margin: 0 }
* { box-sizing: border-box }
body { width: ${paper}mm; margin: 0; background: #fff; color: #000; font: ${size}px/1.3 ${asMarkup(fonts[font])} }
main { display: flow-root; width: ${printable}mm; margin: 0 auto; padding: 3mm 0 6mm; overflow-wrap: anywhere }
h1 { margin: 2px 0; font-size: ${paper < 70 ? 18 : 22}px; line-height: 1.15; text-align: center; letter-spacing: 1px }
hr { margin: 3px 0; border: 0; border-top: 1px dashed #000 }
p { margin: 0 }
img { display: block; margin: 2px auto }
.logo { max-width: 100%; max-height: 14mm }
.signature { max-height: 8mm }
.code { width: 30mm; image-rendering: pixelated }
.middle { text-align: center }
.bold { font-weight: 700 }
.bold:empty { height: 1lh }
.dish.bold { font-weight: ${font === 'modern' ? 600 : 700} }
.small { font-size: 10px }
.small:not(.middle) { padding-left: 2ch }
.tall { font-size: 16px }
[data-nivra-dine] { ${dineLook}; font-size: 12px }
.deep { line-height: 1.6 }
.cells { display: flex; flex-wrap: wrap; justify-content: space-between; column-gap: 8px }
.dish, .item { display: grid; column-gap: 4px }
.cells > :nth-child(n + 2) { text-align: right }
.cells > :last-child { margin-left: auto }
.dish { grid-template-columns: 1fr ${paper < 70 ? 10 : 14}mm }
.dish.head { font-size: ${paper < 70 ? 11 : 12}px }
.item { grid-template-columns: 2ch 1fr 4ch 7ch 8ch }
.item > :nth-child(2) { text-align: left }
${two(paper < 70 ? '.item' : '.item.two')}
`

/** Puts the figures below the name where they have no room beside it. */
const two = (item: string) =>
  asMarkup(`
${item} { grid-template-columns: 3ch auto auto 1fr }
${item} > :nth-child(2) { grid-column: 2 / -1 }
${item} > :nth-child(3) { grid-column: 2 }
${item} > :nth-child(3)::after { content: " ×" }`)

function row(one: Row, { pictures = {} }: SlipPage): Markup | undefined {
  if (one.for === 'printers') return
  if ('rule' in one) return html`<hr>`
  if ('picture' in one) return html`${picture(pictures[one.picture], one.picture)}`
  if ('code' in one) return html`${picture(pictures.code, 'code')}`
  const { align, bold, small, size } = one
  const look = [
    align && 'middle',
    bold && 'bold',
    small && 'small',
    size === 'tall' && 'tall',
    'cells' in one && one.cells.length > 1 && 'cells',
    'kind' in one && one.kind,
    isForeign('cells' in one ? one.cells.join('') : one.text) && 'deep',
  ]
  const classes = look.filter(Boolean).join(' ')
  const text = 'cells' in one ? (one.cells.length > 1 ? one.cells.map(cell => html`<span>${cell}</span>`) : one.cells[0]) : one.text
  return size === 'large' ? html`<h1>${text}</h1>` : html`<p class="${classes}" ${'marks' in one && one.marks}>${text}</p>\n`
}

/** Returns the rows of a receipt or ticket as a whole page. */
export const slipHtml = (rows: Row[], page: SlipPage) =>
  html`<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${page.title}</title><style>${style(page)}</style></head><body><main id="kot">${rows.map(one => row(one, page))}</main></body></html>`
