/**
 * Returns `work` as a function that never runs twice at a time: `const save = once(async () => …)`. A call while `work` runs does nothing, and returns
 * undefined.
 */
export function once<Args extends unknown[], Answer>(work: (...args: Args) => Promise<Answer>) {
  let underWay = false
  return async (...args: Args) => {
    if (underWay) return
    underWay = true
    try {
      return await work(...args)
    } finally {
      underWay = false
    }
  }
}

/**
 * Does the same for each record by itself: while `work` runs for one, it can begin for another. `idOf` tells the records apart:
 * `const print = onceForEach(({ id }) => id, row => …)`.
 */
export function onceForEach<Record, Answer>(idOf: (record: Record) => unknown, work: (record: Record) => Promise<Answer>) {
  const underWay = new Set<unknown>()
  return async (record: Record) => {
    const id = idOf(record)
    if (underWay.has(id)) return
    underWay.add(id)
    try {
      return await work(record)
    } finally {
      underWay.delete(id)
    }
  }
}
