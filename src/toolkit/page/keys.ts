// One key router for the page. Layers are asked in order; the first row that takes the key ends it.

/** A payment box and a list's filter see a key before the keyboard standard; the screen's own keys come last. */
export const layers = ['first', 'popup', 'payment', 'filter', 'standard', 'screen'] as const
export type Layer = (typeof layers)[number]

export interface KeyRow {
  /** "Alt+S", "Ctrl+Shift+F", "Escape", "ArrowDown"; "*" sees every key. */
  key: string
  layer?: Layer
  when?: () => boolean
  /** Answering false leaves the key to the next row. */
  act: (event: KeyboardEvent) => unknown
  /** What the key list and the shortcut rail call it. */
  label?: string
}

const rows: Record<Layer, KeyRow[]> = { first: [], popup: [], payment: [], filter: [], standard: [], screen: [] }

/** Adds rows to the table; the answer takes them out again. Of equal rows the latest is asked first. */
export function addKeys(added: KeyRow[]) {
  for (const row of added) rows[row.layer ?? 'screen'].unshift(row)
  return () => {
    for (const row of added) {
      const layer = rows[row.layer ?? 'screen']
      layer.splice(layer.indexOf(row), 1)
    }
  }
}

/** The labelled rows that would act now. */
export const shownKeys = () => layers.flatMap(layer => rows[layer].filter(row => row.label && (row.when?.() ?? true)).reverse())

/** "Alt+S" whatever the capitals; a digit or letter by what the key writes. */
export function keyName({ ctrlKey, metaKey, altKey, shiftKey, key }: KeyboardEvent) {
  const name = key.length === 1 ? key.toUpperCase() : key
  const shift = shiftKey && (key.length > 1 || /[a-z]/i.test(key))
  return `${ctrlKey || metaKey ? 'Ctrl+' : ''}${altKey ? 'Alt+' : ''}${shift ? 'Shift+' : ''}${name === ' ' ? 'Space' : name}`
}

/** Nobody else sees the key: neither the browser nor a later handler. */
export function consume(event: Event) {
  event.preventDefault()
  event.stopImmediatePropagation()
}

export function installKeys() {
  window.addEventListener(
    'keydown',
    event => {
      const name = keyName(event)
      for (const layer of layers) {
        for (const row of [...rows[layer]]) {
          if ((row.key !== name && row.key !== '*') || !(row.when?.() ?? true) || row.act(event) === false) continue
          consume(event)
          return
        }
      }
    },
    true,
  )
}
