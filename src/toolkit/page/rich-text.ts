import { asMarkup, type Markup } from '../rules/html.ts'

/** Text that someone formatted elsewhere, without any script or handler of it, and without rules for the page around it. */
export async function richText(text: string): Promise<Markup> {
  const { default: purify } = await import('dompurify')
  return asMarkup(purify.sanitize(text, { FORBID_TAGS: ['style'] }))
}
