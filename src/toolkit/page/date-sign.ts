import { html, type Markup } from '../rules/html.ts'
import './date-sign.css'

/**
 * Shows a message beside a date box, and returns its element. Without `says`, removes the message. `name`: the class of the message, so that a box can have
 * several.
 */
export function signBeside(date: HTMLInputElement, name: string, says?: string | Markup) {
  const head = date.closest('.head-boxes')
  const place = head ?? date.closest('.box-line') ?? date
  const there = (head ?? place.parentElement)?.querySelector<HTMLElement>(`:scope > .${name}`)
  const inside = says && html`${typeof says === 'string' ? html`<span>${says}</span>` : says}`.text
  if (there?.innerHTML === inside) return there
  there?.remove()
  if (!inside) return
  const sign = Object.assign(document.createElement('div'), { className: `date-sign ${name}`, innerHTML: inside })
  sign.setAttribute('role', 'status')
  head ? head.prepend(sign) : place.after(sign)
  return sign
}
