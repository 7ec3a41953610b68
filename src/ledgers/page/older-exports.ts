// Makes the older files of the ledger on show. No button leads here: scripts call the published names, and this file loads then.
import { printPage } from '../../print/page/print-page.ts'
import { download } from '../../print/page/report-files.ts'
import { atMost } from '../../toolkit/page/at-most.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { dateTimeText } from '../../toolkit/rules/calendar.ts'
import { asMarkup } from '../../toolkit/rules/html.ts'
import type { Period } from '../operations.ts'
import { type BookSide, bookPaper, bookSheet, sectionFile } from '../rules/older-exports.ts'
import { buildLedgerExportHtml, getLedgerSectionExportPieces, type Ids, readMade } from './older-sections.ts'

const excel = 'application/vnd.ms-excel'

/** Saves the table of a ledger page as a file for Excel ("xls"), or prints it ("pdf"). */
export async function exportSection(way: 'xls' | 'pdf', ...ids: Ids) {
  const kind = way === 'xls' ? 'Excel' : 'PDF'
  try {
    const [title, page] = await ui.busy(`Generating ${kind} Report...`, async () => {
      await atMost(readMade(ids[0]), 3000) // a slow server keeps nobody waiting
      const { titleText, periodText, tableHtml } = getLedgerSectionExportPieces(...ids)
      return [titleText, buildLedgerExportHtml(titleText, periodText, tableHtml)] as const
    })
    if (way === 'xls') download(page, sectionFile(title, Date.now()), excel)
    else await printPage(asMarkup(page))
  } catch (error) {
    console.error(`Ledger section ${kind} export error`, error)
    await ui.alert(way === 'xls' ? 'Export Failed' : 'PDF Export Failed', `Unable to generate ${kind} report`, 'error')
  }
}

/** Reads the ledger from the open pop-up. Throws when it couldn't be read there, for then it isn't an empty one. */
function readBook() {
  const popup = the('.account-popup:not([data-unread])')
  const side = (name: string, total: string) => ({
    lines: [...popup.querySelectorAll<HTMLTableRowElement>(`#${name}Side tbody > tr:not(.bill-behind)`)]
      .filter(({ cells }) => cells.length === 3)
      .map(({ cells: [date, particulars, amount] }): BookSide['lines'][number] => {
        const parts = [...particulars!.childNodes].map(({ textContent }) => textContent?.trim())
        return [date!.textContent!, parts.filter(Boolean).join(' '), amount!.textContent!]
      }),
    /** Only the print needs it: without a side the spreadsheet has empty cells. */
    get table() {
      return asMarkup(the(`#${name}Side table`, popup).outerHTML)
    },
    total: the(total, popup).textContent!,
  })
  return { title: the('h1', popup).textContent!, debit: side('debit', '#modalDebitTotal'), credit: side('credit', '#modalCreditTotal') }
}

/** Saves the ledger in the open pop-up as a file for Excel ("xls"), or prints it ("pdf"). The period is only a text in the file. */
export async function exportBook(way: 'xls' | 'pdf', { from, to }: Period) {
  const kind = way === 'xls' ? 'Excel' : 'PDF'
  try {
    const book = await ui.busy(`Generating Ledger ${kind}...`, async () => ({ ...readBook(), from, to, at: dateTimeText(new Date()) }))
    if (way === 'xls') download(bookSheet(book).text, `${book.title}.xls`, excel)
    else await printPage(bookPaper(book))
  } catch (error) {
    console.error(`Ledger ${kind} Export Error`, error)
  }
}
