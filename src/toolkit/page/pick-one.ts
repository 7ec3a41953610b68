// Lets the user choose one of a few ways to go on, each with a line about what it leads to. Arrows move, a number chooses, and Esc goes back.
import { html, type Markup } from '../rules/html.ts'
import { ui } from './ui.ts'
import './pick-one.css'

export interface Way<Value extends string> {
  value: Value
  title: string
  /** What the way leads to, or what the user should know about it. */
  hint?: string
  /** A letter before the title, in large. */
  mark?: string
}

interface Choice<Value extends string> {
  title: string
  text?: string | Markup
  ways: readonly Way<Value>[]
  /** The label of the way back. Empty: one of the ways leads back. */
  no?: string
}

/** Shows a card for each of the `ways`. Returns the `value` of the one that the user chooses; undefined when he cancels. */
export const pickOne = <Value extends string>({ title, text, ways, no = 'Cancel' }: Choice<Value>) =>
  ui.form({
    title,
    content: html`${text}${ways.map(
      ({ value, title, hint, mark }) =>
        html`<button type="button" class="option-card" value="${value}">${mark && html`<i>${mark}</i>`}<b>${title}</b>${hint && html`<small>${hint}</small>`}</button>`,
    )}`,
    read: (_popup, pressed) => (pressed?.value as Value | undefined) ?? false,
    opened: popup =>
      popup.addEventListener('keydown', event => {
        if (!/^[1-9]$/.test(event.key)) return
        event.preventDefault() // or it is typed where the cursor stands once this has closed
        popup.querySelectorAll<HTMLElement>('.option-card')[Number(event.key) - 1]?.click()
      }),
    no,
  })
