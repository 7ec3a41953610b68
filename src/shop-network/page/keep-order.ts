// Keeps a bill on this PC that the server can't take, and prints a paper with its number for the customer.
import type { SaleBill } from '../../billing/page/sale.ts'
import { printOpen } from '../../print/page/open-bill.ts'
import type { InvoiceData } from '../../print/rules/document.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui, unbroken } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { isBookable, money, roundMoney } from '../../toolkit/rules/inr.ts'
import { ownView } from '../../trade/page/bill.ts'
import { namesDocument } from '../../trade/page/open-saved.ts'
import { NotYet, needSavable, tellNotYet, waitForLines } from '../../trade/page/save-bill.ts'
import { keptBefore, keptBill, type OfflineOrder, type Received } from '../rules/offline-order.ts'

/** True when the bill can be kept on this PC. Saved documents, copies, estimates and fixed assets wait on their page. */
export const canBeKept = ({ now }: SaleBill) => now.savedId === null && now.salesType === 0 && !now.estimate && now.opened === null && !namesDocument()

const whyNot = ({ cash, bank }: Received, total: number) =>
  !isBookable(cash) || !isBookable(bank)
    ? "Amounts can't be negative"
    : roundMoney(cash + bank) > roundMoney(total + 0.01) && 'Received is more than the bill total'

const received = (box: HTMLElement): Received => {
  const typed = (id: string) => Number(the<HTMLInputElement>(id, box).value) || 0
  return { cash: typed('#offlineCash'), bank: typed('#offlineBank') }
}

/** Asks what was received, and returns it; `normal` when the user wants the usual save, undefined when they cancel. */
const offer = ({ now }: SaleBill, total: number) =>
  ui.form<Received | 'normal'>({
    title: 'Shop Server is offline',
    icon: 'info',
    content: html`<p>Invoices can't be saved right now. Save this bill as an <b>Offline Sales Order</b> — it becomes a real invoice when the Shop Server is back.</p>
      <p><b>${now.party!.cus_name}</b> · ${now.lines.length} item(s) · <b>₹${money(total)}</b></p>
      <div class="offline-received"><label>Cash received<input class="form-control amount" id="offlineCash" inputmode="decimal" autocomplete="off" data-inr-amt data-allow-blank></label>
        <label>Bank received<input class="form-control amount" id="offlineBank" inputmode="decimal" autocomplete="off" data-inr-amt data-allow-blank></label></div>
      <p class="bad" id="offlineWhyNot" role="alert"></p>
      <small class="muted">Only noted on the order — the payment is entered when it is converted to an invoice.</small>`,
    yes: 'Save as Sales Order',
    other: 'Try normal save',
    no: 'Cancel',
    read(popup, pressed) {
      if (pressed) return 'normal'
      const money = received(popup)
      const why = whyNot(money, total)
      the('#offlineWhyNot', popup).textContent = why || ''
      return why ? false : money
    },
  })

/** False when something of the bill must be corrected first, as before every save. The user has then read what. */
async function isRight(bill: SaleBill) {
  try {
    if (bill.view === ownView && the<HTMLInputElement>(ownView.party).value.trim() === '')
      throw new NotYet('Select a customer', 'Please select the customer first.', ownView.party)
    needSavable(bill as never)
    await bill.beforeSave.run(bill.side.record(bill))
  } catch (error) {
    if (error instanceof NotYet) {
      await tellNotYet(error)
      return false
    }
    console.error(error) // what can't be read now is checked again before the order becomes an invoice
  }
  return true
}

/** Prints the order for the customer. The user is asked again until that works or isn't wanted. */
async function print(bill: SaleBill, { so_no }: OfflineOrder) {
  const none = { irn: '', ackNo: '', ackDate: '', ewbNo: '', ewbDate: '' }
  const paper: Partial<InvoiceData> = { ...none, docType: 'OFFLINE_SO', invoiceNo: so_no, pending_amount: 0 }
  for (;;) {
    const reply = await printOpen(bill, { ...paper }).catch((error: Error) => ({ success: false, error: error.message }))
    if (reply?.success) return
    const text = 'The order is kept on this PC all the same.'
    if (!(await ui.ask({ title: `${so_no} was not printed`, text, yes: 'Print again', no: 'Done', icon: 'warning' }))) return
  }
}

/**
 * Offers to keep the bill on this PC while the Shop Server is offline. Returns true when the bill was kept, and opens a fresh page. Returns false when it
 * wasn't kept, and "normal" when the user wants to try the usual save.
 */
export async function keepOrder(bill: SaleBill): Promise<'normal' | boolean> {
  await waitForLines(bill as never)
  if (!(await isRight(bill))) return false
  if (await ask('isBillBegun', bill.draft)) {
    await ui.alert(
      'Shop Server is offline',
      'Something of this bill may have been saved already. "Not finished yet" completes it when the Shop Server is back.',
    )
    return false
  }
  const kept = await ask('getOfflineSoList')
  if (!kept.success) {
    await ui.alert('Could not save', kept.message || 'Please try again.', 'error')
    return false
  }
  const before = keptBefore(bill.now.origins, kept.data)
  if (before) {
    const text = `It waits as ${before.so_no}, ₹${money(before.totals.grand_total)}, until the Shop Server is back. Only one of the two can become an invoice.`
    if (!(await ui.ask({ title: 'This sale is kept already', text, yes: 'Keep it again', no: 'Back', loses: true, startsOnNo: true }))) return false
  }
  const total = bill.totals().rounded
  const paid = await offer(bill, total)
  if (!paid || paid === 'normal') return paid ?? false
  const reply = await ui.busy('Saving…', () => ask('saveOfflineSo', { order: keptBill(bill.now, total, paid), draft: bill.draft }))
  if (!reply.success) {
    await ui.alert('Could not save', reply.message || 'Please try again.', 'error')
    return false
  }
  const { data } = reply
  bill.close()
  const text = html`<b>${data.so_no}</b><br>It will be turned into an invoice when the Shop Server is back (Offline Orders).`
  const wantsPaper = await ui.ask({ title: 'Saved as Offline Sales Order', text, yes: '🖨 Print Sales Order', no: 'Done', icon: 'success' })
  if (wantsPaper) await unbroken(print(bill, data))
  void bill.renew()
  return true
}
