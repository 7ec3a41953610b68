// The versions of a record: what each holds, and what became of it in the next.

/** Labels with what stood there, as people read it. Each line of a record is one: "Item: Pen". */
export type Particulars = [label: string, value: string][]

const item = 'Item: '

/** What differs, in words: "Pen added", "Discount: 5 → —". */
export function changesBetween(older: Particulars, newer: Particulars) {
  const [before, after] = [new Map(older), new Map(newer)]
  return [...new Set([...before.keys(), ...after.keys()])].flatMap(label => {
    const [was, is] = [before.get(label), after.get(label)]
    if (was === is) return []
    const isItem = label.startsWith(item)
    const name = isItem ? label.slice(item.length) : label
    if (was === undefined) return `${name} ${isItem ? 'added' : 'set'}`
    if (is === undefined) return `${name} ${isItem ? 'removed' : 'cleared'}`
    return isItem ? `${name} changed` : `${name}: ${was || '—'} → ${is || '—'}`
  })
}

export interface Pair {
  label: string
  was?: string
  is?: string
}

/** Both versions side by side, in the order of the newer one; what only the older one had stands where it stood. */
export function sideBySide(older: Particulars, newer: Particulars): Pair[] {
  const [before, after] = [new Map(older), new Map(newer)]
  const labels = [...after.keys()]
  let place = -1
  for (const label of before.keys()) {
    const own = labels.indexOf(label)
    if (own >= 0) place = own
    else labels.splice(++place, 0, label)
  }
  return labels.map(label => ({ label, was: before.get(label), is: after.get(label) }))
}

/** The first few, and how many more there are. */
export const inShort = (changes: readonly string[]) =>
  changes.length === 0 ? 'No changes' : [...changes.slice(0, 4), ...(changes.length > 4 ? [`+${changes.length - 4} more`] : [])].join(' · ')

/** Places of two versions; -1: the newer one is the first, and nothing stands beside it. */
export type VersionPair = [older: number, newer: number]

/** The next pair with the same distance; nothing where there is none. */
export function movedPair([older, newer]: VersionPair, by: number, count: number): VersionPair | undefined {
  const moved: VersionPair = [older + by, newer + by]
  const isPair = moved[0] >= 0 || (moved[0] === -1 && moved[1] === 0)
  return isPair && moved[1] < count ? moved : undefined
}
