// Lists the bills that this PC has kept, with what became of each, and converts a waiting one to its invoice.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { listPopup } from '../../toolkit/page/list-popup.ts'
import type { ListTable } from '../../toolkit/page/list-table.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal } from '../../toolkit/page/open-modal.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { leaveFor } from '../../toolkit/page/unsaved.ts'
import { dashedDay } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money, rupees } from '../../toolkit/rules/inr.ts'
import type { ListedOrder } from '../operations.ts'
import { alsoKeptAs, isAway, listedOrders, type OfflineOrder, receivedFor, receivedOn, waitingOf } from '../rules/offline-order.ts'

/** The key in sessionStorage that holds the order for a fresh bill. */
export const handOff = 'offlineSo.convert'

/**
 * Both questions in `mayConvert` spread this in. Only the one about a twin adds `loses` and
 * `startsOnNo`, as a second invoice for one sale does more harm than a wrong order.
 */
const convertText = { yes: 'Convert anyway', no: 'Back' }
const leaveText = {
  title: 'Leave without saving?',
  text: 'The bill on this page is not saved yet. If you convert the order now, what you entered will be lost.',
  yes: 'Yes, leave (Y)',
  no: 'No, stay (N)',
}

/**
 * `isBegun` counts only for an order that is neither converted nor cancelled. A converted order
 * without a number reads "Converted → invoice".
 */
const statusOf = ({ status, invoice_no, isBegun }: ListedOrder) =>
  status === 'converted' ? `Converted → ${invoice_no || 'invoice'}` : status === 'cancelled' ? 'Cancelled' : isBegun ? 'Being saved as an invoice' : 'Waiting'
/**
 * Keyed by `status` alone, so an order that is being saved as an invoice keeps the look of a
 * waiting one.
 */
const looks = { waiting: 'warn', converted: 'good', cancelled: 'off' }

/**
 * True when the conversion may go on. The twin is asked about first; after "Convert anyway" the
 * check for older orders still follows, so the user may have to answer twice.
 */
async function mayConvert(order: OfflineOrder, orders: readonly OfflineOrder[]) {
  const twin = alsoKeptAs(order, orders)
  if (twin) {
    const text = `${twin.so_no} was kept for the same sale, and has become invoice ${twin.invoice_no}. Another invoice would sell it twice.`
    if (!(await ui.ask({ title: 'This sale has its invoice', text, ...convertText, loses: true, startsOnNo: true }))) return false
  }
  // The comparison is strict, so the order never counts as older than itself. With two waiting
  // orders, converting the first one kept asks nothing, and converting the second one asks.
  if (!waitingOf(orders).some(({ created_at }) => created_at < order.created_at)) return true
  const text = 'Orders are best converted oldest first (stock and invoice numbers follow the sale order). Convert this one anyway?'
  return ui.ask({ title: 'An older order is still waiting', text, ...convertText })
}

/**
 * Opens the list of bills that this PC has kept. There the user can cancel a waiting bill. When the Shop Server is back, he can convert the bill to an invoice.
 */
export const openOfflineOrders = once(async () => {
  ui.stepOn()
  // `kept` only decides on which row the list begins; the rows come from `read` later. A reply
  // without `data` counts as null, as for a company without a Shop Server.
  const [{ data: server = null }, { data: kept }] = await ui.busy('Opening…', () => Promise.all([ask('remoteState', { fresh: true }), ask('getOfflineSoList')]))
  // Settled once at opening: a change of the Shop Server shows here only when the list is opened
  // again.
  const isReady = !isAway(server)
  // `orders` holds what `read` got last, and `mayConvert` compares against it. `list` is set in
  // `opened`, before the first read.
  let orders: ListedOrder[] = []
  let list: ListTable<ListedOrder>

  // Gets the rows anew and updates the sums above them. After a failed read the user is told, and
  // the list shows no rows.
  async function read() {
    const { success, data, message } = await ask('getOfflineSoList')
    if (!success) await ui.alert('Offline Sales Orders', message ?? 'They can’t be read.', 'error')
    orders = data
    const waiting = waitingOf(orders)
    const about = document.querySelector('#offlineWaiting')
    if (about) about.textContent = `Waiting: cash ₹${money(receivedFor(waiting, 'cash'))} · bank ₹${money(receivedFor(waiting, 'bank'))}`
    return listedOrders(orders)
  }

  // Reads the list again after a refusal too, so that the rows show what is really kept.
  async function cancel({ uuid, so_no }: ListedOrder) {
    const text = 'It will not become an invoice. Only if this sale did not happen.'
    if (!(await ui.ask({ title: `Cancel ${so_no}?`, text, yes: 'Yes, cancel it', no: 'No', loses: true, startsOnNo: true }))) return
    const reply = await ui.busy('Cancelling…', () => ask('updateOfflineSo', { uuid, patch: { status: 'cancelled' } }))
    if (!reply.success) await ui.alert('Could not cancel', reply.message, 'error')
    await list.read(read())
  }
  // Changes nothing on the order itself: it only hands the `uuid` to the Sales page, which loads
  // the order onto a fresh bill. Answering "Back" in `mayConvert` leaves the list open.
  async function convert(order: ListedOrder) {
    if (!(await mayConvert(order, orders))) return
    closeModal(the('#offlineOrdersModal'))
    // Stored in `leaving` and not before the call: if the user stays, a `uuid` left in the store
    // would be loaded onto a later bill.
    await leaveFor(new URL('/billing', location.href), leaveText, { leaving: () => sessionStorage.setItem(handOff, order.uuid) })
  }
  // A begun order is left out, since completing its save closes it and a second conversion could
  // sell it twice. Cancelling doesn't need `isReady`.
  const canConvert = ({ status, isBegun }: ListedOrder) => isReady && status === 'waiting' && !isBegun

  // `open` has no `when`, so its `act` tests `canConvert` itself. While the Shop Server is away,
  // `begins` is undefined.
  await listPopup<ListedOrder>({
    id: 'offlineOrdersModal',
    title: 'Offline Sales Orders',
    wide: true,
    about: html`<p>${
      isReady
        ? 'The Shop Server is online — convert each waiting order to an invoice (oldest first).'
        : 'The Shop Server is offline — orders can be converted once it is back.'
    } <b id="offlineWaiting"></b></p>`,
    open: { label: 'Convert', act: order => canConvert(order) && convert(order) },
    begins: kept.find(canConvert)?.uuid, // the oldest, which comes next
    list: {
      bodyId: 'offlineOrdersBody',
      // The same key as in `begins`, which finds its row by it.
      record: ({ uuid }) => uuid,
      ownCreated: true,
      number: false, // each has its own
      columns: [
        { name: 'so_no', head: 'SO No', wide: true },
        { name: 'sale_date', head: 'Date', kind: 'date', show: ({ sale_date }) => dashedDay(sale_date) },
        { name: 'customer', head: 'Customer', rest: true, show: ({ walkin, customer }) => walkin?.name || customer?.cus_name || '' },
        { name: 'totals', head: 'Amount', kind: 'amount', show: ({ totals }) => rupees(totals.grand_total) },
        { name: 'received', head: 'Received', kind: 'amount', value: receivedOn, show: order => (receivedOn(order) === 0 ? '-' : rupees(receivedOn(order))) },
        { name: 'status', head: 'Status', wide: true, show: order => html`<span class="badge-soft ${looks[order.status]}">${statusOf(order)}</span>` },
      ],
      empty: 'No Offline Sales Orders on this PC',
      actionsHead: '',
      actions: [
        { name: 'convert', label: 'Convert', key: 'ENTER', when: canConvert, act: convert },
        { name: 'cancel', label: 'Cancel', look: 'danger', when: ({ status, isBegun }) => status === 'waiting' && !isBegun, act: cancel },
      ],
    },
    entries: Promise.resolve([]),
    opened(made) {
      list = made
      void list.read(read())
    },
  })
})
