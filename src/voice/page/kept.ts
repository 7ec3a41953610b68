/** Returns `read` and `write` for a text that this PC stores under `key`. With `sessionStorage`, the text is lost when the window closes. */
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

/** Returns `read` and `write` for a record that this PC stores under `key`. `write(null)` removes the record, and `read` then returns {}. */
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

/** The time, in milliseconds, at which a page was left while voice billing was on. The next page goes on with it. */
export const resumes = kept('voiceBillingResume', sessionStorage)
