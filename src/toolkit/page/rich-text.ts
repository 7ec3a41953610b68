import { asMarkup, type Markup } from '../rules/html.ts'

/** Text that someone formatted elsewhere, without any script or handler of it. */
export async function richText(text: string): Promise<Markup> {
  const { default: purify } = await import('dompurify')
  return asMarkup(purify.sanitize(text))
}
