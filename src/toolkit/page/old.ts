import { atMost } from './at-most.ts'

/** True when the page has read something more than a minute ago: another counter may have changed it since. `readAt`: when that was, by `Date.now()`. */
export const isOld = (readAt: number) => Date.now() - readAt > 60_000

/** The user waits no longer than this for what the page doesn't know. */
const PATIENCE_MS = 3000

/**
 * Returns a function that reads a list again. Call it when the user looks for something that isn't in the list: another counter may have entered it since. Most
 * such texts are mistyped or new, so the server is asked at most once in `pauseMs`. An answer that takes long is there for the next look.
 */
export function sparingly(read: () => Promise<unknown>, pauseMs = 30_000) {
  let askedAt = Number.NEGATIVE_INFINITY
  let answered: Promise<unknown> = Promise.resolve()
  return () => {
    if (performance.now() - askedAt < pauseMs) return answered
    askedAt = performance.now()
    answered = atMost(read().catch(console.error), PATIENCE_MS)
    return answered
  }
}

/** Calls `read` when the user comes to a select whose choices were read more than a minute ago: another counter may have entered new ones since. */
export function renewChoices(select: HTMLSelectElement, read: () => unknown) {
  let readAt = Date.now()
  select.parentElement!.addEventListener('focusin', () => {
    if (!isOld(readAt)) return
    readAt = Date.now()
    void read()
  })
}
