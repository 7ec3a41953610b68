// Cancelling a bill whose save isn't over. The ledgers give back what its accounts say: where these got no answer, or the ledgers don't follow them yet,
// nobody could tell afterwards what is missing there.
import type { Page } from '../../shell/windows.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'

export const cancelling =
  <Asked extends { invoiceId: number }, Answer>(kind: string, unfinished: Unfinished, cancel: (asked: Asked, from: Page) => Answer) =>
  (asked: Asked, from: Page) => {
    const record = unfinished.of(kind, asked.invoiceId)
    const isOpen = record?.unanswered().some(({ says }) => says) || [...(record?.owed() ?? [])].some(([sum, by]) => /^(head|block) /.test(sum) && by !== 0)
    if (isOpen) throw new Refusal('Its payment isn’t in all ledgers yet. "Not finished yet" completes it; then it can be cancelled.')
    return cancel(asked, from)
  }
