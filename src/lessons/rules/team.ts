// Rules of the page on which the support team adds lessons.
import type { Lesson, LinkInfo, Module } from '../operations.ts'
import { kindOf, kinds } from './video-link.ts'

const MOST = 50
/** Returns the lines of a pasted text without repetitions, at most 50. Whether they are links isn't checked. */
export const pastedLinks = (text: string) =>
  [
    ...new Set(
      text
        .split(/[\r\n]+/)
        .map(line => line.trim())
        .filter(Boolean),
    ),
  ].slice(0, MOST)

/** True when this video is among the lessons, however its link is written. */
export const isAmong = (lessons: readonly Lesson[], { provider, video_id, url }: LinkInfo) =>
  lessons.some(lesson => lesson.provider === provider && (video_id ? lesson.video_id === video_id : lesson.video_url === url))

/** "1:15" */
const clock = (seconds: number) => `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`

/** Returns what the team reads about a pasted link: who made the video and where it starts, or why it has no title. */
export function aboutLink({ provider, found, author, start }: LinkInfo) {
  const kind = kindOf({ provider })
  if (kind === kinds.link) return 'Plays inside NIVRA as a web page (Drive, Loom …). YouTube links give the best experience.'
  if (!found) return "Link is valid, but its title couldn't be read (private video or no internet) — type a title below."
  return `${author || kind.short}${start > 0 ? ` · starts at ${clock(start)}` : ''}`
}

export const filters = { all: 'All', with: 'With videos', without: 'Without' }
export type Filter = keyof typeof filters

/** Returns the modules that the filter and the searched `text` leave in the list. `has`: true for the key of a module that has lessons. */
export function modulesFor(modules: readonly Module[], has: (key: string) => boolean, filter: Filter, text: string) {
  const wanted = text.trim().toLowerCase()
  return modules.filter(
    ({ key, name, group, pages }) =>
      (filter === 'all' || has(key) === (filter === 'with')) && [name, group, ...(pages ?? [])].join(' ').toLowerCase().includes(wanted),
  )
}
