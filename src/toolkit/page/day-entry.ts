// The entry that a page keeps for a day, or for a day and something more, such as a location. It is read whenever another one is chosen, and saved whole.
// Until the answer for the chosen day has come, the page may still show the day before: so nothing is saved then, and no cursor goes there.
//
//   const entry = dayEntry({ key: () => date.value, read: day => must('getPayrollByDate', day), show: fill, … })
//   date.addEventListener('change', entry.dateChanged)
//   if (await entry.ready()) …
import { Unanswered } from './ask.ts'
import { once } from './once.ts'
import { holdKeys, keysWaitFor } from './type-ahead.ts'
import { ui } from './ui.ts'

interface DayEntry<Stored> {
  /** The day (and whatever else) that is chosen now, as one text; empty while something is missing. */
  key: () => string
  read: (key: string) => Promise<Stored>
  /** Shows what is stored; undefined for an empty key. `isAgain`: the page showed the same entry before, and what was typed into it stays. */
  show: (stored: Stored | undefined, isAgain: boolean) => unknown
  /** Empties the page when the entry can't be read, for what it shows is of another day. */
  unread: (why: string) => unknown
  /** True when something typed isn't saved yet. */
  isTyped: () => boolean
  /** Goes back to the key that was chosen before. */
  back: (key: string) => unknown
}

/**
 * Returns functions for a page that keeps one entry for each day. Call `load` first. Call `dateChanged` when the date box changes, and `dateLeft` when the user
 * leaves it. Call `enterPressed(lead)` for Enter in that box; `lead` moves the cursor on. `saveHandler(save)` returns the handler of the save button.
 */
export function dayEntry<Stored>({ key, read, show, unread, isTyped, back }: DayEntry<Stored>) {
  /** The key of the entry that the page shows; undefined while another is read. */
  let shown: string | undefined
  /** The same, but kept while the entry is read again. */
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
  /** Reads and shows the entry of the chosen key. Of several readings the latest counts. */
  function load() {
    shown = undefined
    reading = fetch(++turn, key())
    return reading
  }

  /** Resolves when the page shows the entry of the chosen key; false when that can't be read. */
  async function ready() {
    for (let seen: typeof reading | undefined; seen !== reading; ) {
      seen = reading
      await seen
    }
    return shown !== undefined && shown === key()
  }

  /** Goes to the key that is chosen now, after a question if something typed isn't saved yet. */
  const choose = once(async () => {
    const before = shown
    if (key() === before) return
    const text = 'What you typed is not saved yet. It is lost when you leave this entry.'
    if (
      before !== undefined &&
      isTyped() &&
      !(await ui.ask({ title: 'Leave without saving?', text, yes: 'Yes, leave', no: 'No, stay', loses: true, startsOnNo: true }))
    )
      return void back(before)
    do await load()
    while (isOther()) // a date outside the year is set back while its own day is read
  })
  const isOther = () => shown !== undefined && shown !== key()

  return {
    load,
    ready,
    /** Call it when a box of the key changes. While a date is still being typed it names other days on the way: nothing is asked before its box is left. */
    async dateChanged() {
      if (isTyped()) await new Promise(done => setTimeout(done)) // between day and month no box has the cursor
      if (!isTyped() || !document.activeElement?.matches('input[type=date]')) await choose()
    },
    /** Call it when a box of the key is left. */
    dateLeft: () => (isOther() ? choose() : undefined),
    /** For Enter: moves the cursor on with `lead` once the entry is there. Keys pressed meanwhile are typed there. */
    async enterPressed(lead: () => unknown) {
      if (isOther() && isTyped()) await choose()
      const release = holdKeys()
      const isThere = await ready().catch(() => false)
      if (isThere) lead()
      release(isThere)
    },
    /**
     * Returns the handler of the save button, which calls `save` with the key of the shown entry, once at a time; with '' while something of the key is
     * missing. If another day has been chosen, the handler only shows that. Keys that are pressed during the save act after it.
     */
    saveHandler: (save: (key: string) => Promise<unknown>) =>
      once(async () => {
        if (isOther()) return choose()
        if (await ready()) return keysWaitFor(save(key()), { ignoresRepeat: true })
        if (key()) await ui.alert('Not saved', 'What is stored for this day could not be read. Choose the day again.', 'error')
        else await save('')
      }),
  }
}
