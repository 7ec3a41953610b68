// Shows the e-way bill of goods that the company fetches itself: below the purchase, and as a button after its payment.
import { savesBesidePortals } from '../../billing/page/at-portals.ts'
import { hasPortals, PurchaseEway } from '../../eway/page/documents.ts'
import { the } from '../../toolkit/page/dom.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Opened } from '../../trade/page/trade-page.ts'
import { purchaseAtPortal } from './at-portal.ts'

publish({ PurchaseEway })

/**
 * Shows the e-way bill of a purchase, and adds a button to the payment that makes an e-way bill. Asks before a correction, because the tax portal keeps the old
 * figures. Shows nothing unless the company makes e-way bills.
 */
export function showEway({ bill, payment, settings }: Opened) {
  the('.bill-actions').insertAdjacentHTML('afterbegin', html`<div class="me-auto" id="purEwayStatus"></div>`.text) // add-ons look for it
  if (!settings.e_way_bill_enabled) return
  const place = the('#purEwayStatus')
  const draw = () => void PurchaseEway.renderStatus(place, bill.now.savedId)
  bill.whenChanged(({ savedId }, before) => savedId !== before.savedId && draw())
  // A saved purchase that is still being read has no buttons yet: they would ask the user to save it first.
  if (bill.now.savedId !== null || !new URLSearchParams(location.search).has('edit')) draw()
  bill.wanted.on(async () => {
    const { savedId } = bill.now
    const held = savedId !== null && (await ui.busy('Saving…', () => purchaseAtPortal(savedId)).catch(() => undefined))
    return !held || savesBesidePortals(held)
  })
  payment!.offer({
    id: 'accEwayBtn',
    label: hasPortals ? '🚚 E-Way' : '🚚 Vehicle',
    key: 'Ctrl+W',
    next: ({ id }) => PurchaseEway.openVehicle(id, { isNew: true }),
  })
  the('#printInvoiceBtn').after(the('#accEwayBtn')) // both save the payment, and this one goes on to the e-way bill
}
