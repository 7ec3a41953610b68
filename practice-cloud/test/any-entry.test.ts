// Enters, corrects and deletes by chance all documents whose accounts the host moves. What such a document posts is written in `documents.ts`, and once more as
// the accounts that the host moves: the books agree as long as both say the same.
import { expect, test } from 'vitest'
import { billingWork } from '../../src/billing/host/work.ts'
import { billing } from '../../src/billing/operations.ts'
import { saleMoney } from '../../src/billing/rules/sale-money.ts'
import { newSale, salesInvoice } from '../../src/billing/rules/sales-invoice.ts'
import { advanceKind, saveAdvance } from '../../src/books/advances.ts'
import { rebook } from '../../src/books/balances.ts'
import { taxEntries } from '../../src/books/beside-return.ts'
import { CAPITAL, type MovedByHost, postings, postingsOf } from '../../src/books/documents.ts'
import { gstWorkbook } from '../../src/books/gst.ts'
import { groupFor, heads } from '../../src/books/heads.ts'
import { ownersEntries } from '../../src/capital/host/owners-entries.ts'
import { capital } from '../../src/capital/operations.ts'
import { AT_BANK, IN_HAND, LOAN_FROM } from '../../src/capital/rules/withdrawal.ts'
import { feesWork } from '../../src/fees/host/work.ts'
import { fees } from '../../src/fees/operations.ts'
import { feeMoney } from '../../src/fees/rules/fee-money.ts'
import { soldIn } from '../../src/filing/rules/gstr3b-fill.ts'
import { besideReturn } from '../../src/gst/rules/beside-return.ts'
import { returnTotals } from '../../src/gst/rules/return-json.ts'
import type { Party, Product } from '../../src/masters/operations.ts'
import { isWalkIn } from '../../src/masters/rules/party.ts'
import { wagesOfDay } from '../../src/payroll/host/save-wages.ts'
import { netOf } from '../../src/payroll/rules/wages.ts'
import { purchaseWork } from '../../src/purchase/host/work.ts'
import { purchase } from '../../src/purchase/operations.ts'
import { purchaseMoney } from '../../src/purchase/rules/purchase-money.ts'
import { newPurchase, purchaseRecord } from '../../src/purchase/rules/purchase-record.ts'
import { stockRows } from '../../src/purchase/rules/stock-rows.ts'
import { isRead } from '../../src/server/server.ts'

import type { Unfinished } from '../../src/toolkit/host/unfinished.ts'
import { monthEnd, monthStart, today } from '../../src/toolkit/rules/calendar.ts'
import { Doubtful } from '../../src/toolkit/rules/doubt.ts'
import { roundMoney, sumOf } from '../../src/toolkit/rules/inr.ts'
import type { PaymentAnswer, SalePayment, SaveAnswer } from '../../src/trade/operations.ts'
import { asProduct } from '../../src/trade/rules/assets.ts'
import { blockAmounts } from '../../src/trade/rules/balance-deltas.ts'
import { type BillingItem, newLine } from '../../src/trade/rules/line.ts'
import type { Money } from '../../src/trade/rules/money.ts'
import { type BillTotals, billTotals } from '../../src/trade/rules/trade-math.ts'
import { vouchersWork } from '../../src/vouchers/host/work.ts'
import { type Advance, type VoucherAnswer, type VoucherKind, type Vouchers, type VoucherToSave, vouchers } from '../../src/vouchers/operations.ts'
import { advanceTypes } from '../../src/vouchers/rules/advance.ts'
import { signOn, taxOf } from '../../src/vouchers/rules/expense.ts'
import { disagreements } from '../agree/disagreements.ts'
import { portalErrors } from '../gst-portal.ts'
import { chances } from './chances.ts'
import { returnOf, takeBack } from './hand-month.ts'
import { putClock, wrongClocks } from './pc-clock.ts'
import { openTill } from './till.ts'

const page = { tell: () => {} }
const day = today(new Date())

async function openDesk(company = 'NIVRA1', seed = 62) {
  const till = await openTill({ company })
  const { whole, once, of } = chances(seed)
  /** Splits an amount among ways to pay it: some get nothing, and the last gets the rest. */
  function parts<Way extends string>(amount: number, ...ways: Way[]) {
    let left = amount
    const shares = ways.map((way, place) => {
      const share = place === ways.length - 1 ? left : once(0.7) ? roundMoney(left * of([0.25, 0.5, 1])) : 0
      left = roundMoney(left - share)
      return [way, share]
    })
    return Object.fromEntries(shares) as Record<Way, number>
  }
  const chance = { whole, once, of, parts, amount: (most: number) => whole(1, most * 100) / 100, someDay: () => of([day, monthStart(day)]) }
  /** There is one to be used. */
  async function advanceOf(per_sub_id: number, cus_id: number, more: Partial<Advance> = {}) {
    const advance = { per_sub_id, cus_id, adv_date: day, in_cash: 500, in_bank: 250, org_bank_id: 1, ...more }
    return rebook(till.db, advanceKind(advance), null, () => saveAdvance(till.db, null, advance as never))
  }
  return { ...till, ...chance, unfinished: till.openSaves(), advanceOf }
}
type Desk = Awaited<ReturnType<typeof openDesk>>

interface Entries {
  /** Enters a document, or corrects the one with this id. */
  save(id: number | null): Promise<number>
  remove(id: number): Promise<unknown>
}

function saved(answer: VoucherAnswer) {
  if (!answer.success) throw new Error(answer.message)
  return answer.id
}
function voucher<Kind extends VoucherKind>({ unfinished }: Desk, kind: Kind) {
  const { saveVoucher } = vouchersWork(unfinished)
  return async (voucher: Vouchers[Kind]) => saved(await saveVoucher({ kind, voucher, party: '', draft: 'one' } as VoucherToSave, page))
}

interface TradeKind {
  money: Money
  goods: Product[]
  assets: Product[]
  parties: Party[]
  save(bill: { id: number | null; party: Party; lines: BillingItem[]; date: string; salesType: 0 | 1; totals: BillTotals }): Promise<SaveAnswer>
  pay(payment: SalePayment): Promise<PaymentAnswer>
  remove(invoiceId: number): Promise<unknown>
}
const pricing = { inclusive: false, mrpPricing: false, customerType: 0, taxFree: false }

/** Goods or fixed assets, of this state or another, paid in all ways and by an advance. */
function trade({ whole, once, of, parts, someDay, host, advanceOf }: Desk, { money, goods, assets, parties, ...kind }: TradeKind): Entries {
  return {
    remove: kind.remove,
    async save(id) {
      const tax_type = of([0, 1])
      const party = of(parties.filter(party => party.tax_type === tax_type && !isWalkIn(party)))
      const salesType = once(0.3) ? 1 : 0
      const lines = Array.from({ length: whole(1, 3) }, () => newLine(of(salesType ? assets : goods), whole(1, 3), null, pricing))
      const totals = billTotals(lines, { taxed: true, overallDiscount: 0 })
      const date = someDay()
      const answer = await kind.save({ id, party, lines, date, salesType, totals })
      if (!answer.success) throw new Error(answer.message)

      const cus_id = Number(party.id)
      await advanceOf(money.accounts.advanceSide ? heads.advancePaid : heads.advanceReceived, cus_id)
      const [advance] = await host.must(money.accounts.advances, { cus_id, exclude_invoice_adv_id: answer.invoiceId })
      const applied = once(0.3) ? 0 : Math.min(advance!.rem_adv_amt, whole(1, 300), totals.rounded)
      const payment = await kind.pay({
        invoiceId: answer.invoiceId,
        number: answer.number,
        date,
        cus_id,
        taxType: tax_type,
        salesType,
        blocks: blockAmounts(lines),
        total: totals.rounded,
        cgst: roundMoney(totals.cgst),
        sgst: roundMoney(totals.sgst),
        split: parts(totals.rounded - applied, 'in_cash', 'in_bank', 'in_credit'),
        clears: { in_cash: 0, in_bank: 0 },
        keeps: { in_cash: 0, in_bank: 0 },
        applied,
        advances: applied > 0 ? [{ id: advance!.id, amount: applied }] : [],
        org_bank_id: of([1, 2]),
      })
      if (!payment.success) throw new Error(payment.message)
      return answer.invoiceId
    },
  }
}
const invoice = ({ id, ...bill }: Parameters<TradeKind['save']>[0]) => ({
  bill: {
    ...salesInvoice(
      { ...newSale, ...bill, savedId: id, number: '', inclusive: false, discountReason: '', note: '' },
      { taxed: true, userId: 1, customerType: 0, totals: bill.totals },
    ),
    blocks: blockAmounts(bill.lines),
  },
  names: {},
  party: bill.party.cus_name,
  draft: 'one',
})

/** A document may become another kind when it is corrected. */
function advance(desk: Desk, per_sub_id: number, adv_stat = 0): Entries {
  const { amount, once, of, parts, someDay, must, db } = desk
  const enter = voucher(desk, 'advance')
  const kinds = [...Object.values(advanceTypes).map(per_sub_id => ({ per_sub_id, adv_stat: 0 })), { per_sub_id: heads.advancePaid, adv_stat: 1 }]
  return {
    async save(id) {
      const kind = id && once(0.5) ? of(kinds) : { per_sub_id, adv_stat }
      const owners = await db.query<{ id: number }>(
        kind.adv_stat
          ? 'SELECT id FROM per_mas WHERE apply_show = 1'
          : kind.per_sub_id === heads.employeeAdvance
            ? 'SELECT id FROM emp_mas'
            : 'SELECT id FROM cus_mas WHERE cus_cat < 3',
      )
      const adv_amt = amount(5000)
      const paid = { ...parts(adv_amt, 'in_cash', 'in_bank'), org_bank_id: of([1, 2]) }
      return enter({ id, ...kind, adv_date: someDay(), adv_amt, description: '', cus_id: of(owners).id, ...paid })
    },
    remove: id => must('deleteAdvance_desk', { id }),
  }
}

const rows: Record<MovedByHost, (desk: Desk) => Entries | Promise<Entries>> = {
  async sale(desk) {
    const { host, unfinished, must } = desk
    const work = billingWork(unfinished)
    const { products, customers } = await host.must(billing.getBillingData, { inv_date: day })
    return trade(desk, {
      money: saleMoney,
      goods: products,
      assets: (await host.must(billing.getActiveBlockSubssalesdrop, { date_d: day })).map(asProduct),
      parties: customers,
      save: async bill => work.saveSale(invoice(bill), page),
      pay: async payment => work.saveSalePayment(payment, page),
      remove: invoiceId => must('markInvoiceDeleted_desk', { invoiceId }),
    })
  },
  async feeBill(desk) {
    const { host, unfinished, must } = desk
    const work = feesWork(unfinished, {} as never)
    const { products, customers } = await host.must(fees.getBillingDataedu, { inv_date: day })
    return trade(desk, {
      money: feeMoney,
      goods: products,
      assets: (await host.must(billing.getActiveBlockSubssalesdrop, { date_d: day })).map(asProduct),
      parties: customers,
      save: async bill => work.saveFeeBill(invoice(bill), page),
      pay: async payment => work.saveFeeAccounts(payment, page),
      remove: invoiceId => must('markInvoiceDeletededu_desk', { invoiceId }),
    })
  },
  async purchase(desk) {
    const { host, unfinished, ask, whole } = desk
    const work = purchaseWork(unfinished)
    const { products, customers } = await host.must(purchase.getBillingpurchaseDataother, {})
    return trade(desk, {
      money: purchaseMoney,
      goods: products,
      assets: (await host.must(purchase.getActiveBlockSubs, undefined)).map(asProduct),
      parties: customers,
      async save({ id, totals, ...bill }) {
        const now = {
          ...newPurchase,
          ...bill,
          savedId: id,
          number: `ANY/${whole(1, 1_000_000)}`,
          inclusive: false,
          overallDiscount: 0,
          discountReason: '',
          note: '',
        }
        const record = purchaseRecord(now as never, pricing, totals, { autoInvNum: false, uploaded_invoice_base64: null })
        const stock = bill.salesType ? [] : stockRows(bill.lines, false, bill.date)
        return work.savePurchase({ bill: { ...record, stock, blocks: blockAmounts(bill.lines) }, names: {}, party: bill.party.cus_name, draft: 'one' }, page)
      },
      pay: async payment => work.savePurchaseAccounts(payment, page),
      remove: invoiceId => ask('markPurchaseDeleted_desk', { invoiceId }), // a purchase of fixed assets stays
    })
  },
  advanceReceived: desk => advance(desk, heads.advanceReceived),
  advancePaid: desk => advance(desk, heads.advancePaid),
  employeeAdvance: desk => advance(desk, heads.employeeAdvance),
  prepaid: desk => advance(desk, heads.advancePaid, 1),
  async expense(desk) {
    const { db, amount, once, of, parts, someDay, host, must, advanceOf } = desk
    const enter = voucher(desk, 'expense')
    const loan = await db.insert('per_mas', { p_name: 'Loan of a brother', status: 0, acc_map_id: await groupFor(db, 'liabilities') })
    const prepaid = await advanceOf(heads.advancePaid, 110, { adv_stat: 1, adv_name: 'Rent', in_cash: 90_000 })
    return {
      async save(id) {
        const [exp_amt, tax_type] = [amount(9000), of([0, 1])]
        const tax = taxOf(exp_amt, of([0, 5, 18]), tax_type === 1)
        const adv_inv_amt = once(0.4) ? roundMoney(Math.min(exp_amt, 300)) : 0
        const due = roundMoney(exp_amt + tax.cgst + tax.sgst - adv_inv_amt)
        const per_sub_id = of([110, heads.unmapped, loan])
        const exp_sign = signOn(await host.must(vouchers.getPerMasById, per_sub_id))
        const told = { exp_date: someDay(), exp_descr: 'Rent', party_name: '', exp_cus_name: '', cus_id: 0, per_sub_id, exp_sign }
        const paid = {
          ...parts(due, 'in_cash', 'in_bank', 'in_credit', 'in_provision'),
          org_bank_id: of([1, 2]),
          adv_id: adv_inv_amt ? prepaid : 0,
          adv_inv_amt,
        }
        return enter({ id, exp_amt, tax_type, tax_id: 0, ...tax, ...told, ...paid })
      },
      remove: id => must('deleteExpense_desk', { id }),
    }
  },
  otherIncome(desk) {
    const { amount, of, parts, someDay, must } = desk
    const enter = voucher(desk, 'otherIncome')
    return {
      async save(id) {
        const [other_amt, tax_type] = [amount(9000), of([0, 1])]
        const tax = taxOf(other_amt, of([0, 5, 18]), false)
        const told = { other_date: someDay(), inc_id: of([2, 4, 5]), inc_descr: '', cus_id: of([1001, 1002]), other_cus_name: '' }
        const paid = { ...parts(roundMoney(other_amt + tax.cgst + tax.sgst), 'in_cash', 'in_bank', 'in_credit'), org_bank_id: of([1, 2]) }
        return enter({ id, other_amt, tax_type, tax_id: 0, ...tax, ...told, ...paid })
      },
      remove: id => must('deleteOtherIncome_desk', { id }),
    }
  },
  /** Wages can't be deleted: they are corrected to nothing. */
  async payroll({ whole, of, unfinished, advanceOf }) {
    const saveDay = wagesOfDay(unfinished)
    const staff = [1, 2, 3]
    for (const emp_id of staff) await advanceOf(heads.employeeAdvance, emp_id)
    async function save(gross: () => number) {
      const rows = staff.map(emp_id => {
        const wages = { gross: gross(), pf: 0, esi: 0, rfd: 0, lwf: 0, pf2: 0 }
        if (wages.gross > 0)
          Object.assign(wages, { pf: of([0, roundMoney(wages.gross * 0.12)]), esi: of([0, 11.25]), rfd: of([0, 250]), lwf: of([0, 20]), pf2: of([0, 200]) })
        return { emp_id, emp_name: '', ...wages, net: netOf(wages) }
      })
      await saveDay({ date: day, rows }, page)
      return 1
    }
    return { save: () => save(() => whole(100_000, 2_000_000) / 100), remove: () => save(() => 0) }
  },
  /** A correction keeps the type and the source of the money. The owner may change. */
  async withdrawal({ amount, of, someDay, unfinished, host, must }) {
    const { withdrawal: entries } = ownersEntries(unfinished)
    const loan = {
      invest_date: monthStart(day),
      invest_type: 2,
      investor_name: 'Canara Bank',
      invest_amt: 50_000,
      in_cash: 0,
      in_bank: 50_000,
      org_bank_id: 1,
    }
    for (let count = 0; count < 2; count++) await must('addInvestment_desk', { data: loan })
    return {
      async save(id) {
        const before = id ? (await host.must(capital.getWithdrawalById, id))! : undefined
        const type = before?.invest_withdrawal_id ?? of([CAPITAL, CAPITAL, 2])
        const asset_type = before?.asset_type ?? (type === CAPITAL ? of([IN_HAND, AT_BANK, 'Computers']) : LOAN_FROM)
        const owners = (await host.must(capital.getInvestments, undefined)).filter(({ invest_type }) => invest_type === type)
        const owner = of([...owners.map(({ id }) => id), ...(type === CAPITAL ? [0] : [])])
        const [amt, interest] = [amount(9000), type === CAPITAL ? 0 : of([0, 0.5])]
        const paid = {
          in_cash: asset_type === IN_HAND ? amt : 0,
          in_bank: /bank/i.test(asset_type) ? roundMoney(amt - interest) : 0,
          interest,
          org_bank_id: of([1, 2]),
        }
        const withdrawal = { id, withdraw_date: someDay(), invest_withdrawal_id: type, invest_own_id: owner, owner_name: 'Asha Rao', asset_type, amt, ...paid }
        return saved(await entries.save(withdrawal, '', 'one', page))
      },
      remove: id => entries.remove(id, page),
    }
  },
}

test.each(Object.entries(rows))(
  '%s: what the host moves is what the books post',
  async (kind, open) => {
    const desk = await openDesk(kind === 'feeBill' ? 'NIVRA4' : undefined)
    const { save, remove } = await open(desk)
    const posted = async () => (await desk.db.query(`SELECT doc FROM ${postingsOf[kind as MovedByHost]} p WHERE amount <> 0`)).length
    const agree = async (...step: unknown[]) => expect([...step, await disagreements(desk.db)]).toEqual([...step, []])
    for (let entry = 1; entry <= 3; entry++) {
      const before = await posted()
      const id = await save(null)
      expect(await posted()).not.toBe(before)
      await agree(entry, 'entered')
      await save(id)
      await agree(entry, 'corrected')
      await remove(id)
      await agree(entry, 'deleted')
    }
  },
  60_000,
)

test.each([1, 2, 3])(
  'a month of all of them is a return that the portal takes, and each tax head has moved by it and by what is named beside it (%i)',
  async seed => {
    const desk = await openDesk('NIVRA1', seed)
    const { db, host, must, once, of, whole } = desk
    const span = { from: monthStart(day), to: monthEnd(day) }
    await db.update('prod_mas', { cgst: 2.5 }, { hsn_code: '' })
    await db.update('cus_mas', { tax_type: 1 }, { state_code: '29', gst_num: '' }) // all parties are of the company's own state
    const kinds = ['sale', 'sale', 'sale', 'purchase', 'expense', 'otherIncome'] as const
    const entries = Object.fromEntries(await Promise.all([...new Set(kinds)].map(async kind => [kind, await rows[kind](desk)]))) as Record<string, Entries>

    for (let entry = 0; entry < 24; entry++) {
      const kind = of(kinds)
      const id = await entries[kind]!.save(null)
      if (once(0.3)) await entries[kind]!.save(id)
      if (once(0.2)) await entries[kind]!.remove(id)
      else if (kind === 'sale' && once(0.3)) {
        const lines = await db.find('bill_det', { bill_mas_id: id, del_flag: 0 })
        const [bill] = await db.find('bill_mas', { id })
        if (bill!.sales_type === 0)
          await takeBack(
            db,
            [id],
            lines.map(({ qty }) => whole(1, qty)),
          )
      }
    }
    const { products, customers } = await host.must(billing.getBillingData, { inv_date: day })
    const line = newLine(of(products), 2, null, pricing)
    const bill = {
      id: null,
      party: of(customers),
      lines: [line],
      date: day,
      salesType: 0 as const,
      totals: billTotals([line], { taxed: true, overallDiscount: 0 }),
    }
    await billingWork(desk.unfinished).saveSale({ ...invoice(bill), draft: 'never paid' }, page)
    const jvLine = { led_src: 'head', amount: 90, ref_type: null, ref_no: null, ref_acc_id: null, ref_party_id: null, ref_date: null }
    await must('jvSave_desk', {
      jvDate: day,
      lines: [
        { ...jvLine, dr_cr: 1, led_id: heads.cgst },
        { ...jvLine, dr_cr: 0, led_id: heads.cash },
      ],
    })

    const file = await returnOf(db, span)
    expect(portalErrors(file)).toEqual([])
    const named = besideReturn(await gstWorkbook(db, span), await taxEntries(db, span), '29')
    expect(new Set(named.map(({ reason }) => reason))).toEqual(new Set(['unpaid', 'income', 'place', 'entry', 'supplier', 'code']))
    const declared = returnTotals(file)
    const goods = [...file.hsn!.hsn_b2b, ...file.hsn!.hsn_b2c]
    expect(sumOf([...goods.map(({ txval }) => txval), ...named.map(({ taxable = 0 }) => taxable)])).toBe(declared.txval)
    const { taxed, free } = soldIn(file)
    expect(sumOf([taxed.txval, free])).toBe(declared.txval)
    for (const [tax, column] of [
      ['igst', 'iamt'],
      ['cgst', 'camt'],
      ['sgst', 'samt'],
    ] as const) {
      const [{ moved }] = (await db.query(
        `SELECT SUM(amount) AS moved FROM ${postings} p WHERE head = ? AND kind NOT IN ('statutory', 'opening') AND day BETWEEN ? AND ?`,
        heads[tax],
        span.from,
        span.to,
      )) as [{ moved: number }]
      const beside = named
        .filter(({ reason, isInput }) => reason !== 'unpaid' && !isInput)
        .map(({ tax: own, returned }) => (own?.[tax] ?? 0) - (returned?.[tax] ?? 0))
      // The portal works out each line's tax itself, so the two may differ by a paisa.
      expect([tax, Math.abs(moved - taxed[column] - sumOf(beside)) < 1]).toEqual([tax, true])
    }
    expect(await disagreements(db)).toEqual([])
  },
  60_000,
)

/** Saves unfinished documents once more, as users do; `between` runs before that. Nothing was paid on another PC. */
const tireless = ({ saverOf: kind, ...unfinished }: Unfinished, between: () => void) =>
  ({
    ...unfinished,
    saverOf(...[name, row]: Parameters<typeof kind>) {
      const save = kind(name, row)
      let drafts = 0
      return async (...[asking, ...more]: Parameters<typeof save>) => {
        const asked = { ...asking, draft: `${name} ${++drafts}` }
        const answer = await save(asked, ...more).catch(() => undefined)
        if ((answer as { success?: boolean } | undefined)?.success) return answer
        between()
        return save(asked, ...more).catch(error => {
          if (!(error instanceof Doubtful && 'here' in error.doubt.ways)) throw error
          unfinished.answer(error.doubt.save, error.doubt.about, 'here')
          return save(asked, ...more)
        })
      }
    },
  }) as Unfinished

test.each(Object.entries(rows))(
  '%s: whichever answer gets lost, and whatever the clock of this PC says, it is entered once',
  async (kind, open) => {
    const desk = await openDesk(kind === 'feeBill' ? 'NIVRA4' : undefined)
    const { cloud, db } = desk
    let isPutRight = false
    const { save } = await open({ ...desk, unfinished: tireless(desk.unfinished, () => isPutRight && putClock(0)) })
    const count = async () => (await db.query(`SELECT DISTINCT doc FROM ${postingsOf[kind as MovedByHost]} p WHERE amount <> 0`)).length
    cloud.log.length = 0
    await save(null)
    const writes = [...new Set(cloud.log.flatMap(({ endpoint }) => (isRead(endpoint) ? [] : endpoint)))]
    for (const [place, ahead] of [...wrongClocks, ...wrongClocks].entries()) {
      isPutRight = place >= wrongClocks.length
      for (const endpoint of writes) {
        const before = await count()
        putClock(ahead)
        cloud.misbehave(endpoint, 'lost', 1)
        await save(null)
        cloud.behave()
        putClock(0)
        expect([endpoint, ahead, await count(), await disagreements(db)]).toEqual([endpoint, ahead, before + (kind === 'payroll' ? 0 : 1), []]) // a day has its wages once
      }
    }
  },
  60_000,
)
