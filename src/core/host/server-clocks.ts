// What time it is by the servers' own clocks, as their answers tell it. These needn't be right: they are compared with the times that the same server gives
// its records. This PC's clock may be wrong, and be put right at any moment.
export function serverClocks() {
  /** By server: what its clock shows, less how long this program has run. */
  const ahead = new Map<string, number>()
  return {
    /** `date` came with an answer just now. */
    hear(server: string, date: string) {
      const told = Date.parse(date)
      if (told) ahead.set(server, told - performance.now())
    },
    /** Until a server has told it, this PC's own. */
    now(server: string) {
      const begun = ahead.get(server)
      return begun === undefined ? Date.now() : begun + performance.now()
    },
  }
}
