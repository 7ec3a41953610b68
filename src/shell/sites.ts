// A window shows Nivra's pages or the one outside site that it was opened for. Everything else belongs into the default browser.
import type { Answered } from './browser.ts'
import { run } from './run.ts'
import { bringForward, type Window } from './window.ts'

export interface Size {
  width: number
  height: number
}

export function outsideSites(main: Window, browse: (address: string) => unknown) {
  /** By their hosts. */
  const open = new Map<string, Promise<Window>>()
  /** Those whose windows are about to open, by address. */
  const awaited = new Map<string, (window: Window) => void>()

  async function openSite({ href, host }: URL, { width, height }: Size) {
    const opened = new Promise<Window>(done => awaited.set(href, done))
    await run(main.control, `void open(${JSON.stringify(href)}, '', 'popup,noopener,width=${width},height=${height}')`)
    const window = await opened
    void window.closed.then(() => open.delete(host))
    return window
  }

  return {
    /** Shows an outside site, https only and nothing but its exact host; ends when the user closes the window. There is one window for each site. */
    async visit(address: string, size: Size) {
      const site = new URL(address)
      if (site.protocol !== 'https:') throw new Error(`Not a safe address: ${address}`)
      let window = open.get(site.host)
      if (window) await bringForward(await window)
      else {
        open.set(site.host, (window = openSite(site, size)))
        window.catch(() => open.delete(site.host))
      }
      await (await window).closed
    },

    /** What becomes of a window that heads for an address outside Nivra. */
    leads(url: URL, window: Window): Answered {
      const allowed = ({ site }: Window) => url.protocol === 'https:' && url.host === site
      const opened = awaited.get(url.href)
      if (opened) {
        awaited.delete(url.href)
        window.site = url.host
        opened(window)
      }
      if (allowed(window)) return 'pass'
      if (window.site) return 'nothing'
      if (window.opener && !window.used) void window.control.send('Page.close').catch(() => {})
      if (!window.opener?.site) browse(url.href)
      else if (allowed(window.opener)) void window.opener.control.send('Page.navigate', { url: url.href }).catch(() => {})
      return 'nothing'
    },
  }
}
