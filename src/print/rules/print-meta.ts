// What layouts and mails read from a bill and its company.
import type { InvoiceData, PrintMeta } from './document.ts'

/** Some companies print on paper that has their name on it already. A school's receipts always carry its name. */
export function hideOrgDetailsForPrint(org: PrintMeta['org']): PrintMeta['org'] {
  if (Number(org.org_type) === 5) return { ...org, hide_org_print: 0 }
  if (Number(org.hide_org_print) !== 1) return org
  return { ...org, org_name: '', org_addr: '', org_city: '', org_pin: '', org_phone: '', org_email: '', org_logo: '' }
}

/** Whom a walk-in bill names, as far as it does. */
export function resolveWalkinAwareCustomerFields({ customer, walkin_name, walkin_phone, walkin_addr }: InvoiceData) {
  const isUnnamed = Number(customer.id) === 1000
  return {
    name: (isUnnamed && walkin_name) || customer.cus_name || '',
    phone: (isUnnamed && walkin_phone) || customer.cus_phone || '',
    addr: (isUnnamed && walkin_addr) || customer.cus_addr || '',
  }
}
