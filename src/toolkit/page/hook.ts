/** A point at which others may act, each awaited in turn, and may change what is passed on. */
export function hook<T>() {
  const steps: ((value: T) => T | void | Promise<T | void>)[] = []
  return {
    on: (step: (value: T) => T | void | Promise<T | void>) => void steps.push(step),
    /** Acts before those who are there already. */
    first: (step: (value: T) => T | void | Promise<T | void>) => void steps.unshift(step),
    async run(value: T): Promise<T> {
      for (const step of steps) value = (await step(value)) ?? value
      return value
    },
  }
}
