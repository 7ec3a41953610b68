const isSame = (one: unknown, other: unknown) => JSON.stringify(one ?? '') === JSON.stringify(other ?? '')

/**
 * Returns the `entry` of a form with what another PC has changed meanwhile in the fields that the user has left as they were. `before`: the record that was
 * opened in the form. `now`: the record as the server has it.
 */
export function withOthersChanges<Entry>(entry: Entry, before: object, now: object): Entry {
  const [was, is] = [before, now] as Record<string, unknown>[]
  const isTheirs = (field: string, value: unknown) => field in is! && isSame(value, was![field]) && !isSame(value, is![field])
  return Object.fromEntries(Object.entries(entry as object).map(([field, value]) => [field, isTheirs(field, value) ? is![field] : value])) as Entry
}

/** Returns rows by their keys. A further row with the same key, such as a fee that is charged twice, gets a key of its own. */
function byKey<Row>(rows: readonly Row[], keyOf: (row: Row) => unknown) {
  const found = new Map<string, Row>()
  for (const row of rows) {
    let key = String(keyOf(row))
    while (found.has(key)) key += ' again'
    found.set(key, row)
  }
  return found
}

interface Rows<Row> {
  typed: readonly Row[]
  before: readonly Row[]
  now: readonly Row[]
}
/**
 * Returns the rows to save of a list that is saved whole: the `typed` ones, with what another PC has added, changed or deleted meanwhile. `merge` makes one row of
 * a typed one and the same row as the server has it now. `empty` is a new row, before anybody has typed into it.
 */
export function withOthersRows<Row extends object>(
  { typed, before, now }: Rows<Row>,
  keyOf: (row: Row) => unknown,
  empty: Row,
  merge: (typed: Row, before: Row, now: Row) => Row = withOthersChanges,
): Row[] {
  const [mine, was, is] = [byKey(typed, keyOf), byKey(before, keyOf), byKey(now, keyOf)]
  const kept = [...mine].flatMap(([key, row]) => {
    const [old, other] = [was.get(key), is.get(key)]
    if (other) return merge(row, old ?? empty, other)
    return old && isSame(row, old) ? [] : row
  })
  return [...kept, ...[...is].flatMap(([key, row]) => (mine.has(key) || was.has(key) ? [] : row))]
}
