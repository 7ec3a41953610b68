// The form in which the team adds or edits one video. It shows at once what a pasted link leads to, and takes the title from there.
import { openBox, savesFrom, showBusy, tell } from '../../consoles/page/box.ts'
import { refusal } from '../../consoles/page/team-page.ts'
import { enterOnce } from '../../consoles/rules/enter-once.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { Lesson, LinkInfo, Module, ToSave } from '../operations.ts'
import { aboutLink } from '../rules/team.ts'
import { kindOf } from '../rules/video-link.ts'
import { dropMissingPictures, picture } from './drawer.ts'

const QUIET_MS = 450

/** Returns the picture of the video behind a link as HTML, or the sign of its site when there is no picture. */
export const preview = (link: Pick<LinkInfo, 'provider' | 'video_id' | 'thumb'>) =>
  html`<span class="picture">${picture(link, kindOf(link).glyph, link.thumb)}</span>`

interface Editing {
  lesson?: Lesson
  modules: readonly Module[]
  module: string
  saved: (module: string) => unknown
  /** Runs when the user gives up a refused save: the page may then show something else than the server has. */
  left: () => unknown
}

/** Returns the function that saves a lesson: the one with this `id`, or without it a new one, which a second try doesn't add twice. */
export const lessonEntry = (id?: number) => enterOnce({ id, save: (asked: ToSave) => ask('tutorialSave', asked), among: () => ask('tutorialList') })

/**
 * Opens the form for a lesson. Without `lesson` it adds a new one to `module`. `saved` gets the key of the module in which the lesson was saved. `left` is
 * called when the user gives up a refused save.
 */
export function editLesson({ lesson, modules, module, saved, left }: Editing) {
  const groups = [...new Set(modules.map(({ group }) => group))]
  const opened = openBox({
    ids: { box: 'editModal', title: 'editTitle' },
    title: lesson ? 'Edit Video' : 'Add Video',
    body: html`<form class="lesson-form"><label for="fUrl">Video link</label><input id="fUrl" class="form-control" maxlength="600" autocomplete="off" spellcheck="false" value="${lesson?.video_url}">
<div id="fPrev"></div><label for="fTitle">Title</label><input id="fTitle" class="form-control" maxlength="200" autocomplete="off" value="${lesson?.title}">
<label for="fDesc">Description</label><textarea id="fDesc" class="form-control" maxlength="1000" rows="3">${lesson?.description}</textarea>
<label for="fModule">Module</label><select id="fModule" class="form-select" data-no-search="true">${groups.map(
      group =>
        html`<optgroup label="${group}">${modules.map(({ key, name, ...its }) => its.group === group && html`<option value="${key}"${key === (lesson?.module_key ?? module) && html` selected`}>${name}</option>`)}</optgroup>`,
    )}</select><p class="said" id="fMsg" role="alert"></p></form>`,
    foot: html`<button type="button" class="btn btn-quiet" data-bs-dismiss="modal">Cancel</button><button type="button" class="btn btn-primary" id="fSave">Save Video</button>`,
  })
  const { box } = opened
  const [url, title, description] = ['#fUrl', '#fTitle', '#fDesc'].map(id => the<HTMLInputElement>(id, box)) as [
    HTMLInputElement,
    HTMLInputElement,
    HTMLInputElement,
  ]
  const button = the<HTMLButtonElement>('#fSave', box)
  const look = the('#fPrev', box)
  const say = (text: string) => tell(the('#fMsg', box), text)
  dropMissingPictures(look)
  const draw = (shown: Markup | string) => void (look.innerHTML = html`${shown}`.text)
  const drawRead = (link: LinkInfo) => draw(html`${preview(link)}<span><b>${link.title || `${kindOf(link).short} link`}</b><br>${aboutLink(link)}</span>`)

  /** True while the title is the one that came with the link: the next link replaces it. */
  let isFilled = false
  /** The link that has been looked up last. */
  let known = lesson?.video_url ?? ''
  const check = latest(
    async (link: string) => ({ link, reply: link ? await ask('tutorialLinkInfo', link) : undefined }),
    ({ link, reply }) => {
      known = link
      if (!reply) return draw('The video preview shows here after you paste the link.')
      const why = refusal(reply, 'Not a valid link')
      if (why || !reply.data) return draw(`⚠ ${why || 'Not a valid link'}`)
      drawRead(reply.data)
      if (!reply.data.title || (title.value && !isFilled)) return
      title.value = reply.data.title
      isFilled = true
    },
  )
  let resting: ReturnType<typeof setTimeout> | undefined
  url.addEventListener('input', () => {
    clearTimeout(resting)
    resting = setTimeout(() => {
      const link = url.value.trim()
      if (link) draw('Checking link…')
      void check(link)
    }, QUIET_MS)
  })
  title.addEventListener('input', () => void (isFilled = false))

  const enter = lessonEntry(lesson?.id)
  const isSaved = savesFrom(opened, say, left)
  const save = once(async () => {
    const module_key = the<HTMLSelectElement>('#fModule', box).value
    const video_url = url.value.trim()
    if (!video_url) {
      say('Paste the video link')
      return url.focus()
    }
    say('')
    showBusy(button, 'Saving…')
    if (video_url !== known && (isFilled || !title.value.trim())) {
      clearTimeout(resting)
      await check(video_url) // saved as soon as it was pasted: the link may tell its title
    }
    const texts = { title: title.value.trim(), description: description.value.trim() }
    const reply = await enter({ module_key, video_url, ...texts })
    button.disabled = false
    button.textContent = 'Save Video'
    if (!isSaved(refusal(reply, 'Could not save'))) return
    ui.toast(lesson ? 'Video updated' : 'Video added')
    saved(module_key)
  })
  button.addEventListener('click', save)
  // On the pop-up around the box: after a click beside the fields the cursor is there.
  box.parentElement!.addEventListener('keydown', event => {
    if (event.key !== 'Enter' || (event.target as Element).matches('textarea, select, button')) return
    event.preventDefault()
    void save()
  })

  if (lesson) drawRead({ ...lesson, url: lesson.video_url, start: lesson.start_sec, author: '', thumb: lesson.thumb ?? '', found: true })
  else void check('')
  const begins = lesson ? title : url
  focusQuietly(begins)
  begins.select()
}
