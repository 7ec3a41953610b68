// What a page keeps under a day, or under a day and something more: it is read whenever another one is chosen, and saved whole. What stands on the
// page may still belong to the day before, so nothing is saved, and no cursor goes there, before the answer for the chosen one has come.
//
//   const entry = dayEntry({ key: () => date.value, read: day => must('getPayrollByDate', day), show: fill, … })
//   date.addEventListener('change', entry.changed)
//   if (await entry.ready()) …
import { Unanswered } from './ask.ts'
import { once } from './once.ts'
import { holdKeys } from './type-ahead.ts'
import { ui } from './ui.ts'

interface DayEntry<Stored> {
  /** What is chosen now, as one text; empty while something is missing. */
  key: () => string
  read: (key: string) => Promise<Stored>
  /** Nothing is stored under an empty key. `isAgain`: the same entry stood there before, and what was typed into it stays. */
  show: (stored: Stored | undefined, isAgain: boolean) => unknown
  /** It can't be read: what is there goes, for it is of another day. */
  unread: (why: string) => unknown
  /** Something was typed that no save has taken. */
  isTyped: () => boolean
  /** Chooses again what was chosen before. */
  back: (key: string) => unknown
}

export function dayEntry<Stored>({ key, read, show, unread, isTyped, back }: DayEntry<Stored>) {
  /** Whose entry stands on the page. */
  let shown: string | undefined
  /** The same, also while it is read anew. */
  let standing: string | undefined
  let reading = Promise.resolve(false)
  let turn = 0

  async function fetch(own: number, wanted: string): Promise<boolean> {
    try {
      const stored = wanted ? await read(wanted) : undefined
      if (own !== turn) return reading
      await show(stored, standing === wanted)
      shown = standing = wanted
      return true
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      if (own !== turn) return reading
      if (standing === wanted && isTyped()) {
        shown = wanted // nothing that was typed is lost for it
        return true
      }
      standing = undefined
      await unread(error.message)
      return false
    }
  }
  /** Reads what is stored now. Of several readings the latest counts. */
  function load() {
    shown = undefined
    reading = fetch(++turn, key())
    return reading
  }

  /** Ends when what is stored under the chosen key stands there; false when that can't be read. */
  async function ready() {
    for (let seen: typeof reading | undefined; seen !== reading; ) {
      seen = reading
      await seen
    }
    return shown !== undefined && shown === key()
  }

  /** Another key is chosen: what was typed under the one before isn't lost without a word. */
  const choose = once(async () => {
    const before = shown
    if (key() === before) return
    const text = 'What you typed is not saved yet. It is lost when you go to another day.'
    if (before !== undefined && isTyped() && !(await ui.ask({ title: 'Leave without saving?', text, yes: 'Yes, leave', no: 'No, stay', loses: true })))
      return void back(before)
    do await load()
    while (isOther()) // a date outside the year is set back while its own day is read
  })
  const isOther = () => shown !== undefined && shown !== key()

  return {
    load,
    ready,
    /** Another key may have been chosen. A date that is still being typed names other days on the way: nothing is asked before it is left. */
    async changed() {
      if (isTyped()) await new Promise(done => setTimeout(done)) // between day and month no box has the cursor
      if (!isTyped() || !document.activeElement?.matches('input[type=date]')) await choose()
    },
    left: () => (isOther() ? choose() : undefined),
    /** For Enter: leads the cursor on once the entry is there. What is typed meanwhile is typed there. */
    async enter(lead: () => unknown) {
      if (isOther() && isTyped()) await choose()
      const release = holdKeys()
      const isThere = await ready().catch(() => false)
      if (isThere) lead()
      release(isThere)
    },
    /** Runs a save of what stands there, and no second one meanwhile. */
    saving: (save: (key: string) => Promise<unknown>) =>
      once(async () => {
        if (isOther()) return choose()
        if (await ready()) return save(key())
        if (key()) await ui.alert('Not saved', 'What is stored for this day could not be read. Choose the day again.', 'error')
        else await save('')
      }),
  }
}
