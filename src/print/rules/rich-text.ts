// The texts of a bill that their writers may format: serial numbers, with the small markup of their editor, and the company's terms.
import { asMarkup, escaped, type Markup } from '../../toolkit/rules/html.ts'

const isFormatted = (text: string) => /<\/?(b|strong|i|em|u|ul|ol|li)(?=[\s/>])/i.test(text)

const kept: Record<string, string> = { b: 'b', strong: 'b', i: 'i', em: 'i', u: 'u', ul: 'ul', ol: 'ol', li: 'li', br: 'br', div: 'div', p: 'div' }
const keptTag = /<(?:\/?(?:b|i|u|ul|ol|li|div)|br)>/

/** Only the tags that the editor makes, and none of their attributes. */
const serialNumSanitize = (text: string) =>
  text.replace(/<(\/?)([a-z][a-z0-9]*)(?=[\s/>])[^>]*>/gi, (_, slash: string, name: string) => {
    const tag = kept[name.toLowerCase()]
    return !tag || (slash && tag === 'br') ? '' : `<${slash}${tag}>`
  })

export function serialNumHtml(value: string | null | undefined): Markup {
  const text = value ?? ''
  if (!isFormatted(text)) return asMarkup(escaped(text.trim()).replace(/\r?\n/g, '<br>'))
  return asMarkup(serialNumSanitize(text).replace(new RegExp(`(?!${keptTag.source})<`, 'g'), '&lt;'))
}

const marks: Record<string, string> = { '&nbsp;': ' ', '&lt;': '<', '&gt;': '>', '&quot;': '"', '&#39;': "'", '&amp;': '&' }

/** For printers that only write lines. */
export function serialNumLines(value: string | null | undefined): string[] {
  const text = value ?? ''
  const lines = isFormatted(text) ? listed(text) : text.split(/\r?\n/)
  return lines.map(line => line.trim()).filter(Boolean)
}

/** What formatted text says, without its formatting. */
export const plainLines = (markup: string) =>
  listed(markup)
    .map(line => line.trim())
    .filter(Boolean)

function listed(text: string) {
  const lines = ['']
  const lists: { isNumbered: boolean; entries: number }[] = []
  for (const part of serialNumSanitize(text).split(new RegExp(`(${keptTag.source})`))) {
    if (!keptTag.test(part)) {
      lines[lines.length - 1] += part.replaceAll('<', '')
      continue
    }
    const [, slash, tag = ''] = /<(\/?)(\w+)>/.exec(part)!
    if (['b', 'i', 'u'].includes(tag)) continue
    const list = lists.at(-1)
    const entry = tag === 'li' && !slash && list ? (list.isNumbered ? `${++list.entries}. ` : '- ') : ''
    lines.push(entry)
    if (tag !== 'ul' && tag !== 'ol') continue
    if (slash) lists.pop()
    else lists.push({ isNumbered: tag === 'ol', entries: 0 })
  }
  return lines
    .map(line => line.replace(/&(nbsp|lt|gt|quot|#39|amp);/g, mark => marks[mark]!).replace(/\s+/g, ' '))
    .filter(line => !/^\s*(-|\d+\.)?\s*$/.test(line))
}

const blank = String.raw`(?:\s|&nbsp;|<br\s*/?>)`
const emptyBlock = String.raw`<(?:p|div)\b[^>]*>${blank}*</(?:p|div)>`
const emptyBlocks = new RegExp(emptyBlock, 'gi')
const emptyEnds = new RegExp(`^(?:${blank}|${emptyBlock})+|(?:${blank}|${emptyBlock})+$`, 'gi')

/** Terms come cleaned; their editor leaves empty paragraphs behind. */
export const trimmedTerms = (terms: string) => terms.replace(emptyEnds, '')
export const compactTerms = (terms: string) => trimmedTerms(terms.replace(emptyBlocks, ''))
