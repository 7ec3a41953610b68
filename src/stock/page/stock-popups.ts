// The pop-ups behind a row of the Stock Report: the product's movements day by day, and its batches.

import type { StockDay } from '../../books/stock-register.ts'
import { printPage } from '../../print/page/print-page.ts'
import { download } from '../../print/page/report-files.ts'
import { reportCsv, reportPageMarkup } from '../../print/rules/report-document.ts'
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { listPopup } from '../../toolkit/page/list-popup.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { StockBatchRow } from '../operations.ts'
import { round2, shownRupees } from '../rules/quantities.ts'
import './register.css'

/** Draws a movement: green when stock went up, red when it went down. Goods that were returned are marked. */
function movement(value: number, way: 'inward' | 'outward') {
  const qty = round2(value)
  if (qty === 0) return html`<span class="muted">0</span>`
  const isUp = way === 'inward' ? qty > 0 : qty < 0
  const back =
    way === 'inward'
      ? ['Pur. Return', 'Purchase return — stock went back to the supplier']
      : ['Return', 'Sales return / cancelled sales order — stock came back']
  return html`<b class="${isUp ? 'good' : 'bad'}">${isUp ? '+' : '-'}${Math.abs(qty)}</b>${qty < 0 && html` <small class="muted" title="${back[1]}">${back[0]}</small>`}`
}

const dayColumns: Column<StockDay>[] = [
  { name: 'date', head: 'Date', kind: 'date' },
  { name: 'opening', head: 'Opening', kind: 'count', show: ({ opening }) => html`<span class="opening">${round2(opening)}</span>` },
  { name: 'inward', head: 'Inward', kind: 'count', show: ({ inward }) => movement(inward, 'inward') },
  { name: 'outward', head: 'Outward', kind: 'count', show: ({ outward }) => movement(outward, 'outward') },
  { name: 'closing', head: 'Closing', kind: 'count', show: ({ closing }) => html`<b class="${round2(closing) < 0 && 'bad'}">${round2(closing)}</b>` },
]

/** The product or batch whose movements are shown. */
export interface Wanted {
  prod_id: number
  batch_id?: number
  name: string
  from: string
  to: string
  loc: string
}

async function read<T>(work: () => Promise<T>): Promise<T | undefined> {
  try {
    return await ui.busy('Please wait...', work)
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    await ui.alert('Could not be read', error.message, 'error')
  }
}

/** Shows the movements of a product or batch day by day in a pop-up, and resolves when it has closed. If they can't be read, the user is told why. */
export async function openDays({ name, ...wanted }: Wanted) {
  const days = await read(() => must('getStockProductDetail', wanted))
  if (!days) return
  const heads = ['Date', 'Opening', 'Inward', 'Outward', 'Closing']
  const rows = days.map(({ date, opening, inward, outward, closing }) => [formatDisplayDate(date), opening, inward, outward, closing])
  const page = () =>
    reportPageMarkup({
      title: name,
      columns: heads.map((head, place) => ({ head, align: place > 0 ? 'right' : 'left' })),
      rows: rows.map(cells => ({ cells: cells.map(String) })),
    })
  await listPopup<StockDay>({
    id: 'stockModal',
    title: `Stock Details - ${name}`,
    list: { number: false, columns: dayColumns, record: ({ date }) => `day:${date}`, empty: 'Nothing moved in this period' },
    entries: days,
    buttons: [
      { id: 'dayExcel', label: 'Excel', act: () => download(reportCsv([heads, ...rows]), `${name.replace(/[\\/:*?"<>|]+/g, '_')}_Stock.csv`) },
      { id: 'dayPrint', label: 'Print', act: () => printPage(page()) },
    ],
  })
}

/** Shows the batches of a product in a pop-up, with what is left of each, and resolves when it has closed. */
export async function openBatches({ prod_id, name }: Pick<Wanted, 'prod_id' | 'name'>) {
  await listPopup<StockBatchRow>({
    id: 'batchBreakupModal',
    title: `Batch-wise Stock - ${name}`,
    list: {
      number: false,
      columns: [
        { name: 'batch_no', head: 'Batch No' },
        { name: 'barcode', head: 'Barcode' },
        { name: 'price', head: 'Price', kind: 'count', show: ({ mrp, prod_price }) => shownRupees(mrp > 0 ? mrp : prod_price) },
        { name: 'expire', head: 'Expiry', show: ({ expire }) => expire || '-' },
        {
          name: 'remaining',
          head: 'Remaining',
          kind: 'count',
          show: ({ remaining }) => html`<b class="${round2(remaining) < 0 && 'bad'}">${round2(remaining)}</b>`,
        },
      ],
      record: ({ batch_no, barcode }) => `batch:${batch_no}/${barcode}`,
      look: ({ remaining }) => remaining < 0 && 'negative',
      empty: 'No batches found for this product.',
    },
    entries: must('getStockBatchBreakup', { prod_id }),
  })
}
