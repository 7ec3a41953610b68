// Tells the time by each server's own clock, from its replies. That needn't be right: it is compared with the times that the same server gives its records.
// This PC's clock may be wrong, and be put right at any moment.

const isNear = (one: number, other: number) => Math.abs(one - other) < 60_000

/** Returns functions for the time by the servers' own clocks. Call `hear` for each reply. Then `now` returns the time of a server. */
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
    /** Learns a server's time from a reply. `date`: its header; `since`: when the request left, by this PC's clock. */
    hear(server: string, date: string, since: number) {
      const told = Date.parse(date)
      if (!told) return
      ahead.set(server, told - performance.now())
      const now = Date.now()
      if (!server && isNear(since, now)) compare(told - now) // else the PC slept meanwhile, or its clock was put right
    },
    /** Calls `tell` with the milliseconds that this PC's clock is late (below 0: early) whenever that changes. Only the cloud's own clock counts as right. */
    whenLate: (tell: typeof tellLate) => {
      tellLate = tell
    },
    /** The time by a server's clock, in milliseconds; by this PC's until that server has replied once. */
    now(server: string) {
      const begun = ahead.get(server)
      return begun === undefined ? Date.now() : begun + performance.now()
    },
  }
}
