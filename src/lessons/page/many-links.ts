// Many videos at once: links are pasted, looked at, given titles, and saved one after the other.
import { openBox, showBusy, tell } from '../../consoles/page/box.ts'
import { refusal } from '../../consoles/page/team-page.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal } from '../../toolkit/page/open-modal.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Lesson, LinkInfo, Module } from '../operations.ts'
import { isAmong, pastedLinks } from '../rules/team.ts'
import { kindOf } from '../rules/video-link.ts'
import { dropMissingPictures } from './drawer.ts'
import { lessonEntry, preview } from './edit-lesson.ts'

/**
 * Works in two steps inside one box: `checkAll` turns the pasted text into `rows`, and `saveAll`
 * sends the rows that are still open and writes each outcome into the row's `status`. `draw`
 * builds the whole list from `rows` each time, so whatever must outlast a redraw has to be kept
 * there. Fields and buttons in the list carry the place of their row in that array, so the list
 * must be drawn anew whenever a row is taken out.
 */
const AT_ONCE = 4
const CLOSES_MS = 700
const SAVED = 'Saved ✓'

interface Row {
  url: string
  /** What the server has found out about the link. Missing: the link isn't valid. */
  info?: LinkInfo
  why: string
  /**
   * Empty while the row waits to be saved. Otherwise it is `SAVED`, the note that the module has
   * the video already, or the reason for a refusal.
   */
  status: string
  /** The title, if the user has changed it here. */
  title?: string
}

/**
 * Opens the box in which many links are pasted, checked and saved as lessons of this module. `lessons` must return the module's lessons as they are now.
 * `reload` must read them anew. Returns a promise that resolves when the box has closed.
 */
export function manyLinks(module: Module, lessons: () => readonly Lesson[], reload: () => Promise<unknown>) {
  const { box, closed } = openBox({
    ids: { box: 'bulkModal' },
    title: 'Add Many Links',
    says: html`<span id="bulkModName">${module.name}</span>`,
    wide: true,
    body: html`<div id="bulkStep1"><label for="bulkText">One link on each line, at most 50</label><textarea id="bulkText" class="form-control" rows="10" spellcheck="false"></textarea></div>
<div id="bulkStep2" hidden><ul id="bulkRows" class="many-links"></ul></div><p class="said" id="bulkMsg1" role="alert"></p>`,
    foot: html`<button type="button" class="btn btn-quiet" id="bulkBack" hidden>← Back</button><button type="button" class="btn btn-primary" id="bulkCheck">Check Links →</button>
<button type="button" class="btn btn-primary" id="bulkSave" hidden>Save All</button>`,
  })
  const text = the<HTMLTextAreaElement>('#bulkText', box)
  const [check, save] = ['#bulkCheck', '#bulkSave'].map(id => the<HTMLButtonElement>(id, box)) as [HTMLButtonElement, HTMLButtonElement]
  const list = the('#bulkRows', box)
  const say = (words: string, isGood = false) => tell(the('.said', box), words, isGood)
  dropMissingPictures(list)
  let rows: Row[] = []

  function step(isFirst: boolean) {
    the('#bulkStep1', box).hidden = check.hidden = !isFirst
    the('#bulkStep2', box).hidden = save.hidden = the('#bulkBack', box).hidden = isFirst
    // The message line changes its id with the step, so `say` finds it by its class.
    the('.said', box).id = isFirst ? 'bulkMsg1' : 'bulkMsg2'
    say('')
    ;(isFirst ? text : list.querySelector('input'))?.focus()
  }
  function draw() {
    // Rows that have a status are passed over, so one saved here keeps `SAVED` when `lessons()`
    // contains it after the reload.
    for (const row of rows) if (row.info && !row.status && isAmong(lessons(), row.info)) row.status = 'Already in this module'
    list.innerHTML = html`${rows.map(({ url, info, why, status, title }, place) => {
      const look = status === SAVED ? 'good' : !info || status ? 'bad' : ''
      const named = html`<input class="form-control" maxlength="200" placeholder="Type a title" aria-label="Title" data-place="${place}" value="${title ?? info?.title}">`
      return html`<li class="${look}">${info ? preview(info) : html`<span class="picture">⚠</span>`}<div>${info ? named : html`<b>${why || 'Not a valid link'}</b>`}<small>${url}</small></div>
<span>${status || (info ? kindOf(info).short : 'Skipped')}</span><button type="button" class="btn btn-row" data-drop="${place}" title="Remove" aria-label="Remove">✕</button></li>`
    })}`.text
  }

  const checkAll = once(async () => {
    const links = pastedLinks(text.value)
    if (links.length === 0) {
      text.focus()
      return say('Paste at least one link')
    }
    say('')
    showBusy(check, `Checking ${counted(links.length, 'link')}…`)
    // Checking again starts from nothing: titles typed before and the results of saving are
    // dropped.
    rows = []
    for (let from = 0; from < links.length; from += AT_ONCE) {
      const read = links.slice(from, from + AT_ONCE).map(async (url): Promise<Row> => {
        const reply = await ask('tutorialLinkInfo', url)
        const why = refusal(reply, 'Not a valid link')
        return { url, why, status: '', ...(!why && reply.data && { info: reply.data }) }
      })
      // `Promise.all` keeps the order of its input, so the rows stand in the order of `links`. 10
      // links go out in groups of 4, 4 and 2, each group after the one before has been answered.
      rows.push(...(await Promise.all(read)))
    }
    check.disabled = false
    check.textContent = 'Check Links →'
    draw()
    step(false)
    save.disabled = !rows.some(({ info }) => info)
  })

  const saveAll = once(async () => {
    // These are the same objects as in `rows`, so a status set in the loop below shows at the next
    // `draw`.
    const fresh = rows.filter(({ info, status }) => info && !status)
    if (fresh.length === 0) return say('Nothing new to save')
    for (const [place, row] of fresh.entries()) {
      showBusy(save, `Saving ${place + 1} of ${fresh.length}…`)
      // A title that the user has emptied stays empty. The link's own title counts when the field
      // was never touched.
      const title = (row.title ?? row.info!.title ?? '').trim()
      // Waiting for each answer sends the lessons in the order of the rows. An empty refusal means
      // success and becomes `SAVED`.
      row.status = refusal(await lessonEntry()({ module_key: module.key, video_url: row.url, title }), 'Failed') || SAVED
      draw()
    }
    // The click handler of the list takes exactly this text as the sign that no saving is under
    // way, and drops no row without it.
    save.textContent = 'Save All'
    await reload()
    draw()
    save.disabled = !rows.some(({ info, status }) => info && !status)
    const failed = fresh.filter(({ status }) => status !== SAVED).length
    if (failed > 0) return say(`${fresh.length - failed} saved, ${failed} need attention (see red rows)`)
    say(`All ${fresh.length} videos saved`, true)
    ui.toast(`${counted(fresh.length, 'video')} added`)
    // The user may have closed the box during the delay, hence the look whether it is still in the
    // page.
    setTimeout(() => box.isConnected && closeModal(box.parentElement!), CLOSES_MS)
  })

  check.addEventListener('click', checkAll)
  save.addEventListener('click', saveAll)
  the('#bulkBack', box).addEventListener('click', () => step(true))
  list.addEventListener('input', ({ target }) => {
    const { dataset, value } = target as HTMLInputElement
    // Kept without a redraw, which would replace the field and lose the cursor.
    rows[Number(dataset.place)]!.title = value
  })
  list.addEventListener('click', ({ target }) => {
    const { drop } = (target as HTMLElement).dataset
    if (!drop || save.textContent !== 'Save All') return
    rows.splice(Number(drop), 1)
    draw()
    // The cursor goes to the row that moved up into this place, otherwise to the last one. With 3
    // rows, dropping place 2 finds no button there and takes the one at place 1. When no row is
    // left, it goes to the Back button.
    const left = list.querySelectorAll<HTMLElement>('[data-drop]')
    ;(left[Number(drop)] ?? left[rows.length - 1] ?? the('#bulkBack', box)).focus()
    save.disabled = !rows.some(({ info, status }) => info && status !== SAVED)
  })
  text.focus()
  return closed
}
