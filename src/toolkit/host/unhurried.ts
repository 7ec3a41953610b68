import { setImmediate } from 'node:timers/promises'

/** How long the host may be held at a stretch, in milliseconds. */
const stretch = 5

/** Long work, bit by bit: the counter never waits for it. `for await (const row of unhurried(rows)) …` */
export async function* unhurried<T>(all: Iterable<T>) {
  let began = performance.now()
  for (const one of all) {
    yield one
    if (performance.now() - began < stretch) continue
    await setImmediate()
    began = performance.now()
  }
}
