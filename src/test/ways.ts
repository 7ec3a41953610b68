// Which page has led to which endpoint. A run of tests notes it, and at its end the server's rights are asked whether whoever may open the page gets that.
import { AsyncLocalStorage } from 'node:async_hooks'
import { appendFileSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { reached } from '../frame/rules/open-pages.ts'
import type { Endpoint } from '../server/endpoints.ts'
import { pagesFor } from '../server/rights.ts'
import type { Answers, Page } from '../shell/windows.ts'
import { type ScreenName, screenAt, screens } from '../toolkit/rules/screens.ts'

/** They go on with what another page began. */
const elsewhere = ['completeUnfinished', 'settleAmount']

const asking = new AsyncLocalStorage<(endpoint: string) => void>()
const { fetch } = globalThis
globalThis.fetch = (address, request) => {
  asking.getStore()?.(String(address).replace(/^https?:\/\/[^/]*\//, ''))
  return fetch(address, request)
}

/** `told`: the page that a window shows, and the one before, whose requests may still be on their way; and what was asked for. */
export function watchWays(answers: Answers, told: (pages: readonly string[], endpoint: string) => void) {
  const shown = new Map<Page, string[]>()
  const { ask, serve } = answers
  answers.serve = (path, shipped, window) => {
    const name = path.slice(1)
    if (window && screenAt(name)) shown.set(window, [name, ...(shown.get(window) ?? [])].slice(0, 2))
    return serve(path, shipped, window)
  }
  answers.ask = (name, args, from) => {
    const pages = shown.get(from)
    const work = () => ask(name, args, from)
    return pages && !elsewhere.includes(name) ? asking.run(endpoint => told(pages, endpoint), work) : work()
  }
}

const noted = new Set<string>()
export const noteWays = (answers: Answers, folder: string) =>
  watchWays(answers, (pages, endpoint) => {
    const way = `${pages} ${endpoint}`
    if (!noted.has(way)) appendFileSync(join(folder, `ways-${process.pid}`), `${way}\n`)
    noted.add(way)
  })

const all = Object.keys(screens) as ScreenName[]
/** The pages by which somebody who has nothing else comes to this one. */
const doorsTo = (page: ScreenName) =>
  screens[page].menu || screens[page].hr || page === 'home' ? [page] : all.filter(door => (screens[door].menu || door === 'home') && reached([door]).has(page))

/** Home has the button of Community for whoever finds that in the menu. */
const togetherWith: { [page in ScreenName]?: ScreenName } = { home: 'community' }

/** Whether those who may open one of these pages, and nothing else, get what is asked for there. */
export function isGiven(pages: readonly string[], endpoint: string) {
  const allowed = pagesFor(endpoint as Endpoint)
  const opens = (door: ScreenName) => allowed!.some(name => reached([door, togetherWith[door] ?? door]).has(name))
  return !allowed || pages.some(page => screenAt(page)!.bare || doorsTo(page as ScreenName).every(opens))
}

export function refusedWays(folder: string) {
  const notes = readdirSync(folder).filter(name => name.startsWith('ways-'))
  const ways = new Set(notes.flatMap(name => readFileSync(join(folder, name), 'utf8').split('\n').filter(Boolean)))
  return [...ways].filter(way => {
    const [pages = '', endpoint = ''] = way.split(' ')
    return !isGiven(pages.split(','), endpoint)
  })
}
