/** Keeps a text on this PC under `key`; with `sessionStorage` only until the window closes. */
export const kept = (key: string, storage: Storage = localStorage) => ({
  /** Returns null when there is no text, or storage fails. */
  read() {
    try {
      return storage.getItem(key)
    } catch {
      return null
    }
  },
  /** Null removes the text. */
  write(value: string | null) {
    try {
      if (value === null) storage.removeItem(key)
      else storage.setItem(key, value)
    } catch {}
  },
})

/** Returns `read` and `write` for a record that is kept on this PC under `key`. Writing null removes it, and reading then gives {}. */
export function keptRecord<Value extends object>(key: string) {
  const text = kept(key)
  return {
    read(): Partial<Value> {
      try {
        return Object(JSON.parse(text.read() ?? '{}'))
      } catch {
        return {}
      }
    },
    write: (value: Partial<Value> | null) => text.write(value && JSON.stringify(value)),
  }
}
