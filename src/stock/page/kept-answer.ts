// What the server answered for a report. Some of its boxes ask anew, the others only choose among the answer.
import type { ReportFilter } from '../../toolkit/page/report-filters.ts'

export function keptAnswer<Asked, Answer>(ask: (asked: Asked) => Promise<Answer>) {
  let answer: Promise<Answer> | undefined
  let newest: Asked
  return {
    /** A box that asks anew, even for the same: stock moves while a report is open. */
    asks: <Filter extends ReportFilter<unknown>>(box: Filter): Filter => ({
      ...box,
      placed: (changed: () => unknown) =>
        box.placed?.(() => {
          answer = undefined
          return changed()
        }),
    }),
    /** Nothing when another question has overtaken this one. */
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
