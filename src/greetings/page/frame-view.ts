// Framed greetings on a page: their style sheet, the shapes of their photos and videos, and the sound.
import { publish } from '../../toolkit/page/publish.ts'
import type { Markup } from '../../toolkit/rules/html.ts'
import type { FrameOptions } from '../operations.ts'
import { frameMarkup, frameStyles, swatch } from '../rules/frame.ts'
import { frameSheet } from '../rules/frame-sheet.ts'
import { isTall, isTallRatio } from '../rules/look.ts'
import { longDate } from '../rules/season.ts'
import { fitBox, fitTo, ratioOf, type Shown } from './fit.ts'
import { showInitials } from './logo.ts'

/** Width by height of photos and videos, by address. So a frame that is drawn again has its shape at once. */
const shapes = new Map<string, number>()
const whole = (address: string) => URL.parse(address, location.href)?.href ?? address
/** Returns the width by height of a photo or video that this page has already loaded; 0 for all others. */
export const knownShape = (address: string) => shapes.get(whole(address)) ?? 0
const keep = (address: string, ratio: number) => {
  if (ratio > 0) shapes.set(whole(address), ratio)
  return ratio
}

const LIMIT_MS = 15_000

/** Adds the style sheet for framed greetings to this page, unless the page has it. Also shows the company's initials where a logo can't be loaded. */
export function installFrames() {
  if (document.querySelector('#greetingFrames')) return
  document.head.append(Object.assign(document.createElement('style'), { id: 'greetingFrames', textContent: frameSheet }))
  // Where a logo can't be loaded the company's initials show, as on the saved picture.
  const standIn = ({ target }: Event) => {
    if (target instanceof HTMLImageElement && target.matches('.greeting .fr-logo')) showInitials(target)
  }
  document.addEventListener('error', standIn, true)
}

/** Returns the width of a photo or video divided by its height; 0 when it can't be loaded. `type`: "video", or any other word for a photo. */
export async function aspectRatio(address: string, type: string) {
  if (!address) return 0
  const known = knownShape(address)
  if (known) return known
  const isVideo = type === 'video'
  const probe: Shown = isVideo ? Object.assign(document.createElement('video'), { muted: true, preload: 'metadata' }) : new Image()
  const ratio = await new Promise<number>(done => {
    probe.addEventListener(isVideo ? 'loadedmetadata' : 'load', () => done(ratioOf(probe)))
    probe.addEventListener('error', () => done(0))
    setTimeout(done, LIMIT_MS, 0)
    probe.src = address
  })
  if (probe instanceof HTMLVideoElement) letGo(probe)
  return keep(address, ratio)
}

function letGo(video: HTMLVideoElement) {
  video.pause()
  video.removeAttribute('src')
  video.load()
}
/** Stops all videos in this element and frees their memory. They can't be played again. */
export const stopVideos = (within: ParentNode) => within.querySelectorAll('video').forEach(letGo)

const main = <E extends Element = Shown>(within: ParentNode, kind = ':is(img, video)') => [...within.querySelectorAll<E>(`.fr-media > ${kind}`)]

/** Fits every frame in this element to its photo or video as soon as that is loaded. */
export function watchShape(within: ParentNode) {
  const fit = (shown: Shown) => keep(shown.currentSrc || shown.src, fitTo(shown))
  for (const shown of main(within))
    if (!fit(shown)) shown.addEventListener(shown instanceof HTMLVideoElement ? 'loadedmetadata' : 'load', () => fit(shown), { once: true })
}

/** Returns false only when the browser forbids a video to play with its sound. */
const play = (video: HTMLVideoElement) =>
  video.play().then(
    () => true,
    ({ name }) => name !== 'NotAllowedError',
  )

/**
 * The blurred copy leaps when it is more seconds off than the first, and ignores less than the second. Between them its speed changes, as every leap interrupts
 * it.
 */
const [LEAP, STEADY] = [0.8, 0.05]
const tied = new WeakSet<HTMLVideoElement>()
/** Keeps the blurred copy that glows around a video in step with it. */
function tie(video: HTMLVideoElement) {
  const copy = video.closest('.fr-mwrap')?.querySelector<HTMLVideoElement>('.fr-amb')
  if (!copy) return
  copy.muted = true
  void play(copy)
  if (tied.has(video)) return
  tied.add(video)
  const follow = (leaps: boolean) => {
    if (copy.seeking) return
    const behind = video.currentTime - copy.currentTime
    const pace = video.playbackRate || 1
    if (leaps || Math.abs(behind) > LEAP) copy.currentTime = video.currentTime
    copy.playbackRate = leaps || Math.abs(behind) > LEAP || Math.abs(behind) < STEADY ? pace : pace * (behind > 0 ? 1.08 : 0.92)
  }
  video.addEventListener('timeupdate', () => follow(false))
  video.addEventListener('seeked', () => follow(true))
  video.addEventListener('pause', () => copy.pause())
  video.addEventListener('play', () => void play(copy))
}

/** Plays the videos in this element, with or without sound. If the browser forbids sound, the videos play without sound. */
export function applySound(within: ParentNode, on: boolean) {
  for (const video of main<HTMLVideoElement>(within, 'video')) {
    const button = video.parentElement!.querySelector<HTMLElement>('[data-fr-sound]')
    const say = (sign: string, title: string) => button && Object.assign(button, { textContent: sign, title })
    video.muted = !on
    video.volume = 1
    void play(video).then(plays => {
      if (plays || !on || !video.isConnected) return
      video.muted = true
      void play(video)
      say('🔇', 'Sound off — click to hear')
    })
    say(on ? '🔊' : '🔇', on ? 'Sound on — click to mute' : 'Sound off — click to hear')
    tie(video)
  }
}

/** Add-ons may draw a frame before this page has shown one. */
function forAddOn({ text }: Markup) {
  installFrames()
  return text
}

publish({
  /** For add-ons of other makers. */
  EventFrame: {
    render: (options: FrameOptions = {}) => forAddOn(frameMarkup(options, knownShape)),
    swatch: (style: string, colour: string) => forAddOn(swatch(style, colour)),
    STYLES: frameStyles,
    longDate: (day?: string | null) => longDate(day ?? ''),
    applySound,
    probeShape: aspectRatio,
    probeTall: async (address: string, type: string) => isTallRatio(await aspectRatio(address, type)),
    watchShape,
    fitBox,
    isTall,
  },
})
