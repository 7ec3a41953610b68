// Notes during a run of tests which page asks for which endpoint. At the end of the run, checks that every user who may open the page has the right to the
// endpoint.
import { AsyncLocalStorage } from 'node:async_hooks'
import { appendFileSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { reached } from '../frame/rules/open-pages.ts'
import type { Endpoint } from '../server/endpoints.ts'
import { pagesFor } from '../server/rights.ts'
import type { Answers, Page } from '../shell/windows.ts'
import { type ScreenName, screenAt, screens } from '../toolkit/rules/screens.ts'

/** Operations that go on with the work of another page. */
const elsewhere = ['completeUnfinished', 'settleAmount']

const asking = new AsyncLocalStorage<(endpoint: string) => void>()
const { fetch } = globalThis
globalThis.fetch = (address, request) => {
  asking.getStore()?.(String(address).replace(/^https?:\/\/[^/]*\//, ''))
  return fetch(address, request)
}

/** Calls `note` for each request, with its endpoint and `pages`: the window's page, and the one before, whose requests may still be on their way. */
export function watchWays(answers: Answers, note: (pages: readonly string[], endpoint: string) => void) {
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
    return pages && !elsewhere.includes(name) ? asking.run(endpoint => note(pages, endpoint), work) : work()
  }
}

const noted = new Set<string>()
/** Writes down each request's pages and endpoint, for `refusedWays`. */
export const noteWays = (answers: Answers, folder: string) =>
  watchWays(answers, (pages, endpoint) => {
    const way = `${pages} ${endpoint}`
    if (!noted.has(way)) appendFileSync(join(folder, `ways-${process.pid}`), `${way}\n`)
    noted.add(way)
  })

const all = Object.keys(screens) as ScreenName[]
/** Returns the pages from which a user without further rights can reach this page. */
const doorsTo = (page: ScreenName) =>
  screens[page].menu || screens[page].hr || page === 'home' ? [page] : all.filter(door => (screens[door].menu || door === 'home') && reached([door]).has(page))

/** Pages whose requests need a second page's right: Home shows Community's button to users who have Community in the menu. */
const togetherWith: { [page in ScreenName]?: ScreenName } = { home: 'community' }

/** True when users who may open only one of these pages have the right to the endpoint. */
export function isGiven(pages: readonly string[], endpoint: string) {
  const allowed = pagesFor(endpoint as Endpoint)
  const opens = (door: ScreenName) => allowed!.some(name => reached([door, togetherWith[door] ?? door]).has(name))
  return !allowed || pages.some(page => screenAt(page)!.bare || doorsTo(page as ScreenName).every(opens))
}

/** Returns the requests noted by `noteWays` in this folder, "page endpoint", where a user who may open the page lacks the right. */
export function refusedWays(folder: string) {
  const notes = readdirSync(folder).filter(name => name.startsWith('ways-'))
  const ways = new Set(notes.flatMap(name => readFileSync(join(folder, name), 'utf8').split('\n').filter(Boolean)))
  return [...ways].filter(way => {
    const [pages = '', endpoint = ''] = way.split(' ')
    return !isGiven(pages.split(','), endpoint)
  })
}
