// The contacts of earlier walk-in bills, the newest first.
import type { WalkinContact } from '../operations.ts'

export interface Contact {
  phone: string
  name: string
  addr: string
}

/** Returns the contacts with trimmed texts, without those that have neither phone nor name. */
export const contactsOf = (rows: readonly WalkinContact[]): Contact[] =>
  rows
    .map(({ phone, name, addr }) => ({ phone: (phone ?? '').trim(), name: (name ?? '').trim(), addr: (addr ?? '').trim() }))
    .filter(({ phone, name }) => phone || name)

const plain = (field: keyof Contact, text: string) => (field === 'phone' ? text : text.toLowerCase())

/**
 * Returns all contacts whose `field` contains the `typed` text. Pass the newest contacts first: when several have the same value there, only the first is
 * returned.
 */
export function offeredContacts(contacts: readonly Contact[], field: keyof Contact, typed: string) {
  const newest = new Map<string, Contact>()
  for (const contact of contacts) {
    const value = plain(field, contact[field])
    if (value !== '' && !newest.has(value) && value.includes(plain(field, typed.trim()))) newest.set(value, contact)
  }
  return [...newest.values()]
}

/** Returns the newest contact that has exactly this value in a field; undefined when there is none, or the value is empty. */
export const knownContact = (contacts: readonly Contact[], field: keyof Contact, value: string) =>
  contacts.find(contact => value.trim() !== '' && plain(field, contact[field]) === plain(field, value.trim()))
