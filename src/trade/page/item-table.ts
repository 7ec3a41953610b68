// The bill's lines, one row each. Rows are changed in place, so that the cursor stays where the user is typing.
import { warnCap } from '../../frame/page/number-boxes.ts'
import { focusQuietly, takeTyped } from '../../toolkit/page/controls.ts'
import { enterValue, the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { readAmount } from '../../toolkit/rules/read-amount.ts'
import { type BillState, betweenStates } from '../rules/bill-state.ts'
import { type BillingItem, editLine, type LineCell } from '../rules/line.ts'
import { shownOrder } from '../rules/lines.ts'
import { type Bill, ownView } from './bill.ts'
import type { Column } from './line-columns.ts'

export const itemTable = html`<div class="billing-scroll" id="billingBodyScroll"><table class="list billing-table"><thead></thead><tbody id="billingTableBody"></tbody><tfoot></tfoot></table></div>`

/** The classes of a column's head and sum. Add-ons of other makers find the free quantities by theirs. */
const lookOf = ({ head, left }: Pick<Column, 'head' | 'left'>) => `${left ? '' : 'amount'}${head === 'Free' ? ' free-col' : ''}`

/** Returns a text that changes with anything that decides on the columns or on how all rows read. */
const looks = (bill: Bill) => {
  const { inclusive, mrpPricing, untaxed } = bill.pricing()
  return `${betweenStates(bill.now)} ${bill.now.salesType} ${bill.side.columns(bill).length} ${inclusive} ${mrpPricing} ${untaxed}`
}

/**
 * Types an amount into a line's cell for the user, so that add-ons hear of it. While another view lies over the table, only the bill changes.
 */
export function typeCell(bill: Bill, index: number, field: LineCell, amount: number) {
  const box = document.querySelector<HTMLInputElement>(`#billingTableBody [data-index="${index}"][data-field="${field}"]`)
  if (box && bill.view === ownView) enterValue(box, String(amount))
  else bill.editCell(index, field, amount)
}

export type ItemTable = ReturnType<typeof showItemTable>

/**
 * Shows the bill's lines in the markup `itemTable`, and lets the user type into them. `goTo` puts the cursor into a cell. `here`: the place of the line that
 * has the cursor, or undefined.
 */
export function showItemTable(bill: Bill) {
  const head = the('.billing-table thead')
  const body = the<HTMLTableSectionElement>('#billingTableBody')
  const foot = the('.billing-table tfoot')
  let columns: Column[] = []
  let look = ''
  let drawn: BillState['lines'] = []
  /** The rows in the order of the lines. They may show in another order. */
  let rows: HTMLTableRowElement[] = []
  /** The line whose box was just typed into. It is in view; asking the browser for that would lay out the table once more. */
  let typedAt: number | undefined
  let pointing = 0

  function newRow() {
    const row = body.insertRow()
    row.innerHTML = html`${columns.map(column =>
      'field' in column
        ? html`<td class="amount"><input class="cell nav-input" inputmode="decimal" autocomplete="off" data-field="${column.field}" aria-label="${column.says}" title="${column.about ?? column.says}">${column.beside}${column.below && html`<div class="below"></div>`}</td>`
        : html`<td class="${!column.left && 'amount'}"></td>`,
    )}`.text
    return row
  }

  /** Fills a box, but not while the user types there: a last price that comes late waits. Where a text is only marked, the new one is marked too. */
  function fillBox(box: HTMLInputElement, value: string) {
    const isHere = box === document.activeElement
    if (isHere && box.value !== box.defaultValue) return
    const isTypedZero = value === '' && box.value !== '' && Number(box.value) === 0 // it stays: an emptied box shows that it counts as 0
    if (!isTypedZero) box.value = value
    box.defaultValue = box.value
    if (isHere) box.select()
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
      fillBox(box, column.value(line))
      if (column.below) cell.lastElementChild!.innerHTML = html`${column.below(line)}`.text
    }
  }

  /** Marks the line that was changed last, so that a scan can be checked at a glance. */
  function point(index: number) {
    body.querySelector('.current')?.classList.remove('current')
    const row = rows[index]
    row?.classList.add('current')
    if (!row || index === typedAt) return
    // With the next frame, when the table is laid out anyway: a line that was just added often gets its last price at once.
    cancelAnimationFrame(pointing)
    pointing = requestAnimationFrame(() => row.scrollIntoView({ block: 'nearest', behavior: 'instant' }))
  }

  function draw() {
    const { lines } = bill.now
    const changed: number[] = []
    const hadCursor = body.contains(document.activeElement)
    if (lines.length < drawn.length) {
      // A line takes its own row with it: otherwise the next line would get what is half typed there.
      const stays = drawn.map(line => bill.placeOf(line) >= 0)
      const gone = rows.filter((_, index) => !stays[index])
      rows = rows.filter(row => !gone.includes(row))
      for (const row of gone) row.remove()
      drawn = drawn.slice(0, stays.indexOf(false)) // the lines behind it have other places now
    }
    for (const [index, line] of lines.entries()) {
      if (line === drawn[index]) continue
      rows[index] ??= newRow()
      fillRow(rows[index], line, index)
      changed.push(index)
    }
    drawn = [...lines] // add-ons change the bill's own list
    foot.innerHTML = html`${
      lines.length === 0
        ? html`<tr><td class="no-lines" colspan="${columns.length}">No items added</td></tr>`
        : bill.hasLineAids && html`<tr data-no-comma>${columns.map(column => html`<td class="${lookOf(column)}">${column.sum?.(lines)}</td>`)}</tr>`
    }`.text
    arrange()
    if (changed.length === 1) point(changed[0]!)
    if (hadCursor && !body.contains(document.activeElement)) focusQuietly(the(bill.view.product)) // its line is gone
  }

  function arrange() {
    const cursor = document.activeElement
    let next = body.firstElementChild
    for (const index of shownOrder(drawn, bill.side.order)) {
      if (rows[index] === next) next = next!.nextElementSibling
      else body.insertBefore(rows[index]!, next)
    }
    if (cursor !== document.activeElement) focusQuietly(cursor as HTMLElement) // it went with its row
  }

  function drawAll() {
    isBehind = false
    const { field } = (document.activeElement as HTMLElement).dataset
    const typedIn = field && body.contains(document.activeElement) ? indexOf(document.activeElement) : -1
    look = looks(bill)
    columns = bill.side.columns(bill).filter(({ isTax }) => !isTax || bill.mayBeTaxed)
    head.parentElement!.classList.toggle('taxed', bill.mayBeTaxed)
    head.innerHTML = html`<tr>${columns.map(
      ({ head, width, left, isMoney }) =>
        html`<th class="${lookOf({ head, left })}" style="${width && `width: calc(${width}px * var(--narrower${isMoney ? '-money' : ''}, 1))`}">${head || html`<span class="visually-hidden">Unit</span>`}</th>`,
    )}</tr>`.text
    body.replaceChildren()
    rows = []
    drawn = []
    draw()
    if (typedIn < 0) return
    const box = cell(typedIn, field as LineCell) ?? cell(typedIn, 'mrp') ?? cell(typedIn, 'prod_price')
    box?.focus()
    box?.select()
  }

  const cell = (index: number, field: LineCell) => rows[index]?.querySelector<HTMLInputElement>(`[data-field="${field}"]`) ?? undefined
  const indexOf = (element: EventTarget | null) => rows.indexOf((element as HTMLElement).closest('tr')!)

  body.addEventListener('change', event => {
    const box = event.target as HTMLInputElement
    const index = indexOf(box)
    if (!box.dataset.field || index < 0) return // a side's own box, or one that goes with its line
    box.defaultValue = box.value // it is taken now
    const typed = box.value.trim() === '' ? Number.NaN : (readAmount(box.value) ?? Number.NaN)
    typedAt = event.isTrusted ? index : undefined // a spoken change may be of a line further down
    const column = columns[box.closest('td')!.cellIndex]!
    // Only the box shows the old value again: a side's own boxes in the row stay.
    if (!bill.editCell(index, box.dataset.field as LineCell, typed) && 'field' in column) fillBox(box, column.value(bill.now.lines[index]!))
    typedAt = undefined
  })
  // A school's concession is cut while it is typed. The line takes it when the user leaves the box.
  body.addEventListener('input', ({ target }) => {
    const box = target as HTMLInputElement
    if (!bill.side.fees || box.dataset.field !== 'productDiscount') return
    const { line, warning } = editLine(bill.now.lines[indexOf(box)]!, 'productDiscount', readAmount(box.value) ?? 0, bill.pricing())
    if (!warning) return
    warnCap(warning)
    box.value = String(line.productDiscount)
  })
  // A finger doesn't stay over the line as the mouse does: the line that it touched shows its buttons until the next press.
  body.addEventListener('pointerdown', ({ target, pointerType }) => {
    body.querySelector('.touched')?.classList.remove('touched')
    if (pointerType === 'touch') (target as Element).closest('tr')?.classList.add('touched')
  })
  // The cursor stays in its box during the press: leaving it would draw the row anew, and the press on a button that is gone would be lost.
  body.addEventListener('mousedown', event => (event.target as Element).closest('button') && event.preventDefault())
  body.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('[data-does]')
    if (!button) return
    const index = indexOf(button)
    takeTyped()
    bill.lineTools.find(({ name }) => name === button.dataset.does)!.act(bill, index)
  })

  /** True while another view lies over the table: it is drawn anew when it shows again. */
  let isBehind = false
  bill.whenChanged((now, before) => {
    if (bill.view !== ownView) return void (isBehind = true)
    if (isBehind || look !== looks(bill)) drawAll()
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
      return body.contains(document.activeElement) ? indexOf(document.activeElement) : undefined
    },
  }
}
