// Names the parts of the accountant's registers.
import { nameForAddOns, the } from '../../toolkit/page/dom.ts'

/** Gives the table of a register and its buttons their agreed ids, and calls the buttons "Export Excel" and "Export PDF". */
export function nameParts() {
  nameForAddOns({
    reportTable: '.report-list table',
    reportFooter: '.report-list tfoot',
    btnExcel: ':is(#excelBtn, [data-file=xlsx])',
    btnPdf: ':is(#pdfBtn, [data-file=pdf])',
  })
  for (const id of ['btnExcel', 'btnPdf']) the(`#${id}`).prepend('Export ')
}
