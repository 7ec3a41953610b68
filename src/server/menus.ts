// What a user type's menu opens. Pages go by it themselves; here stands what the books go by, too.
import type { Database } from '../books/database.ts'
import type { MenuAccessRow } from '../core/operations.ts'
import { menuAccess } from '../frame/rules/menu-access.ts'
import { holds } from '../hr/rules/roles.ts'
import { managers } from '../organisation/rules/lists.ts'
import { type HrRight, type ScreenName, screens } from '../toolkit/rules/screens.ts'
import type { User } from './answers.ts'
import { hrUsers } from './hr-who.ts'

/** Answers for a page whether it opens; one that no menu has is nobody's to lock. */
export async function menuOf(db: Database, user_type: number) {
  const rows = await db.query<MenuAccessRow>('SELECT menu_id, stat FROM menu_access WHERE user_type = ?', user_type)
  return (page: ScreenName) => screens[page].menu === undefined || menuAccess(screens[page].menu, rows) === 'open'
}

/** Whoever doesn't manage the company's users makes no login that opens more of the books than his own; HR itself doesn't count. */
export async function mayGive(db: Database, own: number) {
  if (managers.includes(own)) return async () => true
  const opens = await menuOf(db, own)
  const pages = (Object.keys(screens) as ScreenName[]).filter(page => page !== 'hr' && !opens(page))
  return async (other: number) => !managers.includes(other) && !pages.some(await menuOf(db, other))
}

/** What is kept of people is for those to whom HR has given a right, and for whoever's menu opens a page that shows it. */
export async function seesStaff(db: Database, user: User, right: HrRight, pages: readonly ScreenName[]) {
  const who = (await hrUsers(db)).find(({ user_id }) => user_id === user.id)
  return (who !== undefined && holds(who.role, right)) || pages.some(await menuOf(db, user.user_type))
}
