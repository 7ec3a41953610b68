// Asks the user before a page with unsaved entries is left. On Yes, what the user was doing (closing, going back, following a link) is done again.
import type { CDPSession } from 'puppeteer-core'
import { runInPage, untilAnswered } from './run.ts'

/**
 * Returns whether the page may be left: true at once when nothing in it is unsaved, else what the user answers. `closing`: the window is being closed. Fails
 * when the page is left meanwhile.
 */
export const mayLeave = (window: CDPSession, closing = false) =>
  runInPage<boolean>(window, `dispatchEvent(new Event('beforeunload', { cancelable: true })) || (window.nivraMayLeave?.(${closing}) ?? false)`, untilAnswered)

/** For so long a refusal belongs to the navigation that began before it. A refusal without one means that the user was closing the window. */
const NOTED_MS = 5000

/**
 * Asks the user before a page with unsaved entries is left. After a yes the page is left as the user wanted: by closing, going back or following a link.
 * `frame`: the id of the window's main frame. `saved`: must resolve when no save is under way.
 */
export async function guardLeaving(window: CDPSession, frame: string, saved: () => Promise<unknown>) {
  let begun: { at: number; again: () => Promise<unknown> } | undefined
  const note = (again: () => Promise<unknown>) => (begun = { at: Date.now(), again })
  const goTo = (url: string) => () => window.send('Page.navigate', { url })

  window.on('Page.frameRequestedNavigation', ({ frameId, url }) => void (frameId === frame && note(goTo(url))))
  window.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
    if (frameId !== frame) return
    if (navigationType.startsWith('reload')) note(() => window.send('Page.reload', { ignoreCache: navigationType === 'reloadBypassingCache' }))
    else if (navigationType.startsWith('history')) note(() => throughHistory(window, url))
    else note(goTo(url))
  })
  window.on('Page.loadEventFired', () => (begun = undefined))
  window.on('Page.javascriptDialogOpening', async ({ type }) => {
    if (type !== 'beforeunload') return
    const action = begun && Date.now() - begun.at < NOTED_MS ? begun.again : undefined
    begun = undefined
    await window.send('Page.handleJavaScriptDialog', { accept: false }).catch(() => {})
    await saved()
    const isLeft = () => !action // the page went on by itself; the next one is asked as it closes
    if (await mayLeave(window, !action).catch(isLeft)) await (action ?? (() => window.send('Page.close')))().catch(() => {})
  })
  await window.send('Page.enable')
}

async function throughHistory(window: CDPSession, url: string) {
  const { currentIndex, entries } = await window.send('Page.getNavigationHistory')
  const entry = [entries[currentIndex - 1], entries[currentIndex + 1]].find(near => near?.url === url)
  if (entry) await window.send('Page.navigateToHistoryEntry', { entryId: entry.id })
}
