// Runs in the hidden page of which a greeting's picture is taken. Returns where its parts are, and hides those that move in a video.
import { atMost } from '../../toolkit/page/at-most.ts'
import type { Animated, Box, FrameOptions, Measured, MediaRect, Ring } from '../operations.ts'
import { readGradient } from '../rules/gradient.ts'
import { look } from '../rules/look.ts'
import { fitBox, ratioOf } from './fit.ts'
import { showInitials } from './logo.ts'

const LIMIT_MS = 15_000

const boxOf = (element: Element): Box => {
  const { left: x, top: y, width: w, height: h } = element.getBoundingClientRect()
  return { x, y, w, h }
}
const radiusOf = (element: Element) => Number.parseFloat(getComputedStyle(element).borderTopLeftRadius) || 0
const rounded = (element: Element): MediaRect => ({ ...boxOf(element), radius: radiusOf(element) })
const ringOf = (box: Element) => Number.parseFloat(getComputedStyle(box).borderLeftWidth)
const source = (svg: Element) => new XMLSerializer().serializeToString(svg)

/** Ends when style sheets and pictures are loaded or have failed, or after `LIMIT_MS`. */
async function ready() {
  // The document's `readyState` says nothing: it is "complete" from the start on, as the page had another document before.
  const awaited = [...[...document.images].filter(image => !image.complete), ...[...document.querySelectorAll('link')].filter(link => !link.sheet)]
  const ended = awaited.map(
    part =>
      new Promise(done => {
        part.addEventListener('load', done)
        part.addEventListener('error', done)
      }),
  )
  await atMost(Promise.all(ended), LIMIT_MS)
  await Promise.all([...document.images].map(image => image.complete && image.decode().catch(() => {})))
  await document.fonts.ready
}

/** Hides a part, which keeps its place. */
const takeOut = (part: HTMLElement) => void (part.style.visibility = 'hidden')

function turning(part: HTMLElement, period: number) {
  const svg = part.querySelector('svg')!
  const at = boxOf(part)
  svg.setAttribute('width', String(at.w))
  svg.setAttribute('height', String(at.h))
  takeOut(part)
  return { ...at, svg: source(svg), opacity: Number(getComputedStyle(part).opacity) || 1, period }
}

function diyas(part: HTMLElement): Animated['diyas'] {
  const svg = part.querySelector('svg')!
  const at = boxOf(svg)
  const flames = [...svg.querySelectorAll<SVGElement>('.fl')]
  const base = svg.cloneNode(true) as SVGElement
  for (const flame of base.querySelectorAll('.fl')) flame.remove()
  base.setAttribute('width', String(at.w))
  base.setAttribute('height', String(at.h))
  const paints = source(svg.querySelector('defs')!)
  const flameSvg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-9 -46 18 30" preserveAspectRatio="none">${paints}<path d="${flames[0]!.getAttribute('d')}" fill="url(#dyFlame)"/></svg>`
  takeOut(part)
  return { ...at, base: source(base), flames: flames.map(flame => ({ ...boxOf(flame), delay: Number.parseFloat(flame.style.animationDelay) || 0 })), flameSvg }
}

function ring(wrapper: Element, box: Element): Ring {
  const probe = wrapper.appendChild(document.createElement('i'))
  const { angle, stops } = readGradient(getComputedStyle(wrapper).getPropertyValue('--ring-grad'))
  const resolved = stops.map(({ color, pos }) => {
    probe.style.color = color
    return { color: getComputedStyle(probe).color, pos }
  })
  probe.remove()
  return { ...rounded(box), width: ringOf(box), angle, stops: resolved, period: look.ring.drift }
}

async function measure({ layer, animated, mediaRatio = 0 }: FrameOptions): Promise<Measured> {
  await ready()
  const frame = document.querySelector('.frame')!
  const all = (selector: string) => [...frame.querySelectorAll<HTMLElement>(selector)]
  for (const logo of frame.querySelectorAll<HTMLImageElement>('img.fr-logo')) if (!ratioOf(logo)) showInitials(logo)
  const photo = frame.querySelector<HTMLImageElement>('.fr-media > img')
  if (photo && !(photo.complete && ratioOf(photo))) throw new Error('The photo can’t be loaded') // nobody sends a greeting with a hole
  fitBox(frame, (photo && ratioOf(photo)) || mediaRatio)

  const wrapper = frame.querySelector('.fr-mwrap')!
  const box = wrapper.querySelector('.fr-media')
  const outer = box && rounded(box)
  const width = box ? ringOf(box) : 0
  const rect = outer && {
    x: outer.x + width,
    y: outer.y + width,
    w: outer.w - 2 * width,
    h: outer.h - 2 * width,
    radius: Math.max(0, outer.radius - width),
  }
  const isBack = animated && layer === 'back'
  const [chakra, lamps] = [all('.fr-chakra')[0], all('.fr-diyas')[0]]
  const anim = isBack
    ? {
        corners: all('.fr-corner')
          .filter(({ offsetWidth }) => offsetWidth > 0)
          .map(part => ({ ...turning(part, look.mandala), top: part.matches('.fr-side') })),
        chakra: chakra ? turning(chakra, look.chakra) : null,
        diyas: lamps ? diyas(lamps) : null,
      }
    : null
  const hasRing = animated && layer === 'front' && box?.matches('.fr-blank') && !frame.matches('.fr-tall')
  const even = (length: number) => Math.floor(length / 2) * 2
  const { w, h } = boxOf(frame)
  const measured = { width: even(w), height: even(h), rect, anim, ring: hasRing ? ring(wrapper, box!) : null, banner: rounded(all('.fr-plaque')[0]!) }
  if (hasRing) document.body.classList.add('no-ring')
  return measured
}

Object.assign(window, { __renderFrame: measure })
