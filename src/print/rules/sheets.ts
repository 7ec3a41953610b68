// Splits what is long between the sheets of a document.
import { asMarkup, type Markup } from '../../toolkit/rules/html.ts'

/** Returns the document's HTML without the empty rows that stretch a short bill over its sheet. A document of several sheets needs none. */
export const withoutFillerRows = (document: string) => document.replace(/<tr class="blank-filler-row">.*?<\/tr>/g, '')

/** Returns about how many lines a text takes, with so many `letters` in each. */
export const textLines = ({ text }: Markup, letters: number) =>
  text.split(/<br>|<\/(?:p|div|li|tr)>|\n/).reduce((sum, line) => sum + Math.ceil(line.replace(/<[^>]*>/g, '').trim().length / letters), 0)

/**
 * Splits a text in two, with about `last` lines in the second part. A text with fewer lines is wholly in the first part. A numbered list goes on counting in
 * the second part.
 */
export function parted({ text }: Markup, last: number): [Markup, Markup] {
  const end = [...text.matchAll(/<br>|<wbr>|<\/(?:li|div)>/g)].at(-last)
  const at = end ? end.index + end[0].length : text.length
  const open: { tag: string; entries: number }[] = []
  for (const [, slash, tag = ''] of text.slice(0, at).matchAll(/<(\/?)(\w+)/g)) {
    if (slash) open.pop()
    else if (!/^w?br$/.test(tag)) {
      if (tag === 'li' && open.length > 0) open.at(-1)!.entries++
      open.push({ tag, entries: 0 })
    }
  }
  const closed = open.toReversed().map(({ tag }) => `</${tag}>`)
  const opened = open.map(({ tag, entries }) => (tag === 'ol' ? `<ol start="${entries + 1}">` : `<${tag}>`))
  return [asMarkup(text.slice(0, at) + closed.join('')), asMarkup(opened.join('') + text.slice(at))]
}
