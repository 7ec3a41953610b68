// The page of the older statements: one table for the active year, with nothing to choose.
import type { FinancialYear } from '../../core/operations.ts'
import { offerReportFiles } from '../../print/page/report-files.ts'
import type { ReportDocument } from '../../print/rules/report-document.ts'
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type PairLine, pairsDocument } from '../rules/in-pairs.ts'
import './in-pairs.css'

const drawn = ({ kind, cells }: PairLine) =>
  html`<tr class="${kind}">${cells.map((text, place) => (kind === 'title' ? html`<td colspan="4">${text}</td>` : html`<td class="${place % 2 === 1 && 'amount'}">${text}</td>`))}</tr>`

/**
 * Shows a page with the lines that `read` returns for the active year, and offers them as files. Until there are lines, the page shows `whenEmpty` below
 * "Loading…" or "No data".
 */
export async function showInPairs(title: string, read: (year: FinancialYear) => Promise<PairLine[]>, whenEmpty?: PairLine) {
  show(html`<div class="page-head"><h1>${title}</h1></div><div class="sheet in-pairs no-comma"><table class="list"><tbody></tbody></table></div>`)
  const say = (text: string) => html`<tr><td class="says" colspan="4">${text}</td></tr>`
  const without = (text: string) => html`${say(text)}${whenEmpty && drawn(whenEmpty)}`
  const body = the('.in-pairs tbody')
  body.innerHTML = without('Loading…').text
  let document: ReportDocument | undefined
  async function draw() {
    try {
      const year = await must('getActiveFy')
      const lines = year ? await read(year) : []
      body.innerHTML = html`${lines.length > 0 ? lines.map(drawn) : without('No data')}`.text
      document = pairsDocument(title, year?.fy, lines)
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      body.innerHTML = say(`The statement could not be read. ${error.message}`).text
    }
  }
  const drawing = draw()
  offerReportFiles({ ready: () => drawing.then(() => document !== undefined) }, () => ({ document: document!, name: title.replace(/\W+/g, '_') }))
  await drawing
}
