// Asked when a payment got no answer and the document is paid now: nothing but the user can tell by whom.
import { html } from '../rules/html.ts'
import { ui } from './ui.ts'

/** Nothing when the user leaves it open. A scanner's Enter answers neither way. */
export async function askElsewhere(text: string): Promise<boolean | undefined> {
  const answer = await ui.form({
    title: 'Paid on another PC?',
    icon: 'question',
    content: html`<p>${text}</p>${[
      ['here', 'No, only on this one'],
      ['there', 'Yes, on another PC'],
    ].map(([value, says]) => html`<label class="form-check"><input class="form-check-input" type="radio" name="paidAt" value="${value}"> ${says}</label>`)}`,
    read: popup => popup.querySelector<HTMLInputElement>(':checked')?.value ?? false,
    isReady: popup => popup.querySelector(':checked') !== null,
    yes: 'Go on',
    no: 'Not now',
  })
  return answer === undefined ? undefined : answer === 'there'
}
