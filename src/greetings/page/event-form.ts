// The form in which the team enters a greeting: its day, its words, and its frame.
import { openBox, savesFrom, showBusy, tell } from '../../consoles/page/box.ts'
import { refusal } from '../../consoles/page/team-page.ts'
import { enterOnce } from '../../consoles/rules/enter-once.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Day } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Greeting } from '../operations.ts'
import { asDrawn, frameStyles, swatch } from '../rules/frame.ts'
import { categories, colours } from '../rules/planner.ts'

/**
 * Opens the form for a greeting. `event`: the greeting to correct, or without an id the first values of a new one. `saved` gets the saved greeting. `givenUp`
 * runs when the user closes the form after a refused save: the server may have saved the greeting all the same.
 */
export function openEventForm(event: Greeting & { event_date: Day }, saved: (event: Greeting) => unknown, givenUp: () => unknown) {
  const { id, category = 'festival', title, greeting, description, frame_color, frame_style } = asDrawn(event)
  const opened = openBox({
    ids: { box: 'evModal', title: 'evModalTitle' },
    title: id ? 'Edit event' : 'New event',
    wide: true,
    body: html`<div class="event-form"><div><div class="pairs"><div><label for="fDate">Date</label><input type="date" class="form-control" id="fDate" value="${event.event_date}"></div>
<div><label for="fCategory">Category</label><select class="form-select" id="fCategory" data-no-search="true">${Object.entries(categories).map(([key, name]) => html`<option value="${key}"${key === category && html` selected`}>${name}</option>`)}</select></div></div>
<label for="fTitle">Title</label><input class="form-control" id="fTitle" maxlength="120" autocomplete="off" value="${title}">
<label for="fGreeting">Greeting line</label><input class="form-control" id="fGreeting" maxlength="160" autocomplete="off" value="${greeting}">
<label for="fDesc">Message</label><textarea class="form-control" id="fDesc" maxlength="600" rows="4">${description}</textarea>
<p class="hint">Empty texts are not printed: the picture may have words of its own.</p></div>
<div><span class="label">Frame</span><div id="stylePick" role="group" aria-label="Frame"></div><span class="label">Colour</span><div id="colorPick" role="group" aria-label="Colour">${colours.map(colour => html`<button type="button" data-colour="${colour}" title="${colour}" aria-label="${colour}" style="background:${colour}"></button>`)}
<input type="color" id="fColor" aria-label="Another colour" value="${frame_color}"></div></div></div><p class="said" id="evMsg" role="alert"></p>`,
    foot: html`<button type="button" class="btn btn-quiet" data-bs-dismiss="modal">Cancel</button><button type="button" class="btn btn-primary" id="evSaveBtn">Save <span class="key">CTRL+ENTER</span></button>`,
  })
  const { box, closed } = opened
  const field = (name: string) => the<HTMLInputElement>(`#${name}`, box)
  const [picker, colour, button] = [the('#stylePick', box), field('fColor'), the<HTMLButtonElement>('#evSaveBtn', box)]
  let style = frame_style

  function drawFrames() {
    picker.innerHTML =
      html`${frameStyles.map(({ id, name, hint }) => html`<button type="button" data-style="${id}" aria-pressed="${String(id === style)}"><span class="still">${swatch(id, colour.value)}</span>${name}<small class="hint">${hint}</small></button>`)}`.text
    for (const swatch of box.querySelectorAll<HTMLElement>('[data-colour]')) swatch.ariaPressed = String(swatch.dataset.colour === colour.value.toLowerCase())
  }
  box.addEventListener('click', ({ target }) => {
    const pressed = (target as Element).closest<HTMLElement>('button')?.dataset
    if (!pressed?.style && !pressed?.colour) return
    if (pressed.style) style = pressed.style
    else colour.value = pressed.colour!
    drawFrames()
    if (pressed.style) the(`[data-style=${style}]`, picker).focus()
  })
  colour.addEventListener('input', drawFrames)
  drawFrames()

  const enter = enterOnce({
    id,
    save: (asked: Greeting) => ask('eventSave', asked),
    among: ({ event_date: day = '' }) => ask('eventList', { from: day, to: day }),
  })
  const say = (text: string) => tell(the('#evMsg', box), text)
  const isSaved = savesFrom(opened, say, givenUp)
  const save = once(async () => {
    const event_date = field('fDate').value
    if (!event_date) {
      field('fDate').focus()
      return say('Choose a date')
    }
    say('')
    const label = button.innerHTML
    showBusy(button, 'Saving…')
    const texts = { title: field('fTitle').value.trim(), greeting: field('fGreeting').value.trim(), description: field('fDesc').value.trim() }
    const look = { frame_style: style, frame_color: colour.value }
    const reply = await enter({ event_date, category: field('fCategory').value, ...texts, ...look })
    button.disabled = false
    button.innerHTML = label
    if (!isSaved(refusal(reply, 'Could not save'))) return
    ui.toast(id ? 'Event updated' : 'Event created — now upload photos / videos')
    saved({ event_date, ...reply.data })
  })
  button.addEventListener('click', save)
  const withoutKeys = addKeys([{ key: 'Ctrl+Enter', layer: 'popup', when: () => box.isConnected, act: () => void save() }])
  void closed.then(withoutKeys)
  focusQuietly(field('fTitle'))
  field('fTitle').select()
}
