// Random bills: made, corrected, paid and deleted by chance, while the server refuses requests or loses its answers.
import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { chances } from '../../../practice-cloud/test/chances.ts'
import { openTill } from '../../../practice-cloud/test/till.ts'
import { heads } from '../../books/heads.ts'
import type { Party } from '../../masters/operations.ts'
import { isWalkIn } from '../../masters/rules/party.ts'
import { addDays, today } from '../../toolkit/rules/calendar.ts'
import { roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import type { PaymentAnswer, SalePayment, SaveAnswer } from '../../trade/operations.ts'
import { type BillingItem, editLine, type LineCell, newLine, type Pricing } from '../../trade/rules/line.ts'
import { moneySplit, receivedIn, spendExcess, spreadAdvance, type Typed, usedLater } from '../../trade/rules/money-split.ts'
import { billTotals } from '../../trade/rules/trade-math.ts'
import { billing } from '../operations.ts'
import { newSale, salesInvoice } from '../rules/sales-invoice.ts'
import { saleFromSaved as billFromSaved } from '../rules/saved-sale.ts'
import { openSaves } from './saves.ts'

const writes = {
  sale: ['generateInvoice_desk', 'saveStockSales_desk', 'saveStockSalesBatch_desk', 'getInvoiceProducts_desk'],
  payment: ['saveFullSettlement_desk', 'updatePerMasAmount_desk', 'applyAdvanceAmount_desk', 'insertAccMas_desk', 'updateAccMas_desk', 'updateAccDet_desk'],
}
const cells: LineCell[] = ['qty', 'prod_price', 'discPercentage', 'productDiscount', 'displayPrice', 'free_qty']
const day = today(new Date())

test.each([1, 2, 3, 7])('after random work at a counter the books have exactly what was typed, to the paisa (%i)', async seed => {
  const { cloud, db, ask, host } = await openTill()
  const { saveSale, savePayment } = openSaves()
  const { whole, once, of } = chances(seed * 7919)
  const catalogue = await host.must(billing.getBillingData, { inv_date: day })
  /** What was typed, by bill. */
  const sold = new Map<number, { party: Party; total: number } & Typed>()

  const balance = async (head: number) => (await db.query<{ sum: number }>('SELECT SUM(per_amt) AS sum FROM per_mas_trans WHERE per_id = ?', head))[0]!.sum
  const owedBy = async ({ id }: Party) => (await host.must(billing.getCustomerPendingAmountSigned, id)).final_credit
  const figures = async () => [await balance(heads.cash), await balance(heads.bank), ...(await Promise.all(catalogue.customers.map(owedBy)))].map(roundMoney)
  const before = await figures()
  const typed = () => {
    const bills = [...sold.values()]
    const sum = (figure: (bill: (typeof bills)[number]) => number) => sumOf(bills.map(figure))
    const owed = catalogue.customers.map(({ id }) => sum(({ party, total, cash, bank }) => (party.id === id ? total - cash - bank : 0)))
    return [sum(({ cash }) => cash), sum(({ bank }) => bank), ...owed].map((more, at) => roundMoney(before[at]! + more))
  }

  /** Tries until the work is done; the first tries may go wrong. */
  async function stubbornly<Answer extends { success: boolean }>(endpoints: string[], work: (last?: Answer) => Promise<Answer>) {
    if (once(0.5)) cloud.misbehave(of(endpoints), of(['refuse', 'lost']), 1)
    let answer: Answer | undefined
    for (let tries = 0; tries < 4 && !answer?.success; tries++) {
      answer = await work(answer).catch(() => answer)
      cloud.behave()
    }
    expect(answer).toMatchObject({ success: true })
    return answer as Extract<Answer, { success: true }>
  }

  for (let step = 0; step < 15; step++) {
    const id = sold.size > 0 && once(0.5) ? of([...sold.keys()]) : null
    if (id && once(0.3)) {
      if ((await ask('markInvoiceDeleted_desk', { invoiceId: id })).success) sold.delete(id)
      expect([await disagreements(db), await figures()]).toEqual([[], typed()])
      continue
    }
    if (id && (await host.must(billing.checkSalesAccAdjusted, id))) continue
    const before = id ? await host.must(billing.getOldInvoiceDetails, id) : null

    const saved = id ? billFromSaved((await host.must(billing.getInvoiceById, { invoiceId: id }))!, catalogue) : undefined
    const inclusive = saved?.inclusive ?? once(0.5)
    const pricing: Pricing = { inclusive, mrpPricing: inclusive && once(0.5), customerType: whole(0, 2), taxFree: saved?.estimate ?? once(0.1) }
    const party = saved && (once(0.8) || usedLater(before!) > 0) ? saved.party! : of(catalogue.customers)
    const added = Array.from({ length: whole(saved ? 0 : 1, 9) }, () => newLine(of(catalogue.products), whole(1, 40) / of([1, 8]), null, pricing))
    const edited = (line: BillingItem) => (once(0.4) ? editLine(line, of(cells), whole(0, 4000) / 100, pricing).line : line)
    const lines = [...(saved?.lines ?? []), ...added].map(edited)
    const totals = billTotals(lines, { taxed: true, overallDiscount: once(0.3) ? whole(0, 900) / 100 : 0 })
    const total = Math.max(totals.rounded, 0)
    if (total !== totals.rounded) continue

    const date = of([day, addDays(day, -3)])
    const content = { party, lines, inclusive, date, number: '', ...newSale, discountReason: '', note: '' }
    const bill = salesInvoice(
      { ...content, savedId: id, estimate: pricing.taxFree, salesType: 0 },
      { taxed: true, userId: 1, customerType: pricing.customerType, totals },
    )
    const latest = async () => (await db.query<{ id: number }>('SELECT MAX(id) AS id FROM bill_mas'))[0]!.id
    const newest = await latest()
    const { invoiceId, old, number } = await stubbornly<SaveAnswer>(writes.sale, async () => {
      const made = await latest() // the answer was lost: the user finds the bill in the list, and saves that one
      const sale = { bill: made > newest ? { ...bill, invoiceId: made } : bill, names: {}, party: party.cus_name, draft: String(step) }
      const answer = await saveSale(host, sale)
      return answer.success && answer.left.length > 0 ? saveSale(host, { ...sale, bill: { ...bill, invoiceId: answer.invoiceId } }) : answer
    })

    // The amounts are worked out as in the payment popup.
    const isOthers = old?.cus_id !== undefined && old.cus_id !== Number(party.id)
    const open = isWalkIn(party) ? [] : await host.must(billing.getCustomerAdvancesForBilling, { cus_id: party.id, exclude_invoice_adv_id: invoiceId })
    const used = spreadAdvance(
      whole(0, total),
      open.map(({ rem_adv_amt }) => rem_adv_amt),
      total,
    )
    const applied = sumOf(used)
    const due = roundMoney(total - applied)
    const boxes = { cash: 0, bank: 0, credit: 0, [of(['cash', 'bank', 'credit'])]: due }
    if (!isWalkIn(party) && once(0.4)) boxes.bank = roundMoney(boxes.bank + whole(1, 90_000) / 100)
    if (!isWalkIn(party) && once(0.4)) boxes.cash = roundMoney(boxes.cash + whole(1, 90_000) / 100)
    if (isWalkIn(party)) Object.assign(boxes, { cash: due, bank: 0, credit: 0 })
    const later = old ? usedLater(old) : 0 // later bills have used so much of this bill's advance, so its payment can't be less
    if (later > 0) Object.assign(boxes, { cash: due, bank: roundMoney(Math.max(boxes.bank, later)) })
    boxes.credit = Math.max(roundMoney(due - boxes.cash - boxes.bank), 0)
    const { excess, ...split } = moneySplit(due, boxes)!
    let cleared = isOthers || !old?.settlementAmount ? 0 : receivedIn(old.settlementAmount)
    const paid = await stubbornly<PaymentAnswer>(writes.payment, async last => {
      if (last?.success === false && last.cleared !== undefined) cleared = last.cleared
      const owed = sumOf((await host.must(billing.getDebtorsList, { cus_id: party.id, exclude_inv_id: invoiceId })).map(({ final_credit }) => final_credit))
      const payment: SalePayment = {
        invoiceId,
        number,
        date,
        cus_id: Number(party.id),
        taxType: Number(party.tax_type),
        salesType: 0,
        org_bank_id: 1,
        total,
        cgst: roundMoney(totals.cgst),
        sgst: roundMoney(totals.sgst),
        split,
        ...spendExcess(excess, owed + cleared, later),
        applied,
        advances: used.flatMap((amount, at) => (amount > 0 ? { id: open[at]!.id, amount } : [])),
      }
      return savePayment(host, payment)
    })
    sold.set(invoiceId, { party, total, ...boxes })
    expect([step, await disagreements(db)]).toEqual([step, []])
    expect(paid.advanceProblem).toBeUndefined()
    expect([step, await figures()]).toEqual([step, typed()])
  }
})
