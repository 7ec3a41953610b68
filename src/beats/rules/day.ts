// The shops of a day's beat: their states, the search among them, and which comes next.
import { phoneOf } from '../../masters/rules/party.ts'
import { nameMatch } from '../../toolkit/rules/names.ts'
import type { RunCustomer } from '../operations.ts'

/** Returns the state of a shop: 0 no visit, 1 in progress, 2 visited, 3 not available. */
export const stateOf = ({ visit }: Pick<RunCustomer, 'visit'>) => visit?.visit_stat ?? 0

/** Returns the shops whose name, city or phone fits the typed text. `state`: only shops in this state, from 0 (no visit) to 3 (not available); null for any. */
export function shopsLike(customers: readonly RunCustomer[], typed: string, state: number | null) {
  const text = typed.trim().toLowerCase()
  const holds = (customer: RunCustomer) =>
    [customer.cus_name, customer.cus_city, phoneOf(customer)].join(' ').toLowerCase().includes(text) || nameMatch(customer.cus_name, text)
  return customers.filter(customer => (state === null || stateOf(customer) === state) && (!text || holds(customer)))
}

/**
 * Returns the next shop without a visit. The search begins behind the shop with the id `after`, and goes on from the start of the beat. Undefined when every
 * shop was visited.
 */
export function nextShop(customers: readonly RunCustomer[], after?: number) {
  const here = customers.findIndex(({ cus_id }) => cus_id === after) + 1
  return [...customers.slice(here), ...customers.slice(0, here)].find(({ visit }) => !visit)
}
