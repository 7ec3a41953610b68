/** Work that a second press doesn't start again while it is under way: `const save = once(async () => …)`. That press is answered with nothing. */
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
