// Facts about the company that this PC keeps, so that a screen opens before the server has answered. They are deleted before another company's books open.
import { forgetReturn } from './return-trip.ts'

const START = 'known.'
/** Facts under names of their own: what voice billing has learned of customers and products, and the day's last kitchen ticket. */
const named = ['voiceBillingAliases', 'voiceBillingFreq', 'nivra_pos_kot_seq']
export const known = {
  read: (name: string) => localStorage.getItem(START + name),
  /** Facts that don't fit into the browser's storage are left out. */
  keep(name: string, facts: string) {
    try {
      localStorage.setItem(START + name, facts)
    } catch {
      localStorage.removeItem(START + name) // else the old ones would stay
    }
  },
}

/** Keeps a text on this PC, whichever company's books are open. It is left out when the browser's storage is full: what the user does must go on. */
export function keepText(name: string, text: string) {
  try {
    localStorage.setItem(name, text)
  } catch {}
}

/** Deletes all that pages have kept on this PC about the company. */
export function forgetCompany() {
  sessionStorage.clear()
  forgetReturn()
  for (const name of Object.keys(localStorage)) if (name.startsWith(START) || named.includes(name)) localStorage.removeItem(name)
}
