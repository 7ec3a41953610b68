// Opens another page in the same window. From a panel it opens in the whole window; a framed page can't leave its frame, and only begins again.
import type { ScreenName } from '../rules/screens.ts'
import { framedIn } from './framed.ts'

/** False for pages that aren't built yet: they are not offered. */
export const isBuilt = (name: ScreenName) => document.body.dataset.built!.split(' ').includes(name)

/** Opens a screen, with these fields in its address. */
export function go(name: ScreenName, query: Record<string, string | number> = {}) {
  const fields = new URLSearchParams(Object.entries(query).map(([field, value]) => [field, String(value)])).toString()
  const address = `/${name}${fields && `?${fields}`}`
  const start = framedIn()?.dataset.framed
  if (start) location.assign(name === document.body.dataset.screen ? address : start)
  else window.top!.location.assign(address)
}
