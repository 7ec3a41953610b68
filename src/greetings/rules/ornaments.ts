// The drawings of a greeting's frame. None depends on time or chance: a frame that is drawn again is the same.
import { asMarkup, html, type Markup } from '../../toolkit/rules/html.ts'
import { look } from './look.ts'

const drawing = (viewBox: string, marks: string, content: Markup | Markup[], more = html``) =>
  html`<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}" aria-hidden="true"${marks && html` class="${marks}"`}${more}>${content}</svg>`
const count = (n: number) => Array.from({ length: n }, (_, i) => i)
const stretched = html` preserveAspectRatio="none"`

/** From the outside in. */
const rings = [
  { at: 88, petals: 32, across: 3.2, along: 9, fill: 'colour', opacity: 0.9 },
  { at: 72, petals: 24, across: 6, along: 13, fill: 'none', opacity: 1 },
  { at: 54, petals: 16, across: 8, along: 16, fill: 'accent', opacity: 0.55 },
  { at: 34, petals: 12, across: 7, along: 14, fill: 'colour', opacity: 0.85 },
  { at: 16, petals: 8, across: 5, along: 9, fill: 'accent', opacity: 0.8 },
] as const

/** Returns the drawing of a round ornament with rings of petals, as SVG. `marks`: its CSS classes. */
export function mandala(colour: string, accent: string, marks = '') {
  const fills = { colour, accent, none: 'none' }
  return drawing('0 0 200 200', marks, [
    ...rings.flatMap(({ at, petals, across, along, fill, opacity }) =>
      count(petals).map(
        i =>
          html`<ellipse cx="100" cy="${100 - at}" rx="${across}" ry="${along}" transform="rotate(${((360 * i) / petals).toFixed(2)} 100 100)" fill="${fills[fill]}" fill-opacity="${opacity}" stroke="${colour}" stroke-width="1.1"/>`,
      ),
    ),
    ...[96, 80, 63, 44, 24].map(r => html`<circle cx="100" cy="100" r="${r}" fill="none" stroke="${colour}" stroke-width="0.9" stroke-dasharray="1.5 3"/>`),
    ...count(48).map(i => {
      const angle = (2 * Math.PI * i) / 48
      return html`<circle cx="${(100 + 99 * Math.cos(angle)).toFixed(1)}" cy="${(100 + 99 * Math.sin(angle)).toFixed(1)}" r="1.3" fill="${colour}"/>`
    }),
    html`<circle cx="100" cy="100" r="6" fill="${colour}"/>`,
  ])
}

/** Returns the drawing of the wheel on India's flag, as SVG. `marks`: its CSS classes. */
export function chakra(colour: string, marks = '') {
  const at = (angle: number, radius: number) => [Math.cos(angle), Math.sin(angle)].map(part => (50 + radius * part).toFixed(2))
  return drawing('0 0 100 100', marks, [
    html`<circle cx="50" cy="50" r="44" fill="none" stroke="${colour}" stroke-width="5"/><circle cx="50" cy="50" r="7" fill="${colour}"/>`,
    ...count(24).map(i => {
      const angle = (2 * Math.PI * i) / 24
      const [[x, y], [dotX, dotY]] = [at(angle, 42), at(angle + Math.PI / 24, 44)]
      return html`<line x1="50" y1="50" x2="${x}" y2="${y}" stroke="${colour}" stroke-width="2"/><circle cx="${dotX}" cy="${dotY}" r="1.8" fill="${colour}"/>`
    }),
  ])
}

const flame = 'M0 -46C9 -32 9 -20 0 -16C-9 -20 -9 -32 0 -46Z'

/** Returns the drawing of a row of oil lamps, as SVG. Their flames have the class `fl`. `bowl`: the colour of the lamps. */
export function diyaRow(lamps: number, bowl: string) {
  const paints = html`<defs><radialGradient id="dyGlow"><stop offset="0" stop-color="#ffd27a" stop-opacity="0.85"/><stop offset="1" stop-color="#ffb347" stop-opacity="0"/></radialGradient>
<linearGradient id="dyFlame" x1="0" y1="1" x2="0" y2="0"><stop offset="0" stop-color="#ff7a00"/><stop offset="0.6" stop-color="#ffc400"/><stop offset="1" stop-color="#fff6c2"/></linearGradient>
<linearGradient id="dyBowl" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="${bowl}"/><stop offset="1" stop-color="#3b1a05"/></linearGradient></defs>`
  const lamp = (i: number) => html`<g transform="translate(${100 * i + 50} 70)"><circle cy="-26" r="34" fill="url(#dyGlow)"/>
<path class="fl" style="animation-delay:${Number(((i % 3) * look.flame.delay).toFixed(2))}s" d="${flame}" fill="url(#dyFlame)"/>
<path d="M-32 -12Q-30 14 0 16Q30 14 32 -12Q0 -4 -32 -12Z" fill="url(#dyBowl)"/><path d="M-32 -12Q0 -4 32 -12" fill="none" stroke="#ffd27a" stroke-width="2"/>
<circle cx="-14" cy="2" r="2.4" fill="#ffd27a"/><circle cy="5" r="2.4" fill="#ffd27a"/><circle cx="14" cy="2" r="2.4" fill="#ffd27a"/></g>`
  return drawing(`0 0 ${100 * lamps} 90`, '', [paints, ...count(lamps).map(lamp)], html` preserveAspectRatio="xMidYMax meet"`)
}

/** Returns the drawing of a garland of marigolds, as it hangs over doors, as SVG. `leaf`: the colour of its leaves. */
export function toran(leaf: string) {
  const flower = (index: number, x: number, y: number) => {
    const [petals, middle] = index % 2 === 0 ? ['#facc15', '#ca8a04'] : ['#f97316', '#c2410c']
    const at = html`cx="${x.toFixed(1)}" cy="${y.toFixed(1)}"`
    return html`<circle ${at} r="7" fill="${petals}"/><circle ${at} r="2.6" fill="${middle}"/>`
  }
  const swag = (s: number) => {
    const [start, end] = [120 * s, 120 * (s + 1)]
    return [
      ...count(13).map(k => flower(k + s, start + 10 * k, 8 + (104 * k * (12 - k)) / 144)),
      html`<path d="M${end} 6Q${end - 9} 24 ${end} 36Q${end + 9} 24 ${end} 6Z" fill="${leaf}"/>`,
      ...[18, 30, 42, 54].map((y, index) => flower(index, end, y)),
      html`<path d="M${end - 7} 72Q${end} 58 ${end + 7} 72Z" fill="#eab308"/><circle cx="${end}" cy="74" r="2.4" fill="#a16207"/>`,
    ]
  }
  return drawing('0 0 600 82', '', [html`<rect width="600" height="6" fill="${leaf}" opacity="0.9"/>`, ...count(5).flatMap(swag)], stretched)
}

/** One tile of the Rangoli pattern, as a CSS `url()` that may be written into an attribute. */
export function rangoliTile(line: string, ground: string) {
  const dots = [3, 37].flatMap(y => [3, 37].map(x => html`<circle cx="${x}" cy="${y}" r="2" fill="${line}"/>`))
  const tile = html`<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40" viewBox="0 0 40 40"><rect width="40" height="40" fill="${ground}"/>
<path d="M20 3L37 20L20 37L3 20Z" fill="none" stroke="${line}" stroke-width="2"/><path d="M20 10L30 20L20 30L10 20Z" fill="${line}" opacity="0.85"/>
<circle cx="20" cy="20" r="3" fill="${ground}"/>${dots}</svg>`
  const address = encodeURIComponent(tile.text.replace(/\s+/g, ' ')).replace(/[()']/g, mark => `%${mark.charCodeAt(0).toString(16)}`)
  return asMarkup(`url('data:image/svg+xml,${address}')`)
}

/** Returns the drawing of a sky with this number of stars, as SVG; the same number always gives the same sky. */
export function stars(number: number) {
  let state = 7
  const draw = () => {
    state = (state * 9301 + 49297) % 233280
    return state / 233280
  }
  const star = () =>
    html`<circle cx="${(100 * draw()).toFixed(1)}" cy="${(60 * draw()).toFixed(1)}" r="${(0.15 + 0.35 * draw()).toFixed(2)}" opacity="${(0.4 + 0.6 * draw()).toFixed(2)}" fill="#fff"/>`
  return drawing('0 0 100 100', 'fr-stars', count(number).map(star), stretched)
}

const corner = (place: string) =>
  drawing(
    '0 0 40 40',
    `bn-orn bn-${place}`,
    html`<defs><linearGradient id="bnGold" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="#fff1b8"/><stop offset="0.5" stop-color="#e3b65a"/><stop offset="1" stop-color="#a8741f"/></linearGradient></defs>
<g fill="none" stroke="url(#bnGold)" stroke-linecap="round"><path d="M3 37V12Q3 3 12 3H37" stroke-width="2.4"/><path d="M9 22Q9 9 22 9Q28 9 28 15Q28 20 23 20Q19 20 19 16" stroke-width="2"/></g>
<circle cx="19" cy="16" r="1.8" fill="url(#bnGold)"/>`,
  )
export const BANNER_DECOR = html`${['tl', 'tr', 'bl', 'br'].map(corner)}<span class="bn-flare bn-flare-t"></span><span class="bn-flare bn-flare-b"></span><span class="bn-shine"></span>`
