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
 * Returns `work` as a function that never runs twice at a time for the same record: `const print = onceForEach(({ id }) => id, row => …)`. A call while `work`
 * runs for this record gets the same answer. `idOf` tells the records apart.
 */
export function onceForEach<Record, Answer>(idOf: (record: Record) => unknown, work: (record: Record) => Promise<Answer>) {
  const underWay = new Map<unknown, Promise<Answer>>()
  return (record: Record) => {
    const id = idOf(record)
    const running = underWay.get(id) ?? work(record).finally(() => underWay.delete(id))
    underWay.set(id, running)
    return running
  }
}
