/**
 * Lets other code change a value on its way. `on` adds a step at the end, `first` at the beginning. `run` passes a value through all steps, and resolves to the
 * result. A step that returns nothing leaves the value as it is. `last`: the value after which no more steps run, such as false where one "no" is enough.
 */
export function hook<T>(last?: T) {
  const steps: ((value: T) => T | void | Promise<T | void>)[] = []
  return {
    on: (step: (value: T) => T | void | Promise<T | void>) => void steps.push(step),
    /** Adds a step before all others. */
    first: (step: (value: T) => T | void | Promise<T | void>) => void steps.unshift(step),
    async run(value: T): Promise<T> {
      for (const step of steps) {
        value = (await step(value)) ?? value
        if (last !== undefined && value === last) break
      }
      return value
    },
  }
}
