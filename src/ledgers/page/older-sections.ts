// Publishes the names by which scripts ask for the table of a ledger page: its parts, and the older files made from them.
import { buildWhole } from '../../toolkit/page/built-rows.ts'
import { createdLine, readCreated } from '../../toolkit/page/created-lines.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { dateTimeText } from '../../toolkit/rules/calendar.ts'
import { asMarkup } from '../../toolkit/rules/html.ts'
import { sectionPage } from '../rules/section-page.ts'

const textOf = (id: string) => document.getElementById(id)?.textContent ?? ''

/** Returns the first table of a section, with all its rows built; null when it has none. */
function wholeTable(sectionId: string) {
  const table = document.querySelector<HTMLTableElement>(`#${CSS.escape(sectionId)} table`)
  if (table) buildWhole(table.parentElement!)
  return table
}
/** Reads when and by whom the entries of a section were made. Without it, the table tells this only of rows that have been on show. */
export const readMade = (sectionId: string) =>
  readCreated([...(wholeTable(sectionId)?.querySelectorAll<HTMLElement>('tr:has(.created)') ?? [])].map(({ dataset }) => dataset.rk!))

/** The first table of a section, without the rows that are hidden now. */
function tableOf(sectionId: string) {
  const table = wholeTable(sectionId)
  if (!table) return asMarkup('')
  const copy = table.cloneNode(true) as HTMLTableElement
  const rows = [...copy.rows]
  for (const [place, row] of [...table.rows].entries()) if (getComputedStyle(row).display === 'none') rows[place]!.remove()
  // The screen's styles write these texts.
  for (const line of copy.querySelectorAll('.created')) line.textContent = createdLine(line.closest('tr')!.dataset.rk!) ?? ''
  for (const line of copy.querySelectorAll('.created, .part')) line.prepend(' ') // spreadsheet programs put it behind the text above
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
export const buildLedgerExportHtml = (titleText = '', periodText = '', tableHtml: string | null = '') =>
  sectionPage(titleText, periodText, asMarkup(tableHtml ?? ''), dateTimeText(new Date())).text

const files = () => import('./older-exports.ts')

/** Publishes functions with which scripts save the table of a ledger page as a file for Excel, print it, or take its parts. */
export const publishSectionFiles = () =>
  publish({
    exportLedgerSectionExcelLegacy: async (...ids: Ids) => (await files()).exportSection('xls', ...ids),
    exportLedgerSectionPdfLegacy: async (...ids: Ids) => (await files()).exportSection('pdf', ...ids),
    getLedgerSectionExportPieces,
    buildLedgerExportHtml,
  })
