/** Makes functions global on the page, under the names by which add-ons call them. Nivra's own code imports the module instead. */
export const publish = (names: Record<string, unknown>) => void Object.assign(window, names)

/** Puts variables on the window for other makers' add-ons, in place of earlier ones with the same names. `names`: a property descriptor for each name. */
export function publishLive(names: Record<string, PropertyDescriptor>) {
  for (const [name, live] of Object.entries(names)) Object.defineProperty(window, name, { ...live, configurable: true })
}
