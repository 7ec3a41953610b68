import { the } from '../../toolkit/page/dom.ts'

/** Returns a function that copies a typed text into the page's own box `own`. The bill takes it from there, and add-ons hear of it. */
export const typeAlso = (own: string) => (text: string) => {
  const box = the<HTMLInputElement>(own)
  box.value = text
  box.dispatchEvent(Object.assign(new Event('input', { bubbles: true }), { __filled: true }))
  return {}
}
