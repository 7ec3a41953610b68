// The browser may end a page, for want of memory or by a fault of its own. Nivra loads it again, but not over and over.
import type { CDPSession } from 'puppeteer-core'

const SOON_MS = 60_000

/** `ways`: what becomes of the page when it dies, and when it dies again within a minute. After the last of them nothing is tried. */
export function reviveDead(window: CDPSession, ways: (() => Promise<unknown>)[]) {
  let died = 0
  let last = Number.NEGATIVE_INFINITY
  window.on('Inspector.targetCrashed', () => {
    const now = Date.now()
    died = now - last < SOON_MS ? died + 1 : 0
    last = now
    ways[died]?.().catch(console.error)
  })
}
