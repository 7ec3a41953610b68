// Shows the server's log of what was done for a return, newest first. Users open an entry, or save the log as a file.

import { download } from '../../print/page/report-files.ts'
import { quotedCsv } from '../../print/rules/report-document.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { LogRow } from '../operations.ts'
import { logLines, periodLabel, resultOf, type StepWords, shownDetail, shownTime, stepLabel, whoDid } from '../rules/portal.ts'
import { type Portal, showError, unlessBusy } from './portal.ts'

interface Options {
  call: Portal
  gstin: string
  /** The period that is open, MMYYYY. */
  period: () => string
  /** The name of the file begins with this: "GSTR1". */
  fileStart: string
  /** The return's own words for its steps. */
  words?: StepWords
  /** The text in an empty log. */
  empty?: string
  /** Each step shows "Success" or "Failed", also where the portal gave a status. */
  withoutStatus?: true
  /** Called whenever the log was read: another PC may have gone on. */
  onRead?: (history: readonly LogRow[]) => void
}

/** Draws the server's log of a return into `place`. The log stays empty until you call `refresh` or `show`. `call`: the function that `portalOf` returns. */
export function openLog(
  place: HTMLElement,
  { call, gstin, period, fileStart, words, empty = 'No activity yet for this period.', withoutStatus, onRead }: Options,
) {
  let rows: LogRow[] = []
  place.classList.add('sheet', 'log')
  place.innerHTML =
    html`<header><h2></h2><button type="button" class="btn btn-row" id="btnLogRefresh">Refresh</button><button type="button" class="btn btn-row" id="btnLogCsv">CSV</button></header>
<div class="list-scroll" tabindex="-1"><table class="list"><thead><tr><th>When</th><th>Step</th><th>Result</th><th>Reference</th><th class="message">Message</th><th>User</th><th><span class="visually-hidden">Entry</span></th></tr></thead><tbody id="logBody"></tbody></table></div>`.text

  /** Shows log rows that were read already. undefined: it isn't known yet what was done. */
  function show(history: LogRow[] | undefined) {
    rows = history ?? []
    the('h2', place).textContent = `Activity of ${periodLabel(period())}`
    the('#logBody', place).innerHTML = (
      rows.length === 0
        ? html`<tr><td colspan="7" class="muted">${history ? empty : 'What was done isn’t known yet.'}</td></tr>`
        : html`${rows.map(row => {
            const { text, look } = resultOf(withoutStatus ? { ...row, status: '' } : row)
            return html`<tr><td>${shownTime(row.created_at)}</td><td>${stepLabel(row.step, words)}</td><td><span class="badge-soft ${look}">${text}</span></td><td>${row.ref_id}</td><td class="message" title="${row.message}">${row.message}</td><td>${whoDid(row)}</td><td class="row-actions"><button type="button" class="btn btn-row" data-entry="${row.id}" aria-label="View ${stepLabel(row.step, words)} of ${shownTime(row.created_at)}">View</button></td></tr>`
          })}`
    ).text
    if (history) onRead?.(history)
  }

  /** Reads the log again. If it can't be read, the old one stays; with `isAsked` the user is told. */
  async function refresh(isAsked = false) {
    const ret_period = period()
    const reply = await call('history', { ret_period })
    if (ret_period !== period()) return
    if (reply.success) show(reply.history ?? [])
    else if (isAsked) await showError(reply, 'Could not read the activity')
  }

  async function view(id: number) {
    const { row, ...reply } = await call('history', { id })
    if (!reply.success || !row?.id) return showError(reply, 'Could not open this entry') // some servers send an empty list for none
    const detail = shownDetail(row.detail)
    await ui.alert(
      stepLabel(row.step, words),
      html`<div class="log-entry"><p><b>When:</b> ${shownTime(row.created_at)} · <b>Result:</b> ${row.ok ? 'Success' : 'Failed'}${row.ref_id && html` · <b>Ref:</b> ${row.ref_id}`}</p>${
        row.message && html`<p><b>Message:</b> ${row.message}</p>`
      }${detail ? html`<pre tabindex="0">${detail}</pre>` : html`<p class="muted">No further details stored for this step.</p>`}</div>`,
      row.ok ? 'info' : 'warning',
    )
  }

  async function csv() {
    if (rows.length === 0) return ui.alert('Nothing to download', 'No activity for this period yet.', 'info')
    download(quotedCsv(logLines(rows, words)), `${fileStart}_Activity_${gstin}_${period()}.csv`, 'text/csv;charset=utf-8')
  }

  place.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>('button')
    if (button?.id === 'btnLogRefresh') {
      place.classList.add('asked') // beside a long form the log is folded until then
      void unlessBusy(button, 'Refresh', () => refresh(true))
    } else if (button?.id === 'btnLogCsv') void csv()
    else if (button?.dataset.entry) void unlessBusy(button, '', () => view(Number(button.dataset.entry)))
  })
  place.parentElement!.addEventListener('focusin', ({ target }) => {
    if (target instanceof HTMLInputElement) place.classList.remove('asked') // not for a button: it would move away under the mouse
  })
  show(undefined)
  /** The id of the latest row, or 0. */
  const newest = () => rows[0]?.id ?? 0
  return { show, refresh, newest }
}
