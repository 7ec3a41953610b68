// The bill's lines, one row each. Rows are changed in place, so that the cursor stays where the user is typing.
import { warnCap } from '../../frame/page/number-boxes.ts'
import { isService } from '../../masters/rules/product.ts'
import { the } from '../../toolkit/page/dom.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { toPaise } from '../../toolkit/rules/inr.ts'
import { type BillState, betweenStates } from '../rules/bill-state.ts'
import { type BillingItem, editLine, type LineCell, unitDiscount } from '../rules/line.ts'
import { inclusiveFigure, lineRate } from '../rules/trade-math.ts'
import type { Bill } from './bill.ts'
import { editSerial } from './serial-numbers.ts'

export const itemTable = html`<div class="billing-scroll" id="billingBodyScroll"><table class="list billing-table"><thead></thead><tbody id="billingTableBody"></tbody></table></div>`

/** A column shows something of the line, or has a box that changes it. */
type Column = { head: string; width?: number; left?: boolean } & (
  | { show: (line: BillingItem, index: number) => Markup }
  | { field: LineCell; value: (line: BillingItem) => string; says: string }
)

/** Prices stand in line at their points; a finer one shows all that it has. */
const price = (amount: number) => (amount === toPaise(amount) ? amount.toFixed(2) : String(amount))
const orBlank = (amount: number, written = price) => (amount ? written(amount) : '')

const details = ({ hsn_code, batch_no, barcode }: BillingItem) => [hsn_code, barcode, batch_no && `batch ${batch_no}`].filter(Boolean).join(' · ')

/** A small button beside a line's product. */
export interface LineTool {
  name: string
  icon: string
  says: (line: BillingItem) => string
  /** Lines that have it; without it every line. */
  fits?: (line: BillingItem) => boolean
  /** Stands out: there is something behind it. */
  isSet?: (line: BillingItem) => boolean
  act: (bill: Bill, index: number) => unknown
}

export const lineTools: LineTool[] = [
  {
    name: 'serial',
    icon: 'bi-upc',
    says: ({ serial_num }) => (serial_num ? 'Serial numbers are given' : 'Serial numbers and details'),
    isSet: ({ serial_num }) => serial_num !== '',
    act: editSerial,
  },
  { name: 'remove', icon: 'bi-x-lg', says: () => 'Remove this line', act: (bill, index) => bill.removeLine(index) },
]

const toolOf = (line: BillingItem) => (tool: LineTool) =>
  (!tool.fits || tool.fits(line)) &&
  html`<button type="button" class="icon-row ${tool.name}${tool.isSet?.(line) && ' given'}" data-does="${tool.name}" tabindex="-1" title="${tool.says(line)}"
  ><i class="bi ${tool.icon}"></i></button>`

const product = (line: BillingItem) => html`<div class="line-product"><div><span class="prod-name-text" title="${line.prod_name}">${line.prod_name}</span>
  <span class="second">${details(line)}</span></div>${lineTools.map(toolOf(line))}</div>`

function columnsOf(bill: Bill): Column[] {
  const { inclusive, mrpPricing } = bill.pricing()
  const igst = betweenStates(bill.now)
  const rate = (line: BillingItem) => {
    const percent = lineRate(line)
    const split = igst ? 'IGST' : `${line.cgst} + ${line.sgst}`
    return html`<span class="${percent === 0 && 'muted'}" title="${igst ? 'IGST' : 'CGST + SGST'}">${percent}%</span>${percent > 0 && html`<span class="second">${split}</span>`}`
  }
  return [
    { head: '#', width: 38, show: (_line, index) => html`<span class="muted">${index + 1}</span>` },
    { head: 'Product', left: true, show: product },
    { head: 'Qty', width: 78, field: 'qty', value: ({ qty }) => String(qty), says: 'Quantity' },
    {
      head: '',
      width: 48,
      left: true,
      show: line => html`<span class="muted unit">${!isService(line) && (Number(line.loose_stat) === 1 ? line.sales_uom_name : line.uom)}</span>`,
    },
    ...(bill.facts.freeQuantity
      ? ([{ head: 'Free', width: 66, field: 'free_qty', value: line => orBlank(line.free_qty, String), says: 'Free quantity' }] satisfies Column[])
      : []),
    ...(mrpPricing
      ? ([
          { head: 'MRP', width: 92, field: 'mrp', value: line => orBlank(line.mrp), says: 'MRP' },
          {
            head: 'Price',
            width: 92,
            field: 'displayPrice',
            value: line => price(toPaise(line.prod_price - unitDiscount(line))),
            says: 'Price after discount',
          },
        ] satisfies Column[])
      : ([{ head: 'Price', width: 110, field: 'prod_price', value: line => price(line.prod_price), says: 'Price' }] satisfies Column[])),
    { head: 'Disc %', width: 66, field: 'discPercentage', value: line => orBlank(line.discPercentage, String), says: 'Discount in percent' },
    { head: 'Disc ₹', width: 84, field: 'productDiscount', value: line => orBlank(unitDiscount(line)), says: 'Discount a unit' },
    { head: 'GST', width: 62, show: rate },
    {
      head: 'Amount',
      width: 122,
      show: line => html`<b>${line.amount.toFixed(2)}</b><span class="second">Incl: ₹${inclusiveFigure(line, inclusive, bill.facts.taxed).toFixed(2)}</span>`,
    },
  ]
}

/** What decides which columns there are and how every row reads. */
const looks = ({ now, pricing }: Bill) => `${betweenStates(now)} ${now.inclusive} ${pricing().mrpPricing}`

export type ItemTable = ReturnType<typeof showItemTable>

export function showItemTable(bill: Bill) {
  const head = the('.billing-table thead')
  const body = the<HTMLTableSectionElement>('#billingTableBody')
  let columns: Column[] = []
  let look = ''
  let drawn: BillState['lines'] = []

  function newRow() {
    const row = body.insertRow()
    row.innerHTML = html`${columns.map(column =>
      'field' in column
        ? html`<td class="amount"><input class="cell nav-input" inputmode="decimal" autocomplete="off" data-field="${column.field}" aria-label="${column.says}"></td>`
        : html`<td class="${!column.left && 'amount'}"></td>`,
    )}`.text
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
      box.dataset.index = String(index)
      box.value = column.value(line)
    }
  }

  /** The line that was touched last stands out, so that a scan can be checked at a glance. */
  function point(index: number) {
    body.querySelector('.current')?.classList.remove('current')
    const row = body.rows[index]
    row?.classList.add('current')
    row?.scrollIntoView({ block: 'nearest', behavior: 'instant' })
  }

  function draw() {
    const { lines } = bill.now
    const changed: number[] = []
    while (body.rows.length > lines.length) body.deleteRow(-1)
    for (const [index, line] of lines.entries()) {
      if (line === drawn[index]) continue
      fillRow(body.rows[index] ?? newRow(), line, index)
      changed.push(index)
    }
    drawn = lines
    if (changed.length === 1) point(changed[0]!)
  }

  function drawAll() {
    look = looks(bill)
    columns = columnsOf(bill)
    head.innerHTML = html`<tr>${columns.map(
      ({ head, width, left }) => html`<th class="${!left && 'amount'}" style="${width && `width: ${width}px`}">${head}</th>`,
    )}</tr>`.text
    body.replaceChildren()
    drawn = []
    draw()
  }

  const cell = (index: number, field: LineCell) => body.rows[index]?.querySelector<HTMLInputElement>(`[data-field="${field}"]`) ?? undefined
  const indexOf = (element: EventTarget | null) => (element as HTMLElement).closest('tr')!.sectionRowIndex

  body.addEventListener('change', event => {
    const box = event.target as HTMLInputElement
    const index = indexOf(box)
    const line = bill.now.lines[index]!
    const typed = box.value.trim() === '' ? Number.NaN : Number(box.value)
    const { line: edited, warning } = editLine(line, box.dataset.field as LineCell, typed, bill.pricing())
    if (warning) warnCap(warning)
    if (edited === line) fillRow(body.rows[index]!, line, index)
    else bill.putLine(index, edited)
  })
  body.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('[data-does]')
    if (button) lineTools.find(({ name }) => name === button.dataset.does)!.act(bill, indexOf(button))
  })

  bill.whenChanged((now, before) => {
    if (look !== looks(bill)) drawAll()
    else if (now.lines !== before.lines) draw()
  })
  drawAll()

  return {
    /** Puts the cursor into a line's cell. */
    goTo(index: number, field: LineCell) {
      const box = cell(index, field)
      box?.focus()
      box?.select()
    },
    /** The line that has the cursor. */
    get here() {
      const row = body.contains(document.activeElement) ? document.activeElement!.closest('tr') : null
      return row?.sectionRowIndex
    },
  }
}
