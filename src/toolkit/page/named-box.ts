// A search box for a record or for any other text: what is typed stands for the record of that name, whatever its capitals and however the box is
// left, and Enter takes the only one that fits.
import { sameName } from '../rules/name-master.ts'
import { type Suggestions, suggest } from './suggest.ts'

export interface NamedBoxOptions<Row> extends Omit<Suggestions<Row>, 'rows' | 'free' | 'enter'> {
  /** Throws when it can't be told what there is. */
  rows: (typed: string) => Promise<readonly Row[]>
  /** The text is nobody's name. */
  unknown?: () => unknown
}

export type NamedBox = ReturnType<typeof namedBox>

export function namedBox<Row>(box: HTMLInputElement, { rows, isOffer = () => false, unknown, pick, ...of }: NamedBoxOptions<Row>) {
  /** Typed, and not yet known whose name it is. */
  let isOpen = false
  let asked: { typed: string; answer: Promise<readonly Row[]> } | undefined
  let knowing = Promise.resolve()

  const list = suggest<Row>(box, {
    ...of,
    isOffer,
    free: true,
    rows(typed) {
      asked = { typed, answer: rows(typed) }
      return asked.answer.catch(() => [])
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
      if (!row || others.length > 0) return void unknown?.()
      list.settle(of.text(row))
      void pick(row, true)
    } catch (error) {
      isOpen = box.value === typed
      asked = undefined
      throw error
    }
  }

  /** Once it is known what the text stands for; throws when that can't be told. */
  function known(byEnter = false) {
    if (isOpen) knowing = find(byEnter)
    return knowing
  }

  return {
    known: () => known(),
    /** Puts a text there that nobody typed. */
    put(text: string) {
      isOpen = false
      list.settle(text)
    },
  }
}
