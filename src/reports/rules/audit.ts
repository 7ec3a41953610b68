// How the audit trail and the edit log write times, days, facts and changes, and the workbook of the audit trail.
import type { TableModel } from '../../print/rules/statement-model.ts'
import { addDays, type Day, dashedDay, isDay, months, weekday, weekdayNames } from '../../toolkit/rules/calendar.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { AuditEntry, EditLogVersion } from '../operations.ts'
import { changesBetween, inShort } from './versions.ts'

export const actions = [
  'Created',
  'Generated',
  'Updated',
  'Deleted',
  'Payment Saved',
  'Payment Updated',
  'Saved',
  'Cancelled',
  'Imported',
  'Applied',
  'Logged In',
  'Logged Out',
]

/** "15:05:30" or "15:05" → "3:05 PM". A text that is no time stays as it is. */
export function shortTime(time: string) {
  const [hour, minute = '0'] = time.split(':')
  if (!time || Number.isNaN(Number(hour))) return time
  return `${Number(hour) % 12 || 12}:${minute.padStart(2, '0')} ${Number(hour) < 12 ? 'AM' : 'PM'}`
}
/** "29-Sep-26" */
export const shortDay = (day: string) => (day ? `${Number(day.slice(8, 10))}-${months[Number(day.slice(5, 7)) - 1]}-${day.slice(2, 4)}` : '')

/** "Today · 29-09-2026", "Monday · 28-09-2026" */
export const dayLabel = (day: Day, today: Day) =>
  [day === today ? 'Today' : day === addDays(today, -1) ? 'Yesterday' : isDay(day) && weekdayNames[weekday(day)], dashedDay(day)].filter(Boolean).join(' · ')

/** Returns the class that colours an action's badge, such as "bad" for "Deleted" and "good" for "Created". Unknown actions get "warn". */
export const badgeLook = (act: string) =>
  /^Logged/.test(act)
    ? 'off'
    : /Deleted|Cancelled/.test(act)
      ? 'bad'
      : /^(Created|Generated|Imported)$/.test(act)
        ? 'good'
        : /Updated|Changed|Reassigned|Saved/.test(act)
          ? 'info'
          : 'warn'

/** Splits the facts of an entry into label and value: "Amount: 500" → ["Amount", "₹500.00"] */
export const factsOf = ({ info }: Pick<AuditEntry, 'info'>) =>
  info.flatMap((fact): [string, string][] => {
    const at = fact.indexOf(': ')
    if (at < 0) return []
    const [label, value] = [fact.slice(0, at), fact.slice(at + 2)]
    if (label === 'Amount' && value && !Number.isNaN(Number(value))) return [[label, `₹${money(value)}`]]
    return [[label, label === 'Date' && /^\d{4}-\d\d-\d\d/.test(value) ? dashedDay(value) : value]]
  })

/** Splits a change into field, value before and value after: "GST %: 12 → 18" → ["GST %", "12", "18"]. Undefined for a change in words. */
export const partsOfChange = (change: string) => /^(.*?): (.*?) → (.*)$/s.exec(change)?.slice(1) as [string, string, string] | undefined

/** "12 entries · 01-09-2026 to 30-09-2026" */
export const summaryOf = ({ total, fromDate, toDate, truncated }: { total: number; fromDate: Day; toDate: Day; truncated: boolean }) =>
  `${total} ${total === 1 ? 'entry' : 'entries'} · ${dashedDay(fromDate)} to ${dashedDay(toDate)}${truncated ? ' (showing the latest 92 days — narrow the dates to see older entries)' : ''}`

/** Returns the audit trail as the model from which its workbook is made. `watermarkPng`: the picture across the pages, as a data URL. */
export function auditModel(entries: readonly AuditEntry[], from: Day, to: Day, watermarkPng: string): TableModel {
  const heads: [string, number][] = [
    ['Date', 11],
    ['Time', 9],
    ['Module', 18],
    ['Action', 12],
    ['Description', 42],
    ['Details', 42],
    ['User', 16],
    ['Source', 11],
  ]
  const details = (entry: AuditEntry) => [...factsOf(entry).map(fact => fact.join(': ')), ...entry.chg].join('\n')
  return {
    type: 'table',
    title: 'Audit Trail',
    orientation: 'landscape',
    rowLines: true,
    watermarkPng,
    period: from === to ? shortDay(from) : `${shortDay(from)} to ${shortDay(to)}`,
    columns: heads.map(([label, width]) => ({ label, width, align: 'left' })),
    rows: entries.map(entry => ({
      cells: [dashedDay(entry.date), shortTime(entry.time), entry.mod, entry.act, entry.msg, details(entry), entry.user, entry.src].map(text => ({ text })),
    })),
    fileBase: `Audit_Trail_${from}_to_${to}`,
  }
}

// ---- the edit log

/** Returns when a version was saved: "29-Sep-26 3:05 PM" */
export const madeAt = ({ d, t }: EditLogVersion) => (d ? `${shortDay(d)} ${shortTime(t)}` : 'Before audit started')

/** Returns in a few words what a version changed, compared with the version `before`; for the first version, what it is. */
export const changeText = (version: EditLogVersion, before: EditLogVersion | undefined) =>
  before ? inShort(changesBetween(before.f, version.f)) : version.act === 'Original' ? 'Values before auditing started' : 'First version'

/** True when `back` is the address of one of Nivra's own screens. The edit log may lead back only to these. */
export const isWayBack = (back: string) => /^[\w-]+(\?[^#<>"']*)?$/.test(back)

const logged = 'sales purchase product party contra expense other-income investment advance purchase-order sales-order journal'.split(' ')
/** True when versions of the record are kept. `rk` is its key: "sales:17". */
export const hasEditLog = (rk: string) => logged.includes(rk.split(':')[0]!)
