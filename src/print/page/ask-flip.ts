// Asks the user to turn the sheet over, between the two halves of a print on half sheets.
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'

/** Asks the user to turn the sheet over. True when the other half is to be printed, false when the user cancels. */
export const askFlipSheet = async () =>
  (await ui.form({
    title: 'First half printed',
    icon: 'success',
    hasClose: true,
    staysOpen: true,
    yes: 'Print Other Half',
    no: 'Cancel',
    noFirst: true,
    content: html`Half Page Print<ol class="flip-sheet"><li>Take the printed sheet <b>out of the printer</b>.</li>
<li><b>Turn it over</b> and put it back in the tray, printed half going in first.</li>
<li>Click <b>Print Other Half</b> to print the rest on the back side.</li></ol>`,
    read: () => true,
  })) === true
