import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { isInUse } from '../../toolkit/page/in-use.ts'
import { addKeys, toFocus } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Update } from '../../toolkit/rules/notices.ts'
import { usable } from './title-bar.ts'
import { toolPopup } from './tool-popup.ts'

const { popup, open, close } = toolPopup({
  id: 'updateModal',
  name: 'update',
  title: '',
  list: html`<div class="modal-body" id="updateBody"></div>`,
  stays: true,
  keys: { ArrowLeft: () => answers().at(0)?.focus(), ArrowRight: () => answers().at(-1)?.focus() },
})
// Tools that open over other pop-ups don't open over this one.
const isForAnswers = ({ key }: KeyboardEvent) => ['Enter', ' ', 'Tab', 'ArrowLeft', 'ArrowRight'].includes(key)
addKeys([{ key: '*', layer: 'first', when: () => topModal() === popup, act: (event: KeyboardEvent) => !isForAnswers(event) && toFocus }])
const answers = () => [...popup.querySelectorAll<HTMLElement>('[data-update]')]

const bar = (percent: number) => html`<div class="update-bar"><i style="width: ${percent}%"></i></div><p class="muted">Downloading… ${percent}%</p>`
const now = html`<button type="button" class="btn btn-primary" data-update="now">Update Now</button>`

function body({ phase, mandatory, notes, percent, fromIcon }: Update) {
  if (phase === 'installing') return html`<div class="update-bar moving"><i></i></div><p class="muted">Installing… Nivra closes, and opens again by itself.</p>`
  if (phase === 'downloading') return bar(percent)
  if (mandatory) return html`<p>The new version is here. Nivra installs it and opens again.</p><footer>${now}</footer>`
  return html`<p class="update-notes">${notes}</p>
<footer><button type="button" class="btn btn-quiet" data-update="later">${fromIcon ? 'Later' : 'Skip this version'}</button>${now}</footer>`
}

let latest: Update
let waits = false

/** Shows an update in a pop-up, or closes the pop-up when there is no update. The pop-up waits until the user has finished an entry. */
export async function showUpdate(update: Update) {
  latest = update
  if (update.phase === 'idle') return close()
  the('.modal-title', popup).textContent = `${update.mandatory ? 'Update Required' : 'New version available'} · ${update.version}`
  the('#updateBody').innerHTML = body(update).text
  if (waits || popup.classList.contains('show')) return
  waits = true
  await usable // the cursor comes back there
  // The pop-up waits until a half-typed bill is saved and a message answered.
  while (isInUse() && latest.phase !== 'idle') await new Promise(done => setTimeout(done, 500))
  waits = false
  if (latest.phase !== 'idle') void open() // no button has the focus: a scanner's Enter must not agree
}

popup.addEventListener('click', ({ target }) => {
  const answer = (target as Element).closest<HTMLElement>('[data-update]')?.dataset.update
  if (answer) void ask('update', answer as 'now' | 'later')
})
