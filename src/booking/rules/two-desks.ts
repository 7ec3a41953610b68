// Joins the changes that two desks make to a booking at the same time. If both have changed the same, the one that saves last is asked.
import { dashedDay } from '../../toolkit/rules/calendar.ts'
import { roundQuantity, trimmedRupees } from '../../toolkit/rules/inr.ts'
import type { Booking } from '../operations.ts'
import { type Draft, type Guest, type Ordered, serverFactsOf, type Terms, termsOf } from './draft.ts'
import { guestsOf, time } from './words.ts'

type Term = Exclude<keyof Terms, 'facIds' | 'items'>
/** Fields that belong together, such as a room and its rate, and the text that tells the user about them. */
const together: [fields: Term[], says: (saved: Booking) => string][] = [
  [['roomId', 'rate'], ({ room_no, room_rate }) => `Room ${room_no} at ${trimmedRupees(room_rate)}`],
  [['cus'], ({ cus_name }) => `the guest ${cus_name}`],
  [['inDate'], ({ check_in }) => `check-in on ${dashedDay(check_in)}`],
  [['inTime'], ({ in_time }) => `check-in at ${time(in_time)}`],
  [['outDate'], ({ check_out }) => `check-out on ${dashedDay(check_out)}`],
  [['outTime'], ({ out_time }) => `check-out at ${time(out_time)}`],
  [['adults', 'children'], guestsOf],
  [['remarks'], ({ remarks }) => (remarks ? `the remarks “${remarks}”` : 'no remarks')],
]

/**
 * Joins the draft with what other PCs have changed in the booking since it was read. `saved`: the booking as the server has it now. `guest`: its customer's
 * record, if known. Returns the `joined` draft and two lists of texts. `theirs`: changes that were taken over. `against`: changes that were left out, because
 * this draft has changed the same.
 */
export function withOthers(draft: Draft, saved: Booking, guest?: Guest) {
  const now = termsOf(saved, guest)
  const { was = now, tried = was } = draft
  const joined: Draft = { ...draft, ...serverFactsOf(saved), was: now, tried: undefined }
  const theirs: string[] = []
  const against: string[] = []
  for (const [fields, says] of together) {
    const said = (terms: Terms) => JSON.stringify(fields.map(field => (field === 'cus' ? terms.cus?.id : terms[field])))
    // A save without an answer may have arrived: then the change is this PC's own.
    if ([was, tried, draft].some(terms => said(terms) === said(now))) continue
    if (said(draft) !== said(was)) against.push(says(saved))
    else {
      Object.assign(joined, Object.fromEntries(fields.map(field => [field, now[field]])))
      theirs.push(says(saved))
    }
  }
  const has = (id: number) => {
    const isOthers = [was, tried].every(({ facIds }) => facIds.includes(id) !== now.facIds.includes(id))
    return (isOthers ? now : draft).facIds.includes(id)
  }
  joined.facIds = [...new Set([...draft.facIds, ...now.facIds])].filter(has)
  joined.items = ordersWith(draft.items, { was: was.items, tried: tried.items, now: now.items })
  return { joined, theirs, against }
}

type Orders = readonly Ordered[]
/** The draft's orders, plus what others have ordered, removed or sent to the kitchen meanwhile. */
function ordersWith(items: Orders, { was, tried, now }: { was: Orders; tried: Orders; now: Orders }) {
  const qtyIn = (orders: Orders, id: number) => orders.find(({ prod_id }) => prod_id === id)?.qty ?? 0
  const idsOf = (...lists: Orders[]) => [...new Set(lists.flat().map(({ prod_id }) => prod_id))]
  const sent = idsOf(was, tried).filter(id => qtyIn(was, id) !== qtyIn(tried, id))
  const hasArrived = sent.every(id => Math.abs(qtyIn(now, id) - qtyIn(tried, id)) < Math.abs(qtyIn(now, id) - qtyIn(was, id)))
  const before = hasArrived ? tried : was
  const own = new Map(items.map(line => [line.prod_id, line]))
  for (const id of idsOf(now, before)) {
    const more = roundQuantity(qtyIn(now, id) - qtyIn(before, id))
    const there = now.find(({ prod_id }) => prod_id === id)
    const line = own.get(id) ?? (more === 0 ? undefined : there)
    if (line) own.set(id, { ...line, qty: roundQuantity(Math.max(qtyIn(items, id) + more, 0)), kot_qty: there?.kot_qty ?? 0 })
  }
  return [...own.values()].filter(({ qty }) => qty > 0)
}
