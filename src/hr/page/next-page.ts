// Takes a message along to the next page of HR.
import { ui } from '../../toolkit/page/ui.ts'

const SAID = 'hrSaid'

/** Keeps a message for the next page of HR, where `showKeptMessage` shows it. */
export const keepMessage = (text: string) => sessionStorage.setItem(SAID, text)

/** Shows the message that the last page has stored with `keepMessage`, if any. */
export function showKeptMessage() {
  const said = sessionStorage.getItem(SAID)
  sessionStorage.removeItem(SAID)
  if (said) ui.toast(said)
}
