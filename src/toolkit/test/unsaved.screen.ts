// A document with a card and a pop-up that save by themselves, for trying what is asked before entries are lost.
import { ask } from '../page/ask.ts'
import { show, the } from '../page/dom.ts'
import { ui } from '../page/ui.ts'
import { saveFirst } from '../page/unsaved.ts'
import { html } from '../rules/html.ts'

document.body.dataset.kbdNofocus = '' // the tests put the cursor where they want it
show(html`<form id="entry"><label>Name <input id="name"></label> <label>Search <input id="searchBox"></label><button id="add">Add</button></form>
<div data-own-save><label>Note <input id="note"></label><button id="saveNote">Save note</button></div>
<div class="modal" style="display: block; position: static"><label>Party <input id="party"></label><button id="saveParty">Save party</button></div>
<div data-no-unsaved><label>Sum <input id="sum"></label></div>
<label><input type="checkbox" id="accounts"> Accounts popup</label>
<a href="/home" id="leave">Home</a>`)

let answers = 0
const save = async () => {
  await ask('saveSettings', { terms_rtf: 'saved' })
  document.body.dataset.answers = String(++answers)
}
the('#entry').addEventListener('submit', event => {
  event.preventDefault()
  void save()
})
the('#saveNote').addEventListener(
  'click',
  async () => (await ui.ask({ title: 'Save the note?', no: `Keep ${the<HTMLInputElement>('#note').value}` })) && save(),
)
the('#saveParty').addEventListener('click', save)
saveFirst(() => the<HTMLInputElement>('#accounts').checked)
