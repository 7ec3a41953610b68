// What happens to a record, on a page or in a pop-up: it is saved by one press at a time, and a refusal keeps the form.
import { Unanswered } from './ask.ts'
import { once } from './once.ts'
import type { Fault } from './record-form.ts'
import type { Editor } from './record-page.ts'
import { ui } from './ui.ts'

/** True, or why it isn't saved: words, or with a title of their own. */
export type Outcome = true | string | Fault

/** Answers nothing when the user was told what is wrong, or the save of an earlier press is still under way. */
export const sending = <R, Saved, Args extends unknown[]>(
  form: Pick<Editor<R, Saved>, 'known' | 'collect' | 'approved'>,
  save: (entry: Saved, ...more: Args) => Promise<Outcome>,
) =>
  once(async (...more: Args) => {
    let entry: Saved | undefined
    try {
      await form.known?.()
      entry = form.collect()
      if (await form.approved(entry)) return { entry, saved: await ui.busy('Saving…', () => save(entry!, ...more)) }
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      return { entry: entry!, saved: error.message as Outcome }
    }
  })

export const tellFault = (saved: string | Fault, title = 'Not saved', otherwise = 'Please try again.') =>
  typeof saved === 'string' ? ui.alert(title, saved || otherwise, 'error') : ui.alert(saved.title, saved.text, saved.icon ?? 'warning')
