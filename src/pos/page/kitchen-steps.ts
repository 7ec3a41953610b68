// The questions before something is sent to the kitchen, and the numbers and names on its tickets.
import type { SaleBill } from '../../billing/page/sale.ts'
import type { Seat } from '../../billing/rules/sales-invoice.ts'
import { isWalkIn } from '../../masters/rules/party.ts'
import { kotPrinters, lastKotNo, nextKotNo, pickKotPrinter, sawKotNo } from '../../print/page/kitchen.ts'
import { rightDay } from '../../toolkit/page/another-day.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { BillingItem } from '../../trade/rules/line.ts'
import { type Cooking, cancelTicket, type Dish, forKitchen, withoutCancelled } from '../rules/kitchen.ts'

/** The guests' table and waiter: "T4-B (Ravi)". Empty without a table. */
export const tableLine = (seat: Seat | null) => (seat ? `${seat.tableName}${seat.waiterName && ` (${seat.waiterName})`}` : '')
/** The table and the customer's name, for the kitchen's ticket: "T4-B (Ravi) - Meena". */
export const customerLine = ({ now: { party, contact, seat } }: SaleBill) =>
  [tableLine(seat), (isWalkIn(party) && contact.name.trim()) || party?.cus_name].filter(Boolean).join(' - ')

const AGAIN_MS = 1000

/** The next ticket number. It is asked for while the cashier still decides; if it isn't used, the next ticket gets it. */
let coming: { date: string; number: Promise<number> } | undefined
/** Returns the company's next ticket number; 0 when no answer comes in time. Further calls return the same number until `kotNumber` has used it. */
function askNumber() {
  const date = rightDay()
  if (coming?.date === date) return coming.number
  const number = ask('posHoldKotNext', { date, above: lastKotNo() })
  const asked = { date, number }
  coming = asked
  void number.then(given => given || (coming === asked && (coming = undefined)))
  return number
}

/**
 * Returns the number for a new kitchen ticket: the company's next one, or this PC's own when the server doesn't answer in time. Each call returns another
 * number.
 */
export async function kotNumber() {
  const began = performance.now()
  while (performance.now() - began < AGAIN_MS) {
    const given = await askNumber()
    coming = undefined
    if (given === 0) break
    // Not every server heeds `above`: a number that this PC has used already is asked for anew.
    if (given <= lastKotNo()) continue
    sawKotNo(given)
    return given
  }
  return nextKotNo()
}

const dishList = (dishes: readonly { name: string; qty: string | number }[]) =>
  html`<ul class="dishes-missed">${dishes.map(({ name, qty }) => html`<li><b>${qty}</b> × ${name}</li>`)}</ul>`

/** The text that lists what was added here to an order which has changed or ended at another counter. */
export const addedText = (lines: readonly Pick<BillingItem, 'prod_name' | 'qty'>[]) =>
  html`Since you opened it, this was added here:${dishList(lines.map(({ prod_name: name, qty }) => ({ name, qty })))}`

/**
 * Asks whether to print a ticket by which the kitchen cancels these dishes. Returns "yes", "other" for no ticket, or undefined when the user goes back. `skip`:
 * the text of the button for no ticket.
 */
const askCancel = (dishes: readonly Dish[], title: string, skip: string) =>
  ui.choose({
    title,
    icon: 'warning',
    text: html`These were already sent to the kitchen and are no longer on the bill:${dishList(dishes)}Print a KOT Cancel for the kitchen?`,
    yes: 'Print KOT Cancel',
    other: skip,
    no: 'Cancel',
  })

/** The chosen printer, which is kept for the next ticket of the same order. */
export interface Printer {
  name?: string
  isChosen?: boolean
  /** The list of printers, which is read while the user answers another question. */
  found?: ReturnType<typeof kotPrinters>
}
/** Asks for the printer of kitchen tickets and notes it in `printer`. If one is chosen there already, nothing is asked. False when the user cancels. */
async function choosePrinter(printer: Printer) {
  if (printer.isChosen) return true
  const choice = await pickKotPrinter(printer.found)
  if (choice === 'CANCELLED') return false
  Object.assign(printer, { name: choice?.printerName, isChosen: true })
  return true
}

/**
 * Asks whether to print a kitchen ticket for the new dishes of an order. True for yes, false for no, undefined when the user goes back. `count`: the number of
 * new dishes. `printer`: pass `{}`, which gets the printer that the user chooses.
 */
export async function askNewTicket(count: number, printer: Printer) {
  void askNumber()
  printer.found = kotPrinters()
  void ask('warm-bill-printer') // so that the ticket is printed at once
  const text = html`<b>${count}</b> new ${count === 1 ? 'item' : 'items'} for the kitchen.<br>Print a KOT now?`
  const answer = await ui.choose({ title: 'Save Draft', text, yes: 'Print KOT & Hold', other: 'Hold Only', no: 'Cancel' })
  if (!answer || (answer === 'yes' && !(await choosePrinter(printer)))) return
  return answer === 'yes'
}

/**
 * Asks whether to print a kitchen ticket that cancels these dishes. Returns `{ ticket }` for yes, and the caller prints that ticket. Returns `{}` for no or
 * without dishes, and undefined when the user goes back. `skip`: the text of the button for "no". `numbers`: the tickets with which the dishes were ordered.
 */
export async function askCancelTicket(
  dishes: readonly Dish[],
  { title, skip }: { title: string; skip: string },
  { numbers, customer }: { numbers: Cooking['numbers']; customer: string },
) {
  if (dishes.length === 0) return {}
  const answer = await askCancel(dishes, title, skip)
  if (answer === 'other') return {}
  const printer: Printer = {}
  return answer && (await choosePrinter(printer)) ? { ticket: cancelTicket(numbers, customer, dishes, printer.name) } : undefined
}

/**
 * If the kitchen has dishes that were taken off the bill, asks whether to cancel them there. After a yes the kitchen gets a ticket. Returns what the kitchen
 * has now; undefined when the user goes back. `skip`: the text of the button for "no". `printer`: pass the same object for the order's next ticket, and the
 * user isn't asked for the printer again.
 */
export async function cancelGone(bill: SaleBill, cooking: Cooking, { title, skip, printer = {} }: { title: string; skip: string; printer?: Printer }) {
  const { cancelled } = forKitchen(bill.now.lines, cooking)
  if (cancelled.length === 0) return cooking
  const answer = await askCancel(cancelled, title, skip)
  if (answer === 'other') return cooking
  if (!answer || !(await choosePrinter(printer))) return
  void ask('kitchenTicket', cancelTicket(cooking.numbers, customerLine(bill), cancelled, printer.name))
  ui.toast('KOT Cancel sent to the kitchen')
  return withoutCancelled(cooking, cancelled)
}
