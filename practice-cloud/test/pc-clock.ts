// Puts this PC's clock wrong, while the servers keep the right time.
import { onTestFinished } from 'vitest'

const pc = globalThis as { pcAhead?: number }

/** Puts this PC's clock so many milliseconds ahead, until the test ends. Servers keep the right time. */
export function putClock(ahead: number) {
  pc.pcAhead = ahead
  onTestFinished(() => void (pc.pcAhead = 0))
}

/** Runs `make` by the servers' right time, also while this PC's clock is wrong. Books that a server begins with must be the same in all tests. */
export async function byServersClock<Made>(make: () => Promise<Made>) {
  const { pcAhead } = pc
  pc.pcAhead = 0
  return make().finally(() => void (pc.pcAhead = pcAhead))
}

const hour = 3_600_000
/** How clocks are usually wrong: by their time zone, or by a day. */
export const wrongClocks = [hour, -hour, 24 * hour, -24 * hour]
