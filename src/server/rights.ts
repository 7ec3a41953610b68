// Whose each request is. Pages hide, the server refuses.
import type { Database } from '../books/database.ts'
import { openPages } from '../frame/rules/open-pages.ts'
import { managers } from '../organisation/rules/lists.ts'
import type { ScreenName } from '../toolkit/rules/screens.ts'
import type { User } from './answers.ts'
import type { Endpoint } from './endpoints.ts'
import { accessOf, holdsRight } from './menus.ts'

/**
 * A page that asks for it, or several: who may open one of them may ask, too. Or user types, or what tells of a user whether he may. `everybody`: every
 * page, the login or the door to HR needs it.
 */
type Right = 'everybody' | ScreenName | readonly ScreenName[] | readonly number[] | ((db: Database, user: User) => Promise<boolean>)

export const rights: { [Name in Endpoint]?: Right } = {
  deleteAdvance_desk: 'advance',
  deleteExpense_desk: 'expense',
  markInvoiceDeleted_desk: 'invoiceReport',
}

export async function mayAsk(db: Database, user: User, endpoint: Endpoint) {
  const right = rights[endpoint]
  if (right === undefined || right === 'everybody') return true
  if (typeof right === 'function') return right(db, user)
  const named: readonly (ScreenName | number)[] = typeof right === 'string' ? [right] : right
  if (typeof named[0] === 'number') return named.includes(user.user_type)
  if (managers.includes(user.user_type)) return true
  const open = openPages({ user_type: user.user_type, isHr: holdsRight(user, 'hr') }, await accessOf(db, user))
  return named.some(page => open.has(page as ScreenName))
}
