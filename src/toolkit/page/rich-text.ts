import { asMarkup, type Markup } from '../rules/html.ts'

/** Text that someone formatted elsewhere, without any script or handler of it, and without rules for the page around it. */
export async function richText(text: string): Promise<Markup> {
  const { default: purify } = await import('dompurify')
  return asMarkup(purify.sanitize(text, { FORBID_TAGS: ['style'] }))
}

/** What it says, line by line, for where there is no formatting. */
export function plainText(text: string) {
  const { body } = new DOMParser().parseFromString(text, 'text/html')
  for (const line of body.querySelectorAll('p, div, li')) line.before('\n')
  for (const end of body.querySelectorAll('br')) if (end.nextSibling) end.replaceWith('\n')
  return body.textContent!.trim()
}
