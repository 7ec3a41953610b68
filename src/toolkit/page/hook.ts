/**
 * Makes a point at which other code can join in. `on` adds a step. `run` passes a value through all steps, each of which may replace it, and returns the last.
 */
export function hook<T>() {
  const steps: ((value: T) => T | void | Promise<T | void>)[] = []
  return {
    on: (step: (value: T) => T | void | Promise<T | void>) => void steps.push(step),
    /** Adds a step before all others. */
    first: (step: (value: T) => T | void | Promise<T | void>) => void steps.unshift(step),
    async run(value: T): Promise<T> {
      for (const step of steps) value = (await step(value)) ?? value
      return value
    },
  }
}
