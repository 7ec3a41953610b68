import { ask } from '../../toolkit/page/ask.ts'
import type { ScreenName } from '../../toolkit/rules/screens.ts'

/** The pages that this user may open, whether or not his menu has them. */
export async function myPages(): Promise<ReadonlySet<ScreenName>> {
  const asked = [import('../rules/open-pages.ts'), ask('getLocalUser'), ask('getMenuAccess'), ask('getDashboardWidgets')] as const
  const [{ openPages }, user, menu, tiles] = await Promise.all(asked)
  return openPages(user ?? { user_type: 0 }, { menu, tiles })
}
