// One thing at a time: sentences, clicked answers and what is left of a sentence, in the order in which they came.
import { inTurn } from '../../toolkit/rules/in-turn.ts'

const turn = inTurn()
export const enqueue = (job: () => unknown) => turn(async () => void (await job())).catch(console.error)

let left: { outlivesBill: boolean } | undefined
/** What waits for an action of the page that hasn't ended yet. A new order drops it. */
export const later = {
  get isLeft() {
    return left !== undefined
  },
  drop: () => void (left = undefined),
  billEnds: () => void (left = left?.outlivesBill ? left : undefined),
  /**
   * The page waits for the user. Once he has answered, by voice or by hand, it goes on. `outlivesBill`: the answer may end the bill, and what is left is
   * for the next one.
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
