// The questions and requests by which a counter opens a held order, or gives one up.
import type { SaleBill } from '../../billing/page/sale.ts'
import type { Product } from '../../masters/operations.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { ui, unbroken } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Claim } from '../operations.ts'
import { CHANGED, cookingOf, GONE, type HeldOrder } from '../rules/held-order.ts'
import type { HeldRow } from '../rules/held-rows.ts'
import { allSent, type Cooking, forKitchen } from '../rules/kitchen.ts'
import type { HeldList } from './held-list.ts'
import { askCancelTicket, customerLine } from './kitchen-steps.ts'

const unreachable = 'Could not reach the server. Check the internet and try again.'

// ---- opening

/** Asks whether to open an order that another counter has open. */
const askToTake = (at: string | undefined) =>
  ui.ask({
    title: 'Already opened',
    text: html`This order is open on <b>${at || 'another counter'}</b>.<br>Open it here anyway?`,
    yes: 'Open here',
    no: 'Cancel',
    icon: 'warning',
  })

function whyNotOpened({ status, claimed_by_name }: Claim) {
  if (status === 2) return 'This order is already billed.'
  return status === 1 ? `This order was just opened on ${claimed_by_name || 'another counter'}.` : 'This order is no longer on hold.'
}

interface Chosen {
  /** The order in the list of held orders, if it is there. */
  row: HeldRow | undefined
  /** The order was chosen on the floor, which doesn't know whether another counter has it open. */
  fromFloor: boolean
}
/**
 * Opens a held order at this counter and returns it. If another counter has the order open, the user is asked first. Undefined when the user says no, or has
 * read why the order can't be opened. `row`: the order in the list. `fromFloor`: the user has tapped the order's table.
 */
export async function claimHeld(key: string, { row, fromFloor }: Chosen, list: Pick<HeldList, 'refresh'>): Promise<HeldOrder | undefined> {
  const force = row?.openedBy !== undefined
  if (force && !(await askToTake(row.openedBy))) return
  let answer = await unbroken(ask('openHeldOrder', { key, force }))
  if ((!row || (fromFloor && !force)) && answer?.status === 1 && !answer.claimed) {
    if (!(await askToTake(answer.claimed_by_name))) return
    answer = await unbroken(ask('openHeldOrder', { key, force: true }))
  }
  if (!answer) return void (await ui.alert('Resume Held Bill', unreachable))
  if (answer.claimed && answer.entry) return answer.entry
  void list.refresh()
  await ui.alert('Resume Held Bill', whyNotOpened(answer))
}

/**
 * Opens a held order as the server has it, even if another counter has it open. Returns the order. Undefined when that isn't possible: then the user has read
 * why.
 */
export async function claimNewest(key: string): Promise<HeldOrder | undefined> {
  const answer = await unbroken(ask('openHeldOrder', { key, force: true, newest: true }))
  if (answer?.claimed && answer.entry) return answer.entry
  await ui.alert('Resume Held Bill', answer ? 'This order is no longer on hold.' : unreachable)
}

// ---- giving up

/** Asks whether to discard a held order of the list, and discards it. If the user wants, the kitchen gets a ticket that cancels the dishes. */
export async function discardHeld({ key, entry, table, numbers, guest }: HeldRow, list: Pick<HeldList, 'remove' | 'refresh'>, products: readonly Product[]) {
  const cooking = cookingOf(entry, products)
  const waiter = String(entry.waiterName ?? '')
  const label = [`${table}${waiter && ` (${waiter})`}`.trim(), guest].filter(Boolean).join(' - ')
  const tickets = cooking.numbers.length > 0 ? cooking.numbers : numbers
  const end = await askCancelTicket(allSent(cooking), { title: 'Discard this order?', skip: 'Discard only' }, { numbers: tickets, customer: label })
  if (!end) return
  const { success, message } = await unbroken(ask('discardHeldOrder', { key, from: entry.id, ticket: end.ticket, guests: entry.soSync }))
  if (!success) {
    void list.refresh()
    return ui.alert('Discard', message || unreachable)
  }
  if (end.ticket) ui.toast('Order discarded — KOT Cancel sent to the kitchen')
  list.remove(key)
}

/** Asks whether to cancel an order of which the kitchen has nothing. Returns "yes", "other" to clear only its dishes, or undefined when nothing changes. */
const askToCancelUncooked = (fromClear: boolean) =>
  ui.choose({
    title: fromClear ? 'Clear all items?' : 'All items removed',
    text: fromClear
      ? html`This is a saved order (no KOT sent yet).<br>Cancel (delete) the whole order and free the table, or only clear the items?`
      : html`This order has no items left.<br>Cancel (delete) this order?`,
    yes: 'Yes, cancel order',
    other: fromClear ? 'Clear items only' : undefined,
    no: 'No',
    loses: true,
    startsOnNo: true,
  })

/**
 * Asks whether to cancel the held order on the bill, and cancels it. Returns "ended" when the order is cancelled, and undefined when nothing changes. After
 * "clear-only" the caller must clear the dishes, and the order stays. "changed": the order stays, because another counter has changed it. `cooking`: what the
 * kitchen has of the order. `fromClear`: the user wants to clear the dishes. False: he has removed them all.
 */
export async function askToCancelHeld(
  key: string,
  bill: SaleBill,
  cooking: Cooking,
  fromClear: boolean,
): Promise<'clear-only' | 'ended' | 'changed' | undefined> {
  const { cancelled, names } = forKitchen(bill.now.lines, cooking)
  const dishes = fromClear ? allSent({ ...cooking, names }) : cancelled
  if (dishes.length === 0) {
    const answer = await askToCancelUncooked(fromClear)
    if (answer !== 'yes') return answer && 'clear-only'
  }
  const title = fromClear ? 'Clear all — cancel this order?' : 'All items removed — cancel this order?'
  const end = await askCancelTicket(dishes, { title, skip: 'Cancel order, no print' }, { numbers: cooking.numbers, customer: customerLine(bill) })
  if (!end) return
  const { from } = bill.now.origins.heldOrder!
  const { success, status, message } = await unbroken(ask('discardHeldOrder', { key, from, ticket: end.ticket, guests: bill.now.seat?.soSync }))
  if (status === CHANGED) return 'changed'
  if (success) ui.toast(end.ticket ? 'Order cancelled — KOT Cancel sent to the kitchen' : 'Order cancelled')
  else await ui.alert('Cancel order', message || unreachable)
  return success || status === GONE ? 'ended' : undefined // an order that was ended elsewhere needs no cancelling
}
