// What a screen must know before it can open. Without an answer the user tries again or leaves, and nothing more of the screen runs.
import { Unanswered } from './ask.ts'
import { go } from './go.ts'
import { known } from './known.ts'
import { ui } from './ui.ts'

/** Nobody is asked to try again what the server doesn't offer. */
async function triesAgain(title: string, { message, isUnknown }: Error & Partial<Unanswered>, no: string) {
  if (isUnknown) return void (await ui.alert(title, message, 'info'))
  return ui.ask({ title, text: message, yes: 'Try again', no, icon: 'warning' })
}

export async function needed<T>(answers: Promise<T>): Promise<T> {
  try {
    return await answers
  } catch (error) {
    if (error instanceof Unanswered) (await triesAgain('This screen can’t open now', error, 'Home')) ? location.reload() : go('home')
    throw error
  }
}

/** For what a screen is of little use without, though it is open already. */
export async function missed(what: string, error: Error) {
  if (await triesAgain(`${what} could not be loaded`, error, 'Close')) location.reload()
}

/**
 * The same for facts that seldom change: the screen opens at once with those of last time, and once more should they have changed. `holds` tells
 * whether they are still true; by others nothing may be saved.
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
