// What the lines of a journal choose from: the ledgers, and the parties, employees and students that a reference belongs to.
import { ask } from '../../toolkit/page/ask.ts'
import type { Ledger, SavedJournalLine } from '../operations.ts'
import { ledgersLike } from '../rules/journal.ts'
import type { HeadReference } from '../rules/references.ts'

export type JournalChoices = ReturnType<typeof journalChoices>

/** Reads the ledgers that a journal's lines choose from. `named` and `ofLine` find nothing until `loaded` has resolved. */
export function journalChoices() {
  let ledgers: (Ledger & { low: string })[] = []
  const loaded = ask('jvLedgers').then(all => {
    ledgers = all.map(ledger => ({ ...ledger, low: `${ledger.name} ${ledger.group}`.toLowerCase() }))
  })
  const lists: { employee?: ReturnType<typeof ask<'jvEmployees'>>; student?: ReturnType<typeof ask<'jvStudents'>> } = {}
  const owned = {
    employee: () => (lists.employee ??= ask('jvEmployees')),
    student: () => (lists.student ??= ask('jvStudents')),
    party: () => ledgers.filter(({ src }) => src === 'party'),
  }
  return {
    loaded,
    areLoaded: () => ledgers.length > 0,
    /** Returns the ledgers that match the typed text, or a promise of them while they are being read. */
    like: (typed: string) => (ledgers.length > 0 ? ledgersLike(ledgers, typed) : loaded.then(() => ledgersLike(ledgers, typed))),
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
