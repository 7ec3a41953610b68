// Asks what to do when a walk-in customer pays more than the bill, for a walk-in customer has no account that could keep an advance. The bill moves to a new or
// a saved customer, and the rest becomes that customer's advance.
import type { SaleBill } from '../../billing/page/sale.ts'
import type { Party } from '../../masters/operations.ts'
import { isWalkIn, partyGstin, phoneOf, walkIn } from '../../masters/rules/party.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { pickOne } from '../../toolkit/page/pick-one.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { nameMatch, nameSort } from '../../toolkit/rules/names.ts'
import type { PaymentPopup } from '../../trade/page/payment-popup.ts'
import type { EnterParty } from '../../trade/page/trade-page.ts'
import './walk-in-guard.css'

const ways = [
  { value: 'create', title: 'Create New Customer', hint: 'Bill moves to the new customer · extra saved as advance' },
  { value: 'select', title: 'Select Existing Customer', hint: 'Bill moves to that customer · extra saved as advance' },
  { value: 'later', title: 'Not Now', hint: 'Go back and enter only the invoice amount' },
] as const

const choose = (extra: number) =>
  pickOne({
    title: "Walk-in can't keep an advance",
    text: html`Move this bill to a customer to keep the extra.<p class="extra-row" data-no-comma><span>Extra over invoice amount</span><b>₹${extra.toFixed(2)}</b></p>`,
    ways,
    no: '',
  })

/** Asks for a saved customer. Undefined when the user goes back. */
async function pick(bill: SaleBill) {
  const listed = await ask('getPartyList', 0)
  const parties = (listed.length > 0 ? listed : bill.catalogue.customers).filter(party => !isWalkIn(party))
  let picked: Party | undefined
  return ui.form<Party>({
    title: 'Select Existing Customer',
    content: html`<input class="form-control" id="walkinTarget" placeholder="Search by name or phone" autocomplete="off">`,
    opened(popup) {
      const box = the<HTMLInputElement>('#walkinTarget', popup)
      suggest(box, {
        rows() {
          const typed = box.value.trim() // also when the cursor comes back to it
          const fits = ({ cus_name, cus_phone }: Party) => nameMatch(cus_name, typed) || (cus_phone ?? '').includes(typed)
          return nameSort(parties.filter(fits), ({ cus_name }) => cus_name, typed)
        },
        text: ({ cus_name }) => cus_name,
        below: party => [phoneOf(party), partyGstin(party)].filter(Boolean).join(' · '),
        key: ({ id }) => id,
        most: 50,
        nothing: 'No customer found',
        best: 'offered',
        wrap: true,
        eager: true,
        escape: () => the('.swal2-cancel', popup).click(), // without the list there is nothing to do here
        pick(party) {
          picked = party
          box.dispatchEvent(new Event('change', { bubbles: true }))
          the('.swal2-confirm', popup).click()
        },
      }).toggle() // the cursor is in the box already
    },
    isReady: () => picked !== undefined,
    read: () => picked ?? false,
    no: 'Back',
  })
}

/**
 * From now on, asks the user what to do when a walk-in customer pays more than the bill. The user can move the saved bill to a new or saved customer. The extra
 * money becomes that customer's advance. `enterParty` opens the pop-up for a new customer.
 */
export function guardWalkIn(bill: SaleBill, payment: PaymentPopup, enterParty: EnterParty) {
  async function target(extra: number): Promise<Party | undefined> {
    for (;;) {
      const choice = await choose(extra)
      if (choice !== 'create' && choice !== 'select') return
      const { name, phone, address } = bill.now.contact
      const start = { cus_name: name.trim(), cus_phone: phone.trim(), cus_addr: address.trim() }
      const party = choice === 'select' ? await pick(bill) : (await enterParty(start))?.party
      if (party) return party
    }
  }

  /** Returns the customer to whom the bill has moved; undefined when it stays as it is. `id`: of the saved bill, 0 when there is none. */
  async function move(id: number, extra: number, select: (party: Party, how: { keepsLines: boolean }) => unknown = bill.setParty) {
    const party = await target(extra)
    if (!party) return
    if (id) {
      const { success, message } = await ui.busy('Saving…', () => ask('reassignWalkinInvoice', { inv_id: id, new_cus_id: party.id }))
      if (!success) {
        await ui.alert('Could not move the bill', message || 'Please try again.', 'error')
        return
      }
    }
    await select(party, { keepsLines: id > 0 }) // what is saved stays as it is
    bill.change({ found: '' }) // the saved bill was changed here, not on another PC
    return party
  }

  payment.whenOverpaid(({ id }, extra) => move(id, extra))
  publish({
    WalkinAdvanceGuard: {
      WALKIN_ID: walkIn,
      /** For add-ons of other makers. Returns true when the bill now belongs to a real customer. */
      async resolve({ extra, invId, selectCustomer }: { extra: number; invId?: number | string; selectCustomer?: (party: Party) => unknown }) {
        const isMoved = (await move(Number(invId) || 0, Number(extra), selectCustomer)) !== undefined
        if (!isMoved) the('#cashInput').focus() // to enter only the total of the bill
        return isMoved
      },
    },
  })
}
