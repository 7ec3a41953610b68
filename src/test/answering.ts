import type { Unfinished } from '../toolkit/host/unfinished.ts'
import { type Doubt, Doubtful } from '../toolkit/rules/doubt.ts'

/** Of the ways that a question offers, the first that is named here. */
export const choosing =
  (...ways: string[]) =>
  (doubt: Doubt) =>
    ways.find(way => way in doubt.ways)!

/** Asks for the host's work as a page does: what only the user can tell is answered, and the request comes once more. */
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
