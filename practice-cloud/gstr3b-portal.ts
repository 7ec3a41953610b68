// What the GST portal does with a GSTR-3B: which faults it finds, and what is to be paid.
import { type Gstr3bPayload, negatives, owedOn, type Tax, type Taxes } from '../src/filing/rules/gstr3b.ts'
import type { CashRow, CreditUsed, TaxPayment } from '../src/filing/rules/gstr3b-payment.ts'
import type { Request } from '../src/server/answers.ts'
import { roundMoney } from '../src/toolkit/rules/inr.ts'

/** The order in which credit pays taxes: IGST credit first, then each tax from its own. CGST and SGST never pay each other. */
const uses: [name: keyof CreditUsed, tax: Tax, credit: Tax][] = [
  ['i_pdi', 'iamt', 'iamt'],
  ['c_pdi', 'camt', 'iamt'],
  ['s_pdi', 'samt', 'iamt'],
  ['c_pdc', 'camt', 'camt'],
  ['i_pdc', 'iamt', 'camt'],
  ['s_pds', 'samt', 'samt'],
  ['i_pds', 'iamt', 'samt'],
  ['cs_pdcs', 'csamt', 'csamt'],
]

/** What is to be paid for a return, and how much of it by credit and in cash. */
export function paymentOf(payload: Gstr3bPayload): TaxPayment {
  const owed = owedOn(payload)
  const { intr_details: intr, ltfee_details: fee } = payload.intr_ltfee
  const left = { owed: { ...owed.credit }, credit: { ...payload.itc_elg.itc_net } }
  const pditc: CreditUsed = {}
  for (const [name, tax, credit] of uses) {
    const used = Math.min(left.owed[tax], Math.max(0, left.credit[credit]))
    pditc[name] = used
    left.owed[tax] = roundMoney(left.owed[tax] - used)
    left.credit[credit] = roundMoney(left.credit[credit] - used)
  }
  const payable = (trans_typ: number, tran_desc: string, taxes: Taxes, isLate = false) => {
    const head = (tx: number, intr = 0, fee = 0) => ({ tx, intr: isLate ? intr : 0, fee: isLate ? fee : 0 })
    return {
      trans_typ,
      tran_desc,
      igst: head(taxes.iamt, intr.iamt),
      cgst: head(taxes.camt, intr.camt, fee.camt),
      sgst: head(taxes.samt, intr.samt, fee.samt),
      cess: head(taxes.csamt, intr.csamt),
    }
  }
  const cash = (trans_typ: number, { iamt, camt, samt, csamt }: Taxes): CashRow => ({ trans_typ, ipd: iamt, cpd: camt, spd: samt, cspd: csamt })
  const late = {
    i_intrpd: intr.iamt,
    c_intrpd: intr.camt,
    s_intrpd: intr.samt,
    cs_intrpd: intr.csamt,
    c_lfeepd: fee.camt,
    s_lfeepd: fee.samt,
  }
  return {
    net_tax_pay: [payable(30002, 'Other than reverse charge', owed.credit, true), payable(30003, 'Reverse charge', owed.cash)],
    pditc,
    pdcash: [{ ...cash(30002, left.owed), ...late }, cash(30003, owed.cash)],
    pdnls: [{ ipd: 0, cpd: 0, spd: 0, cspd: 0 }],
  }
}

/** The faults of a return as the portal reports them. Undefined: it takes the return. */
export function gstr3bReport(payload: Request): object | undefined {
  const below = negatives(payload).map(error => ({ error_cd: 'RET3B1011', error_msg: `${error} is below zero` }))
  const own = String(payload.gstin).slice(0, 2)
  const places = Object.values((payload as Gstr3bPayload).inter_sup).flat()
  const within = places
    .filter(({ pos }) => pos === own)
    .map(({ pos }) => ({ pos, error_cd: 'RET3B1020', error_msg: 'Supplies within the state are no inter-State supplies' }))
  return below.length + within.length > 0 ? { ...(below.length > 0 && { values: below }), ...(within.length > 0 && { inter_sup: within }) } : undefined
}
