// Removes what was added to the page for one document when that document ends: keys, listeners, pop-ups. Nobody has to remember them.
//
//   const end = lifetime(() => { addKeys(…); saveFirst(…); … })
//   end() // none of it is left
//
// Code that adds to the page beyond a screen's own markup says here how that is removed. Outside of a lifetime it stays as long as the page.
import { hook } from './hook.ts'

type Undo = () => void
let now: Undo[] | undefined

function within<T>(lifetime: Undo[] | undefined, work: () => T) {
  const around = now
  now = lifetime
  try {
    return work()
  } finally {
    now = around
  }
}

/**
 * Runs `begin`, and returns a function that removes what `begin` has added to the page, such as keys and pop-ups. What is added after the first `await` stays.
 */
export function lifetime(begin: () => void) {
  const added: Undo[] = []
  within(added, begin)
  return () => {
    for (const undo of added.splice(0).reverse()) undo()
  }
}

/** Runs `undo` when the present lifetime ends. Outside of a lifetime `undo` never runs. */
export const atEnd = (undo: Undo) => void now?.push(undo)

/** Returns a signal that removes listeners when the present `lifetime` ends: `addEventListener('keydown', heard, { signal: untilEnd() })`. */
export function untilEnd() {
  const ended = new AbortController()
  atEnd(() => ended.abort())
  return ended.signal
}

/**
 * Returns a function that builds something at its first call, such as a pop-up, and returns the same object each time. What `make` adds to the page is removed
 * with the `lifetime` in which `onDemand` was called.
 */
export function onDemand<T extends object>(make: () => T) {
  const own = now
  let made: T | undefined
  return () => (made ??= within(own, make))
}

/** Runs when the page shows its next document. */
export const renewed = hook<void>()
