// What time it is by the servers' own clocks, as their answers tell it. These needn't be right: they are compared with the times that the same server gives
// its records. This PC's clock may be wrong, and be put right at any moment.

const isNear = (one: number, other: number) => Math.abs(one - other) < 60_000

export function serverClocks() {
  /** By server: what its clock shows, less how long this program has run. */
  const ahead = new Map<string, number>()
  let tellLate = (_ms: number) => {}
  let late = 0
  function compare(ms: number) {
    if (isNear(ms, late)) return
    late = isNear(ms, 0) ? 0 : ms
    tellLate(late)
  }
  return {
    /** `date` came with an answer just now, to what was asked at `since` by this PC's clock. */
    hear(server: string, date: string, since: number) {
      const told = Date.parse(date)
      if (!told) return
      ahead.set(server, told - performance.now())
      const now = Date.now()
      if (!server && isNear(since, now)) compare(told - now) // else the PC slept meanwhile, or its clock was put right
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
