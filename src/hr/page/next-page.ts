// Takes a message along to the next page of HR.
import { ui } from '../../toolkit/page/ui.ts'

const SAID = 'hrSaid'

/** Keeps a message for the next page of HR, where `sayAgain` shows it. */
export const sayNext = (text: string) => sessionStorage.setItem(SAID, text)

/** Shows the message that the last page has kept by `sayNext`, if any. */
export function sayAgain() {
  const said = sessionStorage.getItem(SAID)
  sessionStorage.removeItem(SAID)
  if (said) ui.toast(said)
}
