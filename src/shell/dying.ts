// Loads a page again that the browser has ended, for want of memory or by a fault of its own, but not over and over.
import type { CDPSession } from 'puppeteer-core'

const SOON_MS = 60_000

/**
 * Calls the first function in `ways` when the page crashes. If the page crashes again within a minute, calls the next function. After the last function nothing
 * more is tried.
 */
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
