// What a user type's menu opens. Pages go by it themselves; here stands what the books go by, too.
import type { Database } from '../books/database.ts'
import type { MenuAccessRow } from '../core/operations.ts'
import { EVERYTHING, menuAccess } from '../frame/rules/menu-access.ts'
import type { Access } from '../frame/rules/open-pages.ts'
import { holds } from '../hr/rules/roles.ts'
import { managers } from '../organisation/rules/lists.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { type HrRight, type ScreenName, screens } from '../toolkit/rules/screens.ts'
import type { User } from './answers.ts'
import { LEFT } from './logins.ts'

/** These entries and tiles, and none that a later version brings. */
export const nothingBut = ({ menu, tiles }: Access): Access => ({
  menu: [{ menu_id: EVERYTHING, stat: 0 }, ...menu],
  tiles: [{ widg_id: EVERYTHING, stat: 0 }, ...tiles],
})
export const hrAlone = nothingBut({ menu: [{ menu_id: screens.hr.menu!, stat: 1 }], tiles: [] })

export async function keepAccess(db: Database, user_type: number, { menu, tiles }: Access) {
  for (const row of menu) await db.insert('menu_access', { user_type, ...row })
  for (const row of tiles) await db.insert('widget_access', { user_type, ...row })
}

/** A user's menu, and his tiles on Home. */
export async function accessOf(db: Database, { user_type }: Pick<User, 'user_type'>): Promise<Access> {
  if (user_type === LEFT) return hrAlone
  const rows = await db.query<{ part: 'menu' | 'tile'; entry: number; stat: number }>(
    `SELECT 'menu' AS part, id AS place, menu_id AS entry, stat FROM menu_access WHERE user_type = ?
     UNION ALL SELECT 'tile', id, widg_id, stat FROM widget_access WHERE user_type = ? ORDER BY part, place`,
    user_type,
    user_type,
  )
  return {
    menu: rows.flatMap(({ part, entry: menu_id, stat }) => (part === 'menu' ? [{ menu_id, stat }] : [])),
    tiles: rows.flatMap(({ part, entry: widg_id, stat }) => (part === 'tile' ? [{ widg_id, stat }] : [])),
  }
}

/** Answers for a page whether it opens; one that no menu has is nobody's to lock. */
const opensBy = (rows: MenuAccessRow[]) => (page: ScreenName) => screens[page].menu === undefined || menuAccess(screens[page].menu, rows) === 'open'

/** Whoever doesn't manage the company's users makes no login that opens more of the books than his own; HR itself doesn't count. */
export async function mayGive(db: Database, own: number) {
  if (managers.includes(own)) return () => true
  const rows = await db.query<MenuAccessRow & { user_type: number }>('SELECT user_type, menu_id, stat FROM menu_access')
  const menus = groupsOf(rows, ({ user_type }) => user_type)
  const opens = (user_type: number) => opensBy(menus.get(user_type) ?? [])
  const isOwn = opens(own)
  const others = (Object.keys(screens) as ScreenName[]).filter(page => page !== 'hr' && !isOwn(page))
  return (user_type: number) => !managers.includes(user_type) && !others.some(opens(user_type))
}

export const holdsRight = ({ role }: User, right: HrRight) => role !== undefined && holds(role, right)

/** What is kept of people is for those to whom HR has given a right, and for whoever's menu opens a page that shows it. */
export async function seesStaff(db: Database, user: User, right: HrRight, pages: readonly ScreenName[]) {
  return holdsRight(user, right) || pages.some(opensBy((await accessOf(db, user)).menu))
}

/** Pages that show how people are reached. */
export const staffPages = ['employeeMas', 'payroll', 'advance'] as const satisfies ScreenName[]

const accounts = (Object.keys(screens) as ScreenName[]).filter(page => screens[page].group === 'Accounts' && screens[page].menu !== undefined)
/** Who reads the whole books reads wages, too. */
export const seesBooks = (db: Database, user: User) => seesStaff(db, user, 'hr', accounts)
