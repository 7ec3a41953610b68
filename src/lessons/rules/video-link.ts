// The addresses at which a lesson plays, in Nivra or in a browser. Only https addresses play, and none on this PC: Nivra's own pages are there.
import type { Playing, Provider, ToPlay, Video } from '../operations.ts'

type Link = Pick<Video, 'provider' | 'video_id' | 'video_url' | 'start_sec'>

export const kinds: Record<Provider, { name: string; short: string; opens: string; glyph: string }> = {
  youtube: { name: 'YouTube', short: 'YouTube', opens: 'Open in YouTube', glyph: '🔗' },
  ytlist: { name: 'YouTube playlist', short: 'Playlist', opens: 'Open in YouTube', glyph: '☰' },
  vimeo: { name: 'Vimeo', short: 'Vimeo', opens: 'Open in Vimeo', glyph: '▶' },
  link: { name: 'Video link', short: 'Link', opens: 'Open in browser', glyph: '🔗' },
}
/** Returns the names and the sign of a video's site; those of a plain link when the site is unknown. */
export const kindOf = ({ provider }: Pick<Link, 'provider'>) => (Object.hasOwn(kinds, provider) ? kinds[provider] : kinds.link)

const isOwn = (host: string) => /(^|\.)localhost\.?$/i.test(host)
/** The host of an https address. Undefined where a login stands before it, which could pass for the host. */
const hostIn = (address: string) => /^https:\/\/([^\s/\\@?#:]+)(:\d+)?([/?#]|$)/i.exec(address)?.[1]
const maySafelyPlay = (address: string) => !isOwn(hostIn(address) ?? 'localhost')

const startOf = ({ start_sec }: Link) => Math.max(0, Number(start_sec) || 0)
const idOf = ({ video_id }: Link) => encodeURIComponent(video_id ?? '')
const youtube = 'https://www.youtube.com'

/** True when the link opens as a web page, not in the player of a video site. */
const isPage = (link: Link) => !idOf(link) || kindOf(link) === kinds.link

/** Returns the address that shows a lesson: the video site's player, or the web page itself. Undefined when that isn't safe to open. */
export function playAddress(link: Link) {
  const [id, start] = [idOf(link), startOf(link)]
  if (isPage(link)) return maySafelyPlay(link.video_url) ? link.video_url : undefined
  if (link.provider === 'ytlist') return `${youtube}/embed/videoseries?list=${id}&autoplay=1&rel=0&modestbranding=1`
  if (link.provider === 'vimeo') return `https://player.vimeo.com/video/${id}?autoplay=1${start > 0 ? `#t=${start}s` : ''}`
  return `${youtube}/embed/${id}?autoplay=1&rel=0&modestbranding=1&playsinline=1${start > 0 ? `&start=${start}` : ''}`
}

/** Returns the address for watching a lesson in a browser. */
export function watchAddress(link: Link) {
  if (link.provider !== 'youtube' || !link.video_id) return link.video_url
  const start = Number(link.start_sec) || 0
  return `${youtube}/watch?v=${idOf(link)}${start === 0 ? '' : `&t=${start}s`}`
}

/** Returns the address of a YouTube video's picture; undefined for all other sites. */
export const pictureAddress = (link: Pick<Link, 'provider' | 'video_id'>) =>
  link.provider === 'youtube' && link.video_id ? `https://i.ytimg.com/vi/${encodeURIComponent(link.video_id)}/mqdefault.jpg` : undefined

const isPlayer = (href: string) => /^https:\/\/((www\.)?youtube(-nocookie)?\.com\/embed\/|player\.vimeo\.com\/)/i.test(href)

/**
 * Returns where an address opens when the player's frame asks for it. "pass": in the frame. "framed": in the frame, although the page there forbids frames.
 * "outside": in the browser. "nothing": nowhere. `isFirst`: true for the lesson's own address, and for an address to which that redirects.
 */
export function wayToOpen(link: Link, { href, hostname }: { href: string; hostname: string }, isFirst: boolean): 'pass' | 'framed' | 'outside' | 'nothing' {
  if (isOwn(hostname)) return 'nothing'
  if (!maySafelyPlay(href)) return 'outside'
  if (!isPage(link)) return isPlayer(href) ? 'pass' : 'outside'
  return kindOf(link) === kinds.link || isFirst ? 'framed' : 'outside'
}

const text = (value: unknown, most: number) => [...String(value ?? '')].slice(0, most).join('')
const toVideo = (given: Partial<Record<keyof Video, unknown>>): Video => ({
  id: Number(given.id) || 0,
  title: text(given.title, 200),
  description: text(given.description, 1000),
  video_url: text(given.video_url, 600),
  provider: Object.hasOwn(kinds, String(given.provider)) ? (String(given.provider) as Provider) : 'link',
  video_id: text(given.video_id, 64) || null,
  start_sec: Number(given.start_sec) || 0,
})

const MOST = 300
/**
 * Returns the videos of a list that can be played, at most 300. `index`: the place of the wanted video, or of the next one when that can't be played. Undefined
 * when none can be played.
 */
export function toPlay({ module, list, index = 0 }: ToPlay): Playing | undefined {
  const all = (Array.isArray(list) ? list : []).slice(0, MOST).map(item => toVideo(item ?? {}))
  const playable = all.filter(playAddress)
  if (playable.length === 0) return
  const before = all.slice(0, Math.max(0, Math.trunc(Number(index)) || 0)).filter(playAddress).length
  return { module: text(module, 120) || 'Tutorials', list: playable, index: Math.min(before, playable.length - 1) }
}
