import type { Doubt } from '../rules/doubt.ts'
import { html } from '../rules/html.ts'
import { ui } from './ui.ts'

/** Asks the user a question about a save. `ways`: the texts of the answers, by their keys. Returns the key of the chosen answer; undefined for "Not now". */
export const askDoubt = ({ title, text, ways }: Doubt): Promise<string | undefined> =>
  ui.form({
    title,
    icon: 'question',
    content: html`<p>${text}</p>${Object.entries(ways).map(
      ([way, says]) => html`<label class="form-check"><input class="form-check-input" type="radio" name="doubt" value="${way}"> ${says}</label>`,
    )}`,
    read: popup => popup.querySelector<HTMLInputElement>(':checked')?.value ?? false,
    isReady: popup => popup.querySelector(':checked') !== null,
    yes: 'Go on',
    no: 'Not now',
  })
