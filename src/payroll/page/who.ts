// Draws an employee's cell: badge, name, and a smaller text after them.
import { circle, tintByOrder } from '../../toolkit/rules/columns.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import '../../toolkit/page/grid.css'

tintByOrder()

/** Returns the cell: badge and name, then `beside` in small letters. Small windows show of it only what is in a <span>. */
export const who = (name: string, beside: string | Markup = '') => html`<div class="who">${circle(name)}<span>${name}</span><small>${beside}</small></div>`
