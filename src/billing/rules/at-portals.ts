// The e-way bill and e-invoice that the tax portals keep for a document, even after it is changed or deleted here.
import { dateTimeText, instantOf } from '../../toolkit/rules/calendar.ts'
import type { Registered } from './sales-invoice.ts'

/** The portal cancels an e-way bill within a day after it was made. */
const DAY_MS = 86_400_000

/** `ewbTill`: until when the e-way bill is valid. It serves where a server doesn't say when the e-way bill was made. */
export type AtPortals = Pick<Registered, 'ewbNo' | 'ewbDate'> & { irn?: string; ewbTill?: string }

/** Returns the instant of a time that the portal writes: India's time, without a zone. Some servers keep its own form, "05/01/2027 10:30:00 AM". */
function portalTime(time: string) {
  const [, day, month, year, clock] = /^(\d\d)\/(\d\d)\/(\d{4})(.*)$/.exec(time) ?? []
  if (year) return new Date(`${year}/${month}/${day} ${clock || '00:00'} +0530`)
  return instantOf(/^[\d-]+[ T][\d:]+$/.test(time) ? `${time.replace(' ', 'T')}+05:30` : time)
}

/**
 * Returns the last time at which the portal cancels the e-way bill, as a text to put after "until". Undefined when it is too late, or without an e-way bill.
 */
export function cancelsUntil({ ewbNo, ewbDate, ewbTill = '' }: AtPortals, now: Date) {
  if (!ewbNo) return
  if (!ewbDate) return portalTime(ewbTill) > now ? 'a day after it was made' : undefined // every e-way bill is valid for a day or more
  const until = new Date(portalTime(ewbDate).getTime() + DAY_MS)
  return until > now ? dateTimeText(until) : undefined
}

/** Returns what the tax portals keep of a document, as a text: "e-way bill 181000000001 and e-invoice". Empty when there is nothing. */
export const heldAtPortals = ({ irn, ewbNo }: AtPortals) => [ewbNo && `e-way bill ${ewbNo}`, irn && 'e-invoice'].filter(Boolean).join(' and ')
