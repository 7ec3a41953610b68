// From a ledger's entry to the record that it came from.
import type { Named } from '../../toolkit/rules/records.ts'
import type { SettlementAsked } from '../operations.ts'
import { idIn, type Line } from './entries.ts'

/** A record or payment that the entry names; a payment that only the server can name; a bill of which only the number is known; or the payroll. */
export type Source = Named | { settlement: SettlementAsked } | { number: string; prefer: 'sale' | 'purchase' } | 'payroll'

const says = (line: Line, words: RegExp) => words.test(`${line.details ?? ''} ${line.particulars}`)

const later: [source: RegExp, kind: string][] = [
  [/^(edu_acc_det|Student)$/, 'fee'],
  [/^(acc_det|customer)$/, 'sale'],
  [/^pur_acc_det$/, 'purchase'],
  [/^exp_det$/, 'expense'],
  [/^other_income$/, 'other_income'],
]

/** What was paid, received or waived on a document later. */
function settled(line: Line) {
  const { source = '', invs_type, details = '' } = line
  const isDiscount = source === 'discount' || says(line, /\bDiscount (Allowed|Received)\b/i)
  if (line.entry_stat !== 1 && !/settlement/i.test(details) && !isDiscount) return
  if (!isDiscount || source === 'edu_acc_det') return later.find(([sources]) => sources.test(source))?.[1]
  if (invs_type === 2 || source === 'pur_acc_det' || says(line, /Discount Received/i)) return 'purchase'
  return invs_type === 1 || source === 'acc_det' || says(line, /Discount Allowed/i) ? 'sale' : undefined
}

const idOf = (kind: string, line: Line) =>
  Number({ fee: line.edu_inv_id, sale: line.inv_id, purchase: line.inv_id, expense: line.exp_id || idIn('Exp', line) }[kind]) || 0

/** Kinds of entries that name their record in their reference. */
const byReference: Record<string, [name: string, type: string]> = {
  contra_mas: ['Contra', 'CONTRA'],
  invest_mas: ['INV', 'INVESTMENT'],
  other_income: ['INC', 'OTHER_INCOME'],
  withdrawal_mas: ['WDL?', 'WITHDRAWAL'],
  deposit_mas: ['DEP', 'DEPOSIT'],
  deposit_withdrawal_mas: ['DWL', 'DEPOSIT_WITHDRAWAL'],
}

export function sourceOf(line: Line): Source | undefined {
  const { source = '', ref = '', invs_type, details = '', amount } = line
  const kind = settled(line)
  if (kind) {
    const named = kind === 'expense' || kind === 'other_income' ? '' : ref
    return { settlement: { kind, id: idOf(kind, line), ref: named, group_id: line.pay_group_id || 0, date: line.sort_date || '', amount } }
  }
  if (line.inv_id && (invs_type === 1 || invs_type === 2)) return { type: invs_type === 1 ? 'SALE' : 'PURCHASE', pass: line.inv_id }
  if (source === 'edu_acc_det' && line.edu_inv_id) return { type: 'Fees Collection', pass: line.edu_inv_id }
  if (/^adv_(det|date|unused)$/.test(source)) return { type: 'ADVANCE_PAID', pass: line.adv_id }
  if (source === 'journal' && line.jv_id) return { type: 'JOURNAL', pass: line.jv_id }
  const [name, type] = byReference[source] ?? []
  const id = name && idIn(name, line)
  if (id) return { type: type!, pass: Number(id) }
  if (source === 'exp_det' && line.exp_id) return { type: 'Expense', pass: line.exp_id }
  if (source === 'sales_return_acc' && line.sales_return_id) return { type: 'SALES_RETURN', pass: line.sales_return_id }
  if (source === 'purchase_return_acc' && line.purchase_return_id) return { type: 'PURCHASE_RETURN', pass: line.purchase_return_id }
  if (/^payroll/.test(source) || /^(PAY(MENT)?:\d+|PAYROLL)$/.test(ref) || (!source && /Salary Payable A\/C/i.test(line.particulars))) return 'payroll'
  if (/^(customer|setoff)$/.test(source) && ref && !line.pay_group_id) return { number: ref, prefer: /against Sales/i.test(details) ? 'purchase' : 'sale' }
}

/** What each kind of later payment is called in the day book. */
export const paymentTypes: Record<string, string> = {
  sale: 'Sales Payment',
  fee: 'Fees Collection Payment',
  purchase: 'Purchase Payment',
  expense: 'Expense Payment',
  other_income: 'Other Income Payment',
}
