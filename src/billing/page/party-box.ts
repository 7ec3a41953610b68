// Who buys: the search box, the party's card, and the contact boxes of a walk-in customer.
import type { Party } from '../../masters/operations.ts'
import { isWalkIn } from '../../masters/rules/party.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { nameMatch, nameSort } from '../../toolkit/rules/names.ts'
import type { Bill } from './bill.ts'
import { follow } from './follow.ts'

export const partyBox = html`<div class="bill-party">
  <div class="party-search"><label for="customerSearch">Customer</label><input class="form-control" id="customerSearch" autocomplete="off" placeholder="Name, initials or phone"></div>
  <div class="walkin" id="walkinContactFields" hidden>
    <div><label for="walkinPhone">Phone</label><input class="form-control" id="walkinPhone" autocomplete="off"></div>
    <div><label for="walkinName">Name</label><input class="form-control" id="walkinName" autocomplete="off"></div>
    <div><label for="walkinAddr">Address</label><input class="form-control" id="walkinAddr" autocomplete="off"></div>
  </div>
  <div class="party-card" id="customerDetails"></div></div>`

export function showPartyBox(bill: Bill, { picked }: { picked: () => void }) {
  const box = the<HTMLInputElement>('#customerSearch')
  const card = the('#customerDetails')
  const walkIn = the('#walkinContactFields')

  const list = suggest(box, {
    id: 'customerDropdown',
    rows: typed => {
      const fits = ({ cus_name, cus_phone }: Party) => nameMatch(cus_name, typed) || (cus_phone ?? '').includes(typed)
      return nameSort(bill.catalogue.customers.filter(fits), party => party.cus_name, typed)
    },
    text: party => party.cus_name,
    key: party => party.id,
    nothing: 'No match',
    wrap: true,
    pick: async party => {
      await bill.setParty(party)
      picked()
    },
  })

  async function showCard(party: Party) {
    const say = (content: Markup) => {
      if (bill.now.party === party) card.innerHTML = content.text // a slow answer for an earlier pick comes too late
    }
    try {
      const details = await ask('getCustomerDetails', { customerId: party.id })
      say(
        details
          ? html`${[details.cus_phone, details.gst_number, details.cus_address].filter(Boolean).join(' · ') || '-'}`
          : html`<span class="bad">No details found</span>`,
      )
    } catch (error) {
      console.error(error)
      say(html`<span class="bad">Error loading details</span>`)
    }
  }

  for (const [selector, field] of Object.entries({ '#walkinPhone': 'phone', '#walkinName': 'name', '#walkinAddr': 'address' } as const)) {
    follow(bill, selector, { read: now => now.contact[field], type: typed => ({ contact: { ...bill.now.contact, [field]: typed } }) })
  }

  bill.partyChanged.on(party => {
    list.close()
    list.settle(party.cus_name)
    const unnamed = isWalkIn(party)
    walkIn.hidden = !unnamed
    card.hidden = unnamed
    void showCard(party)
  })
}
