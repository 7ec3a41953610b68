// Prints, shares and mails a saved order to a supplier, always as the server has it.
import { printOrderPaper, readForPaper, shareOrderPaper } from '../../print/page/order-copies.ts'
import { paperOfOrder } from '../../print/rules/order-page.ts'
import { noMailServer } from '../../print/rules/unsent.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'

/** Reads the order and makes its paper. Undefined when the order is gone; the user has read that then. */
async function read(poId: number) {
  const found = await readForPaper('purchase order', ask('poGet', { poId }))
  if (!found) return
  const { order, org, taxNames } = found
  const paper = paperOfOrder(order, org, taxNames, {
    title: 'PURCHASE ORDER',
    number: order.po_num,
    called: 'To (Supplier)',
    facts: [
      ['PO No:', order.po_num],
      ['PO Date:', order.po_date_str],
      ...(order.exp_date_str ? [['Expected Delivery:', order.exp_date_str] as [string, string]] : []),
    ],
    discount: order.discount_amt,
    note: ['Remarks / Terms:', order.remarks ?? ''],
  })
  return { order, paper }
}

/** Prints a saved order to a supplier. The user is told when the order can't be read. */
export async function printPo(id: number) {
  const found = await read(id)
  if (found) await printOrderPaper(found.paper)
}

/**
 * Copies the PDF of a saved order to the clipboard, so that the user can paste it into a chat with the supplier. `note`: the first line of the message that the
 * PDF is there.
 */
export async function sharePo(id: number, note?: string) {
  const found = await read(id)
  if (found) await shareOrderPaper(found.paper, note)
}

/** Lets the user save the PDF of a saved order to a supplier. */
export async function downloadPo(id: number) {
  const found = await read(id)
  if (!found) return
  const { success, filePath, canceled } = await ui.busy('Preparing PDF...', () => ask('poDownloadPdf', found.paper))
  if (success) ui.toast('PDF saved', 'success', filePath)
  else if (!canceled) await ui.alert('Error', 'Could not save the purchase order PDF.', 'error')
}

/** Mails a saved order to the supplier. Returns whether the order was `sent`, and a `message` for the user. */
export async function emailPo(id: number) {
  const found = await read(id)
  if (!found) return { sent: false, message: 'Purchase order not found' }
  const { order, paper } = found
  const sup_mail = order.cus_email?.trim()
  if (!sup_mail) return { sent: false, message: 'Supplier has no email id' }
  const mail = {
    order: paper,
    po_no: order.po_num,
    po_date: order.po_date_str,
    exp_date: order.exp_date_str ?? '',
    amount: String(order.grand_tot_amt || 0),
    sup_mail,
    sup_name: order.cus_name,
  }
  const { success, message } = await ui.busy(`Emailing ${sup_mail}...`, () => ask('poMailPdf', mail))
  if (message === noMailServer) return { sent: false, message }
  return success ? { sent: true, message: `Emailed to ${sup_mail}` } : { sent: false, message: ['Email not sent', message].filter(Boolean).join(': ') }
}
