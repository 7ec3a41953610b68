// Names of keys: "Alt+S", "Ctrl+Shift+F", "Escape".

/**
 * Returns the name of the pressed key and of those held down, such as "Alt+S" or "Shift+Tab". Letters are capitals. A sign is the one typed: "?", not
 * "Shift+/".
 */
export function keyName({ ctrlKey, metaKey, altKey, shiftKey, key: typed, code }: KeyboardEvent) {
  // With a Hindi or Kannada layout on, Alt+S writes another letter; the key is still the S.
  const key = (altKey || ctrlKey) && typed.length === 1 && typed > '~' ? (/^(?:Key|Digit)(.)$/.exec(code)?.[1] ?? typed) : typed
  const name = key.length === 1 ? key.toUpperCase() : key
  const shift = shiftKey && (key.length > 1 || /[a-z]/i.test(key))
  const system = ctrlKey && metaKey // Windows or macOS has these keys
  return `${system ? 'Meta+' : ''}${ctrlKey || metaKey ? 'Ctrl+' : ''}${altKey ? 'Alt+' : ''}${shift ? 'Shift+' : ''}${name === ' ' ? 'Space' : name}`
}

/** Returns the fields of the keyboard event for a key such as "Alt+G". Signs such as "/" have the code "Space": add-ons of other makers expect it. */
export function eventOf(name: string) {
  const [key = '', ...held] = name.split('+').reverse()
  const code = /^[A-Z]$/.test(key) ? `Key${key}` : /^\d$/.test(key) ? `Digit${key}` : key.length === 1 ? 'Space' : key
  const modifiers = { ctrlKey: held.includes('Ctrl'), altKey: held.includes('Alt'), shiftKey: held.includes('Shift') }
  return { key: key.length === 1 ? key.toLowerCase() : key, code, ...modifiers, bubbles: true, cancelable: true, composed: true }
}

const faces: Record<string, string> = {
  PageUp: 'PgUp',
  PageDown: 'PgDn',
  Escape: 'Esc',
  Delete: 'Del',
  ArrowUp: '↑',
  ArrowDown: '↓',
  ArrowLeft: '←',
  ArrowRight: '→',
}
/** A key's name as keyboards show it: "Alt+PageUp" is "Alt+PgUp". */
export const shownKey = (name: string) => name.replace(/\w+$/, last => faces[last] ?? last)
