// Works out what a list shows: its records after search, filter, sort and closed groups, with their numbers and sums.
import { type Column, cellAmount, rowText } from './columns.ts'
import { roundQuantity } from './inr.ts'
import { type Entry, isLine, narrowed, pageStarts, recordsOf, type Sort, sorted, unfolded } from './list-lines.ts'
import { nameSearch } from './names.ts'

/** What the user wants to see of a list. */
export interface Wanted<Row> {
  entries: readonly Entry<Row>[]
  columns: readonly Column<Row>[]
  /** The text that is searched for. */
  query?: string
  /** True for records that match the filter. */
  stays?: (row: Row) => boolean
  sort?: Sort
  /** The keys of the groups that are open. */
  opened?: ReadonlySet<string>
}

export interface ListView<Row> {
  /** All records, whatever is searched for. */
  records: readonly Row[]
  /** Returns those that the search leaves, whatever the filter. Only the filter asks for them, so they are gathered then, and not at each key. */
  searched: () => readonly Row[]
  /** The entries that search, filter and sort leave, with the lines between them. */
  found: readonly Entry<Row>[]
  /** Those of them that aren't in closed groups. */
  visible: readonly Entry<Row>[]
  /** The places in `visible` with which the pages begin. */
  pageStarts: readonly number[]
  isOpen: (key: string) => boolean
  /** True when the list has groups that fold. */
  folds: boolean
  /** The number that the entry at a place of `visible` shows under "#". */
  numberAt: (place: number) => number
  /** How many records are found; `sums` are theirs, by column. */
  count: number
  sums: Record<string, number>
}

interface Ways<Row> {
  /** True for records that are listed, but not summed. */
  isUnsummed?: (row: Row) => unknown
  /** The text that a search looks through, when that isn't what the columns show. */
  words?: (row: Row) => string
  /** The name that is also found by its initials. */
  name?: (row: Row) => string
  /** Orders and groups what a search has found; it gets the best matches first. Without it, or when it returns undefined, groups stay as they are. */
  regrouped?: (found: readonly Row[]) => readonly Entry<Row>[] | undefined
  /** How many records a page has, where it isn't 20. */
  perPage?: number
  /** True when a search leaves closed groups closed. Otherwise it opens all groups. */
  searchFolds?: true
  /** True for records that are found, but hidden: those of a category that the page itself folds. */
  hides?: (row: Row) => boolean
}

/** Returns `work` so that it runs only when its arguments have changed, and else gives the last result. */
function step<Given extends unknown[], Result>(work: (...given: Given) => Result) {
  let last: { given: Given; result: Result } | undefined
  return (...given: Given) => {
    if (!last || given.some((value, at) => value !== last!.given[at])) last = { given, result: work(...given) }
    return last.result
  }
}

/**
 * Returns a function that works out what a list shows: the visible rows, their numbers, and the sums. Use one such function for all changes of a list: then
 * each change is fast. `words`: the text that is searched. `name`: the name that is also found by its initials.
 */
export function listView<Row>({ isUnsummed = () => false, words, name = () => '', regrouped, perPage, searchFolds, hides }: Ways<Row>) {
  const all = step(recordsOf<Row>)
  const recordsSearched = step(recordsOf<Row>)
  const finder = step((records: readonly Row[], columns: readonly Column<Row>[]) => nameSearch(records, name, words ?? (row => rowText(columns, row))))
  const searched = step((entries: readonly Entry<Row>[], columns: readonly Column<Row>[], query: string) => {
    if (!query) return entries
    const records = all(entries)
    const hits = finder(records, columns)(query)
    const anew = hits.length > 0 && regrouped?.(hits)
    if (anew || records.length === entries.length) return anew || hits
    const found = new Set(hits)
    return narrowed(entries, row => found.has(row)) // in groups, what is found by initials stays with its group
  })
  let before = { of: [] as readonly Entry<Row>[], left: [] as readonly Entry<Row>[] }
  const left = step((searched: readonly Entry<Row>[], stays: Wanted<Row>['stays'], of: readonly Entry<Row>[]) => {
    const left = stays ? narrowed(searched, stays) : searched
    // One more letter of a name often leaves the same rows.
    const isSame = of === before.of && left.length === before.left.length && left.every((entry, at) => entry === before.left[at])
    if (!isSame) before = { of, left }
    return before.left
  })
  const summed = step((entries: readonly Entry<Row>[], columns: readonly Column<Row>[], whole: readonly Entry<Row>[]) => {
    const summing = columns.filter(({ sum }) => sum)
    const sums = Object.fromEntries(summing.map(({ name }) => [name, 0]))
    const records = entries === whole ? all(whole) : recordsOf(entries)
    const added = summing.filter(({ sumOf }) => !sumOf)
    if (added.length > 0) for (const row of records) if (!isUnsummed(row)) for (const column of added) sums[column.name]! += cellAmount(column, row)
    for (const { name, kind } of added) if (kind === 'count') sums[name] = roundQuantity(sums[name]!) // 0.1 + 0.2 is 0.30000000000000004
    for (const { name, sumOf } of summing) if (sumOf) sums[name] = sumOf(records.filter(row => !isUnsummed(row)))
    return { count: records.length, sums, folds: entries.some(entry => isLine(entry) && entry.key !== undefined) }
  })
  const ordered = step((entries: readonly Entry<Row>[], by: Column<Row> | undefined, down: boolean) => (by ? sorted(entries, by, down) : entries))
  const open = step((entries: readonly Entry<Row>[], opened: ReadonlySet<string> | undefined, isWhole: boolean) => {
    const isOpen = (key: string) => isWhole || opened?.has(key) === true
    const unclosed = unfolded(entries, isOpen)
    const isShown = (entry: Entry<Row>) => isLine(entry) || !hides?.(entry)
    const visible = hides ? unclosed.filter(isShown) : unclosed
    let last = 0
    // Groups count for themselves.
    const counted = unclosed.some(isLine) ? unclosed.map(entry => (isLine(entry) ? (last = entry.key === undefined ? last : 0) : ++last)) : undefined
    const numbers = hides ? counted?.filter((_, place) => isShown(unclosed[place]!)) : counted
    return { isOpen, visible, pageStarts: pageStarts(visible, perPage), numberAt: (place: number) => (numbers ? numbers[place]! : place + 1) }
  })

  return ({ entries, columns, query = '', stays, sort, opened }: Wanted<Row>): ListView<Row> => {
    const hits = searched(entries, columns, query)
    const rows = left(hits, stays, entries)
    const found = ordered(rows, sort && columns.find(({ name }) => name === sort.column), sort?.down ?? false)
    const isWhole = stays !== undefined || (query !== '' && !searchFolds) // what is looked for shows in every group
    return { records: all(entries), searched: () => recordsSearched(hits), found, ...summed(rows, columns, entries), ...open(found, opened, isWhole) }
  }
}
