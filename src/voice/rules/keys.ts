// Keys as they are ordered: "alt+g" is Alt+G of the key table.
import { titleCase } from './form.ts'

const names: Record<string, string> = {
  pageup: 'PageUp',
  pagedown: 'PageDown',
  esc: 'Escape',
  escape: 'Escape',
  enter: 'Enter',
  return: 'Enter',
  tab: 'Tab',
  space: ' ',
  up: 'ArrowUp',
  down: 'ArrowDown',
  left: 'ArrowLeft',
  right: 'ArrowRight',
  delete: 'Delete',
  del: 'Delete',
  backspace: 'Backspace',
  home: 'Home',
  end: 'End',
}

/**
 * Reads an ordered key such as "alt+g". Returns `name` as in the key table, "Alt+G", and `told` for the user, "Alt + G". Undefined when there is no such key.
 */
export function orderedKey(said: string) {
  const parts = said.toLowerCase().replace(/\s/g, '').replaceAll('control', 'ctrl').replaceAll('option', 'alt').split('+').filter(Boolean)
  const last = parts.pop() ?? ''
  const key = names[last] ?? (/^f\d\d?$/.test(last) || last.length === 1 ? last.toUpperCase() : undefined)
  if (!key) return
  const held = ['ctrl', 'alt', 'shift'].filter(name => parts.includes(name)).map(titleCase)
  return { name: [...held, key].join('+'), told: [...held, titleCase(last)].join(' + ') }
}
