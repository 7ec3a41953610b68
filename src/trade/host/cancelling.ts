// Refuses to cancel a bill while its ledgers lack something of its payment. Cancelling gives back what the bill's accounts say, and nobody could tell
// afterwards what was missing.
import type { Page } from '../../shell/windows.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'

/**
 * Returns a function that cancels a document with `cancel`. While part of the document's payment isn't in the ledgers, the function throws a `Refusal` instead.
 * `kind`: the kind of document, such as "sale".
 */
export const cancelling =
  <Asked extends { invoiceId: number }, Answer>(kind: string, unfinished: Unfinished, cancel: (asked: Asked, from: Page) => Answer) =>
  (asked: Asked, from: Page) => {
    if (!asked.invoiceId) throw new Refusal('Invalid invoice')
    const record = unfinished.of(kind, asked.invoiceId)
    const isOpen = record?.unanswered().some(({ says }) => says) || [...(record?.owed() ?? [])].some(([sum, by]) => /^(head|block) /.test(sum) && by !== 0)
    if (isOpen) throw new Refusal('Its payment isn’t in all ledgers yet. "Not finished yet" completes it; then it can be cancelled.')
    return cancel(asked, from)
  }
