import type { Host } from '../../core/host/host.ts'
import type { Served } from '../../shell/browser.ts'
import { html } from '../../toolkit/rules/html.ts'
import { screenAt } from '../../toolkit/rules/screens.ts'
import type { Told } from '../../toolkit/rules/told.ts'

/** Keeps what the host has to say to every page, says it to the open one, and puts it into each that leaves. */
export function openTold({ main }: Pick<Host['windows'], 'main'>) {
  const told: Partial<Told> = {}
  return {
    tell<Name extends keyof Told>(name: Name, fact: Told[Name]) {
      told[name] = fact
      main.tell('told', { [name]: fact })
    },
    dress(page: Served, path: string): Served {
      if (screenAt(path.slice(1))?.bare) return page
      const root = html`<html data-told="${JSON.stringify(told)}"`.text
      return { ...page, body: String(page.body).replace('<html', () => root) }
    },
  }
}
