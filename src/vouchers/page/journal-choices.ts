// What the lines of a journal choose from: the ledgers, and the parties, employees and students that a reference belongs to.
import { employeeChoices, sharedNames } from '../../masters/rules/employee.ts'
import { ask, must, type Unanswered } from '../../toolkit/page/ask.ts'
import { sparingly } from '../../toolkit/page/old.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Ledger, SavedJournalLine } from '../operations.ts'
import { ledgersLike } from '../rules/journal.ts'
import type { HeadReference } from '../rules/references.ts'

export type JournalChoices = ReturnType<typeof journalChoices>

/**
 * Returns a function that reads a list once. If the list can't be read, the user is told, and the next call reads it again. A server that doesn't know the list
 * isn't asked again: the list is empty. `name`: as in "The ledgers".
 */
function readOnce<Row>(name: string, read: () => Promise<Row[]>) {
  let reading: Promise<Row[]> | undefined
  return () =>
    (reading ??= read().catch((error: Unanswered) => {
      ui.toast(`${name} could not be read`, 'error', error.message)
      if (error.isUnknown) return []
      reading = undefined
      throw error
    }))
}

/** Reads the employees. Where the server sends bare names, and several are the same, the phone numbers follow them. */
async function readEmployees() {
  const people = (await must('jvEmployees')).map(({ id, name }) => ({ id, emp_name: name, phone: '' }))
  if (sharedNames(people.map(({ emp_name }) => emp_name)).size === 0) return employeeChoices(people)
  const phones = new Map((await ask('getEmployees_master')).map(({ id, phone }) => [id, phone]))
  return employeeChoices(people.map(one => ({ ...one, phone: phones.get(one.id) ?? '' })))
}

/**
 * Returns functions that find ledgers for a journal's lines: `like` by a part of the name, `named` by the whole name. `named` and `ofLine` find nothing until
 * `load` has resolved.
 */
export function journalChoices() {
  let ledgers: (Ledger & { low: string })[] = []
  async function read() {
    ledgers = (await must('jvLedgers')).map(ledger => ({ ...ledger, low: `${ledger.name} ${ledger.group}`.toLowerCase() }))
    return ledgers
  }
  const load = readOnce('The ledgers', read)
  const renew = sparingly(read)
  const owned = {
    employee: readOnce('The employees', readEmployees),
    student: readOnce('The students', () => must('jvStudents')),
    party: () => ledgers.filter(({ src }) => src === 'party'),
  }
  load().catch(() => {}) // read again when a ledger is looked for
  return {
    load,
    areLoaded: () => ledgers.length > 0,
    /** Returns the ledgers that match the typed text, or a promise of them where the server must be asked: another PC may have entered one since. */
    like(typed: string) {
      const find = () => ledgersLike(ledgers, typed)
      if (ledgers.length === 0) return load().then(find)
      const found = find()
      return found.length > 0 ? found : renew().then(find)
    },
    /** Returns the ledger with exactly this name; undefined when there is none, or several. */
    named(typed: string) {
      const same = ledgers.filter(({ name }) => name.toLowerCase() === typed.trim().toLowerCase())
      return same.length === 1 ? same[0] : undefined
    },
    ofLine: ({ led_src, led_id }: SavedJournalLine) => ledgers.find(({ src, id }) => src === led_src && id === led_id),
    /** Returns all who can own a reference of this kind. */
    owners: async (kind: NonNullable<HeadReference['owner']>): Promise<readonly { id: number; name: string }[]> => owned[kind](),
  }
}
