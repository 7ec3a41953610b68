import type { Host } from '../../core/host/host.ts'
import type { Served } from '../../shell/browser.ts'
import { type CloudOnly, closedBy } from '../../toolkit/rules/cloud-only.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { Notices } from '../../toolkit/rules/notices.ts'
import { screenAt } from '../../toolkit/rules/screens.ts'
import { themeOn } from '../rules/theme.ts'

/**
 * Returns functions for notices to the pages. `tell` sends a notice to the open page, and keeps it for later ones. `dress` writes the kept notices into a page:
 * into the login and other pages outside a company only that of an update. It also removes the menu entries of features that this company lacks (`lacked`).
 */
export function openNotices({ main }: Pick<Host['windows'], 'main'>, lacked: readonly CloudOnly[] = []) {
  /** The latest notice of each kind, such as "theme". */
  const notices: Partial<Notices> = {}
  const closed = new RegExp(`(<a class="[^"]*)(" href="/(${closedBy(lacked).join('|')})")`, 'g')
  /** Hides the pages that this company doesn't have from the menu, also before its rights are known. */
  const without = (file: Served): Served => {
    if (lacked.length === 0) return file
    const root = html`<html data-lacks="${lacked.join(' ')}"`.text
    return {
      ...file,
      body: String(file.body)
        .replace('<html', () => root)
        .replace(closed, '$1 menu-role-hidden$2'),
    }
  }
  return {
    notices,
    /** Keeps a notice and sends it to the open page. */
    tell<Name extends keyof Notices>(name: Name, notice: Notices[Name]) {
      notices[name] = notice
      main.tell('told', { [name]: notice })
    },
    /**
     * Writes the notices and the theme into a page before the browser gets it. Screens outside a company, such as the login, get only the notice of an update.
     * Other files are returned unchanged.
     */
    dress(file: Served, path: string): Served {
      const screen = path.slice(1)
      if (!file.type.startsWith('text/html')) return file
      const page = without(file)
      const dressed = (root: Markup) => ({ ...page, body: String(page.body).replace('<html', () => root.text) })
      const { update } = notices
      if (screenAt(screen)?.bare) return update ? dressed(html`<html data-told="${JSON.stringify({ update })}"`) : page
      const { classes, style } = themeOn(screen, notices.theme)
      const worn = Object.entries(classes).flatMap(([name, on]) => (on ? name : []))
      const tones = Object.entries(style).flatMap(([name, value]) => (value ? `${name}: ${value}` : []))
      return dressed(html`<html data-told="${JSON.stringify(notices)}" class="${worn.join(' ')}" style="${tones.join('; ')}"`)
    },
  }
}
