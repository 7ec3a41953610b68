// What the tax portals hold of a document. They go on holding it, whatever becomes of the document here.
import { dateTimeText, instantOf } from '../../toolkit/rules/calendar.ts'
import type { Registered } from './sales-invoice.ts'

/** For so long the portal cancels an e-way bill. */
const DAY_MS = 86_400_000

/** `ewbTill`: how long the e-way bill holds, where not every server says when it was made. */
export type Held = Pick<Registered, 'ewbNo' | 'ewbDate'> & { irn?: string; ewbTill?: string }

/** The portal writes India's time without a zone. */
const portalTime = (time: string) => instantOf(/^[\d-]+[ T][\d:]+$/.test(time) ? `${time.replace(' ', 'T')}+05:30` : time)

/** Until when the e-way bill can be cancelled; nothing when it can't. */
export function cancelsUntil({ ewbNo, ewbDate, ewbTill = '' }: Held, now: Date) {
  if (!ewbNo) return
  if (!ewbDate) return portalTime(ewbTill) > now ? 'a day after it was made' : undefined // none holds for less than a day
  const until = new Date(portalTime(ewbDate).getTime() + DAY_MS)
  return until > now ? dateTimeText(until) : undefined
}

/** "e-way bill 181000000001 and e-invoice"; empty when they hold nothing. */
export const heldAtPortals = ({ irn, ewbNo }: Held) => [ewbNo && `e-way bill ${ewbNo}`, irn && 'e-invoice'].filter(Boolean).join(' and ')
