// A product's stock register: each movement of the period with the stock before and after it, bill by bill or day by day.
import type { RegisterColumn } from '../../books/stock-register.ts'
import { registerColumns } from '../../books/stock-register.ts'
import type { ReportDocument } from '../../print/rules/report-document.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { listPopup } from '../../toolkit/page/list-popup.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import { type Entry, Line } from '../../toolkit/rules/list-lines.ts'
import { round3 } from '../rules/quantities.ts'
import {
  columnsAt,
  labels,
  movementsDocument,
  movementsFile,
  movementsOf,
  type Period,
  periodText,
  quantity,
  type RegisterProduct,
  type RegisterRow,
  shortDay,
  type View,
} from '../rules/register.ts'
import { stockFiles } from './register-files.ts'
import './register.css'

type Placed = RegisterRow & { place: number }

const blankZero = (qty: number | undefined) => (qty && quantity(qty) !== '0' ? quantity(qty) : '')
const closing = (qty: number) => html`<b class="${round3(qty) < 0 && 'bad'}">${quantity(qty)}</b>`
const moved = (column: RegisterColumn, qty: number | undefined) => html`<span class="${registerColumns[column] > 0 ? 'good' : 'bad'}">${blankZero(qty)}</span>`

/** Turns between bill by bill and day by day in the open pop-up. */
let turn: (() => void) | undefined
addKeys([{ key: 'Alt+W', label: 'Bill by bill / day by day', when: () => topModal()?.id === 'registerModal', act: () => turn?.() }])
for (const [key, button] of Object.entries({ 'Alt+E': 'registerexcelBtn', 'Alt+D': 'registerpdfBtn' }))
  addKeys([{ key, when: () => topModal()?.id === 'registerModal', act: `#${button}` }])

/**
 * Opens the pop-up with a product's movements in a period, and resolves when it has closed. `loc`: "all", or the id of a place. `company`: the name and address
 * at the top of saved files.
 */
export async function openRegister(product: RegisterProduct, { loc, company, ...period }: Period & { loc: string; company: ReportDocument['company'] }) {
  const columns = columnsAt(loc)
  let view: View = 'invoice'

  const columnsOf = (): Column<Placed>[] => [
    { name: 'date', head: 'Date', show: ({ date }) => shortDay(date) },
    ...(view === 'invoice' ? [{ name: 'doc', head: 'Bill No' }] : []),
    { name: 'op', head: 'Op Stock', kind: 'count', show: ({ op }) => quantity(op) },
    ...columns.map((column): Column<Placed> => ({ name: column, head: labels[column], kind: 'count', show: ({ mv }) => moved(column, mv[column]) })),
    { name: 'cl', head: 'Closing', kind: 'count', show: ({ cl }) => closing(cl) },
  ]
  const entriesOf = (): Entry<Placed>[] => {
    const { rows, total } = movementsOf(product, columns, view)
    const sums = Object.fromEntries(columns.map(column => [column, moved(column, total.mv[column])]))
    const opening = html`<span class="badge-soft">Opening</span>`
    /** Bill by bill, the names of the first and last line stand below "Bill No". */
    const named = (doc: string | Markup) => view === 'invoice' && { doc }
    return [
      new Line('sum', shortDay(period.from), () => ({ ...named(opening), op: blankZero(total.op), cl: closing(total.op) })),
      ...rows.map((row, place) => ({ ...row, place })),
      ...(rows.length === 0 ? [new Line<Placed>('sum', 'No bills in this period')] : []),
      new Line('sum', view === 'invoice' ? '' : 'Total', () => ({ ...named('Total'), op: quantity(total.op), ...sums, cl: closing(total.cl) })),
    ]
  }
  const files = stockFiles(() => ({
    title: product.prod_name,
    fileName: movementsFile(product, view, period),
    document: way => movementsDocument(product, { ...period, company, way, view, loc }),
  }))
  const tags = [product.brand_name, product.category, product.model_name].filter(text => text?.trim())

  await listPopup<Placed>({
    id: 'registerModal',
    title: product.prod_name,
    about: html`<div class="register-head">${tags.map(tag => html`<span class="badge-soft">${tag}</span>`)}<span class="muted">${periodText(period)}</span>
      <div class="tabs">${(['invoice', 'date'] as const).map(name => html`<button type="button" class="tab" data-view="${name}">${name === 'invoice' ? 'Bill by bill' : 'Day by day'}</button>`)}</div>
      <div class="head-tools">${files.buttons('register')}</div></div>`,
    note: html`<p class="register-foot">Closing ${closing(movementsOf(product, columns, 'invoice').total.cl)} ${product.uom} · <b>₹${money(product.closing_amt)}</b></p>`,
    list: { number: false, columns: columnsOf(), record: ({ place }) => `line:${place}`, empty: 'No bills in this period', grows: true },
    entries: entriesOf(),
    opened(list) {
      const modal = the('#registerModal')
      const show = (chosen: View) => {
        view = chosen
        for (const button of modal.querySelectorAll<HTMLElement>('[data-view]')) button.classList.toggle('active', button.dataset.view === view)
        list.setColumns(columnsOf())
        list.show(entriesOf())
      }
      for (const button of modal.querySelectorAll<HTMLElement>('[data-view]')) button.addEventListener('click', () => show(button.dataset.view as View))
      files.wire(modal, 'register')
      turn = () => show(view === 'invoice' ? 'date' : 'invoice')
      show(view)
    },
  })
}
