// The greetings of the season in the company's own frame. Users choose, look at, save and share them: in a layer over Home, or on a page of its own.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { Greeting, MadeFile, Media, Org } from '../operations.ts'
import { frameMarkup, frameStyles, greetingName, mediaAddress } from '../rules/frame.ts'
import { isTallRatio } from '../rules/look.ts'
import { greetingTime, longDate, ofSeason, relativeDay, type Season, seasons, shareText, shortDate, timeOf } from '../rules/season.ts'
import { applySound, aspectRatio, installFrames, knownShape, stopVideos, watchShape } from './frame-view.ts'
import { isSoundOn, keepSound, keptFor } from './kept.ts'
import { openMaking, type Progress, type Report } from './making.ts'
import './greetings.css'

const colours = ['#b45309', '#7c2d12', '#b91c1c', '#be185d', '#7e22ce', '#1e3a8a', '#0369a1', '#0f766e', '#15803d', '#a16207', '#44403c']

/** A file that was made: a picture by the host, under this address; a video by the page, as a blob. */
export type Made = Omit<MadeFile, 'made'> & { made: string | Blob }

const isVideo = (item: Media | undefined) => item?.media_type === 'video'
type Listed = Greeting & { isNew: boolean }

const markup = (closes: boolean) => html`<div class="greetings"><header><h1>Festival &amp; Event Greetings</h1><span class="muted" id="greetFor"></span>
  ${closes && html`<button type="button" class="btn-close" data-bs-dismiss="modal" title="Close (Esc)" aria-label="Close"></button>`}</header>
<div class="greet-list"><nav hidden>${Object.entries(seasons).map(([name, label]) => html`<button type="button" data-season="${name}">${label}</button>`)}</nav><div class="rows"></div></div>
<div class="greet-stage" hidden><p><b></b><span class="muted"></span></p><div></div></div>
<aside class="greet-side" aria-label="Design" hidden><div class="choices"></div><footer>
  <div><button type="button" class="btn btn-primary" id="greetSave" data-kbd="save" data-hint="ALT+S"></button><button type="button" class="btn btn-quiet" id="greetShare">Share</button></div>
  <div class="greet-making" role="status" hidden><b></b><progress max="100" aria-label="How far it is"></progress><small></small></div>
  <div class="greet-shared" hidden><span></span><div><button type="button" class="btn btn-quiet" data-target="whatsapp">WhatsApp</button><button type="button" class="btn btn-quiet" data-target="email">Email</button><button type="button" class="btn btn-quiet" data-target="folder">Folder</button></div></div>
  <p id="greetHint"></p></footer></aside></div>`

const mediaTile = (item: Media | undefined, base: string, sign = html``) => {
  if (!item) return html`🪔`
  const address = mediaAddress(base, item)
  return isVideo(item) ? html`<video src="${address}#t=0.5" muted preload="metadata"></video>${sign}` : html`<img src="${address}" alt="" loading="lazy">`
}

export interface Opened {
  /** The greeting to begin with. */
  id?: number
  /** Runs once the greetings are shown and count as seen. */
  seen?: () => void
  /** The layer over Home in which the greetings are shown. */
  layer?: HTMLElement
}

/**
 * Shows the company's greetings in this element, for the user to choose, save and share them. Returns the function that stops their videos, keys and unfinished
 * files.
 */
export function greetingsView(into: HTMLElement, { id, seen = () => {}, layer }: Opened) {
  installFrames()
  into.innerHTML = markup(layer !== undefined).text
  const find = <E extends HTMLElement>(selector: string) => the<E>(selector, into)
  const [stage, rows, choices] = [find('.greet-stage > div'), find('.rows'), find('.choices')]

  let list: Listed[] = []
  let org: Org = {}
  let mediaBase = ''
  let kept = keptFor('')
  let season: Season = 'upcoming'
  let active: Listed | undefined
  let place = 0
  let isWorking = false
  let sharedFile = ''
  let hasEnded = false
  const now = today(new Date())

  // ---- what is made

  let shownAt = 0
  function showProgress(progress?: Progress) {
    const box = find('.greet-making')
    box.hidden = !progress
    if (!progress || (progress.percent < 99 && Date.now() - shownAt < 300)) return
    shownAt = Date.now()
    the('b', box).textContent = progress.title
    the('small', box).textContent = progress.about
    the<HTMLProgressElement>('progress', box).value = progress.percent
  }
  /** Plays videos of the greeting on show. Their blurred copies rest while a file is made: they take most of the PC's power. */
  const play = (videos: string) => stage.querySelectorAll<HTMLVideoElement>(videos).forEach(video => void video.play().catch(() => {}))
  const making = openMaking<Made>(showProgress, on => {
    if (on) for (const glow of stage.querySelectorAll<HTMLVideoElement>('.fr-amb')) glow.pause()
    else if (!isWorking) play('.fr-amb')
  })

  const item = () => active?.media?.[place]
  async function picture(event: Greeting, media: Media | undefined, name: string, report: Report): Promise<Made> {
    report({ title: 'Creating your greeting…', about: 'Adding your business details to the design.', percent: 30 })
    const ratio = media ? await aspectRatio(mediaAddress(mediaBase, media), media.media_type) : 0
    const { success, message, png } = await ask('eventsRenderFrame', { event, org, media, mediaBase, tall: isTallRatio(ratio) })
    if (!success || !png) throw new Error(message || 'Could not create the image')
    report({ percent: 90 })
    return { name, ext: 'png', made: png }
  }

  /** How to make the file of the greeting on show. */
  function wanted() {
    const event = kept.framed(active!)
    const media = item()
    const name = `${greetingName(event)} ${org.org_name ?? ''}`.trim()
    return {
      key: JSON.stringify([event, org, media?.id, media?.url_path]),
      async make(report: Report, givenUp: AbortSignal) {
        if (!isVideo(media)) return picture(event, media, name, report)
        const { makeVideo } = await import('./make-video.ts')
        const video = await makeVideo({ event, org, address: mediaAddress(mediaBase, media!) }, report, givenUp)
        return video && { name, ext: video.ext, made: video.file }
      },
    }
  }

  /** Waits for the file and hands it to `act`. All that moves rests meanwhile, to leave the PC's power to the file. */
  async function work(act: (file: MadeFile) => Promise<unknown>) {
    if (isWorking || !active) return
    isWorking = true
    const buttons = [find('#greetSave'), find('#greetShare')]
    for (const button of buttons) button.ariaDisabled = 'true' // the cursor stays on it, and Esc closes
    for (const video of stage.querySelectorAll('video')) video.pause()
    into.classList.add('resting')
    try {
      const file = await making.file(wanted())
      if (file && !hasEnded) await act({ ...file, made: await handOver(file.made) })
    } catch (error) {
      console.error(error)
      ui.toast((error as Error).message || 'Something went wrong', 'error', '', 5000)
    } finally {
      isWorking = false
      into.classList.remove('resting')
      play('video')
      for (const button of buttons) button.ariaDisabled = null
    }
  }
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
  /** Throws, and has the file made again the next time: it may be gone. */
  function failed(message = 'Something went wrong') {
    making.forget()
    throw new Error(message)
  }
  const save = () =>
    work(async file => {
      const { success, canceled, message, filePath = '' } = await ask('eventsSaveFile', file)
      if (canceled) return
      if (!success) failed(message)
      ui.toast('Saved', 'success', filePath.split(/[\\/]/).at(-1), 6000, { label: 'Show in folder', press: () => ask('eventsShowInFolder', filePath) })
    })
  const share = () =>
    work(async file => {
      const { success, message, filePath = '', clipboardCopied } = await ask('eventsShareFile', file)
      if (!success) failed(message)
      sharedFile = filePath
      find('.greet-shared').hidden = false
      find('.greet-shared span').textContent = clipboardCopied
        ? 'Your greeting is copied. Open a chat or a mail, and paste it there with Ctrl+V.'
        : 'Your greeting is ready. Take it from its folder into a chat or a mail.'
    })

  // ---- what is on show

  const row = (greeting: Listed) => {
    const media = greeting.media ?? []
    const day = greeting.event_date ?? ''
    return html`<button type="button" class="greet-row" data-id="${greeting.id}" aria-current="${greeting === active}"><span class="thumb" style="--ground:${greeting.frame_color}">${mediaTile(media[0], mediaBase, html`<span>▶</span>`)}</span>
      <span><b>${greetingName(greeting)}</b><small>${shortDate(day)}${media.length > 0 && ` · ${media.some(isVideo) ? '🎬' : '📷'} ${media.length}`}</small><small>${greeting.isNew && html`<span class="badge-soft warn">NEW</span>`}${relativeDay(day, now)}</small></span></button>`
  }
  const nothing: Record<Season, Markup> = {
    upcoming: html`No upcoming greetings yet.<br>New ones from Nivra appear here automatically.`,
    recent: html`No greetings in the last 60 days.`,
  }
  const shownRows = () => [...rows.querySelectorAll<HTMLElement>('.greet-row')]

  function drawList() {
    find('nav').hidden = false
    const shown = ofSeason(list, season, now)
    for (const tab of into.querySelectorAll<HTMLElement>('[data-season]')) tab.ariaPressed = String(tab.dataset.season === season)
    for (const part of ['.greet-stage', '.greet-side']) find(part).hidden = shown.length === 0
    if (!active || !shown.includes(active)) {
      active = shown.find(({ isNew }) => isNew) ?? shown[0]
      place = 0
    }
    stopVideos(rows)
    rows.innerHTML = (shown.length > 0 ? html`${shown.map(row)}` : html`<p class="none">${nothing[season]}</p>`).text
    drawDetail()
  }

  const section = (name: string, content: Markup) => html`<section aria-label="${name}"><h2>${name}</h2>${content}</section>`
  function drawDetail() {
    stopVideos(stage)
    stopVideos(choices)
    find('.greet-shared').hidden = true
    if (!active) {
      making.end()
      stage.replaceChildren()
      return
    }
    const greeting = kept.framed(active)
    const media = active.media ?? []
    const day = active.event_date ?? ''
    find('.greet-stage b').textContent = greetingName(active)
    find('.greet-stage .muted').textContent = `${longDate(day)} · ${relativeDay(day, now)}`
    stage.innerHTML = frameMarkup({ event: greeting, org, media: item(), mediaBase, preview: true }, knownShape).text
    watchShape(stage)
    applySound(stage, isSoundOn())

    const tile = (one: Media, at: number) =>
      html`<button type="button" class="thumb" data-place="${at}" aria-pressed="${at === place}" title="${isVideo(one) ? 'Video' : 'Photo'}">${mediaTile(one, mediaBase, html`<span>▶ VIDEO</span>`)}</button>`
    const style = ({ id, name, hint }: (typeof frameStyles)[number]) =>
      html`<button type="button" data-style="${id}" aria-pressed="${id === greeting.frame_style}" title="${hint}"><span class="still">${frameMarkup({ event: { ...greeting, frame_style: id, description: '' }, org })}</span>${name}${id === active!.frame_style && html`<mark>RECOMMENDED</mark>`}</button>`
    const own = active.frame_color ?? ''
    const offered = !own || colours.includes(own.toLowerCase()) ? colours : [own, ...colours]
    const swatch = (colour: string) =>
      html`<button type="button" data-colour="${colour}" aria-pressed="${colour.toLowerCase() === greeting.frame_color?.toLowerCase()}" title="${colour}" style="--ground:${colour}"></button>`
    const at = choices.scrollTop
    const focused = choices.contains(document.activeElement) ? Object.entries((document.activeElement as HTMLElement).dataset)[0] : undefined
    choices.innerHTML = html`${media.length > 1 && section('Photo or video', html`<div class="greet-media">${media.map(tile)}</div>`)}
      ${section('Frame', html`<div class="greet-styles">${frameStyles.map(style)}</div>`)}${section('Colour', html`<div class="greet-colours">${offered.map(swatch)}</div>`)}`.text
    choices.scrollTop = at
    if (focused) choices.querySelector<HTMLElement>(`[data-${focused[0]}="${CSS.escape(focused[1]!)}"]`)?.focus()

    const saves = isVideo(item())
    find('#greetSave').textContent = saves ? '⬇ Download video' : '⬇ Download image'
    void sayWhat()
    making.prepare(wanted())
  }

  /** Tells below the buttons what is saved: a video, or a picture of which size. */
  async function sayWhat() {
    const shown = item()
    const hint = find('#greetHint')
    if (isVideo(shown)) {
      hint.innerHTML =
        html`The video is saved <b>with this frame around it</b> (and its sound). It is prepared in the background while you look at it, so Download / Share are quick.`.text
      return
    }
    const ratio = shown ? await aspectRatio(mediaAddress(mediaBase, shown), shown.media_type) : 0
    if (item() === shown)
      hint.textContent = `Saved as a 1080 × ${isTallRatio(ratio) ? 2340 : 1350} picture — perfect for WhatsApp status, Instagram and Facebook.`
  }

  function select(greeting: Listed | undefined) {
    if (!greeting || greeting === active) return
    active = greeting
    place = 0
    for (const row of shownRows()) row.ariaCurrent = String(row.dataset.id === String(greeting.id))
    drawDetail()
  }
  const rowsGreeting = (row: HTMLElement | undefined) => list.find(({ id }) => String(id) === row?.dataset.id)

  function turnSound() {
    keepSound(!isSoundOn())
    applySound(stage, isSoundOn())
  }

  into.addEventListener('click', ({ target }) => {
    const pressed = (target as Element).closest<HTMLElement>('button, .fr-media video')
    if (!pressed) return
    const { season: tab, place: at, style, colour, target: where } = pressed.dataset
    if (pressed.matches('video, [data-fr-sound]')) turnSound()
    else if (tab) {
      season = tab as Season
      drawList()
    } else if (pressed.matches('.greet-row')) select(rowsGreeting(pressed))
    else if (at) {
      place = Number(at)
      drawDetail()
    } else if (style || colour) {
      kept.choose(active!, style ? { style } : { color: colour })
      drawDetail()
    } else if (where === 'folder') void ask('eventsShowInFolder', sharedFile)
    else if (where) void ask('eventsOpenShareTarget', { target: where, text: active ? shareText(active, org.org_name ?? '') : '' })
  })
  find('#greetSave').addEventListener('click', save)
  find('#greetShare').addEventListener('click', share)

  function move(by: number) {
    const shown = shownRows()
    const at = shown.indexOf(document.activeElement as HTMLElement)
    const next = at < 0 ? shown[0] : shown[Math.min(Math.max(at + by, 0), shown.length - 1)]
    next?.focus()
    select(rowsGreeting(next))
  }
  const when = () => topModal() === layer
  const withoutKeys = addKeys([
    { key: 'ArrowDown', layer: 'popup', when, act: () => move(1) },
    { key: 'ArrowUp', layer: 'popup', when, act: () => move(-1) },
  ])

  async function load() {
    const reply = await ask('customerEventsList')
    if (hasEnded) return
    if (!reply.success) {
      rows.innerHTML = html`<p class="none">${reply.message || 'Could not load greetings.'}<br>Check your internet connection and try again.</p>`.text
      return
    }
    org = reply.org ?? {}
    mediaBase = reply.mediaBase ?? ''
    kept = keptFor(reply.secure_code ?? '')
    find('#greetFor').textContent = `for ${org.org_name || 'your business'}`
    const before = kept.seen.read()
    list = reply.data.map(greeting => ({ ...greeting, isNew: greetingTime(greeting) > before }))
    const time = timeOf(reply.now)
    if (time !== undefined) {
      kept.seen.write(time)
      kept.alerted.write(Math.max(time, kept.alerted.read()))
    }
    seen()
    active = list.find(greeting => greeting.id === id)
    if (active ? (active.event_date ?? '') < now : list.length > 0 && ofSeason(list, 'upcoming', now).length === 0) season = 'recent'
    drawList()
    const current = shownRows().find(({ ariaCurrent }) => ariaCurrent === 'true')
    if (!into.contains(document.activeElement) || document.activeElement === layer) current?.focus()
  }
  void load()

  return () => {
    hasEnded = true
    making.end()
    stopVideos(into)
    withoutKeys()
  }
}
