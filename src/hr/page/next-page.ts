// What outlives a page of HR: the words said last, and the figures on the badges, go along to the next one.
import { ui } from '../../toolkit/page/ui.ts'

const SAID = 'hrSaid'

/** Says it on the page that follows. */
export const sayNext = (text: string) => sessionStorage.setItem(SAID, text)

export function sayAgain() {
  const said = sessionStorage.getItem(SAID)
  sessionStorage.removeItem(SAID)
  if (said) ui.toast(said)
}
