// Reads from the portal's summary how a GSTR-3B is paid: the tax to pay, the credit used for it, and the rest in cash. Nivra sets off exactly these amounts.
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { Gstr3bPayload } from './gstr3b.ts'

interface Head {
  tx?: number
  intr?: number
  fee?: number
}
export interface PayableRow {
  trans_typ: number | string
  tran_desc?: string
  trans_desc?: string
  igst?: Head
  cgst?: Head
  sgst?: Head
  cess?: Head
}
/** Which tax is paid from which credit: `c_pdi` is CGST from IGST credit. The portal sends codes beside these amounts, such as the kind of tax. */
const credits = ['i_pdi', 'i_pdc', 'i_pds', 'c_pdi', 'c_pdc', 's_pdi', 's_pds', 'cs_pdcs'] as const
export type CreditUsed = Partial<Record<(typeof credits)[number], number>>
const taxed = ['ipd', 'cpd', 'spd', 'cspd'] as const
const interest = ['i_intrpd', 'c_intrpd', 's_intrpd', 'cs_intrpd'] as const
const lateFees = ['i_lfeepd', 'c_lfeepd', 's_lfeepd', 'cs_lfeepd'] as const
type Paid = Partial<Record<(typeof taxed | typeof interest | typeof lateFees)[number], number>>
export type CashRow = { trans_typ: number | string } & Paid

export interface TaxPayment {
  net_tax_pay?: PayableRow[]
  nettaxpay?: PayableRow[]
  pditc?: CreditUsed
  pdcash?: CashRow[]
  pdnls?: Paid[]
}
export interface Gstr3bSummary extends Partial<Pick<Gstr3bPayload, 'sup_details' | 'itc_elg'>> {
  tx_pmt?: TaxPayment
  chksum?: string
}
export interface SetOff {
  nettaxpay?: PayableRow[]
  pdcash?: CashRow[]
  pditc?: CreditUsed
  pdnls?: Paid[]
}

const sum = (amounts: (number | undefined)[]) => roundMoney(amounts.reduce((all: number, amount) => all + (Number(amount) || 0), 0))
const headsOf = ({ igst, cgst, sgst, cess }: PayableRow) => [igst, cgst, sgst, cess]
const kinds: Record<string, string> = { 30002: 'Other than reverse charge', 30003: 'Reverse charge', 30004: 'Interest and late fee' }
const kindOf = ({ trans_typ }: { trans_typ: number | string }) => kinds[trans_typ] ?? String(trans_typ)

/** A line of a table: its name, the four taxes, interest and late fee. */
export type PaymentLine = [name: string, ...amounts: number[]]
/**
 * Returns a line for each kind of tax in the summary, such as reverse charge, also when its amounts are 0. A line has the kind's name, then IGST, CGST, SGST,
 * cess, interest and late fee.
 */
export const payableLines = ({ net_tax_pay, nettaxpay }: TaxPayment): PaymentLine[] =>
  (net_tax_pay ?? nettaxpay ?? []).map((row): PaymentLine => {
    const heads = headsOf(row)
    const name = row.tran_desc || row.trans_desc || kindOf(row)
    return [name, ...heads.map(head => sum([head?.tx])), sum(heads.map(head => head?.intr)), sum(heads.map(head => head?.fee))]
  })
/**
 * Returns a line for each kind of tax that is paid in cash, such as reverse charge. A line has the same columns as in `payableLines`. A kind with nothing to
 * pay has a line of zeros.
 */
export const cashLines = ({ pdcash }: Pick<TaxPayment, 'pdcash'>): PaymentLine[] =>
  (pdcash ?? []).map(
    (row): PaymentLine => [kindOf(row), ...taxed.map(name => sum([row[name]])), sum(interest.map(name => row[name])), sum(lateFees.map(name => row[name]))],
  )
/**
 * Returns a row for each tax: IGST, CGST, SGST and cess. After the tax's name, the row has the amounts paid from the credit of IGST, CGST, SGST and cess. An
 * amount is undefined where this credit may not pay the tax.
 */
export const creditLines = ({ pditc }: Pick<TaxPayment, 'pditc'>): [name: string, ...from: (number | undefined)[]][] => {
  const from = (...names: ((typeof credits)[number] | undefined)[]) => names.map(name => name && sum([pditc?.[name]]))
  return [
    ['IGST', ...from('i_pdi', 'i_pdc', 'i_pds', undefined)],
    ['CGST', ...from('c_pdi', 'c_pdc', undefined, undefined)],
    ['SGST', ...from('s_pdi', undefined, 's_pds', undefined)],
    ['Cess', ...from(undefined, undefined, undefined, 'cs_pdcs')],
  ]
}
const total = (lines: PaymentLine[]) => sum(lines.flatMap(([, ...amounts]) => amounts))
/** Returns three sums of a return: what is to be paid in all (`payable`), and what of it is paid from `credit` and in `cash`. */
export const paymentTotals = (payment: TaxPayment) => ({
  payable: total(payableLines(payment)),
  credit: sum(credits.map(name => payment.pditc?.[name])),
  cash: total(cashLines(payment)),
})

/** Returns what the portal must get so that a return is paid: tax, credit and cash as in the portal's summary. Undefined when the summary has none of them. */
export function setOffOf({ tx_pmt: payment }: Gstr3bSummary): SetOff | undefined {
  if (!payment) return
  const nettaxpay = payment.net_tax_pay ?? payment.nettaxpay
  const { pdcash, pditc, pdnls } = payment
  const isPaid = pdnls?.some(row => taxed.some(name => Number(row[name])))
  const made = { ...(nettaxpay && { nettaxpay }), ...(pdcash && { pdcash }), ...(pditc && { pditc }), ...(isPaid && { pdnls }) }
  return Object.keys(made).length > 0 ? made : undefined
}
