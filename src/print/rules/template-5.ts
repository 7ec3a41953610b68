// Template 5: a single copy on an upright sheet. Most other templates are shared and mailed in this form too.
import { html } from '../../toolkit/rules/html.ts'
import { copyOf, copyStyle } from './bill-copy.ts'
import type { Template } from './document.ts'
import { printedPage } from './pieces.ts'

const style = html`${copyStyle}
@page { size: A4; margin: 10mm }
body { font-size: 11.5px }
body:has(.blank-filler-row) { min-height: 276mm }
.copy { flex: 1 }
header b { font-size: 20px }
h1 { margin: 6px 0; padding: 3px 0; font-size: 13px }
.pair { margin-bottom: 6px }
:is(.party, .lines .name) { font-size: 13px }
.lines > tbody > tr:is(:not([class]), .long) > td { line-height: 16px }
.lines > * > tr > * { padding: 2px 6px }
.lines .blank-filler-row td { line-height: 10px }
.block { margin-bottom: 6px }
.split { font-size: 10px }
.pay img { width: 24mm; height: 24mm }
`

export const invoiceTemplate5: Template = (data, meta) => {
  const { title, copy } = copyOf(data, meta, 16)
  return printedPage(title, style, copy())
}
