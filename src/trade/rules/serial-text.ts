// Serial numbers and other details of a line: plain text, or the small markup of their editor. The same rules write, show and print them.
import { asMarkup, escaped, type Markup } from '../../toolkit/rules/html.ts'

/** True when the text is formatted, as with bold words or a list. Line breaks alone don't count. */
export const isRich = (text: string) => /<\/?(b|strong|i|em|u|ul|ol|li)(?=[\s/>])[^>]*>/i.test(text)

const kept: Record<string, string> = { b: 'b', strong: 'b', i: 'i', em: 'i', u: 'u', ul: 'ul', ol: 'ol', li: 'li', br: 'br', div: 'div', p: 'div' }
const keptTag = /<(?:\/?(?:b|i|u|ul|ol|li|div)|br)>/

/** Returns the markup with only the tags that the editor for serial numbers makes, and without attributes. */
export function sanitize(text: string): string {
  const clean = text.replace(/<!--.*?-->/gs, '').replace(/<(\/?)([a-z][\w:-]*)(?=[\s/>])[^>]*>/gi, (_, slash: string, name: string) => {
    const tag = kept[name.toLowerCase()]
    return !tag || (slash && tag === 'br') ? '' : `<${slash}${tag}>`
  })
  return clean === text ? clean : sanitize(clean) // a tag that stood inside another one may leave a new one: "<im<x>g src=…>"
}

/** Returns the serial numbers and details of a line as safe markup, for the screen and for paper. */
export function serialNumHtml(value: string | null | undefined): Markup {
  const text = String(value ?? '') // an add-on may have written a number
  if (!isRich(text)) return asMarkup(escaped(text.trim()).replace(/\r?\n/g, '<br>'))
  return asMarkup(sanitize(text).replace(new RegExp(`(?!${keptTag.source})<`, 'g'), '&lt;'))
}

const marks: Record<string, string> = { '&nbsp;': ' ', '&lt;': '<', '&gt;': '>', '&quot;': '"', '&#39;': "'", '&amp;': '&' }
const readBack = (text: string) => text.replace(/&(nbsp|lt|gt|quot|#39|amp);/g, mark => marks[mark]!)

/**
 * Returns the serial numbers and details of a line as plain texts, one for each row that isn't empty. `bullet`: written before each point of a list without
 * numbers.
 */
export function serialNumLines(value: string | null | undefined, bullet = '- '): string[] {
  const text = String(value ?? '')
  const lines = isRich(text) ? listed(text, bullet) : text.split(/\r?\n/)
  return lines.map(line => line.trim()).filter(Boolean)
}

/** Returns a formatted text as plain texts, one for each row that isn't empty. The points of a list without numbers begin with "- ". */
export const plainLines = (markup: string) =>
  listed(markup, '- ')
    .map(line => line.trim())
    .filter(Boolean)

function listed(text: string, bullet: string) {
  const lines = ['']
  const lists: { isNumbered: boolean; entries: number }[] = []
  for (const part of sanitize(text).split(new RegExp(`(${keptTag.source})`))) {
    if (!keptTag.test(part)) {
      lines[lines.length - 1] += part.replaceAll('<', '')
      continue
    }
    const [, slash, tag = ''] = /<(\/?)(\w+)>/.exec(part)!
    if (['b', 'i', 'u'].includes(tag)) continue
    const list = lists.at(-1)
    const entry = tag === 'li' && !slash && list ? (list.isNumbered ? `${++list.entries}. ` : bullet) : ''
    lines.push(entry)
    if (tag !== 'ul' && tag !== 'ol') continue
    if (slash) lists.pop()
    else lists.push({ isNumbered: tag === 'ol', entries: 0 })
  }
  return lines.map(line => readBack(line).replace(/\s+/g, ' ')).filter(line => !/^\s*([-•]|\d+\.)?\s*$/.test(line))
}

/** Returns the editor's markup as it is stored: as plain text with line breaks, unless something is formatted. */
export function fromEditor(markup: string) {
  const clean = sanitize(markup).trim()
  const text = clean
    .replace(/<div><br><\/div>/g, '<br>')
    .replace(/(<br>|\s)+$/, '')
    .trim()
  if (isRich(text)) return plainLines(text).length > 0 ? text : '' // of a list that was emptied, the browser leaves a point
  // Text behind a block is in a line of its own, as on the screen: "<div>A</div>B". After a line break, a block doesn't begin another line.
  const lines = clean.replaceAll('<br>', '\n').replace(/(^|\n)?(<\/?div>)+/g, (_, before?: string) => before ?? '\n')
  return readBack(lines)
    .replace(/[^\S\n]+$/gm, '')
    .replace(/^\n+|\n+$/g, '')
}

/** True when the text has several lines or is formatted, so that it can't be changed in a box of one line. */
export const needsEditor = (value: string | null) => isRich(value ?? '') || Boolean(value?.trim().includes('\n'))
