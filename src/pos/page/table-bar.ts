// The bar above the order with the guests' table and waiter, and the button back to the tables.
import type { SaleBill } from '../../billing/page/sale.ts'
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { extraText } from '../rules/tables.ts'
import { dining } from './dining.ts'
import { seating } from './tables.ts'

/**
 * Shows the order's table and waiter in a bar above the order, and a button "Back" to the tables. Call the returned function when the tables have changed. It
 * also gives the order the new name of its table.
 */
export function showTableBar(bill: SaleBill) {
  the('.order').insertAdjacentHTML('afterbegin', '<div class="order-table" hidden></div>')
  const bar = the('.order-table')
  the('.head-boxes').insertAdjacentHTML(
    'afterbegin',
    html`<button type="button" class="btn btn-quiet" id="posTablesBtn" title="Back to tables (F3)" hidden>Back <span class="key">F3</span></button>`.text,
  )
  const back = the('#posTablesBtn')

  let shown = ''
  function draw() {
    const { seat, savedId } = bill.now
    const isSaved = savedId !== null
    bar.hidden = !dining.isAvailable || (isSaved && !seat)
    back.hidden = !dining.isAvailable
    if (bar.hidden || isSaved) return
    const extra = dining.extraAt(seat)
    const inside = seat
      ? html`<button type="button" data-does="choose" title="Tables (F3)"><b>${seat.tableName}</b><span>${dining.areaOf(seat)}</span>${extra > 0 && html`<span class="badge-soft" title="${extraText(extra)} on every item on this floor">${extraText(extra)}</span>`}${seat.soSync && html`<span class="badge-soft">QR</span>`}<span class="muted">${seat.waiterName || 'No waiter'}</span></button
        >${!seat.soSync && html`<button type="button" class="act" data-does="move" title="Shift this order to another table">Shift</button>`}<button type="button" class="act" data-does="choose" tabindex="-1">Change</button>`
      : html`<button type="button" data-does="choose" title="Tables (F3)"><b>Takeaway</b><span class="muted">No table</span></button><button type="button" class="act" data-does="choose" tabindex="-1">Select table</button>`
    if (inside.text === shown) return
    shown = inside.text
    bar.innerHTML = shown
  }
  bar.addEventListener('click', ({ target }) => {
    if (bill.now.savedId !== null) return
    const does = (target as Element).closest<HTMLElement>('[data-does]')?.dataset.does
    if (does) void (does === 'move' ? seating.beginMove() : seating.toFloor())
  })
  back.addEventListener('click', () => void seating.toFloor())
  /** Updates the bar. If the table has a new name, the order gets it, too: the kitchen serves by that name. */
  function follow() {
    const { seat, savedId } = bill.now
    const tableName = dining.nameOf(seat)
    if (seat && savedId === null && !bill.isClosed && tableName && tableName !== seat.tableName) bill.change({ seat: { ...seat, tableName } })
    else draw()
  }
  bill.whenChanged((now, before) => (now.seat !== before.seat || now.savedId !== before.savedId) && follow())
  follow()
  return follow
}
