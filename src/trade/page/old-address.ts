import type { ScreenName } from '../../toolkit/rules/screens.ts'

/** Some pages had an address for each price mode. Links to them still lead there. */
export function forward(screen: ScreenName, mode: 0 | 1) {
  const query = new URLSearchParams(location.search)
  if (!query.has('gpm')) query.set('gpm', String(mode))
  location.replace(`/${screen}?${query}${location.hash}`)
}
