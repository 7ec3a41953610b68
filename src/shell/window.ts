// A window of the browser, as the shell knows it.
import type { CDPSession } from 'puppeteer-core'
import { runInPage } from './run.ts'

/** The page of a window, as the host knows it. What frames inside it ask counts as asked by their window; the same window is always the same object. */
export interface Page {
  /** Sends the page a notice, as the event `nivra:NAME`. */
  tell(event: string, detail?: unknown): void
  /** Set when the window has been closed. */
  closed?: true
}

export interface Window {
  control: CDPSession
  page: Page
  /** The window that opened this pop-up. */
  opener: Window | undefined
  /** Set when the window has shown one of Nivra's pages. */
  used?: boolean
  /** The host of the outside site that the window was opened for. */
  site?: string
  closed: Promise<void>
}

/** Returns the record of a window that has just opened. `root`: the connection to the browser. `control`: the connection to the window's page. */
export const newWindow = (root: CDPSession, control: CDPSession, opener: Window | undefined): Window => ({
  control,
  opener,
  page: {
    tell: (event, detail = null) =>
      void runInPage(control, `void dispatchEvent(new CustomEvent(${JSON.stringify(`nivra:${event}`)}, { detail: ${JSON.stringify(detail)} }))`).catch(
        () => {},
      ), // the page has gone
  },
  closed: new Promise(done => {
    const listen = ({ sessionId }: { sessionId: string }) => {
      if (sessionId !== control.id()) return
      root.off('Target.detachedFromTarget', listen)
      done()
    }
    root.on('Target.detachedFromTarget', listen)
  }),
})

/** Brings a window to the front, also a minimised one. */
export async function bringForward({ control }: Window) {
  const { windowId, bounds } = await control.send('Browser.getWindowForTarget')
  if (bounds.windowState === 'minimized') await control.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
  await control.send('Page.bringToFront')
}

/** Makes a window fill the screen, or gives it back the size that it had before. */
export async function turnFullScreen({ control }: Window) {
  const { windowId, bounds } = await control.send('Browser.getWindowForTarget')
  await control.send('Browser.setWindowBounds', { windowId, bounds: { windowState: bounds.windowState === 'fullscreen' ? 'normal' : 'fullscreen' } })
}
