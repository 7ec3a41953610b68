// Answers that a screen needs before it can open. Without them the user tries again or leaves, and nothing more of the screen runs.
import { Unanswered } from './ask.ts'
import { go } from './go.ts'
import { known } from './known.ts'
import { ui } from './ui.ts'

/** Tells the user what failed, and whether he wants to try again. What the server doesn't know is only reported. */
async function triesAgain(title: string, { message, isUnknown }: Error & Partial<Unanswered>, no: string) {
  if (isUnknown) return void (await ui.alert(title, message, 'info'))
  return ui.ask({ title, text: message, yes: 'Try again', no, icon: 'warning' })
}

/**
 * Waits for answers without which the screen can't open, and returns them. If they can't be read, asks the user whether to try again or go Home. Whatever he
 * chooses, it then throws, so that the screen's script ends.
 */
export async function needed<T>(answers: Promise<T>): Promise<T> {
  try {
    return await answers
  } catch (error) {
    if (error instanceof Unanswered) {
      error.isTold = true
      ;(await triesAgain('This screen can’t open now', error, 'Home')) ? location.reload() : go('home')
    }
    throw error
  }
}

/** Tells the user that a part of an open screen could not be loaded, and offers to load the page again. `what`: begins the sentence, such as "The products". */
export async function tellNotLoaded(what: string, error: Error) {
  if (await triesAgain(`${what} could not be loaded`, error, 'Close')) location.reload()
}

/** Returns the answer. If it can't be read, a box with this title says why, and the error is thrown on. */
export async function orTold<Answer>(title: string, reading: Promise<Answer>) {
  try {
    return await reading
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    void ui.alert(title, error.message || 'Something went wrong', 'error')
    throw Object.assign(error, { isTold: true })
  }
}

/** Returns a list to choose from. If it can't be read, tells the user that `what` is missing, and returns an empty list: the rest of the page works without. */
export const choicesOf = <Row>(what: string, list: Promise<Row[]>): Promise<Row[]> =>
  list.catch(async error => {
    if (!(error instanceof Unanswered)) throw error
    await tellNotLoaded(what, error)
    return []
  })

/**
 * Opens a screen with the answer of last time, which this PC has kept under `name`. Returns that answer as `facts`. The first time, waits for the new answer.
 * If the new answer differs, the page is loaded again. `holds` resolves to true once `facts` have proved right: save nothing that depends on them before.
 */
export async function lastKnown<T>(name: string, answers: Promise<T>) {
  const last = known.read(name)
  const fresh = needed(answers)
  const holds = fresh.then(
    facts => {
      const now = JSON.stringify(facts)
      if (now === last) return true
      known.keep(name, now)
      if (last !== null) location.reload()
      return last === null
    },
    () => false,
  )
  return { facts: last === null ? await fresh : (JSON.parse(last) as T), holds }
}
