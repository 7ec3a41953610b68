// Finds the record behind an entry of a ledger.
import { kindFrom, type NamedRecord, type RecordName, recordKinds } from '../../toolkit/rules/records.ts'
import type { SettlementAsked } from '../operations.ts'
import { dayOf, idIn, type Line, tradeOf } from './entries.ts'

/** The record that the entry names; or a later payment, whose id only the server knows; or a bill of which only the number is known. */
export type Source = NamedRecord | { kind: RecordName; settlement: SettlementAsked } | { number: string; prefer: 'sale' | 'purchase' }

const says = (line: Line, words: RegExp) => words.test(`${line.details ?? ''} ${line.particulars}`)

/** True when the entry's words show a discount on a bill. Those of vouchers don't count: users may call an income "Discount Received". */
const saysDiscount = (line: Line) =>
  [undefined, 'sale', 'feeBill', 'purchase'].includes(kindFrom(line.source)) && says(line, /\bDiscount (Allowed|Received)\b/i)

/** Returns the kind of document that the entry pays, collects or waives later; undefined for any other entry. */
function settled(line: Line): RecordName | undefined {
  const { source = '', entry_stat, details = '' } = line
  const isDiscount = source === 'discount' || saysDiscount(line)
  if (entry_stat !== 1 && !/settlement/i.test(details) && !isDiscount) return
  const kind = kindFrom(source, true)
  if (!isDiscount || source === recordKinds.feeBill.source) return kind
  const trade = ([undefined, 'sale', 'purchase'] as const)[line.invs_type ?? 0] ?? kind // a discount on several bills has their type, but no id
  if (trade === 'purchase' || says(line, /Discount Received/i)) return 'purchase'
  return trade === 'sale' || says(line, /Discount Allowed/i) ? 'sale' : undefined
}

/**
 * Returns the record behind a ledger's entry: its kind and id. For a later payment, returns the facts with which the server finds the payment. For some bills,
 * only the number comes back. Undefined when there is no record to open.
 */
export function sourceOf(line: Line): Source | undefined {
  const paid = settled(line)
  const kind = paid && recordKinds[paid].later?.settles
  if (!kind) return recordOf(line)
  const id = kind === 'other_income' ? 0 : (idIn(paid, line) ?? 0)
  const named = kind === 'expense' || kind === 'other_income' ? '' : (line.ref ?? '')
  return { kind: paid, settlement: { kind, id, ref: named, group_id: line.pay_group_id ?? 0, date: line.sort_date || '', amount: line.amount } }
}

/** Returns the record that the entry itself names: for a later payment, the document that it pays. */
function recordOf(line: Line): NamedRecord | { number: string; prefer: 'sale' | 'purchase' } | undefined {
  const { source = '', ref = '', details = '' } = line
  const record = tradeOf(line) ?? kindFrom(source)
  const pass = record && idIn(record, line)
  /** Wages are posted on the day that was worked. A payment of wages has a day of its own. */
  const day = line.sort_date && /^payroll(?!_pay$)/.test(source) ? dayOf(line) : undefined
  if (record && (pass || recordKinds[record].opensBare)) return { kind: record, pass, day }
  if (/^payroll/.test(source) || /^(PAY(MENT)?:\d+|PAYROLL)$/.test(ref) || (!source && /Salary Payable A\/C/i.test(line.particulars)))
    return { kind: 'payroll', day }
  if (/^(customer|setoff)$/.test(source) && ref && !line.pay_group_id) return { number: ref, prefer: /against Sales/i.test(details) ? 'purchase' : 'sale' }
}

/**
 * Returns the type and id by which add-ons of other makers know the record that an entry names. Wages have no id. Undefined when the entry has neither a record
 * nor payments made together.
 */
export function typedRecord(line: Line): { type: string; pass: number } | undefined {
  const record = recordOf(line)
  if (record && 'kind' in record && record.pass && record.kind !== 'payroll') {
    const { called = '', screen } = recordKinds[record.kind]
    return { type: record.kind === 'purchase' ? 'PURCHASE_BILL' : screen === 'advance' ? 'ADVANCE_PAID' : called, pass: record.pass }
  }
  return line.pay_group_id ? { type: 'RECEIPT_GROUP', pass: line.pay_group_id } : undefined
}
