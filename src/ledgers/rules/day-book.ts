// The day book: which rows a filter lets through, and which of them are shown as one entry.
import type { ReportDocument } from '../../print/rules/report-document.ts'
import { type Day, dateTimeText, formatDisplayDate, looksLikeDay } from '../../toolkit/rules/calendar.ts'
import { roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import { records } from '../../toolkit/rules/records.ts'
import type { DayBookRow } from '../operations.ts'
import { dayOf as dayOfEntry } from './entries.ts'

export interface DayBookFilter {
  from: Day
  to: Day
  /** "ALL", or a type as the server writes it. */
  type: string
  /** "ALL", or the id of the user who has entered the row. */
  user: string
  search: string
}

/** What the list shows in one row: a single row of the reply, or all rows of one receipt, payment or settlement. */
export interface DayBookEntry {
  date: Day
  type: string
  sub: string
  ref: string
  name: string
  narration: string
  /** The id of the record. */
  pass: number
  /** The id that rows of the same payment share. 0: the row has none. */
  group: number
  /** True for a payment over several documents. */
  isWhole: boolean
  /** How many rows of the reply are in the entry. */
  count: number
  debit: number
  credit: number
  /** Money received is above 0, money paid below. Null where the entry has no such part. */
  cash: number | null
  bank: number | null
  due: number | null
  /** The later payment behind the row that shows a whole document. */
  pays?: DayBookRow['pays']
  /** Those of its rows that show a whole document. */
  whole?: DayBookRow[]
}

const all = 'ALL'
/** Returns the day that the row's date begins with, whatever time follows. Dates in another form, as "9 Aug 2026", are read as in ledgers. */
function dayOf({ date }: DayBookRow): Day {
  const begins = date.slice(0, 10)
  if (looksLikeDay(begins)) return begins
  const day = dayOfEntry({ date })
  return looksLikeDay(day) ? day : ''
}
/** Returns the number of the bill or voucher. Some servers send 0 where there is none. */
const numberOf = ({ ref_no }: DayBookRow) => (ref_no === '0' ? '' : (ref_no ?? ''))

/** True when the filter lets a row through. `text` is compared as typed, also with its blanks. */
function passes(row: DayBookRow, { from, to, type, user }: DayBookFilter, text: string) {
  const day = dayOf(row)
  return (
    (!from || day >= from) &&
    (!to || day <= to) &&
    (type === all || row.txn_type === type || row.pays?.called === type) &&
    (user === all || String(row.created_usr ?? '') === user) &&
    (!text || [row.name, row.narration, numberOf(row)].some(value => value?.toLowerCase().includes(text)))
  )
}

const partsOf = { cash: 'cash_amt', bank: 'bank_amt', due: 'credit_amt' } as const
const parts = Object.keys(partsOf) as (keyof typeof partsOf)[]

/** 1: money came in (the credit side is larger). -1: money went out. */
const direction = ({ debit, credit }: DayBookRow) => Math.sign(credit - debit)

const headOf = (row: DayBookRow) => ({
  type: row.txn_type,
  sub: row.sub_type ?? '',
  ref: numberOf(row),
  name: row.name ?? '',
  narration: row.narration ?? '',
  pass: row.pass_id ?? 0,
  isWhole: row.full_set === 1,
  pays: row.pays,
})

const ofPurchase: string[] = [records.purchase.called, records.purchase.later.called]

/** Returns the entries of the day book that the filter lets through. All rows of one receipt, payment or settlement become one entry with their sums. */
export function dayBookEntries(rows: readonly DayBookRow[], filter: DayBookFilter): DayBookEntry[] {
  const text = filter.search.toLowerCase()
  const groups = new Map<string, DayBookEntry>()
  const entries: DayBookEntry[] = []
  for (const sent of rows) {
    const row = { ...sent, ...sent.shown }
    if (!passes(row, filter, text)) continue
    const group = row.group_id ?? 0
    const day = dayOf(row)
    let entry = group ? groups.get(String(group)) : undefined
    if (!entry) {
      entry = { ...headOf(row), date: day, group, count: 0, debit: 0, credit: 0, cash: null, bank: null, due: null }
      entries.push(entry)
      if (group) groups.set(String(group), entry)
    }
    entry.count++
    entry.debit = roundMoney(entry.debit + row.debit)
    entry.credit = roundMoney(entry.credit + row.credit)
    if (row.document) (entry.whole ??= []).push(row)
    for (const part of parts) {
      const amount = row[partsOf[part]]
      if (amount !== null && amount !== undefined) entry[part] = roundMoney((entry[part] ?? 0) + direction(row) * amount)
    }
    // An advance that was left over from paying a purchase is shown in one entry with the purchase or its later payment, and opens that.
    if (ofPurchase.includes(row.txn_type) && entry.type === records.advancePaid.called) Object.assign(entry, headOf(row))
    if (day && (!entry.date || day < entry.date)) entry.date = day
  }
  return entries
}

/** Returns the total of all entries on the debit or the credit side. A document that several entries show with its whole amount is added only one time. */
export function bookTotal(entries: readonly DayBookEntry[], side: 'debit' | 'credit') {
  const counted = new Set<string>()
  const amounts = entries.map(({ whole, [side]: amount }) => {
    if (!whole) return amount
    const fresh = whole.filter(({ document }) => !counted.has(document!) && counted.add(document!))
    return sumOf(fresh.map(row => row[side]))
  })
  return sumOf(amounts)
}

/** "SALES_RETURN" → "SALES RETURN" */
export const typeName = (type: string) => type.replaceAll('_', ' ')
/** "Asha Traders — for July"; "-" when neither name nor narration is there. */
export const partyText = ({ name, narration }: DayBookEntry) => [name, narration].filter(Boolean).join(' — ') || '-'

/** Returns the day book as a `document` for print, PDF and Excel, and its file's `name`. */
export function dayBookDocument(entries: readonly DayBookEntry[], { from, to }: DayBookFilter, now: Date): { document: ReportDocument; name: string } {
  const right = (head: string) => ({ head, align: 'right' as const })
  const plain = (amount: number) => ({ text: amount, format: 'lakhs' as const })
  const signed = (amount: number) => ({ text: amount, format: 'signed' as const, bad: amount < 0, good: amount > 0 })
  const sum = (name: keyof typeof partsOf) => roundMoney(entries.reduce((total, entry) => total + (entry[name] ?? 0), 0))
  const days = from && to ? `${formatDisplayDate(from)} to ${formatDisplayDate(to)}` : 'All Dates'
  return {
    name: `Day_Book_${from || 'all'}_to_${to || 'all'}`,
    document: {
      title: 'Day Book',
      below: [`${days} \u00a0|\u00a0 Generated On: ${dateTimeText(now)}`],
      columns: [{ head: 'DATE' }, { head: 'TYPE' }, { head: 'REFERENCE' }, { head: 'PARTY' }, ...['DEBIT', 'CREDIT', 'CASH', 'BANK', 'DUE'].map(right)],
      rows: [
        ...entries.map(entry => ({
          cells: [
            { text: formatDisplayDate(entry.date), ...(entry.group ? { second: `GRP #${entry.group}` } : { day: entry.date }) },
            `${typeName(entry.type)}${entry.group ? ` (${entry.count})` : ''}`,
            entry.ref || '-',
            partyText(entry),
            entry.debit > 0 ? plain(entry.debit) : '-',
            entry.credit > 0 ? plain(entry.credit) : '-',
            ...parts.map(part => (entry[part] ? signed(entry[part]) : '-')),
          ],
        })),
        {
          kind: 'total' as const,
          cells: [{ text: 'Total', span: 4 }, plain(bookTotal(entries, 'debit')), plain(bookTotal(entries, 'credit')), ...parts.map(part => signed(sum(part)))],
        },
      ],
    },
  }
}
