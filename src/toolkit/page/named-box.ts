// A search box that takes a record's name or any other text. A typed name stands for its record, whatever its capitals and however the box is left; Enter
// takes the only record that fits, unless it has the text in the middle of a word: "Ice" isn't meant for Office.
import { sameName } from '../rules/name-master.ts'
import { isAmidWord } from '../rules/names.ts'
import { type Suggestions, suggest } from './suggest.ts'

export interface NamedBoxOptions<Row> extends Omit<Suggestions<Row>, 'rows' | 'free' | 'enter'> {
  /** The records that fit the typed text; throws when they can't be read. */
  rows: (typed: string) => Promise<readonly Row[]>
  /** Returns the rows to offer when the records can't be read; without it there are none. */
  unread?: (typed: string) => readonly Row[]
  /** Called when no record has the typed name. */
  unknown?: () => unknown
}

export type NamedBox = ReturnType<typeof namedBox>

/**
 * Lets a text box search for records, but also take any other text. `pick`: gets the record that the user chooses, or whose name he types. With Enter, part of
 * a name is enough if only one record fits. Await the returned `known()` before a save: it calls `pick` for a typed name.
 */
export function namedBox<Row>(box: HTMLInputElement, { rows, unread = () => [], isOffer = () => false, unknown, pick, ...of }: NamedBoxOptions<Row>) {
  /** True while nobody has checked yet which record the typed name stands for. */
  let isOpen = false
  let asked: { typed: string; answer: Promise<readonly Row[]> } | undefined
  let knowing = Promise.resolve()

  const list = suggest<Row>(box, {
    ...of,
    isOffer,
    free: true,
    rows(typed) {
      asked = { typed, answer: rows(typed) }
      return asked.answer.catch(() => unread(typed))
    },
    pick(row, leaving) {
      isOpen = false
      return pick(row, leaving)
    },
    enter() {
      known(true).catch(() => {}) // asked again before the save
      return false
    },
  })
  box.addEventListener('input', () => (isOpen = true))
  box.addEventListener('blur', () => known().catch(() => {}))

  async function find(byEnter: boolean) {
    const typed = box.value
    isOpen = false
    try {
      const found = typed.trim() ? await (asked?.typed === typed ? asked.answer : rows(typed)) : []
      if (isOpen || box.value !== typed) return
      const records = found.filter(row => !isOffer(row))
      const same = records.filter(row => sameName(of.text(row), typed))
      const [row, ...others] = same.length > 0 || !byEnter ? same : records
      if (!row || others.length > 0 || isAmidWord(of.text(row), typed)) return void unknown?.()
      list.settle(of.text(row))
      void pick(row, true)
    } catch (error) {
      isOpen = box.value === typed
      asked = undefined
      throw error
    }
  }

  /** Resolves once it is known which record the text stands for, if any; throws when that can't be found out. */
  function known(byEnter = false) {
    if (isOpen) knowing = find(byEnter)
    return knowing
  }

  return {
    /** Calls `pick` if the typed name has a record; throws when that can't be found out. Await it before a save. */
    known: () => known(),
    /** Sets the text without a search. */
    put(text: string) {
      isOpen = false
      list.settle(text)
    },
  }
}
