// Turns a list of what is still owed into the model of its file: the entries of each party together, with their sum.
import { type Day, formatDisplayDate, isDay, months } from '../../toolkit/rules/calendar.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { TableModel } from './statement-model.ts'
import type { TableRow } from './table-row.ts'

export interface PendingList<Row> {
  title: string
  fileBase?: string
  rows: readonly Row[]
  party: (row: Row) => string | number | null | undefined
  /** Returns the document's number or description. */
  doc: (row: Row) => string | number | null | undefined
  amount: (row: Row) => number | string | null | undefined
  date?: (row: Row) => string | null | undefined
  /** The heading of the documents' column. */
  docLabel?: string
  /** The word for one party, and for several: "party", "parties". */
  partyNoun?: [one: string, several: string]
  /** The period in the list's date boxes; an empty one is open. */
  from?: Day | ''
  to?: Day | ''
}

/** "1-Apr-2026" */
const periodDay = (day: Day) => `${Number(day.slice(8))}-${months[Number(day.slice(5, 7)) - 1]}-${day.slice(0, 4)}`

function periodOf(from: string, to: string, today: Day) {
  if (isDay(from) && isDay(to)) return `${periodDay(from)} to ${periodDay(to)}`
  if (isDay(from)) return `From ${periodDay(from)}`
  return isDay(to) ? `Up to ${periodDay(to)}` : `As on ${periodDay(today)}`
}

/** Returns a stored day or moment as the date to show; any other text stays as it is. */
const shownDate = (value: string) => (isDay(value) || /^\d{4}-\d\d-\d\dT/.test(value) ? formatDisplayDate(isDay(value) ? value : new Date(value)) : value)

const textOf = (value: string | number | null | undefined) => String(value ?? '').trim()

const counted = (count: number, [one, several]: [string, string]) => `${count} ${count === 1 ? one : several}`

/**
 * Returns open amounts as a table for a workbook or a PDF. They are grouped by party, with a sum for each party and a grand total. A list without a period gets
 * the line "As on" with the date `today`.
 */
export function pendingModel<Row>(list: PendingList<Row>, today: Day): TableModel {
  const { title, rows, party, doc, amount, date, partyNoun = ['party', 'parties'], from = '', to = '' } = list
  const dateOf = (row: Row) => shownDate(date?.(row) ?? '')
  const isDated = rows.some(row => dateOf(row) !== '')
  const sum = (some: readonly Row[]) => some.reduce((total, row) => total + (Number(amount(row)) || 0), 0)
  const groups = new Map<string, Row[]>()
  for (const row of rows) {
    const name = textOf(party(row)) || '(No name)'
    groups.set(name, [...(groups.get(name) ?? []), row])
  }
  const columns = [
    { label: 'Sl.', width: 6 },
    ...(isDated ? [{ label: 'Date', width: 13 }] : []),
    { label: list.docLabel || 'Particulars', width: isDated ? 45 : 58 },
    { label: 'Amount', width: 17, align: 'right' as const },
  ]
  const total = (kind: 'subtotal' | 'total', text: string, some: readonly Row[]): TableRow => ({
    kind,
    cells: [{ text, span: columns.length - 1, align: 'right' }, { text: money(sum(some)) }],
  })
  const entries: [string, string] = ['entry', 'entries']
  let number = 0
  const body = [...groups].flatMap(([name, own]): TableRow[] => [
    { kind: 'group', cells: [{ text: `${name}   (${counted(own.length, entries)})`, span: columns.length }] },
    ...own.map(row => ({
      cells: [String(++number), ...(isDated ? [dateOf(row)] : []), textOf(doc(row)), money(amount(row))].map(text => ({ text })),
    })),
    total('subtotal', `Total — ${name}`, own),
  ])
  return {
    type: 'table',
    title,
    period: periodOf(from, to, today),
    columns,
    rows: [...body, total('total', `Grand Total  (${counted(groups.size, partyNoun)} · ${counted(rows.length, entries)})`, rows)],
    grid: true,
    digitsAsNumbers: true,
    fileBase: list.fileBase || title.replace(/[^A-Za-z0-9]+/g, '_') || 'Report',
  }
}
