/** Puts a module on the page's window under the name by which other screens' add-ons call it. Nivra's own code imports the module. */
export const publish = (names: Record<string, unknown>) => void Object.assign(window, names)
