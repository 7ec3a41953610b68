// Who buys: the search box, the party's card with what is open between us, and the contact boxes of a walk-in customer.

import { customerType, showCustomerType } from '../../billing/page/customer-type.ts'
import type { Party } from '../../masters/operations.ts'
import { isWalkIn } from '../../masters/rules/party.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { nameMatch, nameSort } from '../../toolkit/rules/names.ts'
import type { PartyCard } from '../operations.ts'
import type { Bill } from './bill.ts'
import { follow } from './follow.ts'

export const partyBox = html`<div class="bill-party">
  <div class="party-search"><label for="customerSearch">Customer <kbd>Alt+C</kbd></label><input class="form-control" id="customerSearch" autocomplete="off" placeholder="Name, initials or phone"></div>
  <div class="party-card" id="customerDetails"></div>
  <div class="walkin" id="walkinContactFields" hidden>
    <div><label for="walkinPhone">Phone</label><input class="form-control" id="walkinPhone" inputmode="tel" autocomplete="off"></div>
    <div><label for="walkinName">Name</label><input class="form-control" id="walkinName" autocomplete="off"></div>
    <div class="wide"><label for="walkinAddr">Address</label><input class="form-control" id="walkinAddr" autocomplete="off"></div>
  </div>
  <div class="party-marks"><span id="partyMoney"></span>${customerType}</div></div>`

const card = ({ cus_phone, gst_number, cus_address }: PartyCard) => html`<div>${[cus_phone, gst_number].filter(Boolean).join(' · ') || '-'}</div>
  <div class="muted" title="${cus_address}">${cus_address}</div>`

export function showPartyBox(bill: Bill, { picked }: { picked: () => void }) {
  const box = the<HTMLInputElement>('#customerSearch')
  const details = the('#customerDetails')
  const money = the('#partyMoney')
  const walkIn = the('#walkinContactFields')

  function find(typed: string) {
    const fits = ({ cus_name, cus_phone }: Party) => nameMatch(cus_name, typed) || (cus_phone ?? '').includes(typed)
    return nameSort(bill.catalogue.customers.filter(fits), party => party.cus_name, typed)
  }
  const list = suggest(box, {
    id: 'customerDropdown',
    rows: typed => bill.lookUp(() => find(typed)),
    text: party => party.cus_name,
    line: party => html`${party.cus_name} <small class="muted">${[party.cus_phone, party.cus_city].filter(Boolean).join(' · ')}</small>`,
    key: party => party.id,
    nothing: 'No match',
    wrap: true,
    pick: async party => {
      picked()
      await bill.setParty(party)
    },
  })
  if (box.value) box.dispatchEvent(new Event('input')) // typed while the page was opening
  // The box always names the bill's customer: what was typed and not picked goes.
  box.addEventListener('blur', () => bill.now.party && list.settle(bill.now.party.cus_name))

  /** An answer for an earlier pick comes too late. */
  const isCurrent = (party: Party) => bill.now.party === party

  async function showCard(party: Party) {
    const say = (content: Markup) => isCurrent(party) && (details.innerHTML = content.text)
    try {
      const found = await must('getCustomerDetails', { customerId: party.id })
      say(found ? card(found) : html`<span class="bad">No details found</span>`)
    } catch (error) {
      console.error(error)
      say(html`<span class="bad">Error loading details</span>`)
    }
  }

  /** What the party owes on its other bills, and what it has paid in advance. */
  async function showMoney(party: Party) {
    const { savedId } = bill.now
    const [net, advances] = await Promise.all([
      ask('getCustomerPendingAmountSigned', savedId ? { cus_id: party.id, exclude_inv_id: savedId } : party.id),
      ask('getCustomerAdvancesForBilling', { cus_id: party.id, exclude_invoice_adv_id: savedId }),
    ])
    const paid = advances.reduce((sum, { rem_adv_amt }) => sum + Number(rem_adv_amt), 0)
    const owes = net.success ? net.final_credit + paid : 0
    if (!isCurrent(party)) return
    money.innerHTML = html`${owes > 0.004 && html`<span class="badge-soft warn">Owes ₹ ${owes.toFixed(2)}</span>`}
      ${paid > 0.004 && html`<span class="badge-soft">Advance ₹ ${paid.toFixed(2)}</span>`}`.text
  }

  bill.partyChanged.on(party => {
    list.close()
    list.settle(party.cus_name)
    details.textContent = money.textContent = ''
    const unnamed = isWalkIn(party)
    walkIn.hidden = !unnamed
    details.hidden = unnamed
    if (unnamed) return
    void showCard(party)
    void showMoney(party)
  })
  for (const [selector, field] of Object.entries({ '#walkinPhone': 'phone', '#walkinName': 'name', '#walkinAddr': 'address' } as const)) {
    follow(bill, selector, { read: now => now.contact[field], type: typed => ({ contact: { ...bill.now.contact, [field]: typed } }) })
  }
  showCustomerType(bill)
}
