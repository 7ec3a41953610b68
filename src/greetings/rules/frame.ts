// A greeting in its frame, with the company's name, logo and address around it.
import { asMarkup, html, type Markup } from '../../toolkit/rules/html.ts'
import { monogram } from '../../toolkit/rules/names.ts'
import type { FrameOptions, Greeting, Media, Org } from '../operations.ts'
import { isTallRatio } from './look.ts'
import { BANNER_DECOR, chakra, diyaRow, mandala, rangoliTile, stars, toran } from './ornaments.ts'

/** In the order of the picker. */
export const frameStyles = [
  { id: 'royal', name: 'Royal', hint: 'Gold mandala corners' },
  { id: 'rangoli', name: 'Rangoli', hint: 'Rangoli border' },
  { id: 'diya', name: 'Diya night', hint: 'Glowing diyas' },
  { id: 'floral', name: 'Toran', hint: 'Marigold garland' },
  { id: 'tricolour', name: 'Tricolour', hint: 'National days' },
  { id: 'minimal', name: 'Minimal', hint: 'Clean & simple' },
] as const
export type FrameStyle = (typeof frameStyles)[number]['id']

type Colour = [red: number, green: number, blue: number]
const usual: Colour = [180, 83, 9]
const [black, white, ember]: Colour[] = [
  [0, 0, 0],
  [255, 255, 255],
  [255, 160, 60],
]
function parsed(text: unknown): Colour {
  const [, digits] = /^#?([0-9a-f]{6})$/i.exec(String(text ?? '')) ?? []
  return digits ? ([0, 2, 4].map(at => Number.parseInt(digits.slice(at, at + 2), 16)) as Colour) : usual
}
const styleOf = (id: unknown): FrameStyle => frameStyles.find(style => style.id === id)?.id ?? 'royal'
/** Returns a greeting with the style and colour in which its frame is drawn, also where the stored ones are missing or unknown: "B45309" → "#b45309". */
export const asDrawn = <G extends Greeting>(greeting: G): G => ({
  ...greeting,
  frame_style: styleOf(greeting.frame_style),
  frame_color: `#${parsed(greeting.frame_color)
    .map(channel => channel.toString(16).padStart(2, '0'))
    .join('')}`,
})
const towards = (colour: Colour, target: Colour, part: number) =>
  `rgb(${colour.map((channel, at) => Math.floor(channel + (target[at]! - channel) * part + 0.5 + 1e-9)).join(',')})`

/** Returns the frame's colours, by the names of its CSS variables. They suit `frameColour`, such as "#b45309". Any other text gives the usual colours. */
export function palette(style: FrameStyle, frameColour: unknown) {
  const colour = parsed(frameColour)
  const light = towards(colour, white!, 0.55)
  const isGold = style === 'royal' || style === 'diya'
  return {
    fc: towards(colour, black!, 0),
    'fc-dark': towards(colour, black!, 0.55),
    'fc-deep': towards(colour, black!, 0.78),
    'fc-soft': towards(colour, white!, 0.9),
    'fc-light': light,
    orn: isGold ? '#f5c86b' : towards(colour, black!, 0),
    orn2: isGold ? '#ffe9b0' : light,
    bowl: towards(colour, ember!, 0.35),
  }
}
type Palette = ReturnType<typeof palette>

const cornerPart = (drawing: Markup, marks: string) => html`<div class="fr-corner ${marks}">${drawing}</div>`
const deco: Record<FrameStyle, (colours: Palette) => Markup> = {
  royal: ({ orn, orn2 }) => html`${['tl', 'tr', 'bl', 'br'].map(place => cornerPart(mandala(orn, orn2), place))}<div class="fr-border"></div>`,
  rangoli: ({ fc, 'fc-soft': soft, 'fc-light': light }) =>
    html`<div class="fr-rangoli" style="--tile:${rangoliTile(fc, soft)}"></div>${['tl', 'br'].map(place => cornerPart(mandala(fc, light), `${place} sm`))}`,
  diya: ({ bowl }) => html`${stars(70)}<div class="fr-moon"></div><div class="fr-diyas">${diyaRow(5, bowl)}</div><div class="fr-border"></div>`,
  floral: ({ fc, 'fc-light': light }) =>
    html`<div class="fr-toran">${toran('#15803d')}</div>${['bl', 'br'].map(place => cornerPart(mandala(fc, light), `${place} sm`))}`,
  tricolour: () => html`<div class="fr-band saffron"></div><div class="fr-band green"></div><div class="fr-chakra">${chakra('#000080')}</div>`,
  minimal: () => html`<div class="fr-accent-bar"></div>`,
}
const hasSides = (style: FrameStyle) => ['royal', 'rangoli', 'floral'].includes(style)

const trimmed = (text: unknown) => String(text ?? '').trim()
const filled = (texts: unknown[]) => texts.map(trimmed).filter(Boolean)

/** Returns the letters that take the place of a logo: "Anand Stores" → "AS". "N" when there is no name. */
export const initials = (name: unknown) => monogram(trimmed(name), 'N')

/** Returns the company's address, phone and e-mail in one line, or in two when they are long. Each line is a list of its parts. Empty parts are left out. */
export function footLines({ org_addr, org_city, org_pin, org_phone, org_email }: Org): string[][] {
  const places = filled([org_addr, org_city])
  const known = places.filter((place, at) => places.findIndex(other => other.toLowerCase() === place.toLowerCase()) === at)
  const address = filled([known.join(', '), org_pin]).join(' - ')
  const [phone, email] = [trimmed(org_phone), trimmed(org_email)]
  const contacts = [phone && `📞 ${phone}`, email && `✉ ${email}`].filter(Boolean)
  const where = address ? [`📍 ${address}`] : []
  const isShort = filled([address, phone, email]).join(' • ').length <= 44
  return (isShort ? [[...where, ...contacts]] : [where, contacts]).filter(line => line.length > 0)
}

/** Returns the letter size in which the company's name fits, in hundredths of the frame's width, as a text: "7.40". */
export const nameSize = (name: string) => Math.min(7.4, Math.max(3.6, 64 / (Math.max(1, name.length) * 0.66))).toFixed(2)

const emblems: Record<string, string> = { festival: '🪔', greeting: '💐', business: '🎉' }

/** The names of greetings without a title, by category. */
const kinds: Record<string, string> = { festival: 'Festival greeting', national: 'National day greeting', business: 'Business greeting' }
/** Returns a greeting's title, or its kind when it has none: "Festival greeting". */
export const greetingName = ({ title, category }: Greeting) => trimmed(title) || (kinds[category ?? ''] ?? 'Greeting')

/** Returns the address of a photo or video; '' when it has no file. `base`: the address before its path. */
export const mediaAddress = (base: string, { url_path = '' }: Media) => (url_path ? (base ?? '') + url_path : '') // add-ons may give null

const ring = html`<i class="fr-ring"></i>`
function mediaBox({ media, event, mediaBase = '', preview }: FrameOptions, { orn, orn2 }: Palette) {
  if (!media) {
    const emblem =
      event?.category === 'national'
        ? chakra('#000080', 'fr-media-chakra')
        : html`<span class="fr-media-emoji">${emblems[event?.category ?? ''] ?? '✨'}</span>`
    return html`<div class="fr-media fr-media-empty">${ring}${mandala(orn, orn2, 'fr-media-mandala')}${emblem}</div>`
  }
  if (media.media_type === 'blank') return html`<div class="fr-media fr-blank">${ring}</div>`
  const address = mediaAddress(mediaBase, media)
  if (media.media_type !== 'video')
    return html`<div class="fr-ambient"><img src="${address}" alt=""></div><div class="fr-media">${ring}<img src="${address}" alt="" draggable="false"></div>`
  const video = (marks: Markup) => html`<video src="${address}"${marks} autoplay muted loop playsinline></video>`
  const sound = preview && html`<button type="button" class="fr-sound" data-fr-sound title="Sound on / off" tabindex="-1">🔇</button>`
  return html`<div class="fr-ambient">${video(html` class="fr-amb"`)}</div><div class="fr-media">${ring}${video(html``)}<span class="fr-vid-tag">▶ Video</span>${sound}</div>`
}

const greetSize = (text: string) => (text.length > 26 ? ' g-xl' : text.length > 16 ? ' g-lg' : '')
/** A text of the greeting. One with more characters than `room` gets smaller letters, down to `least` of their size, so that the picture keeps its place. */
function textPart(marks: string, text: string, room: number, least: number) {
  const size = Math.max(least, Math.min(1, Math.sqrt(room / text.length)))
  return text && html`<div class="${marks}" style="--size:${size.toFixed(2)}" dir="auto">${text}</div>`
}

/**
 * Returns the HTML of a greeting in its frame, with the company's name and address. `ratioOf` must return the width of a photo or video divided by its height,
 * or 0 when that is unknown.
 */
export function frameMarkup(options: FrameOptions, ratioOf: (address: string) => number = () => 0) {
  const { media, mediaBase = '' } = options
  const [event, org] = [options.event ?? {}, options.org ?? {}] // add-ons may give null
  const style = styleOf(event.frame_style)
  const colours = palette(style, event.frame_color)
  const { bowl: _drawn, ...variables } = colours
  const tall = options.tall ?? (media ? isTallRatio(ratioOf(mediaAddress(mediaBase, media))) : false)
  const name = trimmed(org.org_name) || 'Your Organisation Name'
  const [greeting, title, message] = [trimmed(event.greeting), trimmed(event.title), trimmed(event.description)]
  const lines = footLines(org)
  const logo = org.org_logo
    ? html`<img class="fr-logo" src="${org.org_logo}" alt="">`
    : html`<span class="fr-logo fr-initials">${initials(org.org_name)}</span>`
  const dot = html`<span class="fr-dot">•</span>`
  const foot =
    lines.length > 0 &&
    html`<div class="fr-foot">${lines.map(
      items =>
        html`<div class="fr-foot-line${items.length === 1 && items[0]!.startsWith('📍') && ' fr-foot-addr'}">${items.map((item, place) => html`${place > 0 && dot}<span>${item}</span>`)}</div>`,
    )}</div>`
  const sides =
    hasSides(style) && html`<div class="fr-sides">${['ml', 'mr'].map(place => cornerPart(mandala(colours.orn, colours.orn2), `fr-side ${place}`))}</div>`
  const look = asMarkup(
    Object.entries(variables)
      .map(([variable, colour]) => `--${variable}:${colour}`)
      .join(';'),
  )
  return html`<div class="frame greeting fs-${style}${tall && ' fr-tall'}" style="${look}"><div class="fr-deco">${deco[style](colours)}</div>
<div class="fr-inner"><div class="fr-org fr-plaque">${BANNER_DECOR}${logo}<div class="fr-org-text"><div class="fr-org-name" style="--nfs:${nameSize(name)}" dir="auto">${name}</div></div></div>
${textPart(`fr-greet${greetSize(greeting)}`, greeting, 60, 0.6)}<div class="fr-mwrap">${mediaBox(options, colours)}</div>${textPart('fr-title', title, 50, 0.6)}${textPart('fr-msg', message, 165, 0.73)}${foot}</div>${sides}</div>`
}

/** Returns the HTML of a small sample greeting in this frame and colour, for a picker. */
export const swatch = (frame_style: string, frame_color: string) =>
  frameMarkup({
    event: { title: 'Festival', greeting: 'Happy Festival', event_date: '', frame_style, frame_color, category: 'festival' },
    org: { org_name: 'Organisation' },
  })
