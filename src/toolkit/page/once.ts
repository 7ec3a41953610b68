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
