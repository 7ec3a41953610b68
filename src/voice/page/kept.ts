/** A text that voice billing keeps on this PC, or until Nivra ends. Where storage can't be used it reads null, and writes nothing. */
export const kept = (key: string, storage: Storage = localStorage) => ({
  read() {
    try {
      return storage.getItem(key)
    } catch {
      return null
    }
  },
  write(value: string | null) {
    try {
      if (value === null) storage.removeItem(key)
      else storage.setItem(key, value)
    } catch {}
  },
})

/** A record that is read afresh each time: other pages write it too. */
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
