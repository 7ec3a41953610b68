// What the views of the Shop Network window share.
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { lastSeenText } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import type { ShopInfo } from '../operations.ts'
import type { Mark } from '../rules/window.ts'

export interface View {
  /** Draws again what may have changed. */
  refresh(): Promise<unknown>
  /** How often `refresh` runs, in milliseconds; without this only once. */
  every?: number
}
/** Draws a view of the window. `load` reads this PC's role again, and shows the view for it. `isBack`: the user leaves a setup that has failed. */
export type OpenView = (info: ShopInfo, load: (isBack?: true) => Promise<void>) => View

export const mark = ({ tone, text }: Mark) => html`<span class="state ${tone}">${text}</span>`

/** Shows the user the message of an answer; does nothing when there is none. */
export const notice = ({ success, message }: Accepted) =>
  message ? ui.alert(success ? 'Done' : 'Could not complete', message, success ? 'success' : 'error') : undefined

/**
 * Lets the cloud take over from the Shop Server, tells the user the result, and runs `load`. The user must first type OFF, to confirm that the Shop Server's PC
 * is off.
 */
export async function takeOver({ cloud }: Pick<ShopInfo, 'cloud'>, load: () => Promise<void>) {
  const isSure = await ui.form({
    title: 'Is the Shop Server PC really OFF?',
    icon: 'warning',
    loses: true,
    yes: 'Take over',
    no: 'Cancel',
    content: html`<p>Shop Server: <b>${cloud?.server_name || '?'}</b> · last online ${lastSeenText(cloud?.last_seen)}.</p>
<p>Only if that PC is really switched OFF or broken. If it is ON with no internet, the shop is still saving there — taking over now creates duplicate invoice numbers and lost entries.</p>
<label for="offBox">Type OFF to confirm.</label><input class="form-control" id="offBox" placeholder="OFF" autocomplete="off" spellcheck="false">
<p class="bad" role="alert" id="offNote"></p>`,
    read(popup) {
      const isOff = popup.querySelector<HTMLInputElement>('#offBox')!.value.trim().toUpperCase() === 'OFF'
      popup.querySelector('#offNote')!.textContent = isOff ? '' : 'Type OFF to confirm'
      return isOff
    },
  })
  if (!isSure) return
  const { success, message } = await ui.busy('Letting the cloud take over…', () => ask('takeover'))
  await notice({ success: success === true, message: message || (success ? 'Done.' : 'Could not switch.') })
  await load()
}
