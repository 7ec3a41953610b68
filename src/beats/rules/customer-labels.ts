// The texts by which a report's customer is chosen.
import { phoneOf } from '../../masters/rules/party.ts'
import type { BeatCustomer } from '../operations.ts'

const joined = (...parts: string[]) => parts.filter(Boolean).join(' · ')
/** The texts for a customer, the shortest first. Only the last one is always his alone. */
const ways = [
  (customer: BeatCustomer) => joined(customer.cus_name, customer.cus_city, phoneOf(customer)),
  (customer: BeatCustomer) => joined(customer.cus_name, customer.cus_city, phoneOf(customer), customer.cus_addr),
  (customer: BeatCustomer) => joined(customer.cus_name, customer.cus_city, phoneOf(customer), customer.cus_addr, `No. ${customer.id}`),
]

/** Returns the customers, each with a `label` that names nobody else: "Raju Stores · Mysuru · 9845123401". Customers who share all that also get their address. */
export function withLabels(customers: readonly BeatCustomer[]) {
  const named = ways.map(way => {
    const counts = new Map<string, number>()
    for (const customer of customers)
      for (const text of new Set([way(customer), customer.cus_name].map(text => text.trim().toLowerCase()))) counts.set(text, (counts.get(text) ?? 0) + 1)
    return (customer: BeatCustomer) => counts.get(way(customer).trim().toLowerCase())
  })
  return customers.map(customer => ({ ...customer, label: (ways.find((_way, place) => named[place]!(customer) === 1) ?? ways.at(-1)!)(customer) }))
}
