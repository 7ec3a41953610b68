// For trying message boxes by keys: a question, one above a modal, and a cover that stays.
import { Modal } from 'bootstrap'
import { show, the } from '../page/dom.ts'
import { addKeys } from '../page/keys.ts'
import { ui } from '../page/ui.ts'
import { html } from '../rules/html.ts'

show(html`<button id="ask">Ask</button> <button id="secret">Secret</button> <button id="cover">Cover</button> <input id="next"> <p id="answers"></p>
  <div class="modal" id="popup" tabindex="-1"><div class="modal-dialog"><div class="modal-content"><input id="inPopup"><button id="askAbove">Ask</button></div></div></div>`)

/**
 * Answers are added one after another, so a test sees their order and notices one too many.
 */
const say = (text: unknown) => void (the('#answers').textContent += `${text};`)
const ask = async () => {
  say(await ui.ask({ title: 'Delete this bill?', yes: 'Yes, delete', no: 'Keep it' }))
  // Acts like a screen that moves on after an answer. It relies on the focus being back on the
  // button by then; for the button in the pop-up nothing is moved.
  if (document.activeElement?.id === 'ask') the('#next').focus()
}
the('#ask').addEventListener('click', ask)
the('#askAbove').addEventListener('click', ask)
the('#secret').addEventListener('click', async () => say(await ui.secret({ title: 'Password', missing: 'Password is required' })))
// The cover stays until the window gets the event `saved`, which the test sends when it likes.
// With `once` no listener is left over for the next cover.
the('#cover').addEventListener('click', () => ui.busy('Saving…', () => new Promise<void>(done => addEventListener('saved', () => done(), { once: true }))))
// Alt+S writes an answer, so a key that slips through an open message shows up in the text.
addKeys([
  { key: 'Alt+S', act: () => say('saved') },
  { key: 'Ctrl+D', layer: 'payment', when: () => document.activeElement?.id === 'next', act: () => say('all in cash') },
  { key: 'Alt+O', act: () => Modal.getOrCreateInstance('#popup').show() },
])
