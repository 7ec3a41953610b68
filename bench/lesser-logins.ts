// Makes logins that may open only a few pages. `npm run screens -- rights` uses them to find requests that the server refuses on pages which they may open.
import type { PracticeCloud } from '../practice-cloud/cloud.ts'
import { EVERYTHING } from '../src/frame/rules/menu-access.ts'
import { openPages, reached } from '../src/frame/rules/open-pages.ts'
import { accessOf } from '../src/server/menus.ts'
import type { Answers } from '../src/shell/windows.ts'
import { isGiven, watchWays } from '../src/test/ways.ts'
import { type ScreenName, screens } from '../src/toolkit/rules/screens.ts'

const user_type = 99
const all = Object.keys(screens) as ScreenName[]

/** Adds a user without any menu entry or tile on Home, and returns the id. */
export async function newcomer(cloud: PracticeCloud, company: string) {
  const db = cloud.books(company)
  await db.insert('widget_access', { user_type, widg_id: EVERYTHING, stat: 0 })
  return db.insert('user_mas', { f_name: 'New', l_name: '', username: 'new', user_type })
}

/** Gives that user a single menu entry: the one of this screen, or of a screen that leads to it. */
export async function letOpen(cloud: PracticeCloud, company: string, name: ScreenName) {
  const db = cloud.books(company)
  const door = screens[name].menu ? name : all.find(other => screens[other].menu && reached([other]).has(name))
  await db.remove('menu_access', { user_type })
  await db.insert('menu_access', { user_type, menu_id: EVERYTHING, stat: 0 })
  if (door) await db.insert('menu_access', { user_type, menu_id: screens[door].menu, stat: 1 })
}

/** Returns the screens that the company's users of a type can open from their menu and from Home. */
export const pagesOf = async (cloud: PracticeCloud, company: string, type: number) =>
  openPages({ user_type: type }, await accessOf(cloud.books(company), { user_type: type }))

/**
 * Returns a function that lists the requests which the server has refused to a screen since its last call. Requests of other screens, to which a key has led,
 * don't count.
 */
export function refusals(cloud: PracticeCloud, answers: Answers) {
  const asked = new Map<string, readonly string[]>()
  watchWays(answers, (pages, endpoint) => void asked.set(`${pages[0]} ${endpoint}`, pages))
  return (name: ScreenName) => {
    const refused = cloud.log.filter(({ endpoint, status }) => {
      const pages = status === 403 && asked.get(`${name} ${endpoint}`)
      return pages && !isGiven(pages, endpoint)
    })
    cloud.log.length = 0
    asked.clear()
    return [...new Set(refused.map(({ endpoint }) => `${endpoint} is refused`))]
  }
}
