import { ask } from '../../toolkit/page/ask.ts'
import { lacked } from '../../toolkit/page/lacks.ts'
import type { ScreenName } from '../../toolkit/rules/screens.ts'

type Pages = ReadonlySet<ScreenName>
type More = (open: Pages) => Promise<readonly ScreenName[]>
const others: More[] = []
/** What else opens pages, and costs a question of its own: HR lets its users in by their role. */
export const opensMore = (more: More) => void others.push(more)

/** The pages that this user may open, whether or not his menu has them. Who wants to know it of some names them: others open more only then. */
export async function myPages(wanted: readonly ScreenName[] = []): Promise<Pages> {
  const asked = [import('../rules/open-pages.ts'), ask('getLocalUser'), ask('getMenuAccess'), ask('getDashboardWidgets')] as const
  const [{ openPages, reached }, user, menu, tiles] = await Promise.all(asked)
  const open = openPages(user ?? { user_type: 0 }, { menu, tiles }, lacked)
  if (wanted.every(name => open.has(name))) return open
  return reached([...open, ...(await Promise.all(others.map(more => more(open)))).flat()])
}
