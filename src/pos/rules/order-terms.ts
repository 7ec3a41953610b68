// An order's terms are what a cashier enters beside its dishes: customer, note, discount, and whether prices include GST. When another counter has changed the
// order, its version gets the terms that were entered here.
import { isWalkIn } from '../../masters/rules/party.ts'
import type { HeldOrder, OnBill } from './held-order.ts'

/** These fields are named and filled as in a held order, but `discount` is 0 when the discount was typed in percent. */
export type Terms = Partial<
  Pick<HeldOrder, 'customerId' | 'walkinName' | 'walkinPhone' | 'walkinAddr' | 'note' | 'gstMode' | 'discount' | 'discountPercent' | 'discountReason'>
>

/** Returns the terms that are on the bill now. `discountPercent`: the discount, if it was typed in percent. */
export const termsOf = (
  {
    party,
    contact,
    note,
    inclusive,
    overallDiscount,
    discountReason,
  }: Pick<OnBill, 'party' | 'contact' | 'note' | 'inclusive' | 'overallDiscount' | 'discountReason'>,
  discountPercent = 0,
): Terms => ({
  customerId: party && Number(party.id),
  walkinName: contact.name,
  walkinPhone: contact.phone,
  walkinAddr: contact.address,
  note,
  gstMode: inclusive ? 1 : 0,
  discount: discountPercent ? 0 : overallDiscount,
  discountPercent,
  discountReason,
})

/** Fields in one row belong together: when one of them is changed, all of them count as changed. */
const together: (keyof Terms)[][] = [
  ['customerId'],
  ['walkinName'],
  ['walkinPhone'],
  ['walkinAddr'],
  ['note'],
  ['gstMode'],
  ['discount', 'discountPercent', 'discountReason'],
]

/** Returns those terms that have changed since `before`. A version of an earlier Nivra lacks some terms, which then count as unchanged. */
export function termsSince(before: Terms | undefined, now: Terms): Terms {
  const changed = together.filter(fields => fields.some(field => before?.[field] !== undefined && before[field] !== now[field]))
  return Object.fromEntries(changed.flat().map(field => [field, now[field]]))
}

/** Returns the fields of a bill that change with these terms. Customer, price mode and a discount in percent are left to the caller. */
export const withTerms = (
  { party, contact, note, overallDiscount, discountReason }: Pick<OnBill, 'party' | 'contact' | 'note' | 'overallDiscount' | 'discountReason'>,
  terms: Terms,
) => ({
  contact: isWalkIn(party)
    ? { name: terms.walkinName ?? contact.name, phone: terms.walkinPhone ?? contact.phone, address: terms.walkinAddr ?? contact.address }
    : contact,
  note: terms.note ?? note,
  overallDiscount: terms.discount ?? overallDiscount,
  discountReason: terms.discountReason ?? discountReason,
})
