// One of a few ways to go on, each with what it leads to. The arrows go round, a number picks the way that has it, and Esc goes back.
import { html, type Markup } from '../rules/html.ts'
import { ui } from './ui.ts'
import './pick-one.css'

export interface Way<Value extends string> {
  value: Value
  title: string
  /** What it leads to, or what is to be known of it. */
  hint?: string
  /** Before its title, as large as that: a letter. */
  mark?: string
}

interface Choice<Value extends string> {
  title: string
  text?: string | Markup
  ways: readonly Way<Value>[]
  /** Empty: one of the ways leads back. */
  no?: string
}

/** Nothing when the user went back. */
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
