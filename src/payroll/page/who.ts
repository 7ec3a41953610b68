// An employee in a row: the badge, the name, and behind it what else is worth knowing.
import { circle } from '../../toolkit/rules/columns.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import '../../toolkit/page/grid.css'

export const who = (name: string, beside: string | Markup = '', more: Markup | false = false) =>
  html`<div class="who">${circle(name)}<span>${name}</span><small>${beside}</small>${more}</div>`
