// What a company that has just registered itself must say of its organisation and its banks before it can bill.
import { ifsc } from '../../toolkit/rules/fields.ts'
import type { Organisation, OrgBank } from '../operations.ts'

export interface Wrong<Name> {
  text: string
  field: Name
}
type Named = keyof Organisation

/** In the order in which the user is told. */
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

/** An empty one passes: whether it is needed was asked before. */
const forms: [field: Named, form: RegExp, text: string][] = [
  ['org_pin', /^\d{6}$/, 'Pincode must be 6 digits'],
  ['org_phone', /^\d{10}$/, 'Phone must be 10 digits'],
  ['org_email', /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/, 'Enter a valid email'],
  ['org_gst', /^(\d{2}[0-9A-Z]{13})?$/, 'GST Number must be 15 characters'],
  ['org_pan', /^([A-Z]{5}\d{4}[A-Z])?$/, 'Enter a valid PAN (e.g. ABCDE1234F)'],
]

export function organisationFault(org: Organisation): Wrong<Named> | undefined {
  const text = (field: Named) => String(org[field] ?? '')
  for (const [field, label] of needed) if (!text(field)) return { text: `Please enter ${label}`, field }
  const wrong = forms.find(([field, form]) => !form.test(text(field)))
  return wrong && { text: wrong[2], field: wrong[0] }
}

/** What bills are numbered with until the company says otherwise: "Blue Lotus Tea & Co" → "BLTC". */
export const prefixOf = (name: string) =>
  name
    .split(/\s+/)
    .map(word => word[0] ?? '')
    .join('')
    .replace(/[^A-Za-z0-9]/g, '')
    .slice(0, 4)
    .toUpperCase()

const ofBank: (keyof OrgBank)[] = ['org_acc_type', 'org_bank_name', 'org_acc_no', 'org_bank_branch_name', 'org_bank_ifsc']

/** The holder's name is there before anybody types: alone it is no account. */
export const isEntered = (bank: OrgBank) => [...ofBank, 'upi_id_bank' as const].some(field => bank[field])

export function bankFault(bank: OrgBank) {
  if (!bank.org_account_name || ofBank.some(field => !bank[field])) return 'Please fill all required bank fields (or remove that bank)'
  return ifsc.complete(bank.org_bank_ifsc) ? undefined : ifsc.message
}
