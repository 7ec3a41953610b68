// Saves and prints a report's own document: the browser saves a text, the print dialog takes a page.
import { addKeys } from '../../toolkit/page/keys.ts'
import type { AnyList } from '../../toolkit/page/list-table.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type DrawnReport, reportPageMarkup } from '../rules/report-document.ts'
import { printPage } from './print-page.ts'

/** Saves a text or file among the browser's downloads, under this name. */
export function download(text: string | Blob, name: string, type = 'text/csv') {
  const link = Object.assign(document.createElement('a'), { href: URL.createObjectURL(new Blob([text], { type })), download: name })
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

type Words = readonly [title: string, text: string]
const usualFaults = { excel: ['Export Failed', 'Unable to generate Excel report'], pdf: ['PDF Export Failed', 'Unable to generate PDF report'] } as const

/**
 * Makes Alt+E save a report for Excel, and Alt+D print it. Each press waits for `list`, and then calls `make`. `make` must return the document, and the file's
 * name without extension. `tools`: the place for the buttons. Without them the list's own buttons stay, which save the list as it is shown: they no longer name
 * the keys. `faults`: what the user reads when there is no file. Returns what the two keys do.
 */
export function offerReportFiles(
  list: Pick<AnyList, 'ready' | 'tools'>,
  make: (onPaper: boolean) => { document: DrawnReport; name: string },
  tools?: HTMLElement,
  faults: Record<'excel' | 'pdf', Words> = usualFaults,
) {
  const row = (key: string, kind: 'Excel' | 'PDF', [title, text]: Words, act: (made: ReturnType<typeof make>) => unknown) => ({
    key,
    label: `Export ${kind}`,
    async act() {
      try {
        const made = await ui.busy(`Generating ${kind}...`, async () => {
          if (!(await list.ready())) throw new Error('The list could not be read')
          return make(kind === 'PDF')
        })
        await act(made)
      } catch (error) {
        console.error(title, error)
        await ui.alert(title, text, 'error')
      }
    },
  })
  const excel = row('Alt+E', 'Excel', faults.excel, ({ document, name }) =>
    download(reportPageMarkup(document).text, `${name}.xls`, 'application/vnd.ms-excel'),
  )
  const pdf = row('Alt+D', 'PDF', faults.pdf, ({ document }) => printPage(reportPageMarkup(document, true)))
  const rows = [excel, pdf]
  addKeys(rows)
  for (const key of list.tools?.querySelectorAll('[data-file] .key') ?? []) key.remove()
  tools?.insertAdjacentHTML(
    'afterbegin',
    html`${rows.map(({ key, label }, at) => html`<button type="button" class="btn btn-quiet" id="${at === 0 ? 'excelBtn' : 'pdfBtn'}" data-own="${at}">${label.replace('Export ', '')} <span class="key">${key.toUpperCase()}</span></button>`)}`
      .text,
  )
  tools?.addEventListener('click', ({ target }) => {
    const at = (target as Element).closest<HTMLElement>('[data-own]')?.dataset.own
    if (at) void rows[Number(at)]!.act()
  })
  return { saveExcel: excel.act, print: pdf.act }
}
