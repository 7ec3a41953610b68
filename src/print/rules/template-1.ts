// Template 1: the customer's copy and the shop's, side by side on one sheet that is cut in the middle.
import { html } from '../../toolkit/rules/html.ts'
import { copyOf, copyStyle } from './bill-copy.ts'
import type { Template } from './document.ts'
import { printedPage } from './pieces.ts'

/**
 * The sheet is 210mm high with margins of 5mm, so 199mm fills all but the last of its 200mm
 * without starting a second page. The dashed cut takes its 1px out of the second copy's padding,
 * which keeps the text of both copies equally wide.
 */
const style = html`${copyStyle}
@page { size: A4 landscape; margin: 5mm; @bottom-left { content: var(--sheet); font: 8px Arial, sans-serif } }
@page :first { @bottom-left { content: var(--first-sheet) } }
body:has(.blank-filler-row) { min-height: 199mm }
.sheet { flex: 1; display: grid; grid-template-columns: 1fr 1fr }
.copy { min-width: 0; padding-right: 5mm }
.copy:has(.blank-filler-row) :is(.pair .block, .ending > .block:first-child) { margin-bottom: 1.3em }
.copy + .copy { padding: 0 0 0 calc(5mm - 1px); border-left: 1px dashed #9aa5a3 }
`

export const invoiceTemplate1: Template = (data, meta) => {
  // Both halves come from one call of copyOf; only the label passed to copy differs.
  const { title, copy } = copyOf(data, meta, 10)
  return printedPage(title, style, html`<div class="sheet">${copy('ORIGINAL')}${copy('DUPLICATE')}</div>`)
}
