// The ids by which add-ons find the parts of the accountant's registers, and the names of the registers' buttons.
import { the } from '../../toolkit/page/dom.ts'

const ids = {
  '.report-list table': 'reportTable',
  '.report-list tfoot': 'reportFooter',
  ':is(#excelBtn, [data-file=xlsx])': 'btnExcel',
  ':is(#pdfBtn, [data-file=pdf])': 'btnPdf',
}
/** Gives the table of a register and its buttons their agreed ids, and calls the buttons "Export Excel" and "Export PDF". */
export function nameParts() {
  for (const [part, id] of Object.entries(ids)) the(part).id = id
  for (const id of ['btnExcel', 'btnPdf']) the(`#${id}`).prepend('Export ')
}
