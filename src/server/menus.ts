// What a user type's menu opens. Pages go by it, and so does the server where the books or wages are concerned.
import type { Database } from '../books/database.ts'
import type { MenuAccessRow } from '../core/operations.ts'
import type { WidgetAccessRow } from '../frame/operations.ts'
import { EVERYTHING, menuAccess } from '../frame/rules/menu-access.ts'
import { type Access, openPages } from '../frame/rules/open-pages.ts'
import { holds } from '../hr/rules/roles.ts'
import { managers } from '../organisation/rules/lists.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { type HrRight, type ScreenName, screens } from '../toolkit/rules/screens.ts'
import type { User } from './answers.ts'
import { LEFT } from './logins.ts'

/** Returns access to these menu entries and tiles, and to no others. Entries that a later version of Nivra adds are closed, too. */
export const nothingBut = ({ menu, tiles }: Access): Access => ({
  menu: [{ menu_id: EVERYTHING, stat: 0 }, ...menu],
  tiles: [{ widg_id: EVERYTHING, stat: 0 }, ...tiles],
})
export const hrAlone = nothingBut({ menu: [{ menu_id: screens.hr.menu!, stat: 1 }], tiles: [] })

/** Stores which further menu entries and tiles on Home a user type may open. `stat`: 1 for yes, 0 for no. */
export async function addAccess(db: Database, user_type: number, { menu, tiles }: Access) {
  for (const row of menu) await db.insert('menu_access', { user_type, ...row })
  for (const row of tiles) await db.insert('widget_access', { user_type, ...row })
}

/** Returns which menu entries and tiles on Home the user may open. `stat`: 1 for yes, 0 for no. Users who have left the company can open only HR. */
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

/**
 * Returns a function that takes the id of a user type, and says whether users of the type `own` may make logins of that type. Managers may make all logins.
 * Others may not make managers, nor logins that open more pages than their own. HR doesn't count as such a page.
 */
export async function mayMakeLogins(db: Database, own: number) {
  if (managers.includes(own)) return () => true
  const menus = groupsOf(await db.query<MenuAccessRow & { user_type: number }>('SELECT user_type, menu_id, stat FROM menu_access'), typeOf)
  const tiles = groupsOf(await db.query<WidgetAccessRow & { user_type: number }>('SELECT user_type, widg_id, stat FROM widget_access'), typeOf)
  const opens = (user_type: number) => openPages({ user_type }, { menu: menus.get(user_type) ?? [], tiles: tiles.get(user_type) ?? [] })
  const isOwn = opens(own)
  return (user_type: number) => !managers.includes(user_type) && [...opens(user_type)].every(page => page === 'hr' || isOwn.has(page))
}
const typeOf = ({ user_type }: { user_type: number }) => user_type

/** True when the user may open at least one of these pages. */
export async function opensOne(db: Database, user: User, pages: readonly ScreenName[]) {
  if (managers.includes(user.user_type)) return true
  const open = openPages({ user_type: user.user_type, isHr: holdsRight(user, 'hr') }, await accessOf(db, user))
  return pages.some(page => open.has(page))
}

const holdsRight = ({ role }: User, right: HrRight) => role !== undefined && holds(role, right)

async function hasInMenu(db: Database, user: User, pages: readonly ScreenName[]) {
  const { menu } = await accessOf(db, user)
  return pages.some(page => menuAccess(screens[page].menu!, menu) === 'open')
}

/** True when the user has this right in HR, or at least one of these pages in his menu. */
export async function seesStaff(db: Database, user: User, right: HrRight, pages: readonly ScreenName[]) {
  return holdsRight(user, right) || hasInMenu(db, user, pages)
}

/** True when the user may change the employee master. */
export const keepsStaff = (db: Database, user: User) => seesStaff(db, user, 'hr', ['employeeMas'])
/** True when the user may pay wages. */
export const mayPay = (db: Database, user: User) => seesStaff(db, user, 'hr', ['payroll'])
/** True when the user may see wages. */
export const seesWages = (db: Database, user: User) => seesStaff(db, user, 'hr', ['employee', 'payroll'])

/** Pages that show how employees can be reached. */
export const staffPages = ['employeeMas', 'payroll', 'advance'] as const satisfies ScreenName[]

const accounts = (Object.keys(screens) as ScreenName[]).filter(page => screens[page].group === 'Accounts' && screens[page].menu !== undefined)
/** True when the user may read the whole books, and with them wages. */
export const seesBooks = (db: Database, user: User) => seesStaff(db, user, 'hr', accounts)

/** Pages that show goods. */
export const goodsPages = [
  'billing',
  'educationbill',
  'purchaseorder',
  'sales_return',
  'purchase_return',
  'warranty_return',
  'dc',
  'beat_today',
  'product',
  'services',
  'hotel_menu_master',
  'fee_frequency',
  'stock',
  'stocktransfer',
  'opening_stock',
  'stock_report',
  'stock_report_new',
  'bagentry',
  'productionentry',
  'productionreport',
  'daily_sales_report',
] as const satisfies ScreenName[]
