// The shop's own words: with them the service writes names as the shop does.
import type { Party, Product } from '../../masters/operations.ts'
import { isWalkIn } from '../../masters/rules/party.ts'

interface Shop {
  party: Party | null
  lines: readonly Pick<Product, 'prod_name'>[]
  products: readonly Pick<Product, 'id' | 'prod_name'>[]
  customers: readonly Party[]
  /** How often each was used, by its id. */
  uses: Partial<Record<'customer' | 'product', Record<string, number> | null>>
}

const longest = 1500
const mostCustomers = 25
const general = [
  'Indian shop billing counter. Mixed languages (English, Hindi, Kannada, Tamil, Telugu, Malayalam…). Write numbers as digits (two plates = 2 plates).',
  'Words: customer, walk-in, add, quantity, qty, price, MRP, discount, percent, rupees, free, remove, undo, generate invoice, cash, UPI, credit, save, print, share.',
]

/** The most used first; the others as they stand in the list. Of 100,000 only some were ever used. */
function byUse<Item extends { id: string | number }>(items: readonly Item[], counts: Record<string, number> | null | undefined) {
  const uses = counts ?? {}
  const used = items.filter(({ id }) => (uses[id] ?? 0) > 0).sort((a, b) => uses[b.id]! - uses[a.id]!)
  return function* () {
    yield* used
    for (const item of items) if (!uses[item.id]) yield item
  }
}

function productNames({ lines, products, uses }: Shop) {
  const taken = new Set<string>()
  let text = ''
  for (const list of [lines, byUse(products, uses.product)()])
    for (const { prod_name } of list) {
      const name = prod_name.trim()
      if (!name || taken.has(name.toLowerCase())) continue
      if (text.length + name.length > longest) return text
      taken.add(name.toLowerCase())
      text += `${text && ', '}${name}`
    }
  return text
}

/**
 * Returns a text with names of the shop's products and customers, the most used first. With this text, the service that hears spells names as the shop does.
 */
export function vocabulary(shop: Shop) {
  const { party, customers, uses } = shop
  const own: string[] = []
  for (const customer of byUse(customers, uses.customer)()) {
    if (own.length === mostCustomers) break
    if (!isWalkIn(customer)) own.push(customer.cus_name)
  }
  const products = productNames(shop)
  return [
    ...general,
    party && !isWalkIn(party) && `Customer: ${party.cus_name}.`,
    products && `Products: ${products}.`,
    own.length > 0 && `Customers: ${own.join(', ')}.`,
  ]
    .filter(Boolean)
    .join(' ')
}
