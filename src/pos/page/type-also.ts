import { the } from '../../toolkit/page/dom.ts'

/** Returns what typing does in a box that stands for the page's own box `own`: the text is typed there, too, so that the bill takes it and add-ons hear of it. */
export const typeAlso = (own: string) => (text: string) => {
  const box = the<HTMLInputElement>(own)
  box.value = text
  box.dispatchEvent(Object.assign(new Event('input', { bubbles: true }), { __filled: true }))
  return {}
}
