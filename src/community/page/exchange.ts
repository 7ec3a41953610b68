// Reads what the company shares with others, for the panel on Home, and sends the decisions of its users, also for the page Community.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import type { DirectoryEntry, Inbox, Partners, SentBill } from '../operations.ts'
import { type FeedEntry, feedOf } from '../rules/feed.ts'

/** What was read last. Undefined: never read, which is something else than an empty list. */
interface Known {
  partners?: Partners
  bills?: FeedEntry[]
  found?: DirectoryEntry[]
}
/** Runs when a list can't be read, with the server's message or ''. */
type Failed = (message: string) => unknown

const told = async <T>(reading: Promise<T>, failed: Failed) => {
  try {
    return await reading
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    failed(error.message)
    return undefined
  }
}

/** Shows a note of the panel or of the inbox. Theirs stay a little longer than those of the page Community. */
export const note = (text: string, icon: 'success' | 'info' | 'error') => ui.toast(text, icon, '', 2600)

/**
 * Returns functions that read what the company shares with others into `known`: `readPartners`, `readBills` and `search`. What was never read is undefined.
 * `answer`, `request`, `revoke` and `setOptIn` send the user's decisions. They return whether that succeeded, and show the user a failure by `tell`.
 */
export function openExchange(tell: typeof note = ui.toast) {
  const known: Known = {}
  let received: Inbox | undefined
  let sent: SentBill[] | undefined

  /** Sends a request and returns whether it succeeded. If not, the user is shown why. */
  async function done(work: () => Promise<Accepted>, otherwise = 'Failed') {
    const { success, message } = await ui.busy('One moment…', work)
    if (!success) void tell(message || otherwise, 'error')
    return success
  }

  const keep = latest(
    (search: string, failed: Failed) => told(must('communityDirectory', search.trim()), failed),
    found => {
      if (found) known.found = found
    },
  )

  return {
    known,
    done,
    /** Reads the partners into `known`. */
    async readPartners(failed: Failed) {
      known.partners = (await told(must('communityPartners'), failed)) ?? known.partners
    },
    /** Reads the bills into `known`. */
    async readBills(failed: { inbox: Failed; outbox: Failed }) {
      const [inbox, outbox] = await Promise.all([told(must('communityInbox'), failed.inbox), told(must('communityOutbox'), failed.outbox)])
      received = inbox ?? received
      sent = outbox ?? sent
      if (received || sent) known.bills = feedOf(received ?? { data: [], recent: [], updates: [] }, sent ?? [])
    },
    /** Reads the companies that a text finds into `known.found`. Of several searches only the newest counts. */
    search: keep,

    answer: (partner_id: number, action: 'accept' | 'reject') => done(() => ask('communityRespond', { partner_id, action })),
    request: (code: string) => done(() => ask('communityRequest', code)),
    revoke: (partner_id: number) => done(() => ask('communityRevoke', partner_id)),
    setOptIn: (isOn: 0 | 1, otherwise?: string) => done(() => ask('communitySetOptIn', isOn), otherwise),
  }
}
