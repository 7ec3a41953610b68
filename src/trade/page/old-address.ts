/** The Sales page had an address for each price mode. Links to them still lead there. */
export function forward(mode: 0 | 1) {
  const query = new URLSearchParams(location.search)
  if (!query.has('gpm')) query.set('gpm', String(mode))
  location.replace(`/billing?${query}${location.hash}`)
}
