// From one page to the next, in the same window; a panel over a page leads the whole window on, a framed page only back to its own beginning.
import type { ScreenName } from '../rules/screens.ts'
import { framedIn } from './framed.ts'

/** Pages that aren't built yet are not offered. */
export const isBuilt = (name: ScreenName) => document.body.dataset.built!.split(' ').includes(name)

export function go(name: ScreenName, query: Record<string, string | number> = {}) {
  const fields = new URLSearchParams(Object.entries(query).map(([field, value]) => [field, String(value)])).toString()
  const address = `/${name}${fields && `?${fields}`}`
  const start = framedIn()?.dataset.framed
  if (start) location.assign(name === document.body.dataset.screen ? address : start)
  else window.top!.location.assign(address)
}
