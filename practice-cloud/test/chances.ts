/** Returns random choices, the same for the same seed: `whole` number from one to another, both included, `once` in a share of cases, one `of` a list. */
export function chances(seed: number) {
  const next = () => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed / 2_147_483_647
  }
  const whole = (from: number, to: number) => from + Math.floor(next() * (to - from + 1))
  return { whole, once: (share: number) => next() < share, of: <T>(list: readonly T[]) => list[whole(0, list.length - 1)]! }
}
