// Takes a message along to the next page of HR.
import { ui } from '../../toolkit/page/ui.ts'

const SAID = 'hrSaid'

/** Shows a message on the next page that opens. */
export const sayNext = (text: string) => sessionStorage.setItem(SAID, text)

/** Shows the message that the last page has left, if any. */
export function sayAgain() {
  const said = sessionStorage.getItem(SAID)
  sessionStorage.removeItem(SAID)
  if (said) ui.toast(said)
}
