/** Milliseconds after which the page gets its turn: a key that is pressed meanwhile is heard at once. */
const PIECE_MS = 8

/** Since when work goes on without the page having had its turn: one begins in the moment in which another one ends. */
let since: number | undefined
function turnEnds() {
  if (since === undefined) {
    since = performance.now()
    setTimeout(() => (since = undefined))
  }
  return since + PIECE_MS
}

/** Runs long work that can pause, `function* … yield`, without holding the page up. */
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
