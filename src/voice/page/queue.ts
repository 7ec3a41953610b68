// Does one thing at a time: sentences, clicked answers and the rest of sentences, in the order in which they came.
import { atMost } from '../../toolkit/page/at-most.ts'
import { inTurn } from '../../toolkit/rules/in-turn.ts'

const turn = inTurn()
/** Runs a job after all that came before it, and ends when it is done. An error is only logged. */
export const enqueue = (job: () => unknown) => turn(async () => void (await job())).catch(console.error)

/** So long may an action go on once its message is closed. */
const answerMs = 500

let left: { outlivesBill: boolean } | undefined
/** The action that was begun last. It goes on when the rest of its sentence is dropped. */
let lastAction: Promise<unknown> | undefined
/** The rest of a sentence that waits for an action of the page to end. A new order drops it. */
export const later = {
  get isLeft() {
    return left !== undefined
  },
  /** Resolves when the action of the page that was begun last has ended, after half a second at the latest. Call it once the action's message is closed. */
  actionEnds: () => atMost(lastAction, answerMs).catch(() => {}),
  drop: () => void (left = undefined),
  billEnds: () => void (left = left?.outlivesBill ? left : undefined),
  /**
   * Runs `goOn` when an action of the page that waits for the user has ended, unless a new order has come first. `outlivesBill`: also when the next bill is on
   * the page by then.
   */
  after<Answer>(action: Promise<Answer>, goOn: (answer: Answer) => unknown, { outlivesBill = false } = {}) {
    const own = { outlivesBill }
    left = own
    lastAction = action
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
