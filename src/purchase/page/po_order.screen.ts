// The page for orders to suppliers. They are entered like purchases, but book nothing.
import { copyButtons, offerOrderCopies } from '../../print/page/order-copies.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { go } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { follow } from '../../trade/page/follow.ts'
import { openTradePage } from '../../trade/page/open-page.ts'
import { openers } from '../../trade/page/open-saved.ts'
import { needPartysName } from '../../trade/page/party-by-name.ts'
import { statusLooks, statusWords } from '../rules/purchase-order.ts'
import { orderLowStock } from './low-stock-order.ts'
import { convertPo, openPoList } from './order-list.ts'
import { emailPo, printPo, sharePo } from './order-paper.ts'
import { type PurchaseOrder, purchaseOrder } from './purchase-order.ts'
import './purchase-order.css'

openers.push({
  asked: address => address.get('from') === 'lowstock' && 1,
  previews: true,
  open: bill => orderLowStock(bill as unknown as PurchaseOrder),
})

await openTradePage(purchaseOrder, {
  besideParty: html`<div class="labelled"><label for="expDate">Expected delivery</label><input class="form-control" type="date" id="expDate"></div>`,
  actions: html`<span class="muted order-hint" id="poMailHint" hidden></span>
    <button type="button" class="btn btn-quiet" id="poListBtn" data-always>Orders <span class="key">ALT+L</span></button> <button type="button" class="btn btn-quiet" id="poNewBtn" data-always>New <span class="key">ALT+N</span></button>
    <span class="of-saved" hidden><button type="button" class="btn btn-quiet" id="poConvertBtn">Convert to purchase</button></span> ${copyButtons}`,
  start(bill, { send_email, secondary_discount_enabled }) {
    the('.page-head h1').insertAdjacentHTML('afterend', html`<span class="badge-soft" id="poStatusBadge" hidden></span>`.text)
    the('.bill-head').insertAdjacentHTML(
      'afterbegin',
      html`<div class="order-says" id="poLowStockBanner" hidden><i class="bi bi-box-seam"></i> <span id="poLowStockText"></span></div>`.text,
    )
    for (const box of document.querySelectorAll<HTMLElement>('.bill-notes > :is(.off, .why)')) box.hidden = !secondary_discount_enabled
    the('#totalTax').parentElement!.hidden = false
    Object.assign(the('[for=specialNote]'), { textContent: 'Remarks / terms', htmlFor: 'poRemarks' })
    the('#specialNote').id = 'poRemarks'
    needPartysName(bill)
    follow(bill, '#expDate', { read: ({ expected }) => expected, type: expected => ({ expected }) })

    let mails = false
    function showHint() {
      const { savedId, party } = bill.now
      const address = party?.id ? party.cus_email?.trim() : '' // without an id, the supplier's name is being changed
      const hint = the('#poMailHint')
      hint.hidden = savedId !== null || !mails || !address
      hint.innerHTML = html`<i class="bi bi-envelope"></i> PDF will be emailed to ${address} on save`.text
    }
    if (send_email)
      void ask('lettersIn').then(folder => {
        mails = folder === null
        showHint()
      })
    bill.whenChanged(({ savedId, status, party }, before) => {
      if (savedId === before.savedId && party === before.party) return
      const isSaved = savedId !== null
      the('#poStatusBadge').hidden = the('.of-saved').hidden = !isSaved
      the('#poStatusBadge').textContent = statusWords[status] ?? statusWords[0]!
      the('#poStatusBadge').className = `badge-soft ${statusLooks[status] ?? statusLooks[0]}`
      if (isSaved) the('#printInvoiceBtn').firstElementChild!.textContent = '🖨️ Update & Print'
      showHint()
    })

    const list = () => void openPoList(() => bill.now.savedId)
    the('#poListBtn').addEventListener('click', list)
    the('#poNewBtn').addEventListener('click', () => go('po_order'))
    the('#poConvertBtn').addEventListener('click', () => {
      const { savedId, status, purchaseId } = bill.now
      void convertPo({ id: savedId!, po_status: status, pur_id: purchaseId })
    })
    addKeys([
      { key: 'Alt+2', label: 'Expected delivery', group: 'This order', act: '#expDate' },
      { key: 'Alt+L', label: 'Orders', group: 'Go to', act: '#poListBtn' },
    ])

    offerOrderCopies(bill, {
      print: printPo,
      share: sharePo,
      async afterSave(id, wasSaved, number) {
        if (wasSaved || !send_email || !bill.now.party?.cus_email?.trim()) return ''
        const { sent, message } = await emailPo(id)
        ui.stepOn()
        ui.toast('Purchase Order Saved', sent ? 'success' : 'warning', html`PO No: <b>${number}</b><br><small>${message}</small>`, 2600)
        return message
      },
    })
  },
})
