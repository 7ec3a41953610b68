// The choice of the order's customer. Without a choice it is the walk-in customer.
import type { SaleBill } from '../../billing/page/sale.ts'
import { isWalkIn, phoneOf } from '../../masters/rules/party.ts'
import { comeFrom } from '../../toolkit/page/come-from.ts'
import { the } from '../../toolkit/page/dom.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { circle, firstLetter } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { follow } from '../../trade/page/follow.ts'
import { partyFinder } from '../../trade/page/party-finder.ts'
import { typeAlso } from './type-also.ts'

const MOST = 60

/**
 * Connects the button and the list with which the user chooses the order's customer. After each choice `toSearch` moves the cursor to the product search.
 * `need()` sets the walk-in customer if none is chosen, except on a held order.
 */
export function showCustomer(bill: SaleBill, { toSearch }: { toSearch: () => unknown }) {
  const button = the('#posCustomerBtn')
  const popover = the('#posCustomerPop')
  const search = the<HTMLInputElement>('#posCustomerSearch')
  const walkIn = [the('#posWalkinPhone'), the('#posWalkinName')]

  function draw() {
    const { party } = bill.now
    const phone = party && !isWalkIn(party) && phoneOf(party)
    the('span', button).innerHTML = html`<b>${party?.cus_name ?? 'Select Customer'}</b>${phone && html` <small class="muted">${phone}</small>`}`.text
    const hadCursor = walkIn.includes(document.activeElement as HTMLElement)
    for (const box of walkIn) box.hidden = !isWalkIn(party)
    if (hadCursor && !isWalkIn(party)) toSearch()
  }
  bill.whenChanged((now, before) => {
    if (now.party === before.party) return
    draw()
    if (before.party) comeFrom(button, { scale: 1.05 })
  })
  draw()
  follow(bill, '#posWalkinPhone', { read: now => now.contact.phone, type: typeAlso('#walkinPhone') })
  follow(bill, '#posWalkinName', { read: now => now.contact.name, type: typeAlso('#walkinName') })

  const find = partyFinder(bill)
  const list = suggest(search, {
    id: 'posCustomers',
    rows: typed => (typed.trim() ? find(typed) : bill.catalogue.customers),
    text: party => party.cus_name,
    line: party =>
      html`${circle(party.cus_name, firstLetter(party.cus_name))} <b>${party.cus_name}</b> <small class="muted">${phoneOf(party)}</small>${
        party.id === bill.now.party?.id && html` <i class="bi bi-check-lg good" title="Customer of this order"></i>`
      }`,
    key: party => party.id,
    most: MOST,
    nothing: 'No match',
    eager: true,
    best: 'offered',
    pick(party) {
      close()
      return bill.setParty(party)
    },
    escape: close,
  })
  function close() {
    const isHere = document.activeElement === search
    list.close()
    popover.hidden = true
    if (isHere) toSearch()
  }
  function open() {
    list.settle('')
    popover.hidden = false
    search.focus()
  }
  button.addEventListener('click', () => (popover.hidden ? open() : close()))

  return {
    open,
    close,
    get isOpen() {
      return !popover.hidden
    },
    /**
     * Sets the walk-in customer if none is chosen. True when the order can get dishes. A held order whose customer can't be found stays without one: the user
     * chooses him before it is billed.
     */
    async need() {
      if (bill.now.party || bill.now.origins.heldOrder) return true
      const walkIn = await bill.lookUp(() => bill.catalogue.customers.find(isWalkIn))
      if (walkIn && !bill.now.party) await bill.setParty(walkIn)
      return bill.now.party !== null
    },
  }
}
