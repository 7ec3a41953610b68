/**
 * Returns the `entry` of a form with what another PC has changed meanwhile in the fields that the user has left as they were. `before`: the record that was
 * opened in the form. `now`: the record as the server has it.
 */
export function withOthersChanges<Entry>(entry: Entry, before: object, now: object): Entry {
  const [was, is] = [before, now] as Record<string, unknown>[]
  const isLeft = (field: string, value: unknown) => field in is! && JSON.stringify(value ?? '') === JSON.stringify(was![field] ?? '')
  return Object.fromEntries(Object.entries(entry as object).map(([field, value]) => [field, isLeft(field, value) ? is![field] : value])) as Entry
}
