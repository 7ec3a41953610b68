// Checks what a newly registered company must enter about itself and its banks before it can bill.
import { ifsc } from '../../toolkit/rules/fields.ts'
import type { Organisation, OrgBank } from '../operations.ts'

/** A message for the user, and the box that it is about. */
export interface Wrong<Name> {
  text: string
  field: Name
}
type Named = keyof Organisation

/** The boxes that must be filled, in the order of the messages. */
const needed: [field: Named, label: string][] = [
  ['org_name', 'Organisation Name'],
  ['org_addr', 'Address'],
  ['org_city', 'City'],
  ['org_pin', 'Pincode'],
  ['org_phone', 'Phone'],
  ['org_email', 'Email'],
  ['comp_inv', 'Company Invoice Prefix'],
  ['ownership_type', 'Ownership Type'],
  ['org_type', 'Business Type'],
]
export const neededFields: ReadonlyMap<Named, string> = new Map(needed)

/** The forms that entries must have. Only fields that may be empty allow an empty text. */
const forms: [field: Named, form: RegExp, text: string][] = [
  ['org_pin', /^\d{6}$/, 'Pincode must be 6 digits'],
  ['org_phone', /^\d{10}$/, 'Phone must be 10 digits'],
  ['org_email', /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/, 'Enter a valid email'],
  ['org_gst', /^(\d{2}[0-9A-Z]{13})?$/, 'GST Number must be 15 characters'],
  ['org_pan', /^([A-Z]{5}\d{4}[A-Z])?$/, 'Enter a valid PAN (e.g. ABCDE1234F)'],
]

/** Returns the first missing or wrong `field` of an organisation, with the message in `text`. Undefined when the organisation can be saved. */
export function organisationFault(org: Organisation): Wrong<Named> | undefined {
  const text = (field: Named) => String(org[field] ?? '')
  for (const [field, label] of needed) if (!text(field)) return { text: `Please enter ${label}`, field }
  const wrong = forms.find(([field, form]) => !form.test(text(field)))
  return wrong && { text: wrong[2], field: wrong[0] }
}

/** Proposes the prefix of bill numbers from the company's name: "Blue Lotus Tea & Co" → "BLTC". */
export const prefixOf = (name: string) =>
  name
    .split(/\s+/)
    .map(word => word[0] ?? '')
    .join('')
    .replace(/[^A-Za-z0-9]/g, '')
    .slice(0, 4)
    .toUpperCase()

const ofBank: (keyof OrgBank)[] = ['org_acc_type', 'org_bank_name', 'org_acc_no', 'org_bank_branch_name', 'org_bank_ifsc']

/** True when the user has entered something about a bank. The holder's name doesn't count, for it is filled in already. */
export const isEntered = (bank: OrgBank) => [...ofBank, 'upi_id_bank' as const].some(field => bank[field])

/** Returns a message when something in a bank account is missing or wrong, else undefined. */
export function bankFault(bank: OrgBank) {
  if (!bank.org_account_name || ofBank.some(field => !bank[field])) return 'Please fill all required bank fields (or remove that bank)'
  return ifsc.complete(bank.org_bank_ifsc) ? undefined : ifsc.message
}
