import { onTestFinished } from 'vitest'

/** Puts this PC's clock so many milliseconds ahead, until the test ends. Servers keep the right time. */
export function putClock(ahead: number) {
  const pc = globalThis as { pcAhead?: number }
  pc.pcAhead = ahead
  onTestFinished(() => void (pc.pcAhead = 0))
}

const hour = 3_600_000
/** As clocks go wrong: by their zone, or by their day. */
export const wrongClocks = [hour, -hour, 24 * hour, -24 * hour]
