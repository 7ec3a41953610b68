// Prints an order or shares its PDF. Orders aren't paid, so a fresh page follows as soon as one is saved and has its copy.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Bill } from '../../trade/page/bill.ts'
import type { Words } from '../../trade/page/side.ts'
import { type OrderPaper, orderHint, orderPage, type PrintedOrder } from '../rules/order-page.ts'
import { printPage } from './print-page.ts'
import { offerToPaste, officeApps } from './share.ts'
import './order-copies.css'

/**
 * Reads an order, the company, and its names for taxes, to print the order. When order or company can't be read, tells the user and returns undefined.
 * `reading`: the promise of the order. `called`: the word for the order in the message, such as "sales order".
 */
export async function readForPaper<Order extends PrintedOrder>(called: string, reading: Promise<Order | null>) {
  const company = must('getOrganisation').catch(error => {
    if (error instanceof Unanswered) return error
    throw error
  })
  const [order, org] = await Promise.all([reading, company])
  if (!order) return void (await ui.alert('Not Found', `This ${called} could not be loaded.`, 'error'))
  if (org instanceof Unanswered) return void (await ui.alert('Error', `The company's details for this ${called} could not be read. ${org.message}`, 'error'))
  const { data: taxNames } = await ask('getProdTaxNames', { prod_ids: order.items.map(({ prod_id }) => prod_id) })
  return { order, org, taxNames }
}

/** Opens the print dialog with an order. */
export const printOrderPaper = (paper: OrderPaper) => printPage(orderPage(paper), orderHint(paper))

/** Copies the order's PDF to the clipboard, and offers programs to paste it into. `note`: the first line of the message to the user. */
export async function shareOrderPaper(order: OrderPaper, note?: string) {
  const name = order.title.toLowerCase()
  const answer = await ui.busy('Preparing PDF...', () => ask('poSharePdf', order))
  if (!answer.success) return void (await ui.alert('Error', `Could not prepare the ${name} PDF for sharing.`, 'error'))
  ui.stepOn() // `note` says again that the order is saved
  await offerToPaste(answer, {
    title: `${name[0]!.toUpperCase()}${name.slice(1)} copied!`,
    says: html`${note && html`${note}<br>`}The ${name} PDF is on your clipboard.`,
    drag: "Couldn't copy to clipboard, so the file's folder is open — drag the PDF into your chat app.",
    among: officeApps,
    inRow: true,
  })
}

const button = (id: string, label: string, key: string) =>
  html`<button type="button" class="btn btn-quiet" id="${id}"><span>${label}</span> <span class="key">${key}</span></button> `
export const copyButtons = html`${button('saveShareBtn', 'Save & Share', 'CTRL+H')}${button('printInvoiceBtn', 'Save & Print', 'ALT+P')}`

interface Copies {
  print(id: number): Promise<unknown>
  share(id: number, note: string): Promise<unknown>
  /** Runs after each save, before the copy. The text that it returns is shown with the order's number. */
  afterSave?(id: number, wasSaved: boolean, number: string): Promise<string>
}

/**
 * Makes the buttons of `copyButtons` work: put these on the page first. They save the order, and then call `share` or `print` with its id. `afterSave` runs
 * after every save, before the copy. Each save ends with a fresh page.
 */
export function offerOrderCopies(bill: Pick<Bill, 'generate' | 'saved' | 'close' | 'renew'> & { side: { words: Words } }, { print, share, afterSave }: Copies) {
  let next: Copies['share'] | undefined
  const saveAnd = (then: typeof next) =>
    once(async () => {
      next = then
      await bill.generate()
      next = undefined
    })
  for (const [button, save] of [['#saveShareBtn', saveAnd(share)] as const, ['#printInvoiceBtn', saveAnd(print)] as const])
    the(button).addEventListener('click', () => void save())
  addKeys([{ key: 'Ctrl+H', label: 'Save & Share', group: 'This order', act: '#saveShareBtn' }])

  // A fresh page follows once the order is saved, whatever becomes of its copy: saved again, this page would make a second order.
  bill.saved.on(async ({ invoiceId, number, wasSaved }) => {
    bill.close()
    try {
      const more = await afterSave?.(invoiceId, wasSaved, number)
      await next?.(invoiceId, [bill.side.words.saved(number, wasSaved), number, more].filter(Boolean).join(' · '))
    } catch (error) {
      console.error(error)
    }
    void bill.renew()
  })
}
