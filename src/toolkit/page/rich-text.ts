import { asMarkup, type Markup } from '../rules/html.ts'

/** Returns the markup of a text that someone has formatted, without scripts, handlers and style sheets. */
export async function richText(text: string): Promise<Markup> {
  const { default: purify } = await import('dompurify')
  return asMarkup(purify.sanitize(text, { FORBID_TAGS: ['style'] }))
}

/** Returns a formatted text as plain text. Each paragraph and each item of a list becomes a line. */
export function plainFromRich(text: string) {
  const { body } = new DOMParser().parseFromString(text, 'text/html')
  for (const line of body.querySelectorAll('p, div, li')) line.before('\n')
  for (const end of body.querySelectorAll('br')) if (end.nextSibling) end.replaceWith('\n')
  return body.textContent!.trim()
}
