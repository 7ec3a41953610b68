// Does what all screens need that send kitchen tickets: asks for the printer, counts the day's numbers, and tells the user when a ticket wasn't printed.
import { ask } from '../../toolkit/page/ask.ts'
import { keepText } from '../../toolkit/page/known.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { isTyping, ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { inTurn } from '../../toolkit/rules/in-turn.ts'
import type { FailedTicket } from '../../toolkit/rules/notices.ts'
import { unprinted } from '../rules/ticket.ts'

const LAST_PRINTER = 'nivra_kot_printer_name'
const COUNTER = 'nivra_pos_kot_seq'

/** Reads whether this PC shows previews, and its printers. `pickKotPrinter` needs both; read early, they don't keep the user waiting. */
export const kotPrinters = () => Promise.all([ask('get-invoice-print-preview'), ask('get-printer-list')])

/**
 * Asks the user for the printer of a kitchen ticket. Returns "CANCELLED" when the user cancels. Returns null without a question when this PC has no printer, or
 * opens slips as PDFs. `found`: the answer of `kotPrinters`, if you have it already.
 */
export async function pickKotPrinter(found = kotPrinters()): Promise<{ printerName: string } | 'CANCELLED' | null> {
  const [{ preview }, all] = await found
  const printers = preview ? [] : all.filter(({ name }) => !/pdf|xps|onenote|fax/i.test(name))
  if (printers.length === 0) return null
  const last = localStorage.getItem(LAST_PRINTER)
  const printerName = await ui.form({
    title: 'Select KOT Printer',
    yes: 'Print KOT',
    no: 'Cancel',
    content: html`<div class="ask-printer"><label for="kotPrinter">Printer</label><select class="form-select" id="kotPrinter" data-no-search="true">${printers.map(
      ({ name, displayName }) => html`<option value="${name}"${name === last && html` selected`}>${displayName || name}</option>`,
    )}</select></div>`,
    read: popup => popup.querySelector<HTMLSelectElement>('#kotPrinter')!.value,
  })
  if (!printerName) return 'CANCELLED'
  keepText(LAST_PRINTER, printerName)
  return { printerName }
}
/** Add-ons may send two tickets at once. A second question would take the first one's place, as if the user had cancelled that. */
const picking = inTurn()
publish({ pickKotPrinter: () => picking(() => pickKotPrinter()) })

/** Returns the last number of today on this PC. */
function counted(): { date: string; n: number } {
  try {
    const { date, n } = JSON.parse(localStorage.getItem(COUNTER) ?? '{}')
    if (date === today(new Date()) && Number.isInteger(n)) return { date, n }
  } catch {} // changed by hand
  return { date: today(new Date()), n: 0 }
}
const count = (n: number) => keepText(COUNTER, JSON.stringify({ date: today(new Date()), n }))

/** Returns the highest number of a kitchen ticket that this PC has seen today; 0 when there was none. */
export const lastKotNo = () => counted().n
/** Returns the number for a new kitchen ticket. The numbers begin with 1 each day, and only this PC counts them: use the server's number where there is one. */
export function nextKotNo() {
  const n = counted().n + 1
  count(n)
  return n
}
/** Notes a kitchen ticket's number from the server, so that this PC counts on from there. A lower number changes nothing. */
export const sawKotNo = (n: number) => void (n > counted().n && count(n))

const telling = inTurn()
const told = new Set<string>()

async function tell(ticket: FailedTicket) {
  while (isTyping() || document.querySelector('.swal2-container')) await new Promise(done => setTimeout(done, 100)) // one message takes the other's place
  const { title, text } = unprinted(ticket, ticket.why)
  const again = await ui.ask({
    title,
    text: html`<p>${text}</p><ul class="dishes-missed">${ticket.items.map(({ name, qty }) => html`<li><b>${qty}</b> × ${name}</li>`)}</ul>`,
    icon: 'warning',
    yes: 'Print again',
    no: 'Close',
    loses: ticket.mayCome,
    startsOnNo: ticket.mayCome,
  })
  await ask('settleTicket', { id: ticket.id, again })
}

/** Shows the user each kitchen ticket that wasn't printed, and prints it again if he wants. Tickets that were shown before are skipped. */
export function tellFailed(tickets: FailedTicket[]) {
  for (const ticket of tickets) {
    if (told.has(ticket.id)) continue
    told.add(ticket.id)
    void telling(() => tell(ticket))
  }
}
