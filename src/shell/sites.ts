// Keeps outside sites apart: a window shows Nivra's pages, or the site that it was opened for and where that leads. The default browser opens everything else.
import type { Markup } from '../toolkit/rules/html.ts'
import type { Answered } from './browser.ts'
import { runInPage } from './run.ts'
import { safeAddress } from './safe-address.ts'
import { bringForward, type Window } from './window.ts'

export interface Shown {
  width: number
  height: number
  /** The window's title, whatever the site calls itself. */
  title?: string
  /** The window doesn't get smaller than this. */
  least?: { width: number; height: number }
  /** Returns the page for a site that can't be reached; `why` is the browser's error. */
  unreachable?: (why: string) => Markup
}

/** Returns a script for the site's pages that keeps the window's title. */
const keepTitle = (title: string) => `(() => {
  const keep = () => document.title !== ${JSON.stringify(title)} && (document.title = ${JSON.stringify(title)})
  new MutationObserver(keep).observe(document, { childList: true, subtree: true, characterData: true })
  keep()
})()`

/**
 * Returns a script for the site's pages that enlarges the window again when the user has made it too small. It looks a moment after the event: during it, the
 * browser can still tell the old size.
 */
const keepSize = ({ width, height }: { width: number; height: number }) => `addEventListener('resize', () => setTimeout(() => {
  if (outerWidth < ${width} || outerHeight < ${height}) resizeTo(Math.max(outerWidth, ${width}), Math.max(outerHeight, ${height}))
}))`

async function dress({ control }: Window, { title, least, unreachable }: Shown) {
  if (unreachable) {
    let why = ''
    control.on('Network.loadingFailed', ({ type, errorText }) => void (type === 'Document' && (why = errorText)))
    control.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId || !frame.unreachableUrl) return
      const page = `<style>body { display: grid; place-content: center; height: 90vh; font: 15px/1.5 system-ui, sans-serif; text-align: center }</style>${unreachable(why).text}`
      void control
        .send('Page.setDocumentContent', { frameId: frame.id, html: page })
        .then(() => least && runInPage(control, keepSize(least))) // the new content has removed the listener
        .catch(() => {}) // closed meanwhile
    })
  }
  const scripts = [...(title ? [keepTitle(title)] : []), ...(least ? [keepSize(least)] : [])]
  await Promise.all([
    ...(unreachable ? [control.send('Network.enable'), control.send('Page.enable')] : []),
    ...scripts.map(source => control.send('Page.addScriptToEvaluateOnNewDocument', { source, runImmediately: true })),
  ]).catch(() => {})
}

/**
 * Returns functions that show outside websites in windows of their own. `visit` opens a site, and resolves when its window is closed. Ask `decide` about each
 * address that a window requests. `browse`: must open an address in the default browser.
 */
export function outsideSites(main: Window, browse: (address: string) => unknown) {
  /** The sites' windows, by host. */
  const open = new Map<string, Promise<Window>>()
  const visited = new Set<string>()
  /** What waits for the windows that are about to open, by address. */
  const awaited = new Map<string, (window: Window) => void>()

  async function openSite({ href, host }: URL, shown: Shown) {
    const { width, height } = shown
    const opened = new Promise<Window>(done =>
      awaited.set(href, window => {
        void dress(window, shown) // before its first page comes, or fails
        done(window)
      }),
    )
    await runInPage(main.control, `void open(${JSON.stringify(href)}, '', 'popup,noopener,width=${width},height=${height}')`)
    const window = await opened
    void window.closed.then(() => open.delete(host))
    return window
  }

  return {
    /** Shows a site in its own window: by https, or from this PC. Ends when the user closes the window. */
    async visit(address: string, shown: Shown) {
      if (!safeAddress(address)) throw new Error(`Not a safe address: ${address}`)
      const site = new URL(address)
      visited.add(site.origin)
      let window = open.get(site.host)
      if (window) await bringForward(await window)
      else {
        open.set(site.host, (window = openSite(site, shown)))
        window.catch(() => open.delete(site.host))
      }
      await (await window).closed
    },

    /** Deletes what the visited sites keep in the browser, logins too. */
    async forget() {
      for (const origin of visited) await main.control.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' }).catch(() => {}) // the window closes
      visited.clear()
    },

    /** Returns 'pass' when a window may open an address outside Nivra, else 'nothing'. What Nivra's own windows link to opens in the default browser. */
    decide(url: URL, window: Window): Answered {
      /** A site may lead to others: portals move, and send their visitors on. */
      function allowed({ site }: Window) {
        const isAllowed = site !== undefined && (url.protocol === 'https:' || url.host === site)
        if (isAllowed) visited.add(url.origin)
        return isAllowed
      }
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
