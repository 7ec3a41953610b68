import { opensMore } from '../../frame/page/my-pages.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { type ScreenName, screens } from '../../toolkit/rules/screens.ts'

/** HR's users may open its pages by their role, also without an entry in the menu. */
opensMore(async open => {
  if (!open.has('hr')) return []
  const [{ holds }, boot] = await Promise.all([import('../rules/roles.ts'), ask('harloBoot')])
  if (!boot || boot.has_left) return []
  return (Object.keys(screens) as ScreenName[]).filter(name => screens[name].hr && holds(boot.role, screens[name].hr.right))
})
