// Writes XML files, element by element:
//
//   xmlFile(block('Rows', [element('Row', [element('Name', 'Rao & Sons'), element('Qty', 2)])]))

/** A finished element, as lines of the file. */
export class Xml {
  constructor(readonly lines: readonly string[]) {}
}

const marks: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&apos;' }
/** Matches control characters and halves of characters: with one of them no program would open the file. */
const unwritable = /(?![\t\n\r\x7f-\x9f])\p{Cc}|\p{Cs}|[\ufffe\uffff]/gu
/** Returns a value as text for XML: its signs are escaped, and characters that XML can't hold are left out. */
export const xmlText = (value: unknown) =>
  String(value ?? '')
    .replace(unwritable, '')
    .replace(/[&<>"']/g, mark => marks[mark]!)

type Attributes = Record<string, unknown>
const opened = (name: string, attributes: Attributes) =>
  `<${name}${Object.entries(attributes)
    .map(([key, value]) => (value === undefined ? '' : ` ${key}="${xmlText(value)}"`))
    .join('')}`
const part = (inside: unknown) => (inside instanceof Xml ? inside.lines.join('') : xmlText(inside))

/** Makes an XML element on one line. `inside`: its text, an element, or a list of both; without it the element is empty. */
export const element = (name: string, inside?: unknown, attributes: Attributes = {}): Xml =>
  new Xml([
    inside === undefined
      ? `${opened(name, attributes)}/>`
      : `${opened(name, attributes)}>${Array.isArray(inside) ? inside.map(part).join('') : part(inside)}</${name}>`,
  ])

/** Makes an XML element whose parts have lines of their own, two blanks further in. */
export const block = (name: string, inside: readonly Xml[], attributes: Attributes = {}): Xml =>
  new Xml([`${opened(name, attributes)}>`, ...inside.flatMap(({ lines }) => lines.map(line => `  ${line}`)), `</${name}>`])

/** The text of a whole file. */
export const xmlFile = (root: Xml, head = '<?xml version="1.0" encoding="UTF-8"?>') => `${[head, ...root.lines].join('\n')}\n`
