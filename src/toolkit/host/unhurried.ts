import { setImmediate } from 'node:timers/promises'

/** The longest time that the host may be busy without a pause, in milliseconds. */
const stretch = 5

/** Gives the items one by one, with pauses in which the host serves others: the counter never waits. `for await (const row of unhurried(rows)) …` */
export async function* unhurried<T>(all: Iterable<T>) {
  let began = performance.now()
  for (const one of all) {
    yield one
    if (performance.now() - began < stretch) continue
    await setImmediate()
    began = performance.now()
  }
}
