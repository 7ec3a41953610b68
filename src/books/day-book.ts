import { bookedKinds } from '../toolkit/rules/records.ts'
import { documents, entriesOf, type Kind, kinds } from './documents.ts'

/** SQL that says whether a later payment of an expense was for its provision. */
const paidOf = `CASE entry WHEN 0 THEN '' ELSE (SELECT CASE WHEN d.in_provision > 0 THEN 'provision' ELSE 'expense' END FROM exp_det d WHERE d.id = entry) END`

/** Returns SQL for what an expense or income was for, and who has the money: a party that was chosen, or a name that was typed. */
function forWhat(what: string, from: string, typed: string) {
  const whose = `COALESCE(e.name, h.${typed}, '')`
  return `(SELECT CASE ${whose} WHEN '' THEN ${what} ELSE CONCAT(${what}, ' (', ${whose}, ')') END FROM ${from} WHERE h.id = e.doc)`
}
const named: { [K in Kind]?: string } = {
  expense: forWhat('p.p_name', 'exp_mas h JOIN per_mas p ON p.id = h.per_sub_id', 'party_name'),
  prepaid: '(SELECT h.adv_name FROM adv_pay h WHERE h.id = e.doc)',
  otherIncome: forWhat("COALESCE(i.income_name, 'Other Income')", 'other_income h LEFT JOIN income_mas i ON i.id = h.inc_id', 'other_cus_name'),
}

/**
 * SQL for the rows of the day book: every document and every later payment. Money that comes in is on the credit side, and what only changes its place on both.
 */
export const dayBook = `(${kinds
  .map(kind => {
    const { flow } = documents[kind]
    const { called, later } = bookedKinds[kind]
    const [debit, credit] = [flow === 1 ? 0 : 'total', flow === -1 ? 0 : 'total']
    return `SELECT CONCAT(day, SUBSTR(at, 11)) AS date, CASE entry WHEN 0 THEN '${called}' ELSE '${later?.called ?? called}' END AS txn_type,
        ${kind === 'expense' ? paidOf : "''"} AS sub_type, number AS ref_no, CASE entry WHEN 0 THEN opens ELSE doc END AS pass_id, group_id,
        ${named[kind] ?? 'name'} AS name, narration, ${debit} AS debit, ${credit} AS credit,
        cash AS cash_amt, bank AS bank_amt, credit AS credit_amt, NULLIF(maker, 0) AS created_usr, entry, doc
      FROM ${entriesOf[kind]} e`
  })
  .join('\nUNION ALL\n')})`
