// The foot below the designs: it says which file the greeting on show becomes, makes this file while the user still looks at the greeting, saves and shares it.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Greeting, Kept, MadeFile, Media, Org } from '../operations.ts'
import { greetingName, mediaAddress } from '../rules/frame.ts'
import { isTallRatio } from '../rules/look.ts'
import { shareText } from '../rules/season.ts'
import { aspectRatio } from './frame-view.ts'
import { fileMaker, type Progress, type Report, type Wanted } from './making.ts'

/** A greeting as it is on show: with the chosen design, photo or video. */
export interface OnShow {
  event: Greeting
  media: Media | undefined
  org: Org
  mediaBase: string
}
/** A file that was made: a picture by the host, under this address; a video by the page, as a blob. */
type Made = Omit<MadeFile, 'made'> & { made: string | Blob }

export const isVideo = (item: Media | undefined) => item?.media_type === 'video'

export const fileFoot = html`<footer>
  <div><button type="button" class="btn btn-primary" id="greetSave" data-kbd="save" data-hint="ALT+S"></button><button type="button" class="btn btn-quiet" id="greetShare">Share</button></div>
  <div class="greet-making" role="status" hidden><b></b><progress max="100" aria-label="How far it is"></progress><small></small></div>
  <div class="greet-shared" hidden><span></span><div><button type="button" class="btn btn-quiet" data-target="whatsapp">WhatsApp</button><button type="button" class="btn btn-quiet" data-target="email">Email</button><button type="button" class="btn btn-quiet" data-target="folder">Folder</button></div></div>
  <p id="greetHint"></p></footer>`

/** Returns the width of a greeting's photo or video divided by its height; 0 without one. */
const shapeOf = async ({ media, mediaBase }: OnShow) => (media ? aspectRatio(mediaAddress(mediaBase, media), media.media_type) : 0)

async function picture(greeting: OnShow, name: string, report: Report): Promise<Made> {
  report({ title: 'Creating your greeting…', about: 'Adding your business details to the design.', percent: 30 })
  const { success, message, png } = await ask('eventsRenderFrame', { ...greeting, tall: isTallRatio(await shapeOf(greeting)), kept: true })
  if (!success || !png) throw new Error(message || 'Could not create the image')
  report({ percent: 90 })
  return { name, ext: 'png', made: png }
}

/** Returns how the file of a greeting is made: a video, or a picture. */
function fileOf(greeting: OnShow): Wanted<Made> {
  const { event, org, media, mediaBase } = greeting
  const name = `${greetingName(event)} ${org.org_name ?? ''}`.trim()
  return {
    key: JSON.stringify([event, org, media?.id, media?.url_path]),
    async make(report, givenUp) {
      if (!isVideo(media)) return picture(greeting, name, report)
      const { makeVideo } = await import('./make-video.ts')
      const video = await makeVideo({ event, org, mediaBase, address: mediaAddress(mediaBase, media!) }, report, givenUp)
      return video && { name, ext: video.ext, made: video.file }
    },
  }
}

/** Gives a made file to the host, and returns the address under which the host has it. */
async function handOver(made: string | Blob) {
  if (typeof made === 'string') return made
  const address = URL.createObjectURL(made)
  try {
    const taken = await ask('eventsTakeFile', address)
    if (!taken) throw new Error('Could not save the file')
    return taken
  } finally {
    URL.revokeObjectURL(address)
  }
}

/**
 * Makes the buttons of `fileFoot` save and share a greeting. `view`: the element with these buttons. `onShow` must return the greeting on the screen, or
 * undefined. Call `renew` at first and whenever the greeting changes, and `end` when the view closes.
 */
export function greetingFile(view: HTMLElement, onShow: () => OnShow | undefined) {
  const find = <E extends HTMLElement>(selector: string) => the<E>(selector, view)
  const stage = find('.greet-stage > div')
  let isWorking = false
  /** What was shared last: the path of its file, and the words that go with it. */
  let shared = { file: '', text: '' }
  let hasEnded = false

  let shownAt = 0
  let later: ReturnType<typeof setTimeout> | undefined
  /** Shows the progress at most about three times a second, and the last one in any case. */
  function showProgress(progress?: Progress) {
    const box = find('.greet-making')
    clearTimeout(later)
    box.hidden = !progress
    if (!progress) return
    const rest = progress.percent < 99 ? shownAt + 300 - Date.now() : 0
    if (rest > 0) {
      later = setTimeout(showProgress, rest, progress)
      return
    }
    shownAt = Date.now()
    the('b', box).textContent = progress.title
    the('small', box).textContent = progress.about
    the<HTMLProgressElement>('progress', box).value = progress.percent
  }
  /** Plays videos of the greeting on show. Their blurred copies rest while a file is made: they take most of the PC's power. */
  const play = (videos: string) => stage.querySelectorAll<HTMLVideoElement>(videos).forEach(video => void video.play().catch(() => {}))
  const making = fileMaker<Made>(showProgress, on => {
    if (on) for (const glow of stage.querySelectorAll<HTMLVideoElement>('.fr-amb')) glow.pause()
    else if (!isWorking) play('.fr-amb')
  })

  /**
   * Waits for the file and hands it to `act`, with the greeting that it was made of: another may be on show by then. All that moves rests meanwhile, to leave the
   * PC's power to the file.
   */
  async function work(act: (file: MadeFile, greeting: OnShow) => Promise<unknown>) {
    const greeting = onShow()
    if (isWorking || !greeting) return
    isWorking = true
    const buttons = [find('#greetSave'), find('#greetShare')]
    for (const button of buttons) button.ariaDisabled = 'true' // the cursor stays on it, and Esc closes
    for (const video of stage.querySelectorAll('video')) video.pause()
    view.classList.add('resting')
    try {
      const file = await making.makeNow(fileOf(greeting))
      if (file && !hasEnded) await act({ ...file, made: await handOver(file.made) }, greeting)
    } catch (error) {
      console.error(error)
      const { message, cause } = error as Error
      ui.toast(message || 'Something went wrong', 'error', typeof cause === 'string' ? cause : '', 5000)
    } finally {
      isWorking = false
      view.classList.remove('resting')
      play('video')
      for (const button of buttons) button.ariaDisabled = null
    }
  }
  /** Throws, and has the file made again the next time: it may be gone. */
  function failed({ message, reason }: Kept) {
    making.forgetMade()
    throw new Error(message, { cause: reason })
  }
  const save = () =>
    work(async file => {
      const kept = await ask('eventsSaveFile', file)
      const { success, canceled, filePath = '' } = kept
      if (canceled) return
      if (!success) failed(kept)
      ui.toast('Saved', 'success', filePath.split(/[\\/]/).at(-1), 6000, { label: 'Show in folder', press: () => ask('eventsShowInFolder', filePath) })
    })
  const share = () =>
    work(async (file, { event, org }) => {
      const kept = await ask('eventsShareFile', file)
      const { success, filePath = '', clipboardCopied } = kept
      if (!success) failed(kept)
      shared = { file: filePath, text: shareText(event, org.org_name ?? '') }
      find('.greet-shared').hidden = false
      find('.greet-shared span').textContent = clipboardCopied
        ? 'Your greeting is copied. Open a chat or a mail, and paste it there with Ctrl+V.'
        : 'Your greeting is ready. Take it from its folder into a chat or a mail.'
    })

  /** Tells below the buttons what is saved: a video, or a picture of which size. */
  async function sayWhat(greeting: OnShow) {
    const hint = find('#greetHint')
    if (isVideo(greeting.media)) {
      hint.innerHTML =
        html`The video is saved <b>with this frame around it</b> (and its sound). It is prepared in the background while you look at it, so Download / Share are quick.`.text
      return
    }
    const say = (height: number) => (hint.textContent = `Saved as a 1080 × ${height} picture — perfect for WhatsApp status, Instagram and Facebook.`)
    say(1350)
    const ratio = await shapeOf(greeting) // the photo may still be on its way
    if (isTallRatio(ratio) && onShow()?.media === greeting.media) say(2340)
  }

  find('#greetSave').addEventListener('click', save)
  find('#greetShare').addEventListener('click', share)
  find('.greet-shared').addEventListener('click', ({ target }) => {
    const { target: where } = (target as Element).closest<HTMLElement>('button')?.dataset ?? {}
    if (where === 'folder') void ask('eventsShowInFolder', shared.file)
    else if (where) void ask('eventsOpenShareTarget', { target: where, text: shared.text })
  })

  return {
    /** Prepares the file of the greeting on show. Call this first, and whenever `onShow` has changed. */
    renew() {
      find('.greet-shared').hidden = true
      const greeting = onShow()
      making.makeAhead(greeting && fileOf(greeting))
      if (!greeting) return
      find('#greetSave').textContent = isVideo(greeting.media) ? '⬇ Download video' : '⬇ Download image'
      void sayWhat(greeting)
    },
    /** Drops unfinished files. Call this when the view closes. */
    end() {
      hasEnded = true
      making.end()
    },
  }
}
