// From one page to the next, in the same window; a panel over a page leads the whole window on.
import type { ScreenName } from '../rules/screens.ts'

/** Pages that aren't built yet are not offered. */
export const isBuilt = (name: ScreenName) => document.body.dataset.built!.split(' ').includes(name)

export function go(name: ScreenName, query: Record<string, string | number> = {}) {
  const fields = new URLSearchParams(Object.entries(query).map(([field, value]) => [field, String(value)])).toString()
  window.top!.location.assign(`/${name}${fields && `?${fields}`}`)
}
