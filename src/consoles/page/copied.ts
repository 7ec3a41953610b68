// One-time passwords are shown to the support team, copied with a click, and kept nowhere.
import { copyShown } from '../../toolkit/page/copy.ts'
import { html } from '../../toolkit/rules/html.ts'

/** Markup of a one-time password that can be clicked; "—" where there is none. */
export const otpText = (otp: string | null | undefined) =>
  otp ? html`<button type="button" class="otp" title="Copy">${otp}</button>` : html`<span class="muted">—</span>`

/** Copies a one-time password in this element when the user clicks it. `say` must tell the user whether that succeeded. */
export function copyOnClick(within: HTMLElement, say: (text: string, isGood: boolean) => void) {
  within.addEventListener('click', async ({ target }) => {
    const otp = (target as Element).closest<HTMLElement>('.otp')
    if (!otp) return
    if (await copyShown(otp)) say(`Copied ${otp.textContent}`, true)
    else say('It could not be copied. It is selected: press Ctrl+C.', false)
  })
}
