/** Makes functions global on the page, under the names by which add-ons call them. Nivra's own code imports the module instead. */
export const publish = (names: Record<string, unknown>) => void Object.assign(window, names)
