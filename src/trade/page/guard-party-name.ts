// Keeps the name of the customer or supplier in its search box after the payment pop-up has closed: add-ons may empty the box.
import type { Party } from '../../masters/operations.ts'
import { enterValue, the } from '../../toolkit/page/dom.ts'
import { untilEnd } from '../../toolkit/page/lifetime.ts'
import { publish } from '../../toolkit/page/publish.ts'

/**
 * For 0.7 seconds, puts the party's name back into an emptied search box, and closes the box's list. Typed text stays. `getCustomer` returns the party at
 * each look.
 */
function guardSelectedCustomerField(inputId: string, dropdownId: string, getCustomer: () => Pick<Party, 'cus_name'> | null | undefined) {
  let looks = 0
  const timer = setInterval(() => {
    if (++looks === 7) clearInterval(timer)
    const [box, list, customer] = [document.getElementById(inputId), document.getElementById(dropdownId), getCustomer()]
    if (!customer || !(box instanceof HTMLInputElement) || box.value.trim()) return
    enterValue(box, customer.cus_name, { __filled: true }) // closes a list of Nivra's own
    if (!list?.isConnected) return
    list.hidden = true
    list.replaceChildren()
  }, 100)
}

/** Guards the search box of a bill or purchase each time its payment pop-up closes. Add-ons can ask for the same. */
export function guardPartyName(bill: { now: { party: Party | null } }) {
  publish({ guardSelectedCustomerField })
  const ended = untilEnd()
  const guard = () => guardSelectedCustomerField('customerSearch', 'customerDropdown', () => (ended.aborted ? null : bill.now.party))
  the('#accountingModal').addEventListener('hidden.bs.modal', guard, { signal: ended })
}
