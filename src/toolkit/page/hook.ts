/** A point at which other code can join in: `run` calls all steps one after the other, and each may replace the value for the next. */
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
