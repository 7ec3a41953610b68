// What the tax portals hold of a document. They go on holding it, whatever becomes of the document here.
import { dateTimeText, instantOf } from '../../toolkit/rules/calendar.ts'
import type { Registered } from './sales-invoice.ts'

/** For so long the portal cancels an e-way bill. */
const DAY_MS = 86_400_000

export type Held = Pick<Registered, 'ewbNo' | 'ewbDate'> & { irn?: string }

/** Until when the e-way bill can be cancelled; nothing when it can't. */
export function cancelsUntil({ ewbNo, ewbDate }: Held, now: Date) {
  if (!ewbNo) return
  // The portal writes India's time without a zone.
  const until = new Date(instantOf(/^[\d-]+[ T][\d:]+$/.test(ewbDate) ? `${ewbDate.replace(' ', 'T')}+05:30` : ewbDate).getTime() + DAY_MS)
  return until > now ? dateTimeText(until) : undefined
}

/** "e-way bill 181000000001 and e-invoice"; empty when they hold nothing. */
export const heldAtPortals = ({ irn, ewbNo }: Held) => [ewbNo && `e-way bill ${ewbNo}`, irn && 'e-invoice'].filter(Boolean).join(' and ')
