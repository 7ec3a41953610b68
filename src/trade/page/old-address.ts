import type { ScreenName } from '../../toolkit/rules/screens.ts'

/** Redirects an old address to `screen`, with the same fields in the address. `mode`: 1 when prices on the old page contain GST, else 0. */
export function redirectTo(screen: ScreenName, mode: 0 | 1) {
  const query = new URLSearchParams(location.search)
  if (!query.has('gpm')) query.set('gpm', String(mode))
  location.replace(`/${screen}?${query}${location.hash}`)
}
