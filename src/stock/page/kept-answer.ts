// Keeps the server's answer for a report: some boxes ask for a new one, the others only filter the answer that is there.
import type { ReportFilter } from '../../toolkit/page/report-filters.ts'

/**
 * Keeps the last answer of `ask`, so that a report can be filtered without asking the server again. `read` returns the kept answer, whatever it is asked. It
 * returns undefined when another `read` has followed meanwhile. If a change in a filter needs a new answer, use `asksAnew(filter)` in its place.
 */
export function keptAnswer<Asked, Answer>(ask: (asked: Asked) => Promise<Answer>) {
  let answer: Promise<Answer> | undefined
  let newest: Asked
  return {
    /** Returns the box, changed so that it asks the server anew, even for the same: stock moves while a report is open. */
    asksAnew: <Filter extends ReportFilter<unknown>>(box: Filter): Filter => ({
      ...box,
      placed: (changed: () => unknown) =>
        box.placed?.(() => {
          answer = undefined
          return changed()
        }),
    }),
    /** Returns the answer that is kept, or asks for one. Undefined when a newer question has overtaken this one. */
    async read(asked: Asked) {
      newest = asked
      answer ??= ask(asked)
      const own = answer
      try {
        const read = await own
        return newest === asked ? read : undefined
      } catch (error) {
        if (answer === own) answer = undefined
        throw error
      }
    },
  }
}
