// The start page of the GST reports: a card for each, and the whole GSTR-1 as a workbook or as the file for the GST portal.
import { download } from '../../print/page/report-files.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import { isBuilt } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { once } from '../../toolkit/page/once.ts'
import { monthStart, today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type ScreenName, screens } from '../../toolkit/rules/screens.ts'
import { combinedWorkbook } from '../rules/combined-workbook.ts'
import type { Answered } from '../rules/section-copies.ts'
import { readSections, withBusyButton } from './return-file.ts'
import '../../toolkit/page/report-page.css'
import './gst.css'

interface Card {
  screen: ScreenName
  /** Further words by which the search finds the card. */
  name: string
  says: string
}
const cards: Record<string, Card[]> = {
  'GSTR-1': [
    { screen: 'gstr1_b2b_sez_de', name: 'b2b sez de 4a 4b 6b 6c invoices registered', says: 'Invoices to registered buyers, SEZ units and deemed exports' },
    { screen: 'gstr1_b2cs', name: 'b2cs 7 consumers unregistered', says: 'Supplies to consumers and unregistered buyers' },
    { screen: 'gstr1_cdnr', name: 'cdnr 9b notes returns', says: 'Notes to registered buyers' },
    { screen: 'gstr1_hsn', name: 'hsn 12 sac b2b', says: 'What registered buyers got, by HSN code' },
    { screen: 'gstr1_hsn_b2c', name: 'hsn 12 sac b2c', says: 'What consumers got, by HSN code' },
    { screen: 'gstr1_docs', name: 'docs 13 series numbers cancelled', says: 'Series of invoices and notes, with what was cancelled' },
  ],
  'For the accountant': [
    { screen: 'excel_report', name: 'workbook xml input tax', says: 'Sales, HSN, input tax and returns of a period, for Excel' },
    { screen: 'sales_report', name: 'rate products', says: 'What was sold at each GST rate' },
    { screen: 'tallyexport', name: 'xml', says: 'Bills, returns and purchases for Tally' },
  ],
}

const now = today(new Date())
const day = (id: string, label: string, value: string) =>
  html`<label for="${id}">${label}</label><input type="date" class="form-control" id="${id}" value="${value}">`

show(html`<div class="page-head"><h1>${screens.gst_reports_main.title}</h1><input type="search" class="form-control list-search" id="reportSearch" placeholder="Search reports" autocomplete="off"></div>
  <section class="sheet whole-return"><h2>GSTR-1, all sections</h2>
    <div class="filters">${day('comboFromDate', 'From', monthStart(now))}${day('comboToDate', 'to', now)}
      <button type="button" class="btn btn-quiet" id="btnDownloadAllGSTR1" data-kbd="excel">Excel, six sheets <span class="key">ALT+E</span></button>
      <button type="button" class="btn btn-quiet" data-gstr1-json data-json-from="#comboFromDate" data-json-to="#comboToDate">JSON for the GST portal <span class="key">ALT+G</span></button></div>
    <p id="comboStatus" class="muted no-comma" role="status"></p></section>
  ${Object.entries(cards).map(([title, own]) => {
    const built = own.filter(({ screen }) => isBuilt(screen))
    return (
      built.length > 0 &&
      html`<section class="report-section"><h2>${title}</h2><div class="report-cards">${built.map(
        ({ screen, name, says }) =>
          html`<a class="sheet report-card-link" href="/${screen}" data-name="${name}"><span class="r-title">${screens[screen].title}</span><span class="r-desc">${says}</span></a>`,
      )}</div></section>`
    )
  })}<p id="noResults" class="muted" hidden>No report has these words.</p>`)

const search = the<HTMLInputElement>('#reportSearch')
search.addEventListener('input', () => {
  const term = search.value.trim().toLowerCase()
  const sections = [...document.querySelectorAll<HTMLElement>('.report-section')]
  for (const section of sections) {
    const links = [...section.querySelectorAll<HTMLElement>('.report-card-link')]
    for (const link of links) {
      const texts = [link.dataset.name, ...[...link.children].map(({ textContent }) => textContent)]
      link.hidden = !texts.join(' ').toLowerCase().includes(term)
    }
    section.hidden = links.every(({ hidden }) => hidden)
  }
  the('#noResults').hidden = sections.some(({ hidden }) => !hidden)
})

const status = (text: string) => void (the('#comboStatus').textContent = text)

const downloadAllGSTR1Reports = once(async () => {
  const [fromDate, toDate] = ['#comboFromDate', '#comboToDate'].map(box => the<HTMLInputElement>(box).value) as [string, string]
  if (!fromDate || !toDate) return status('Please select both From Date and To Date.')
  if (fromDate > toDate) return status('From Date cannot be after To Date.')
  status('Fetching data from all 6 GSTR-1 reports...')
  try {
    const { b2b, b2cs, hsn, hsnB2c, docs, cdnr } = await readSections(fromDate, toDate)
    const answers: Answered[] = [b2b, b2cs, hsn, hsnB2c, docs, cdnr]
    const rows = answers.reduce((sum, answer) => sum + answer.rows.length, 0)
    if (rows === 0) return status('No data found for the selected date range across any GSTR-1 report.')
    const name = `All_GSTR1_Reports_${fromDate}_to_${toDate}.xls`
    download(combinedWorkbook(answers, { fromDate, toDate }, new Date()), name, 'application/vnd.ms-excel')
    status(`Downloaded "${name}" (${rows} total rows across 6 sheets).`)
  } catch (error) {
    console.error('Combined GSTR1 Excel download error', error)
    status('Failed to generate the combined Excel file. Please try again.')
  }
})
const button = the<HTMLButtonElement>('#btnDownloadAllGSTR1')
button.addEventListener('click', () => void withBusyButton(button, downloadAllGSTR1Reports))
addKeys([{ key: 'Alt+G', label: 'GST portal file', act: '[data-gstr1-json]' }])
focusFlow('#page', [
  { at: '#reportSearch', Enter: '.report-card-link' },
  { at: '#comboFromDate', Enter: '#comboToDate' },
  { at: '#comboToDate', Enter: '#btnDownloadAllGSTR1' },
])
search.focus()
