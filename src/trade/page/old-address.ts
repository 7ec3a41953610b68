import type { ScreenName } from '../../toolkit/rules/screens.ts'

/** Redirects an old address to `screen`, with all that the address says. `mode`: 1 when prices on the old page contain GST, 0 when they don't. */
export function redirectTo(screen: ScreenName, mode: 0 | 1) {
  const query = new URLSearchParams(location.search)
  if (!query.has('gpm')) query.set('gpm', String(mode))
  location.replace(`/${screen}?${query}${location.hash}`)
}
