// What a user type's menu opens. Pages go by it themselves; here stands what the books go by, too.
import type { Database } from '../books/database.ts'
import type { MenuAccessRow } from '../core/operations.ts'
import { menuAccess } from '../frame/rules/menu-access.ts'
import { holds } from '../hr/rules/roles.ts'
import { managers } from '../organisation/rules/lists.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { type HrRight, type ScreenName, screens } from '../toolkit/rules/screens.ts'
import type { User } from './answers.ts'
import { hrUsers } from './hr-who.ts'

/** Answers for a page whether it opens; one that no menu has is nobody's to lock. */
const opensBy = (rows: MenuAccessRow[]) => (page: ScreenName) => screens[page].menu === undefined || menuAccess(screens[page].menu, rows) === 'open'
const menuOf = async (db: Database, user_type: number) =>
  opensBy(await db.query<MenuAccessRow>('SELECT menu_id, stat FROM menu_access WHERE user_type = ?', user_type))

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

/** What is kept of people is for those to whom HR has given a right, and for whoever's menu opens a page that shows it. */
export async function seesStaff(db: Database, user: User, right: HrRight, pages: readonly ScreenName[]) {
  const who = (await hrUsers(db)).find(({ user_id }) => user_id === user.id)
  return (who !== undefined && holds(who.role, right)) || pages.some(await menuOf(db, user.user_type))
}

/** Pages that show how people are reached. */
export const staffPages = ['employeeMas', 'payroll', 'advance'] as const satisfies ScreenName[]

const accounts = (Object.keys(screens) as ScreenName[]).filter(page => screens[page].group === 'Accounts' && screens[page].menu !== undefined)
/** Who reads the whole books reads wages, too. */
export const seesBooks = (db: Database, user: User) => seesStaff(db, user, 'hr', accounts)
