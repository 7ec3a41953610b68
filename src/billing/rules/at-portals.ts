// What the tax portals hold of a bill. They go on holding it, whatever becomes of the bill here.
import { dateTimeText, instantOf } from '../../toolkit/rules/calendar.ts'
import type { Registered } from './sales-invoice.ts'

/** For so long the portal cancels an e-way bill. */
const DAY_MS = 86_400_000

export type Held = Pick<Registered, 'irn' | 'ewbNo' | 'ewbDate' | 'ewbPdfUrl'>

/** Until when the e-way bill can be cancelled from the bill's page; nothing when it can't. */
export function cancelsUntil({ ewbNo, ewbDate, ewbPdfUrl }: Held, now: Date) {
  if (!ewbNo || !ewbPdfUrl) return
  // The portal writes India's time without a zone.
  const until = new Date(instantOf(/^[\d-]+[ T][\d:]+$/.test(ewbDate) ? `${ewbDate.replace(' ', 'T')}+05:30` : ewbDate).getTime() + DAY_MS)
  return until > now ? dateTimeText(until) : undefined
}

/** "e-way bill 181000000001 and e-invoice"; empty when they hold nothing. */
export const heldAtPortals = ({ irn, ewbNo }: Held) => [ewbNo && `e-way bill ${ewbNo}`, irn && 'e-invoice'].filter(Boolean).join(' and ')
