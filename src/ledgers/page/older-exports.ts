// Makes the older files of the ledger on show. No button leads here: scripts call the published names, and this file loads then.
import { printPage } from '../../print/page/print-page.ts'
import { download } from '../../print/page/report-files.ts'
import { buildWhole } from '../../toolkit/page/built-rows.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { dateTimeText } from '../../toolkit/rules/calendar.ts'
import { asMarkup } from '../../toolkit/rules/html.ts'
import type { Period } from '../operations.ts'
import { type BookSide, bookPaper, bookSheet, sectionFile, sectionPage } from '../rules/older-exports.ts'

const excel = 'application/vnd.ms-excel'
const textOf = (id: string) => document.getElementById(id)?.textContent ?? ''

/** The first table of a section, without the rows that are hidden now. */
function tableOf(sectionId: string) {
  const table = document.querySelector<HTMLTableElement>(`#${CSS.escape(sectionId)} table`)
  if (!table) return asMarkup('')
  buildWhole(table.parentElement!)
  const copy = table.cloneNode(true) as HTMLTableElement
  const rows = [...copy.rows]
  for (const [place, row] of [...table.rows].entries()) if (getComputedStyle(row).display === 'none') rows[place]!.remove()
  for (const cell of copy.querySelectorAll<HTMLElement>('tbody td:not(.amount)')) {
    cell.setAttribute('sdnum', '1033;0;@') // a name is no formula
    cell.setAttribute('style', "mso-number-format: '\\@'")
  }
  return asMarkup(copy.outerHTML)
}

export type Ids = [sectionId: string, titleId: string, periodId: string]

/** Returns title, period and table of a ledger page as they are on show. The ids belong to the elements with the table, its title and its period. */
export const getLedgerSectionExportPieces = (...[sectionId, titleId, periodId]: Ids) => ({
  titleText: textOf(titleId) || 'Ledger',
  periodText: textOf(periodId),
  tableHtml: tableOf(sectionId).text,
})
/** Returns the table of a ledger page as an HTML page of its own, which says when it was made. */
export const buildLedgerExportHtml = (titleText: string, periodText: string, tableHtml: string) =>
  sectionPage(titleText, periodText, asMarkup(tableHtml), dateTimeText(new Date())).text

/** Saves the table of a ledger page as a file for Excel ("xls"), or prints it ("pdf"). */
export async function exportSection(way: 'xls' | 'pdf', ...ids: Ids) {
  const kind = way === 'xls' ? 'Excel' : 'PDF'
  try {
    const [title, page] = await ui.busy(`Generating ${kind} Report...`, async () => {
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
        const parts = [...particulars!.children].map(({ textContent }) => textContent?.trim())
        return [date!.textContent!, parts.filter(Boolean).join(' '), amount!.textContent!]
      }),
    table: asMarkup(the(`#${name}Side table`, popup).outerHTML),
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
