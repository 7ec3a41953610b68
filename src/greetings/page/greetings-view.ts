// The greetings of the season in the company's own frame. Users choose, look at, save and share them: in a layer over Home, or on a page of its own.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { type Day, today } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { Greeting, Media, Org } from '../operations.ts'
import { asDrawn, frameMarkup, frameStyles, greetingName, mediaAddress } from '../rules/frame.ts'
import { greetingTime, longDate, ofSeason, relativeDay, type Season, seasons, shortDate, storedInstant } from '../rules/season.ts'
import { applySound, installFrames, knownShape, stopVideos, watchShape } from './frame-view.ts'
import { fileFoot, greetingFile, isVideo, type OnShow } from './greeting-file.ts'
import { isSoundOn, keepSound, keptFor } from './kept.ts'
import './compose-names.ts'
import './greetings.css'

/**
 * Kept in lower case, because choicesOf lowers the team's colour before it looks it up here.
 */
const colours = ['#b45309', '#7c2d12', '#b91c1c', '#be185d', '#7e22ce', '#1e3a8a', '#0369a1', '#0f766e', '#15803d', '#a16207', '#44403c']

/**
 * `isNew` is worked out once in `load`, so the NEW badge stays while the view is open, though the
 * greetings already count as seen by then.
 */
type Listed = Greeting & { isNew: boolean }

const markup = (closes: boolean) => html`<div class="greetings"><header><h1>Festival &amp; Event Greetings</h1><span class="muted" id="greetFor"></span>
  ${closes && html`<button type="button" class="btn-close" data-bs-dismiss="modal" title="Close (Esc)" aria-label="Close"></button>`}</header>
<div class="greet-list"><nav hidden>${Object.entries(seasons).map(([name, label]) => html`<button type="button" data-season="${name}">${label}</button>`)}</nav><div class="rows"></div></div>
<div class="greet-stage" hidden><p><b></b><span class="muted"></span></p><div></div></div>
<aside class="greet-side" aria-label="Design" hidden><div class="choices"></div>${fileFoot}</aside></div>`

/**
 * `sign` is put over videos alone. `#t=0.5` makes the tile show the picture at half a second
 * instead of the very first one.
 */
const mediaTile = (item: Media | undefined, base: string, sign = html``) => {
  if (!item) return html`🪔`
  const address = mediaAddress(base, item)
  return isVideo(item) ? html`<video src="${address}#t=0.5" muted preload="metadata"></video>${sign}` : html`<img src="${address}" alt="" loading="lazy">`
}

/** Returns a greeting's row in the list. `now`: today, from which its day is counted. */
function rowOf(greeting: Listed, isActive: boolean, mediaBase: string, now: Day) {
  const media = greeting.media ?? []
  const day = greeting.event_date ?? ''
  return html`<button type="button" class="greet-row" data-id="${greeting.id}" aria-current="${isActive}"><span class="thumb" style="--ground:${greeting.frame_color}">${mediaTile(media[0], mediaBase, html`<span>▶</span>`)}</span>
      <span><b>${greetingName(greeting)}</b><small>${shortDate(day)}${media.length > 0 && ` · ${media.some(isVideo) ? '🎬' : '📷'} ${media.length}`}</small><small>${greeting.isNew && html`<span class="badge-soft warn">NEW</span>`}${relativeDay(day, now)}</small></span></button>`
}
/**
 * Typed by Season, so that a season added there doesn't compile without its own text here.
 */
const nothing: Record<Season, Markup> = {
  upcoming: html`No upcoming greetings yet.<br>New ones from Nivra appear here automatically.`,
  recent: html`No greetings in the last 60 days.`,
}

const section = (name: string, content: Markup) => html`<section aria-label="${name}"><h2>${name}</h2>${content}</section>`
/**
 * Returns what the user can choose for the greeting on show: its photo or video, its frame and its colour. `offered`: the greeting in the design that the team
 * has given it, which is recommended.
 */
function choicesOf({ event, media, org, mediaBase }: OnShow, offered: Greeting) {
  // Files come from `offered`, while the pressed state comes from `event` and `media`. A tile is
  // pressed when it is the same object as `media`, so the media items must not be copied on the
  // way here.
  const files = offered.media ?? []
  const tile = (one: Media, at: number) =>
    html`<button type="button" class="thumb" data-place="${at}" aria-pressed="${String(one === media)}" title="${isVideo(one) ? 'Video' : 'Photo'}">${mediaTile(one, mediaBase, html`<span>▶ VIDEO</span>`)}</button>`
  // Each tile draws the user's own greeting in that style, in the colour now chosen and without
  // its description. The mark follows `offered`, so it stays on the team's frame when the user
  // picks another.
  const style = ({ id, name, hint }: (typeof frameStyles)[number]) =>
    html`<button type="button" data-style="${id}" aria-pressed="${String(id === event.frame_style)}" title="${hint}"><span class="still">${frameMarkup({ event: { ...event, frame_style: id, description: '' }, org })}</span>${name}${id === offered.frame_style && html`<mark>RECOMMENDED</mark>`}</button>`
  const own = offered.frame_color ?? ''
  // A team colour outside the palette is put first, so the user can return to it: `#123456` gives
  // 12 swatches, while `#B45309` is found in lower case and leaves the 11.
  const swatches = !own || colours.includes(own.toLowerCase()) ? colours : [own, ...colours]
  const swatch = (colour: string) =>
    html`<button type="button" data-colour="${colour}" aria-pressed="${String(colour.toLowerCase() === event.frame_color?.toLowerCase())}" title="${colour}" style="--ground:${colour}"></button>`
  return html`${files.length > 1 && section('Photo or video', html`<div class="greet-media">${files.map(tile)}</div>`)}
      ${section('Frame', html`<div class="greet-styles">${frameStyles.map(style)}</div>`)}${section('Colour', html`<div class="greet-colours">${swatches.map(swatch)}</div>`)}`
}

export interface Opened {
  /** The greeting to begin with. */
  id?: number
  /** Runs once the greetings are read: from then on they count as seen. */
  seen?: () => void
  /** The layer over Home in which the greetings are shown. */
  layer?: HTMLElement
}

/**
 * Shows the company's greetings in this element, for the user to choose, save and share them. Returns a function to call when the element closes: it stops
 * videos, keys and unfinished files.
 */
export function greetingsView(into: HTMLElement, { id, seen = () => {}, layer }: Opened) {
  installFrames()
  // Must come before the lookups below, which search in this markup. The close button is there
  // only in a layer, as a page has nothing to dismiss.
  into.innerHTML = markup(layer !== undefined).text
  const find = <E extends HTMLElement>(selector: string) => the<E>(selector, into)
  const [stage, rows, choices] = [find('.greet-stage > div'), find('.rows'), find('.choices')]

  let list: Listed[] = []
  let org: Org = {}
  let mediaBase = ''
  // Replaced in `load` when the reply brings the company's code, so functions must read this
  // variable when they run and not hold on to its first value.
  let kept = keptFor('')
  let season: Season = 'upcoming'
  // One of the objects in `list`, compared by identity in drawList and `select`; a copy would
  // count as another greeting.
  let active: Listed | undefined
  // Index into the active greeting's media. It goes back to 0 with each change of greeting, since
  // the next one may have fewer files.
  let place = 0
  let hasEnded = false
  const now = today(new Date())

  // The chosen design is laid over a copy at each call. `list` keeps the team's design, which
  // choicesOf needs for its recommendation.
  const onShow = (greeting: Listed): OnShow => ({ event: kept.inChosenDesign(greeting), media: greeting.media?.[place], org, mediaBase })
  const file = greetingFile(into, () => active && onShow(active))
  const shownRows = () => [...rows.querySelectorAll<HTMLElement>('.greet-row')]

  function drawList() {
    find('nav').hidden = false
    const shown = ofSeason(list, season, now)
    for (const tab of into.querySelectorAll<HTMLElement>('[data-season]')) tab.ariaPressed = String(tab.dataset.season === season)
    for (const part of ['.greet-stage', '.greet-side']) find(part).hidden = shown.length === 0
    // A greeting that is also in the new season stays on show. Otherwise the first new one is
    // taken, then the first of all, and in an empty season none.
    if (!active || !shown.includes(active)) {
      active = shown.find(({ isNew }) => isNew) ?? shown[0]
      place = 0
    }
    // Before the rows are replaced, as the old videos can't be found in here afterwards.
    stopVideos(rows)
    rows.innerHTML = (
      shown.length > 0 ? html`${shown.map(greeting => rowOf(greeting, greeting === active, mediaBase, now))}` : html`<p class="none">${nothing[season]}</p>`
    ).text
    drawDetail()
  }

  function drawDetail() {
    stopVideos(stage)
    stopVideos(choices)
    if (active) drawGreeting(active)
    else stage.replaceChildren()
    file.renew()
  }
  function drawGreeting(greeting: Listed) {
    const day = greeting.event_date ?? ''
    find('.greet-stage b').textContent = greetingName(greeting)
    find('.greet-stage .muted').textContent = `${longDate(day)} · ${relativeDay(day, now)}`
    const shown = onShow(greeting)
    stage.innerHTML = frameMarkup({ ...shown, preview: true }, knownShape).text
    watchShape(stage)
    // Needed after each drawing, because the video elements are new and don't carry the setting
    // over.
    applySound(stage, isSoundOn())

    const at = choices.scrollTop
    // The buttons are about to be replaced, so focus is remembered by the first data attribute,
    // such as `colour` with `#b45309`, and given to the new button that has the same one.
    const focused = choices.contains(document.activeElement) ? Object.entries((document.activeElement as HTMLElement).dataset)[0] : undefined
    choices.innerHTML = choicesOf(shown, greeting).text
    choices.scrollTop = at
    if (focused) choices.querySelector<HTMLElement>(`[data-${focused[0]}="${CSS.escape(focused[1]!)}"]`)?.focus()
  }

  function select(greeting: Listed | undefined) {
    // Pressing the active row again does nothing at its first file, but leads back there from a
    // later one.
    if (!greeting || (greeting === active && place === 0)) return
    active = greeting
    place = 0
    // Marks the rows in place instead of calling drawList, which would replace them and so lose
    // the focus that `move` has just set.
    for (const row of shownRows()) row.ariaCurrent = String(row.dataset.id === String(greeting.id))
    drawDetail()
  }
  const rowsGreeting = (row: HTMLElement | undefined) => list.find(({ id }) => String(id) === row?.dataset.id)

  function turnSound() {
    keepSound(!isSoundOn())
    applySound(stage, isSoundOn())
  }

  // One listener on the container also serves the buttons that are redrawn later. `at` is text, so
  // the first file's "0" still counts as given.
  into.addEventListener('click', ({ target }) => {
    const pressed = (target as Element).closest<HTMLElement>('button, .fr-media video')
    if (!pressed) return
    const { season: tab, place: at, style, colour } = pressed.dataset
    if (pressed.matches('video, [data-fr-sound]')) turnSound()
    else if (tab) {
      season = tab as Season
      drawList()
    } else if (pressed.matches('.greet-row')) select(rowsGreeting(pressed))
    else if (at) {
      place = Number(at)
      drawDetail()
    } else if (style || colour) {
      // Passes just the part that was pressed; keepDesign merges it with the earlier choice, so a
      // new colour leaves the chosen frame as it is.
      kept.keepDesign(active!, style ? { style } : { color: colour })
      drawDetail()
    }
  })

  function move(by: number) {
    const shown = shownRows()
    const at = shown.indexOf(document.activeElement as HTMLElement)
    // Stops at both ends: with 5 rows, down from index 4 gives min(5, 4) = 4. When no row has
    // focus, either arrow goes to the first row.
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
    // The element may close while the reply is under way. Then nothing is drawn, and the greetings
    // don't count as seen.
    if (hasEnded) return
    if (!reply.success) {
      rows.innerHTML = html`<p class="none">${reply.message || 'Could not load greetings.'}<br>Check your internet connection and try again.</p>`.text
      return
    }
    org = reply.org ?? {}
    mediaBase = reply.mediaBase ?? ''
    kept = keptFor(reply.secure_code ?? '')
    find('#greetFor').textContent = `for ${org.org_name || 'your business'}`
    // Must be read before the write below; otherwise the greetings in this reply would be measured
    // against the reply's own time and lose their NEW badge.
    const before = kept.seen.read()
    list = reply.data.map(greeting => ({ ...asDrawn(greeting), isNew: greetingTime(greeting) > before }))
    const time = storedInstant(reply.now)
    if (time !== undefined) {
      kept.seen.write(time)
      // Keeps Home's card from announcing what was just seen here. The larger time wins, so the
      // mark can't move back: 400 leaves a stored 500.
      kept.alerted.write(Math.max(time, kept.alerted.read()))
    }
    seen()
    active = list.find(greeting => greeting.id === id)
    // A requested greeting decides by its date: before today, or without a date, it opens the
    // recent ones. Without one, recent is chosen when there are greetings but none is upcoming. If
    // the season doesn't list the requested greeting, drawList replaces it.
    if (active ? (active.event_date ?? '') < now : list.length > 0 && ofSeason(list, 'upcoming', now).length === 0) season = 'recent'
    drawList()
    const current = shownRows().find(({ ariaCurrent }) => ariaCurrent === 'true')
    // Focus that is already on something in the view, such as the close button, is left there.
    if (!into.contains(document.activeElement) || document.activeElement === layer) current?.focus()
  }
  void load()

  return () => {
    hasEnded = true
    file.end()
    stopVideos(into)
    withoutKeys()
  }
}
