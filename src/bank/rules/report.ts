// Compares the books with the bank's statement on a day. Page, workbook and paper show this report.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import type { Entry } from './entries.ts'
import { matchProgress } from './matching.ts'
import { closingBalance } from './statement.ts'
import { type Allocation, type Side, type StatementLine, type Store, stateOf } from './store.ts'

export interface BankBalance {
  id: number
  org_bank_name: string
  amount: number
}
export interface Period {
  from: Day
  to: Day
}

export interface Reconciled {
  bankDate: Day
  voucherDate: Day
  particulars: string
  narration: string
  ref: string
  side: Side
  bankAmount: number | null
  bookAmount: number
  matched: number
  /** True when both the bank's line and the entry are wholly matched. */
  isWhole: boolean
  mode: 'Auto' | 'Auto Match' | 'Manual' | 'Earlier'
}
/** How much of an entry or a bank line is matched, and how much is open. */
export interface Open {
  matched: number
  pending: number
}
export interface Report {
  period: Period
  balances: BankBalance[]
  /** What was matched in the period, by the bank's date or the voucher's. */
  reconciled: Reconciled[]
  /** Entries of the books that the bank doesn't show by the last day. */
  inBooks: (Open & { entry: Entry })[]
  /** Lines of the bank up to that day that the books don't have yet. */
  inBank: (Open & { line: StatementLine })[]
  /** The bank's balance on the last day; null when no statement says it. */
  closing: number | null
  hasStatement: boolean
  /** The day on which the uploaded statements begin, and how many of `inBooks` are older. Missing when none is. */
  older?: { begins: Day; count: number }
  /** True when the server sends no dates for the entries. */
  hasNoDates: boolean
  /** True when deposits are among the entries; not every server lists them. */
  listsDeposits: boolean
}

const modes = { auto: 'Auto', suggest: 'Auto Match', manual: 'Manual' } as const
const dateOf = ({ bankDate, createdAt }: Allocation) => bankDate || createdAt.slice(0, 10)
const dayOf = ({ date }: Entry) => date?.slice(0, 10) ?? ''
const by =
  <T>(date: (one: T) => string) =>
  (one: T, other: T) =>
    date(one) < date(other) ? -1 : date(one) > date(other) ? 1 : 0

function allocationsBy({ allocations }: Store, field: 'key' | 'lineId') {
  const found = new Map<string, Allocation[]>()
  for (const allocation of allocations) {
    const others = found.get(allocation[field])
    if (others) others.push(allocation)
    else found.set(allocation[field], [allocation])
  }
  return found
}

/** Returns the store with what its matches say of their lines and entries, which add-ons may have left out. */
function withCopies(store: Store, entries: readonly Entry[]): Store {
  const known = new Map(entries.map(entry => [entry.key, entry]))
  const whole = (match: Allocation): Allocation => {
    const { label = '', amount = match.amount } = known.get(match.key) ?? {}
    return Object.assign({ label, sysAmount: amount, lineAmount: match.amount }, match)
  }
  return { ...store, allocations: store.allocations.map(whole) }
}

/**
 * Returns the reconciliation of a period. `given`: the bank's lines, and what they are matched with. `entries`: all entries of the books up to the last day.
 * `listsDeposits`: false when the server leaves out fixed deposits and the like.
 */
export function reportOf(given: Store, entries: readonly Entry[], balances: BankBalance[], period: Period, listsDeposits = true): Report {
  const { from, to } = period
  const store = withCopies(given, entries)
  const isIn = (day: string) => day !== '' && from <= day && day <= to
  const booked = entries.filter(entry => entry.amount > 0 && dayOf(entry) <= to)
  const now = matchProgress(store, booked)
  const ofKey = allocationsBy(store, 'key')
  const ofLine = allocationsBy(store, 'lineId')
  const lines = new Map(store.lines.map(line => [line.id, line]))

  const inBooks = booked.flatMap(entry => {
    const allocations = ofKey.get(entry.key) ?? []
    const given = (isLate: boolean) => sumOf(allocations.filter(allocation => dateOf(allocation) > to === isLate).map(now.countedAmount))
    const counted = entry.bucket === 'matched' ? entry.amount - given(true) : given(false)
    const matched = roundMoney(Math.min(Math.max(counted, 0), entry.amount))
    const pending = roundMoney(entry.amount - matched)
    return pending > 0 ? [{ entry, matched, pending }] : []
  })
  const inBank = store.lines.flatMap(line => {
    if (line.date > to) return []
    const matched = sumOf((ofLine.get(line.id) ?? []).map(now.countedAmount))
    const pending = roundMoney(line.amount - matched)
    return pending > 0 ? [{ line, matched, pending }] : []
  })

  const { countedAmount } = matchProgress(store, entries) // a voucher of a later day is matched all the same
  const isWhole = ({ lineId, lineAmount, key, sysAmount }: Allocation) =>
    stateOf(lines.get(lineId)?.amount ?? lineAmount, sumOf((ofLine.get(lineId) ?? []).map(countedAmount))) === 'matched' &&
    stateOf(sysAmount, sumOf((ofKey.get(key) ?? []).map(countedAmount))) === 'matched'
  const begins = store.lines.flatMap(({ date }) => date || []).sort()[0]
  const older = begins ? inBooks.filter(({ entry }) => entry.date && dayOf(entry) < begins).length : 0
  const reconciled = store.allocations.flatMap((allocation): Reconciled[] => {
    const voucherDate = (allocation.sysDate || now.entryByKey(allocation.key)?.date || '').slice(0, 10)
    if (!isIn(dateOf(allocation)) && !isIn(voucherDate)) return []
    const line = lines.get(allocation.lineId)
    return [
      {
        bankDate: dateOf(allocation),
        voucherDate,
        particulars: allocation.label,
        narration: line?.desc ?? allocation.lineDesc,
        ref: line?.ref ?? allocation.ref,
        side: line?.type ?? allocation.lineType ?? allocation.dir,
        bankAmount: line?.amount ?? allocation.lineAmount,
        bookAmount: allocation.sysAmount,
        matched: allocation.amount,
        isWhole: isWhole(allocation),
        mode: modes[allocation.source] ?? 'Manual', // an add-on may have left it out
      },
    ]
  })
  const earlier = booked.flatMap((entry): Reconciled[] => {
    const voucherDate = dayOf(entry)
    if (entry.bucket !== 'matched' || ofKey.has(entry.key) || (voucherDate && !isIn(voucherDate))) return []
    const { label, ref, dir, amount } = entry
    return [
      {
        bankDate: '',
        voucherDate,
        particulars: label,
        narration: '',
        ref,
        side: dir,
        bankAmount: null,
        bookAmount: amount,
        matched: amount,
        isWhole: true,
        mode: 'Earlier',
      },
    ]
  })

  return {
    period,
    balances,
    reconciled: [...reconciled, ...earlier].sort(by(({ bankDate, voucherDate }) => bankDate || voucherDate)),
    inBooks: inBooks.sort(by(({ entry }) => dayOf(entry))),
    inBank: inBank.sort(by(({ line }) => line.date)),
    closing: closingBalance(store.lines, to),
    hasStatement: store.lines.length > 0,
    ...(begins && older > 0 && { older: { begins, count: older } }),
    hasNoDates: booked.length > 0 && booked.every(({ date }) => !date),
    listsDeposits,
  }
}

export interface Summary {
  bankName: string
  /** The balance in the books. */
  books: number
  /** Deposits and payments that only the books have. */
  notCredited: number
  notDebited: number
  /** Deposits and payments that only the bank has. */
  credits: number
  debits: number
  /** The bank's balance as it follows from these sums. */
  bank: number
  /** The balance that the bank's statement says; null when it says none. */
  closing: number | null
  difference: number | null
}

/**
 * Returns the sums that lead from the balance in the books to the bank's balance. `bankId`: the bank account whose balance in the books is taken, or null for
 * all accounts. All other sums are of all accounts, because entries don't say which account they belong to.
 */
export function summaryOf({ balances, inBooks, inBank, closing }: Report, bankId: number | null): Summary {
  const chosen = balances.filter(({ id }) => bankId === null || id === bankId)
  const books = sumOf(chosen.map(({ amount }) => amount))
  const ofBooks = (side: Side) => sumOf(inBooks.flatMap(({ entry, pending }) => (entry.dir === side ? pending : [])))
  const ofBank = (side: Side) => sumOf(inBank.flatMap(({ line, pending }) => (line.type === side ? pending : [])))
  const [notCredited, notDebited, credits, debits] = [ofBooks('CR'), ofBooks('DR'), ofBank('CR'), ofBank('DR')]
  const bank = roundMoney(books - notCredited + notDebited + credits - debits)
  return {
    bankName: bankId === null ? 'All Bank Accounts' : (chosen[0]?.org_bank_name ?? ''),
    books,
    notCredited,
    notDebited,
    credits,
    debits,
    bank,
    closing,
    difference: closing === null ? null : roundMoney(closing - bank),
  }
}
