// Facts of the company that this PC keeps, so that a screen opens before the server has answered. Whoever opens another company's books forgets them.
import { forgetReturn } from './return-trip.ts'

const START = 'known.'
export const known = {
  read: (name: string) => localStorage.getItem(START + name),
  keep: (name: string, facts: string) => localStorage.setItem(START + name, facts),
}

/** Nothing of the former company shows or works on. */
export function forgetCompany() {
  sessionStorage.clear()
  forgetReturn()
  for (const name of Object.keys(localStorage)) if (name.startsWith(START)) localStorage.removeItem(name)
}
