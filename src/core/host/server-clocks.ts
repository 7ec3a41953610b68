// What time it is by the servers' own clocks, as their answers tell it. These needn't be right: they are compared with the times that the same server gives
// its records. This PC's clock may be wrong, and be put right at any moment.

const isNear = (one: number, other: number) => Math.abs(one - other) < 60_000

export function serverClocks() {
  /** By server: what its clock shows, less how long this program has run. */
  const ahead = new Map<string, number>()
  let tellLate = (_ms: number) => {}
  const late = { heard: 0, told: 0 }
  /** One answer alone may have waited while the PC slept. */
  function compare(ms: number) {
    const isSure = isNear(ms, late.heard)
    late.heard = ms
    if (!isSure || isNear(ms, late.told)) return
    late.told = isNear(ms, 0) ? 0 : ms
    tellLate(late.told)
  }
  return {
    /** `date` came with an answer just now. */
    hear(server: string, date: string) {
      const told = Date.parse(date)
      if (!told) return
      ahead.set(server, told - performance.now())
      if (!server) compare(told - Date.now())
    },
    /** Tells by how many milliseconds this PC's clock is late, or early below 0, when that changes. Only the cloud's own clock counts as right. */
    whenLate: (tell: typeof tellLate) => {
      tellLate = tell
    },
    /** Until a server has told it, this PC's own. */
    now(server: string) {
      const begun = ahead.get(server)
      return begun === undefined ? Date.now() : begun + performance.now()
    },
  }
}
