// The bill's lines, one row each. Rows are changed in place, so that the cursor stays where the user is typing.
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money, toPaise } from '../../toolkit/rules/inr.ts'
import { type BillingItem, editLine, type LineCell } from '../rules/line.ts'
import { inclusiveFigure, lineRate } from '../rules/trade-math.ts'
import { type Bill, betweenStates, isService } from './bill.ts'

export const itemTable = html`<div class="billing-scroll" id="billingBodyScroll"><table class="list billing-table"><thead></thead><tbody id="billingTableBody"></tbody></table></div>`

/** A column shows something of the line, or has a box that changes it. */
type Column = { head: string; left?: boolean } & (
  | { show: (line: BillingItem, index: number) => Markup }
  | { field: LineCell; value: (line: BillingItem) => number; says: string }
)

/** A discount is stored for the whole line and typed for one unit. */
const perUnit = ({ productDiscount, qty }: BillingItem) => (qty > 0 ? toPaise(productDiscount / qty) : 0)

const details = ({ hsn_code, batch_no, barcode, serial_num }: BillingItem) =>
  [hsn_code, batch_no && `batch ${batch_no}`, barcode, serial_num && 'serial no. given'].filter(Boolean).join(' · ')

function columnsOf(bill: Bill): Column[] {
  const { inclusive, mrpPricing } = bill.pricing()
  const tax = betweenStates(bill.now) ? 'IGST' : 'CGST + SGST'
  return [
    { head: '#', show: (_line, index) => html`<span class="muted">${index + 1}</span>` },
    { head: 'Product', left: true, show: line => html`<span class="prod-name-text">${line.prod_name}</span><span class="second">${details(line)}</span>` },
    { head: 'Qty', field: 'qty', value: line => line.qty, says: 'Quantity' },
    {
      head: '',
      left: true,
      show: line => html`<span class="muted">${!isService(line) && (Number(line.loose_stat) === 1 ? line.sales_uom_name : line.uom)}</span>`,
    },
    { head: 'Free', field: 'free_qty', value: line => line.free_qty, says: 'Free quantity' },
    ...(mrpPricing
      ? ([
          { head: 'MRP', field: 'mrp', value: line => line.mrp, says: 'MRP' },
          { head: 'Price', field: 'displayPrice', value: line => toPaise(line.prod_price - perUnit(line)), says: 'Price' },
        ] satisfies Column[])
      : ([{ head: 'Price', field: 'prod_price', value: line => line.prod_price, says: 'Price' }] satisfies Column[])),
    { head: 'Disc %', field: 'discPercentage', value: line => line.discPercentage, says: 'Discount in percent' },
    { head: 'Disc ₹', field: 'productDiscount', value: perUnit, says: 'Discount a unit' },
    { head: 'GST', show: line => html`<span class="${lineRate(line) === 0 && 'muted'}" title="${tax}">${lineRate(line)}%</span>` },
    {
      head: 'Amount',
      show: line => html`<b>${money(line.amount)}</b><span class="second">Incl: ₹${money(inclusiveFigure(line, inclusive, bill.facts.taxed))}</span>`,
    },
  ]
}

export type ItemTable = ReturnType<typeof showItemTable>

export function showItemTable(bill: Bill) {
  const head = the('.billing-table thead')
  const body = the<HTMLTableSectionElement>('#billingTableBody')
  let columns: Column[] = []
  let drawn: (BillingItem | undefined)[] = []

  function newRow() {
    const row = body.insertRow()
    row.innerHTML = html`${columns.map(column =>
      'field' in column
        ? html`<td class="amount"><input class="cell nav-input" inputmode="decimal" autocomplete="off" data-field="${column.field}" aria-label="${column.says}"></td>`
        : html`<td class="${!column.left && 'amount'}"></td>`,
    )}<td><button type="button" class="icon-row" data-remove tabindex="-1" aria-label="Remove this line"><i class="bi bi-x-lg"></i></button></td>`.text
    return row
  }

  function fillRow(row: HTMLTableRowElement, line: BillingItem, index: number) {
    for (const [place, column] of columns.entries()) {
      const cell = row.cells[place]!
      if ('show' in column) {
        cell.innerHTML = column.show(line, index).text
        continue
      }
      const box = cell.firstElementChild as HTMLInputElement
      const value = column.value(line)
      box.dataset.index = String(index)
      box.value = value || column.field === 'qty' || column.field === 'prod_price' ? String(value) : ''
    }
  }

  function draw() {
    const { lines } = bill.now
    while (body.rows.length > lines.length) body.deleteRow(-1)
    for (const [index, line] of lines.entries()) if (line !== drawn[index]) fillRow(body.rows[index] ?? newRow(), line, index)
    drawn = lines
  }

  /** Another price mode or kind of tax changes columns and every row. */
  function drawAll() {
    columns = columnsOf(bill)
    head.innerHTML = html`<tr>${columns.map(column => html`<th class="${!column.left && 'amount'}">${column.head}</th>`)}<th></th></tr>`.text
    body.replaceChildren()
    drawn = []
    draw()
  }

  const indexOf = (element: EventTarget | null) => (element as HTMLElement).closest('tr')!.sectionRowIndex

  body.addEventListener('change', event => {
    const box = event.target as HTMLInputElement
    const index = indexOf(box)
    const line = bill.now.lines[index]!
    const { line: edited, warning } = editLine(line, box.dataset.field as LineCell, Number(box.value || 0), bill.pricing())
    if (warning) void ui.toast(warning, 'warning')
    if (edited === line) fillRow(body.rows[index]!, line, index)
    else bill.putLine(index, edited)
  })
  body.addEventListener('click', event => {
    if ((event.target as Element).closest('[data-remove]')) bill.removeLine(indexOf(event.target))
  })

  bill.whenChanged((now, before) => {
    if (now.inclusive !== before.inclusive || betweenStates(now) !== betweenStates(before)) drawAll()
    else if (now.lines !== before.lines) draw()
  })
  drawAll()

  return {
    /** The box of a line's cell, to put the cursor there. */
    cell: (index: number, field: LineCell) => body.rows[index]?.querySelector<HTMLInputElement>(`[data-field="${field}"]`) ?? undefined,
  }
}
