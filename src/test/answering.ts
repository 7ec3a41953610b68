import type { Unfinished } from '../toolkit/host/unfinished.ts'
import { type Doubt, Doubtful } from '../toolkit/rules/doubt.ts'

/** Returns how a user answers questions: by the first of these ways that a question offers. */
export const choosing =
  (...ways: string[]) =>
  (doubt: Doubt) =>
    ways.find(way => way in doubt.ways)!

/** Runs work of the host as a page does: when the host asks the user something, `says` returns the answer, and the work is asked for again. */
export async function answering<T>(unfinished: Pick<Unfinished, 'answer'>, says: (doubt: Doubt) => string, work: () => T | Promise<T>): Promise<T> {
  try {
    return await work()
  } catch (error) {
    if (!(error instanceof Doubtful)) throw error
    const { save, about } = error.doubt
    unfinished.answer(save, about, says(error.doubt))
    return answering(unfinished, says, work)
  }
}
