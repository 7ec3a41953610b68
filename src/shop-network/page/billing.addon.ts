// While the company's Shop Server is away, the Sales page keeps its bills on this PC, and makes invoices of them once it is back.
import type { SaleBill } from '../../billing/page/sale.ts'
import { salesPage } from '../../billing/page/sales-page.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { atEnd } from '../../toolkit/page/lifetime.ts'
import { openForAddOn } from '../../toolkit/page/modals.ts'
import { followNotice, latestNotice } from '../../toolkit/page/notices.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { addBillAction } from '../../trade/page/bill-actions.ts'
import { namesDocument, openers } from '../../trade/page/open-saved.ts'
import { isAway, type OfflineOrder, receivedOn } from '../rules/offline-order.ts'
import { canBeKept, keepOrder } from './keep-order.ts'
import { loadOrder, receivedText } from './load-order.ts'
import { handOff, openOfflineOrders } from './offline-list.ts'
import './offline-orders.css'

let pending = ''
const converting = new WeakMap<object, OfflineOrder>()
async function load(bill: SaleBill) {
  const wanted = pending
  pending = ''
  if (!wanted) return
  await loadOrder(bill, wanted, order => {
    converting.set(bill, order)
    bill.change({})
  })
}

// This opener comes first: an order that it left in the store would be loaded onto a later bill.
openers.unshift({
  asked(address) {
    pending = sessionStorage.getItem(handOff) ?? ''
    sessionStorage.removeItem(handOff)
    return pending && !namesDocument(address) ? 1 : 0
  },
  previews: true,
  open: bill => load(bill as unknown as SaleBill),
})

salesPage.on(({ bill, payment }) => {
  publish({ __offlineSo: true, OfflineSO: { load: () => load(bill), open: () => openForAddOn('offlineOrdersModal', openOfflineOrders) } })

  let wantsNormal = false
  bill.wanted.on(async isWanted => {
    wantsNormal = false
    if (!isWanted || !isAway(latestNotice('shopServer')) || !canBeKept(bill)) return isWanted
    wantsNormal = (await keepOrder(bill)) === 'normal'
    return wantsNormal
  })
  bill.paused.on(async isSeenTo => isSeenTo || (!wantsNormal && canBeKept(bill) && (await keepOrder(bill)) !== 'normal'))

  // ---- what the user sees of it

  const chip = Object.assign(document.createElement('button'), { type: 'button', id: 'offlineSoChip', title: 'Offline Sales Orders', tabIndex: -1 })
  the('.bill-actions').before(chip)
  const button = addBillAction({ id: 'offlineOrdersBtn', label: 'Offline Orders', press: openOfflineOrders })
  button.dataset.always = ''
  chip.addEventListener('mousedown', event => event.preventDefault()) // the cursor stays in its box
  chip.addEventListener('click', () => void openOfflineOrders())

  let wasAway = false
  function draw() {
    const order = bill.now.savedId === null ? converting.get(bill) : undefined
    const server = latestNotice('shopServer')
    const isOffline = isAway(server)
    const waiting = latestNotice('offlineOrders') ?? 0
    const [tone, text] = order
      ? ['info', `Converting ${order.so_no} — generate the invoice as usual`]
      : isOffline
        ? ['warn', `Shop Server offline · new bills save as Sales Orders${waiting > 0 ? ` · ${waiting} waiting` : ''}`]
        : ['good', waiting > 0 ? `${waiting} Offline Sales Order${waiting > 1 ? 's' : ''} to convert` : '']
    chip.className = tone
    chip.textContent = `🧾 ${text}`
    chip.hidden = text === ''
    button.classList.toggle('idle', text === '')
    if (wasAway && server && !isOffline && waiting > 0 && !order)
      ui.toast(`Shop Server is back — ${waiting} Offline Sales Order(s) to convert`, 'success', '', 15_000, { label: 'Open', press: openOfflineOrders })
    wasAway = isOffline
  }
  bill.whenChanged(draw)
  followNotice('shopServer', draw)
  followNotice('offlineOrders', draw)
  // Elsewhere the cloud is asked once a minute. Here it must show without delay when the Shop Server is back.
  const asking = setInterval(() => latestNotice('shopServer') && void ask('remoteState', { fresh: true }), 20_000)
  atEnd(() => clearInterval(asking))

  // Shows what was received beside the boxes for the payment.
  payment.whenChanged((_now, place) => {
    const order = converting.get(bill)
    if (!order || receivedOn(order) === 0 || document.getElementById('offlineReceived')) return
    place.insertAdjacentHTML('afterend', html`<p id="offlineReceived">Received at the sale: ${receivedText(order.received)}</p>`.text)
  })
})
