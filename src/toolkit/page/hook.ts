/**
 * Lets other code change a value on its way. `on` adds a step, and `first` adds one before all others. `run` passes a value through the steps, each of which
 * may return a new one, and resolves to the last.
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
