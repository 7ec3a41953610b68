// The texts by which a report's customer is chosen.
import { phoneOf } from '../../masters/rules/party.ts'
import { comparable } from '../../toolkit/rules/used-values.ts'
import type { BeatCustomer } from '../operations.ts'

const joined = (...parts: string[]) => parts.filter(Boolean).join(' · ')
const usual = (customer: BeatCustomer) => joined(customer.cus_name, customer.cus_city, phoneOf(customer))
const withAddress = (customer: BeatCustomer) => joined(usual(customer), customer.cus_addr)
/** The only text that is always a customer's alone. */
const withId = (customer: BeatCustomer) => joined(withAddress(customer), `No. ${customer.id}`)

/** Returns a function that tells whether the text that `way` gives a customer is neither the text nor the plain name of another one. */
function isAlone(way: typeof usual, customers: readonly BeatCustomer[]) {
  const counts = new Map<string, number>()
  for (const customer of customers)
    for (const text of new Set([way(customer), customer.cus_name].map(comparable))) counts.set(text, (counts.get(text) ?? 0) + 1)
  return (customer: BeatCustomer) => counts.get(comparable(way(customer))) === 1
}

/** Returns the customers, each with a `label` that names nobody else: "Raju Stores · Mysuru · 9845123401". Customers who share all that also get their address. */
export function withLabels(customers: readonly BeatCustomer[]) {
  const ways = [usual, withAddress].map(way => ({ way, fits: isAlone(way, customers) }))
  return customers.map(customer => ({ ...customer, label: (ways.find(({ fits }) => fits(customer))?.way ?? withId)(customer) }))
}
