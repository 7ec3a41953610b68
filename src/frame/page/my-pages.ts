import { ask } from '../../toolkit/page/ask.ts'
import { lacked } from '../../toolkit/page/lacks.ts'
import type { ScreenName } from '../../toolkit/rules/screens.ts'

type Pages = ReadonlySet<ScreenName>
type More = (open: Pages) => Promise<readonly ScreenName[]>
const others: More[] = []
/**
 * Adds a function that returns further pages which the user may open, such as HR's, which depend on the user's role. `more` is given the pages known so far. It
 * is called only when `myPages` needs it, for it asks the server.
 */
export const opensMore = (more: More) => void others.push(more)

/** Returns the pages that this user may open. `wanted`: the pages that you ask about. Pages that aren't in `wanted` may be missing, such as HR's. */
export async function myPages(wanted: readonly ScreenName[] = []): Promise<Pages> {
  const asked = [import('../rules/open-pages.ts'), ask('getLocalUser'), ask('getMenuAccess'), ask('getDashboardWidgets')] as const
  const [{ openPages, reached }, user, menu, tiles] = await Promise.all(asked)
  const open = openPages(user ?? { user_type: 0 }, { menu, tiles: tiles ?? [] }, lacked)
  if (wanted.every(name => open.has(name))) return open
  return reached([...open, ...(await Promise.all(others.map(more => more(open)))).flat()])
}
