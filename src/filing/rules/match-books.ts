// Matches the invoices that suppliers have reported with the purchases in the books: by number, then by its digits, then by amounts and day. An entry goes with
// one invoice at most; the earlier invoice of the statement wins.
import type { GstInputRow } from '../../gst/rules/excel-report.ts'
import { type Day, indiaDay, isDay, slashedDay, today } from '../../toolkit/rules/calendar.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { groupsOf } from '../../toolkit/rules/groups.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { Gstr2bDocRow } from './gstr2b.ts'

/** The results of a match, in the order of the list: those that need a look come first. */
export const matchStates = {
  mismatch: 'Amount differs',
  only2b: 'Not in Nivra',
  onlyBooks: 'Not in GSTR-2B',
  amount: 'Same amount, no. differs',
  fuzzy: 'Invoice no. differs',
  matched: 'Matched',
}
export type MatchState = keyof typeof matchStates

export interface Gstr2bMatchRow {
  gstin: string
  name: string
  /** The invoice's numbers in the statement and in the books; empty where it is missing. */
  no2b: string
  noBooks: string
  /** "24-08-2026" */
  date: string
  tx2b: number
  txBooks: number
  tax2b: number
  taxBooks: number
  diff: number
  status: MatchState
}

/** How many days an invoice and its entry may be apart when only their amounts agree. */
const closeDays = 15

/** Returns the day in a text of the portal: "24-08-2026" → "2026-08-24". Empty for a text without a day, and for no text. */
export function isoFromAny(written: string | null | undefined): Day {
  const text = (written ?? '').trim()
  if (/T.*Z$/.test(text)) return indiaDay(text) ?? ''
  if (isDay(text.slice(0, 10))) return text.slice(0, 10)
  const [, day, month, year] = /^(\d\d)[-/](\d\d)[-/](\d{4})/.exec(text) ?? []
  if (year) return `${year}-${month}-${day}`
  const instant = new Date(text)
  return Number.isNaN(instant.getTime()) ? '' : today(instant)
}

/** "inv/042" is INV042. */
const plain = (number: string) => number.toUpperCase().replace(/[^A-Z0-9]/g, '')
/** "INV-043" and 0043 are 43; nothing, when there is no digit. */
const digits = (number: string) => number.replace(/\D/g, '').replace(/^0+(?=\d)/, '')
const isClose = (one: number, other: number) => Math.abs(roundMoney(one - other)) <= 1
const dayNumber = (day: Day) => Date.parse(day) / 86_400_000

interface Side {
  gstin: string
  taxable: number
  tax: number
  day: Day
}
interface Entry extends Side {
  name: string
  number: string
  isPurchase: boolean
  isTaken: boolean
}

/** Returns the purchases and expenses by supplier and number. A bill of several lines, or entered twice, is one entry. */
function entriesOf(rows: readonly GstInputRow[]) {
  const bills = rows.filter(({ gst_num, inv_num, type }) => hasGst(gst_num) && inv_num && inv_num !== '0' && (type === 'Purchase' || type === 'Expense'))
  const gstinOf = (row: GstInputRow) => row.gst_num.trim().toUpperCase()
  const keyOf = (row: GstInputRow) => (row.type === 'Purchase' ? `${gstinOf(row)}|${plain(row.inv_num)}` : `${gstinOf(row)}|EXPENSE|${row.inv_num}`)
  const entries = new Map<string, Entry>()
  for (const [key, own] of groupsOf(bills, keyOf)) {
    const [first] = own
    const isPurchase = first.type === 'Purchase'
    entries.set(key, {
      gstin: gstinOf(first),
      name: first.cus_name,
      number: isPurchase ? first.inv_num : `Expense #${first.inv_num}`,
      day: isoFromAny(first.inv_date),
      isPurchase,
      isTaken: false,
      taxable: roundMoney(own.reduce((sum, { taxable }) => sum + taxable, 0)),
      tax: roundMoney(own.reduce((sum, { igst, cgst, sgst }) => sum + igst + cgst + sgst, 0)),
    })
  }
  return entries
}

/**
 * Returns the function that takes the entry with a document's amounts and the nearest day. Entries are kept by their whole rupees and by day, so that few are
 * compared.
 */
function byAmount(entries: readonly Entry[]) {
  const keyOf = (gstin: string, taxable: number, tax: number) => `${gstin}|${taxable}|${tax}`
  const places = new Map(entries.map((entry, place) => [entry, place]))
  const alike = new Map(
    [...groupsOf(entries, ({ gstin, taxable, tax }) => keyOf(gstin, Math.floor(taxable), Math.floor(tax)))].map(([key, own]) => [
      key,
      new Map([...groupsOf(own, ({ day }) => dayNumber(day))].map(([day, those]) => [day, new Set(those)])),
    ]),
  )
  const near = [-1, 0, 1]
  return (document: Side) => {
    const day = dayNumber(document.day)
    const [taxable, tax] = [Math.floor(document.taxable), Math.floor(document.tax)]
    const days = near.flatMap(more => near.flatMap(most => alike.get(keyOf(document.gstin, taxable + more, tax + most)) ?? []))
    if (days.length === 0 || Number.isNaN(day)) return
    for (let gap = 0; gap <= closeDays; gap++) {
      let best: { entry: Entry; from: Set<Entry> } | undefined
      for (const own of days)
        for (const from of gap === 0 ? [own.get(day)] : [own.get(day - gap), own.get(day + gap)])
          for (const entry of from ?? []) {
            if (!isClose(entry.taxable, document.taxable) || !isClose(entry.tax, document.tax)) continue
            if (!best || places.get(entry)! < places.get(best.entry)!) best = { entry, from: from! }
            break // the first of a day comes first in the books
          }
      best?.from.delete(best.entry)
      if (best) return best.entry
    }
  }
}

/** Returns the result for each document, in their order, and in `left` the entries without a document. */
function pair(documents: readonly Gstr2bDocRow[], inputs: readonly GstInputRow[]) {
  const entries = entriesOf(inputs)
  const all = [...entries.values()]
  const byDigits = new Map<string, Entry>()
  for (const entry of all) {
    const key = `${entry.gstin}|${digits(entry.number)}`
    if (entry.isPurchase && !byDigits.has(key)) byDigits.set(key, entry)
  }
  const sides = documents.map(({ gstin, docDate, txval, igst, cgst, sgst }): Side => {
    return { gstin: gstin.trim().toUpperCase(), taxable: txval, tax: roundMoney(igst + cgst + sgst), day: isoFromAny(docDate) }
  })
  const taken = new Map<number, { entry: Entry; by: 'matched' | 'fuzzy' | 'amount' }>()
  const pass = (by: 'matched' | 'fuzzy' | 'amount', find: (side: Side, document: Gstr2bDocRow) => Entry | undefined) => {
    for (const [place, side] of sides.entries()) {
      const entry = taken.has(place) ? undefined : find(side, documents[place]!)
      if (!entry || entry.isTaken) continue
      entry.isTaken = true
      taken.set(place, { entry, by })
    }
  }
  pass('matched', ({ gstin }, { docNo }) => entries.get(`${gstin}|${plain(docNo)}`))
  pass('fuzzy', ({ gstin }, { docNo }) => (digits(docNo) ? byDigits.get(`${gstin}|${digits(docNo)}`) : undefined))
  pass('amount', byAmount(all.filter(({ isTaken }) => !isTaken)))

  const rows = documents.map(({ name, docNo, docDate }, place): Gstr2bMatchRow => {
    const { gstin, taxable, tax } = sides[place]!
    const { entry, by } = taken.get(place) ?? {}
    const agrees = entry && isClose(entry.taxable, taxable) && isClose(entry.tax, tax)
    return {
      gstin,
      name,
      no2b: docNo,
      noBooks: entry?.number ?? '',
      date: docDate,
      tx2b: taxable,
      txBooks: entry?.taxable ?? 0,
      tax2b: tax,
      taxBooks: entry?.tax ?? 0,
      diff: roundMoney(tax - (entry?.tax ?? 0)),
      status: by === undefined ? 'only2b' : agrees ? by : 'mismatch',
    }
  })
  return { rows, left: all.filter(({ isTaken }) => !isTaken) }
}

/** True when a document of a GSTR-2B is dated before `day`; false when it has no date. */
export const isBefore = ({ docDate }: Gstr2bDocRow, day: Day) => {
  const own = isoFromAny(docDate)
  return own !== '' && own < day
}

/**
 * Compares the documents of a GSTR-2B with the purchases in the books (`inputs`). Returns a row with the result for each document. Purchases of `month`
 * ("2026-08") that no supplier has reported have rows, too. `older.inputs`: the purchases of the year before, for documents dated before `older.until`.
 */
export function matchBooks(
  documents: readonly Gstr2bDocRow[],
  inputs: readonly GstInputRow[],
  month: string,
  older?: { until: Day; inputs: readonly GstInputRow[] },
): Gstr2bMatchRow[] {
  const found = new Map<Gstr2bDocRow, Gstr2bMatchRow>()
  const take = (some: readonly Gstr2bDocRow[], { rows }: ReturnType<typeof pair>, all = true) => {
    for (const [place, document] of some.entries()) if (all || rows[place]!.status !== 'only2b') found.set(document, rows[place]!)
  }
  if (older) {
    const late = documents.filter(document => isBefore(document, older.until))
    const [there, here] = [older.inputs, inputs].map(books => pair(late, books).rows.map(({ status }) => status === 'matched')) as [boolean[], boolean[]]
    // Numbers begin again each year, so the old books come first. An invoice that only the new books have, with its number and amounts, was entered late.
    const first = late.filter((_document, place) => there[place] || !here[place])
    take(first, pair(first, older.inputs), false)
  }
  const others = documents.filter(document => !found.has(document))
  const own = pair(others, inputs)
  take(others, own)
  const reported = documents.map(document => found.get(document)!)
  const unreported = own.left
    .filter(({ day }) => day.startsWith(month))
    .map(({ gstin, name, number, day, taxable, tax }): Gstr2bMatchRow => {
      const date = slashedDay(day).replaceAll('/', '-')
      return { gstin, name, no2b: '', noBooks: number, date, tx2b: 0, txBooks: taxable, tax2b: 0, taxBooks: tax, diff: -tax, status: 'onlyBooks' }
    })
  const order = Object.keys(matchStates)
  const byName = new Intl.Collator('en').compare
  return [...reported, ...unreported].sort((one, other) => order.indexOf(one.status) - order.indexOf(other.status) || byName(one.name, other.name))
}
