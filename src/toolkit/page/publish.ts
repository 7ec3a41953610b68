/** Makes functions global on the page, under the names by which add-ons call them. Nivra's own code imports the module instead. */
export const publish = (names: Record<string, unknown>) => void Object.assign(window, names)

interface Listed<Row> {
  ready: () => Promise<boolean>
  rows: () => readonly Row[]
  whyOff: (row: Row) => string | false
}
/**
 * Returns `act` for add-ons, which name a row of the list by its id, perhaps while the list is still read. Rows that don't count, such as cancelled bills, are
 * left alone: they have no actions.
 */
export const byId =
  <Row extends { id: unknown }>(list: Listed<Row>, act: (row: Row) => unknown) =>
  async (id: number | string) => {
    await list.ready()
    const row = list.rows().find(row => row.id === Number(id))
    return row && !list.whyOff(row) ? act(row) : undefined
  }
/** Does the same for each document that the server has: `act` gets only the id, and no name, of one that the list doesn't show, such as one of other days. */
export const byAnyId =
  <Row extends { id: number; cus_name: string }>(list: Listed<Row>, act: (row: Row) => unknown) =>
  async (id: number | string) => {
    await list.ready()
    return list.rows().some(row => row.id === Number(id)) ? byId(list, act)(id) : act({ id: Number(id), cus_name: '' } as Row)
  }

/** Returns functions of a module under their own `names`, for `publish`. The module loads when an add-on first calls one of them. */
export const loadedLater = <Name extends string>(load: () => Promise<Record<NoInfer<Name>, (...asked: never[]) => unknown>>, names: Name[]) =>
  Object.fromEntries(names.map(name => [name, async (...asked: never[]) => (await load())[name](...asked)]))

/**
 * Puts variables on the window for other makers' add-ons, in place of earlier ones with the same names. Each has a function that returns its value, or a property
 * descriptor if add-ons may set it, too.
 */
export function publishLive(names: Record<string, PropertyDescriptor | (() => unknown)>) {
  for (const [name, live] of Object.entries(names))
    Object.defineProperty(window, name, { ...(typeof live === 'function' ? { get: live } : live), configurable: true })
}
