// What the layouts have in common: the page itself, and the pieces that more than one of them prints.
import { asMarkup, html, type Markup } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { InvoiceData, PrintMeta } from './document.ts'
import { isCompositionSaleDoc } from './print-meta.ts'
import { serialNumHtml } from './rich-text.ts'

const style = html`
@page { @bottom-right { content: var(--sheet); font: 8px Arial, sans-serif } }
@page :first { @bottom-right { content: none } }
:root { --sheet: var(--title) " | Page " counter(page) " of " counter(pages) }
* { box-sizing: border-box }
body { margin: 0; overflow-wrap: anywhere; -webkit-print-color-adjust: exact }
table { border-collapse: collapse }
th { text-align: left }
tr:not(.end), .last { break-inside: avoid }
.lines { width: 100% }
.amount { text-align: right; white-space: nowrap }
.middle { text-align: center }
.lines :is(th, .middle) { overflow-wrap: normal }
.lines .blank-filler-row td { border-top: none; border-bottom: none }
.lines > * > .end > td { padding: 0 }
.serial { font-size: 10px; font-weight: 400; color: #555 }
.serial :is(ul, ol) { margin: 1px 0 0 14px; padding: 0 }
.serial li { margin: 0; padding: 0 }
.rich { contain: inline-size paint }
.rich img { max-width: 100% }
.rich :is(p, div, ul, ol) { margin: 0 }
.rich :is(ul, ol) { padding-left: 18px }
.note { white-space: pre-line }
.composition-declaration { margin: 4px 0; padding: 4px 6px; border-top: 2px solid #000; border-bottom: 1px solid #000; font-size: 12px; font-weight: 700; line-height: 1.4; text-align: left; color: #000 }
`

/** `own` has the layout's page rule, which decides paper and direction. Sheets after the first say what they belong to. */
export const printedPage = (title: string, own: Markup, body: Markup) =>
  html`<!doctype html><html lang="en" style="--title: ${JSON.stringify(title)}"><head><meta charset="utf-8"><title>${title}</title><style>${style}${own}</style></head><body>${body}</body></html>`

export const COMPOSITION_DECLARATION_TEXT = 'Composition taxable person, not eligible to collect tax on supplies'

/** What the law asks of a business under the composition scheme. */
export const compositionDeclarationHtml = ({ org }: PrintMeta, data: InvoiceData) =>
  isCompositionSaleDoc(org, data) && html`<div class="composition-declaration">Declaration:- "${COMPOSITION_DECLARATION_TEXT}"</div>`

export const picture = (source: string | undefined, kind: string) => source && html`<img class="${kind}" src="${source}" alt="">`

/** Several numbers without blanks go on in the next line as whole ones. */
export const serialNumber = (text: string) => text && html`<div class="serial">${asMarkup(serialNumHtml(text).text.replaceAll(',', ',<wbr>'))}</div>`

export const rupees = (amount: number | undefined) => `₹${money(amount)}`
