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
