// Boxes of a form in steps: Enter leads to the next box, and from the last one presses the step's button.
import { goTo } from '../../core/page/login-card.ts'
import { otpBoxes } from '../../core/page/otp-boxes.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { secretBox } from '../../toolkit/page/secret-box.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'

/** Returns a box with its label. `more`: further attributes of the box. */
export const field = (id: string, label: string, more = html``) =>
  html`<div><label for="${id}">${label}</label><input id="${id}" class="form-control" autocomplete="off" spellcheck="false"${more}></div>`
/** Returns a box for a password, with its label. `hint`: the pale text in the empty box; `use`: its `autocomplete`. */
export const secret = (id: string, label: string, hint = '', use = 'new-password') =>
  html`<div><label for="${id}">${label}</label>${secretBox(id, html`maxlength="100" placeholder="${hint}" autocomplete="${use}"`)}</div>`
/**
 * Returns a box for a one-time password, with a `note` above. `withOtpBoxes` shows it as six boxes. `leads`: an attribute that tells add-ons what follows the
 * box: `data-submit` has the id of its button, `data-next` that of the next box.
 */
export const otpField = (id: string, note: string, leads: Markup) =>
  html`<label for="${id}">One-time password</label><p class="hint">${note}</p><input id="${id}" data-otp ${leads}>`

export const box = (id: string) => the<HTMLInputElement>(`#${id}`)
export const typed = (id: string) => box(id).value.trim()
/** The e-mail address in a box, in small letters. */
export const address = (id: string) => typed(id).toLowerCase()

/** Shows each `otpField` as six boxes. Call this when the fields are on the page. */
export function withOtpBoxes(within: ParentNode) {
  for (const own of within.querySelectorAll<HTMLInputElement>('[data-otp]')) otpBoxes(own)
}

function onward() {
  const from = document.activeElement as HTMLElement
  const step = from.closest<HTMLElement>('.step')!
  const boxes = [...step.querySelectorAll<HTMLElement>('input:not(.otp-real), select')]
  const digits = from.closest('.otp-boxes')
  const next = boxes.slice(boxes.indexOf(from) + 1).find(box => !digits || box.closest('.otp-boxes') !== digits)
  next ? goTo(next) : the('.btn-primary', step).click()
}

/** Makes Enter lead to the next box on this page. */
export const enterLeadsOn = () => addKeys([{ key: 'Enter', when: () => document.activeElement?.matches('.step :is(input, select)') ?? false, act: onward }])
