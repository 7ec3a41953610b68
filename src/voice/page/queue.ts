// Does one thing at a time: sentences, clicked answers and the rest of sentences, in the order in which they came.
import { inTurn } from '../../toolkit/rules/in-turn.ts'

const turn = inTurn()
export const enqueue = (job: () => unknown) => turn(async () => void (await job())).catch(console.error)

let left: { outlivesBill: boolean } | undefined
/** The rest of a sentence that waits for an action of the page to end. A new order drops it. */
export const later = {
  get isLeft() {
    return left !== undefined
  },
  drop: () => void (left = undefined),
  billEnds: () => void (left = left?.outlivesBill ? left : undefined),
  /**
   * Runs `goOn` when an action of the page has ended, which waits for the user's answer by voice or by hand. `outlivesBill`: that answer may end the bill, and
   * the rest of the sentence is for the next one.
   */
  after<Answer>(action: Promise<Answer>, goOn: (answer: Answer) => unknown, { outlivesBill = false } = {}) {
    const own = { outlivesBill }
    left = own
    void action.then(
      answer =>
        enqueue(() => {
          if (left !== own) return
          later.drop()
          return goOn(answer)
        }),
      error => console.error(error),
    )
  },
}
