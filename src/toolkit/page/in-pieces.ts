/** Milliseconds after which the page gets its turn: a key that is pressed meanwhile is heard at once. */
const PIECE_MS = 8

/** Runs long work that can pause, `function* … yield`, without holding the page up. */
export async function inPieces<Answer>(work: Generator<void, Answer>): Promise<Answer> {
  for (;;) {
    const until = performance.now() + PIECE_MS
    do {
      const { done, value } = work.next()
      if (done) return value
    } while (performance.now() < until)
    await new Promise(done => setTimeout(done))
  }
}
