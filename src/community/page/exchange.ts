// What the company shares with others, as far as it has been read. The panel on Home and the page of its own draw it, each in its own words.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import type { DirectoryEntry, Inbox, Partners, SentBill } from '../operations.ts'
import { type FeedEntry, feedOf } from '../rules/feed.ts'

/** What could not be read stays as it was; nothing yet is not the same as an empty list. */
interface Known {
  partners?: Partners
  bills?: FeedEntry[]
  found?: DirectoryEntry[]
}
/** Gets the server's words, where it has some. */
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

export function openExchange() {
  const known: Known = {}
  let received: Inbox | undefined
  let sent: SentBill[] | undefined

  /** Does something there. Answers whether it was done; the user knows why not. */
  async function done(work: () => Promise<Accepted>, otherwise = 'Failed') {
    const { success, message } = await ui.busy('One moment…', work)
    if (!success) void ui.toast(message || otherwise, 'error')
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
    async readPartners(failed: Failed) {
      known.partners = (await told(must('communityPartners'), failed)) ?? known.partners
    },
    async readBills(failed: { inbox: Failed; outbox: Failed }) {
      const [inbox, outbox] = await Promise.all([told(must('communityInbox'), failed.inbox), told(must('communityOutbox'), failed.outbox)])
      received = inbox ?? received
      sent = outbox ?? sent
      if (received || sent) known.bills = feedOf(received ?? { data: [], recent: [], updates: [] }, sent ?? [])
    },
    /** Of several searches only the newest counts. */
    search: keep,

    answer: (partner_id: number, action: 'accept' | 'reject') => done(() => ask('communityRespond', { partner_id, action })),
    request: (code: string) => done(() => ask('communityRequest', code)),
    revoke: (partner_id: number) => done(() => ask('communityRevoke', partner_id)),
    setOptIn: (isOn: 0 | 1, otherwise?: string) => done(() => ask('communitySetOptIn', isOn), otherwise),
  }
}
