// Does long work without a frozen page: a generator function that may pause at each `yield`.

/** How long work may go on without a pause, in milliseconds. In the pause the page handles keys and presses. */
const PIECE_MS = 8

/** When work began without a pause since. Several works share it, for one begins in the moment in which another one ends. */
let since: number | undefined
function turnEnds() {
  if (since === undefined) {
    since = performance.now()
    setTimeout(() => (since = undefined))
  }
  return since + PIECE_MS
}

/** Runs a generator to its end, and returns its result. At each `yield` the page may handle keys and presses, so that it never freezes. */
export async function inPieces<Answer>(work: Generator<void, Answer>): Promise<Answer> {
  for (;;) {
    const until = turnEnds()
    do {
      const { done, value } = work.next()
      if (done) return value
    } while (performance.now() < until)
    await new Promise(done => setTimeout(done))
  }
}
