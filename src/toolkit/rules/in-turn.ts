/**
 * Returns a function that runs pieces of work one after the other, and gives the result of each. A piece begins when the one before has ended, even if that
 * failed.
 */
export function inTurn() {
  let last: Promise<unknown> = Promise.resolve()
  return <T>(work: () => Promise<T>): Promise<T> => {
    const turn = last.then(work)
    last = turn.catch(() => {})
    return turn
  }
}
