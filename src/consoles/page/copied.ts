// One-time passwords are shown to the support team, copied with a click, and kept nowhere.
import { copyShown } from '../../toolkit/page/copy.ts'
import { html } from '../../toolkit/rules/html.ts'

export const otpText = (otp: string | null | undefined) =>
  otp ? html`<button type="button" class="otp" title="Copy">${otp}</button>` : html`<span class="muted">—</span>`

export function copies(within: HTMLElement, say: (text: string, isGood: boolean) => void) {
  within.addEventListener('click', async ({ target }) => {
    const otp = (target as Element).closest<HTMLElement>('.otp')
    if (!otp) return
    await copyShown(otp)
    say(`Copied ${otp.textContent}`, true)
  })
}
