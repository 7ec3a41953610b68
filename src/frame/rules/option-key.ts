// Option on a Mac writes special characters, where Nivra's keys are named by plain ones. This file finds the plain key.

/** The character that each key writes on the keyboard in use. */
export type Layout = ReadonlyMap<string, string>

/** What these keys write on a US keyboard: plain, and with Shift. */
const marks: Record<string, string> = {
  Minus: '-_',
  Equal: '=+',
  BracketLeft: '[{',
  BracketRight: ']}',
  Backslash: '\\|',
  Semicolon: ';:',
  Quote: '\'"',
  Comma: ',<',
  Period: '.>',
  Slash: '/?',
  Backquote: '`~',
  Space: '  ',
  IntlBackslash: '`~',
}

interface Pressed {
  key: string
  code: string
  shiftKey: boolean
}

/**
 * Returns the plain key for a character that a Mac writes with Option: "s" for "ß". Undefined when `key` is a plain key already. Without `layout`, a US
 * keyboard is assumed.
 */
export function plainKey({ key, code, shiftKey }: Pressed, layout?: Layout) {
  const mangled = key === 'Dead' || key === 'Unidentified' || (key.length === 1 && key.charCodeAt(0) > 127)
  if (!mangled) return
  const known = layout?.get(code)
  const written = known?.length === 1 ? known : undefined
  if (/^Key[A-Z]$/.test(code)) {
    const letter = written ?? code.at(-1)!
    return shiftKey ? letter.toUpperCase() : letter.toLowerCase()
  }
  if (/^Digit\d$/.test(code)) return shiftKey ? ')!@#$%^&*('[Number(code.at(-1))] : code.at(-1)
  const mark = marks[code]
  return mark && (shiftKey ? mark[1] : (written ?? mark[0]))
}

/** Returns a text with its keys named as on a Mac: "⌥OPT+S" for "ALT+S", "⌥ Option + K" for "Alt + K". */
export const optionHint = (text: string) =>
  text
    .replace(/\bALT\s*\+\s*/g, '⌥OPT+')
    .replace(/\bAlt(\s*)\+(\s*)/g, (_, before: string, after: string) => (before ? `⌥ Option${before}+${after}` : `⌥Opt+${after}`))
