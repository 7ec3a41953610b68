import type { ScreenName } from '../../toolkit/rules/screens.ts'

/** Leads an old address to its screen: some pages had one for each price mode, and links to them are still there. `mode`, 1: prices contain GST. */
export function forward(screen: ScreenName, mode: 0 | 1) {
  const query = new URLSearchParams(location.search)
  if (!query.has('gpm')) query.set('gpm', String(mode))
  location.replace(`/${screen}?${query}${location.hash}`)
}
