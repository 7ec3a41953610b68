// Saves a record from a page or a pop-up: one press at a time, and a refusal keeps the form.
import { whyUnsaved } from '../rules/operations.ts'
import { Unanswered } from './ask.ts'
import { type Fault, tellFault } from './fault.ts'
import { once } from './once.ts'
import type { Editor } from './record-page.ts'
import { ui } from './ui.ts'

/** True when the record is saved; otherwise why not, as a text or with a title of its own. */
export type SaveOutcome = true | string | Fault

/**
 * Returns a function that checks and saves what is in a form. Its result has the `entry` from the form and the `outcome`: true, or why saving failed. The
 * result is undefined when a check failed; then the user knows why. A call while an earlier one is saving does nothing.
 * `busy`: covers the page meanwhile.
 */
export const formSaver = <R, Saved, Args extends unknown[]>(
  form: Pick<Editor<R, Saved>, 'known' | 'collect' | 'approved'>,
  save: (entry: Saved, ...more: Args) => Promise<SaveOutcome>,
  busy = 'Saving…',
) =>
  once(async (...more: Args) => {
    let entry: Saved | undefined
    try {
      await form.known?.()
      entry = form.collect()
      if (await form.approved(entry)) return { entry, outcome: await ui.busy(busy, () => save(entry!, ...more)) }
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      return { entry: entry!, outcome: error.message as SaveOutcome }
    }
  })

/** Awaits a change that `must` has asked for. Resolves to true, or to why the change wasn't made, in words for the user; '' when no reason is known. */
export const trueOrWhy = (change: Promise<unknown>) =>
  change.then(
    () => true as const,
    ({ message, isLost }: Unanswered) => whyUnsaved(message, isLost ? { success: false } : {}),
  )

/**
 * Tells the user why a record isn't saved or deleted. `why`: the server's reason, or a fault with a title of its own. `otherwise`: the text where the reason is
 * empty.
 */
export const tellRefusal = (why: string | Fault, title = 'Not saved', otherwise = 'Please try again.') =>
  tellFault(typeof why === 'string' ? { title, text: why || otherwise, icon: 'error' } : why)
