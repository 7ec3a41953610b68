// What is asked before the kitchen hears of an order, and who the order is for on its tickets.
import type { SaleBill } from '../../billing/page/sale.ts'
import type { Seat } from '../../billing/rules/sales-invoice.ts'
import { isWalkIn } from '../../masters/rules/party.ts'
import { type kotPrinters, lastKotNo, nextKotNo, pickKotPrinter, sawKotNo } from '../../print/page/kitchen.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { BillingItem } from '../../trade/rules/line.ts'
import { type Cooking, cancelTicket, type Dish, forKitchen, withoutCancelled } from '../rules/kitchen.ts'

/** Where the guests sit, and who serves them: "T4-B (Ravi)". */
export const tableLine = (seat: Seat | null) => (seat ? `${seat.tableName}${seat.waiterName && ` (${seat.waiterName})`}` : '')
/** Whom an order is for: its table, and the customer's name or that of whoever walked in. */
export const customerLine = ({ now: { party, contact, seat } }: SaleBill) =>
  [tableLine(seat), (isWalkIn(party) && contact.name.trim()) || party?.cus_name].filter(Boolean).join(' - ')

const AGAIN_MS = 1000

/** The company's next number. It is asked for while the cashier still decides; one that isn't used is for the next ticket. */
let coming: { date: string; number: Promise<number> } | undefined
export function askNumber() {
  const date = today(new Date())
  if (coming?.date === date) return coming.number
  const number = ask('posHoldKotNext', { date, above: lastKotNo() })
  const asked = { date, number }
  coming = asked
  void number.then(given => given || (coming === asked && (coming = undefined)))
  return number
}

/**
 * Without that in time this PC's own. No number is there twice: what a ticket of this PC has by now is asked for once more, for not every server heeds what
 * it is to be `above`.
 */
export async function kotNumber() {
  const began = performance.now()
  while (performance.now() - began < AGAIN_MS) {
    const given = await askNumber()
    coming = undefined
    if (given === 0) break
    if (given <= lastKotNo()) continue
    sawKotNo(given)
    return given
  }
  return nextKotNo()
}

const dishList = (dishes: readonly { name: string; qty: string | number }[]) =>
  html`<ul class="dishes-missed">${dishes.map(({ name, qty }) => html`<li><b>${qty}</b> × ${name}</li>`)}</ul>`

/** Of an order that has changed or ended at another counter. */
export const addedText = (lines: readonly Pick<BillingItem, 'prod_name' | 'qty'>[]) =>
  html`Since you opened it, this was added here:${dishList(lines.map(({ prod_name: name, qty }) => ({ name, qty })))}`

/** "yes" prints, "other" skips; nothing: all stays as it is. */
export const askCancel = (dishes: readonly Dish[], title: string, skip: string) =>
  ui.choose({
    title,
    icon: 'warning',
    text: html`These were already sent to the kitchen and are no longer on the bill:${dishList(dishes)}Print a KOT Cancel for the kitchen?`,
    yes: 'Print KOT Cancel',
    other: skip,
    no: 'Cancel',
  })

/** The printer that was chosen, for the ticket that follows, too. */
export interface Printer {
  name?: string
  isChosen?: boolean
  /** Looked up while something else is asked. */
  found?: ReturnType<typeof kotPrinters>
}
/** Asks once. False: the user thought better of it. */
export async function choosePrinter(printer: Printer) {
  if (printer.isChosen) return true
  const choice = await pickKotPrinter(printer.found)
  if (choice === 'CANCELLED') return false
  Object.assign(printer, { name: choice?.printerName, isChosen: true })
  return true
}

/** Tells the kitchen of dishes that are no longer on the bill. Answers what it knows then; nothing when the user stays with the order. */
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
