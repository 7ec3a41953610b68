// What is added to the page for one document goes with it: keys, listeners, pop-ups. Nobody has to remember them.
//
//   const end = lifetime(() => { addKeys(…); saveFirst(…); … })
//   end() // none of it is left
//
// Whoever adds to the page beyond a screen's own markup says here how that goes again. Outside of a lifetime it stays as long as the page.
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

/** Answers what takes back all that `begin` adds before its first `await`. */
export function lifetime(begin: () => void) {
  const added: Undo[] = []
  within(added, begin)
  return () => {
    for (const undo of added.splice(0).reverse()) undo()
  }
}

export const atEnd = (undo: Undo) => void now?.push(undo)

/** For listeners: `addEventListener('keydown', heard, { signal: untilEnd() })`. */
export function untilEnd() {
  const ended = new AbortController()
  atEnd(() => ended.abort())
  return ended.signal
}

/** Made once, when it is first needed, a pop-up for one; it goes with what it was made for. */
export function onDemand<T extends object>(make: () => T) {
  const own = now
  let made: T | undefined
  return () => (made ??= within(own, make))
}

/** The page shows its next document: what is asked for once a page has its turn again. */
export const renewed = hook<void>()
