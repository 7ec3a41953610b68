// Figures that a step of a return shows side by side.
import { html } from '../../toolkit/rules/html.ts'
import { rupees } from '../../toolkit/rules/inr.ts'
import type { Taxes } from '../rules/gstr3b.ts'

/** Returns a figure with its name above and a small line below, for a `<dl class="tiles">`. `isWarning` colours it. */
export const tile = (name: string, value: string | number, below: string | false = '', isWarning = false) =>
  html`<div><dt>${name}</dt><dd class="${isWarning && 'warn'}">${value}<small>${below}</small></dd></div>`

/** Returns IGST, CGST and SGST in a line, such as below a figure. */
export const taxesLine = ({ iamt = 0, camt = 0, samt = 0 }: Partial<Taxes> = {}) => `IGST ${rupees(iamt)} · CGST ${rupees(camt)} · SGST ${rupees(samt)}`
