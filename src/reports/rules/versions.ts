// Compares the versions of a record.

/** The fields of a record as labels and values, as people read them. Each line of goods is a field too: "Item: Pen". */
export type Particulars = [label: string, value: string][]

const item = 'Item: '

/** Returns a text for each difference between two versions: "Pen added", "Discount: 5 → —". */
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

/** One field in two versions; undefined where the version doesn't have it. */
export interface Pair {
  label: string
  was?: string
  is?: string
}

/**
 * Returns a row for each field of two versions, in the order of the newer version. `was`: the older value. `is`: the newer value. A value is undefined where
 * the version lacks the field.
 */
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

/** Returns the first four changes in one line: "Pen added · Discount: 5 → 10 · … · +3 more"; "No changes" when there are none. */
export const inShort = (changes: readonly string[]) =>
  changes.length === 0 ? 'No changes' : [...changes.slice(0, 4), ...(changes.length > 4 ? [`+${changes.length - 4} more`] : [])].join(' · ')

/** The places of two versions in the list. `older` is -1 when `newer` is the first version, which has nothing to be compared with. */
export type VersionPair = [older: number, newer: number]

/**
 * Returns the next pair of versions to compare, or undefined when there is none. `by`: -1 for an older pair, 1 for a newer pair. `count`: how many versions the
 * record has.
 */
export function movedPair([older, newer]: VersionPair, by: number, count: number): VersionPair | undefined {
  const next = newer + by
  const first = next > 0 ? 0 : -1 // two versions that aren't neighbours come together at the first one
  return next >= 0 && next < count ? [Math.max(older + by, first), next] : undefined
}
