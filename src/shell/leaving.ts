// A page may refuse to be left because something in it isn't saved. What the user was doing is then asked about in the page, and repeated on Yes.
import type { CDPSession } from 'puppeteer-core'
import { run } from './run.ts'

/** Asks a page whether it may be left; true at once when nothing in it refuses. Fails when it is left meanwhile. */
export const mayLeave = (window: CDPSession, closing = false) =>
  run<boolean>(window, `dispatchEvent(new Event('beforeunload', { cancelable: true })) || (window.nivraMayLeave?.(${closing}) ?? false)`)

/** The browser tells of a refused navigation first that it began. A refusal without one before it: the user was closing the window. */
const NOTED_MS = 5000

/** `saved`: a save that is under way is waited for, and then there may be nothing left to ask. */
export async function guardLeaving(window: CDPSession, frame: string, saved: () => Promise<unknown>) {
  let begun: { at: number; again: () => Promise<unknown> } | undefined
  const note = (again: () => Promise<unknown>) => (begun = { at: Date.now(), again })
  const goTo = (url: string) => () => window.send('Page.navigate', { url })

  window.on('Page.frameRequestedNavigation', ({ frameId, url }) => void (frameId === frame && note(goTo(url))))
  window.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
    if (frameId !== frame) return
    if (navigationType.startsWith('reload')) note(() => window.send('Page.reload'))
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
    const isLeft = () => !action // by itself, for the next page: that is asked as it closes
    if (await mayLeave(window, !action).catch(isLeft)) await (action ?? (() => window.send('Page.close')))().catch(() => {})
  })
  await window.send('Page.enable')
}

async function throughHistory(window: CDPSession, url: string) {
  const { currentIndex, entries } = await window.send('Page.getNavigationHistory')
  const entry = [entries[currentIndex - 1], entries[currentIndex + 1]].find(near => near?.url === url)
  if (entry) await window.send('Page.navigateToHistoryEntry', { entryId: entry.id })
}
