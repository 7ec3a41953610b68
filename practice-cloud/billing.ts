// Sales: the bill, its lines, and how it was settled.
import { advanceKind, cancelAdvance, findAdvance, openAdvances, saveAdvance, setRemainder } from '../src/books/advances.ts'
import { rebook, save } from '../src/books/balances.ts'
import { billLines, billNumber, deleteBill, findBill, isSettledLater, numbering, saveBill } from '../src/books/bills.ts'
import type { Database } from '../src/books/database.ts'
import { heads } from '../src/books/heads.ts'
import { needSum, pending, splitOf, writeSplit } from '../src/books/money.ts'
import { settle } from '../src/books/settlements.ts'
import { useBatches, useStock } from '../src/books/stock.ts'
import { needOpenYear } from '../src/books/years.ts'
import { createdText, shownDay, today } from '../src/toolkit/rules/calendar.ts'
import { toPaise } from '../src/toolkit/rules/inr.ts'
import { done, type Request, refuse, type Subsystem } from './answers.ts'
import { seedHistory } from './seed/history.ts'
import { columns } from './tables.ts'

const entryOf = async (db: Database, inv_id: unknown) =>
  (await db.query<Request>('SELECT * FROM acc_mas WHERE inv_id = ? AND del_flag = 0', Number(inv_id) || -1))[0] ?? null

/** A bill's accounts keep the tax type of the party as it was then, so that a later change of the party moves no old tax. */
async function accountsOf(db: Database, { advId, ...entry }: Request, inv_id: number) {
  const { sales_type, grand_tot_amt } = await findBill(db, inv_id)
  needSum(grand_tot_amt, entry.inv_amt, 'The accounting entry')
  const [party] = await db.query<{ tax_type: number }>('SELECT tax_type FROM cus_mas WHERE id = ?', Number(entry.cus_id))
  await needOpenYear(db, entry.date)
  return { ...entry, adv_id: advId, sales_type, tax_type: party?.tax_type }
}

/** The bill's own money row. It must add up to the bill, or the books would lose their balance. */
async function settledBy(db: Database, { acc_id, in_cash = 0, in_bank = 0, in_credit = 0, org_bank_id, bank_ref_no, group_id }: Request, day: string) {
  const [entry] = await db.query<Request>('SELECT * FROM acc_mas WHERE id = ? AND del_flag = 0', Number(acc_id))
  if (!entry) return refuse('This invoice has no accounts yet')
  needSum(entry.inv_amt, Number(in_cash) + Number(in_bank) + Number(in_credit) + entry.adv_inv_amt, 'The payment')
  await needOpenYear(db, day)
  const split = { in_cash, in_bank, in_credit, org_bank_id, bank_ref_no, group_id }
  const insertId = await save(db, 'sale', entry.id, () => writeSplit(db, 'sale', entry.id, day, split))
  return done(undefined, { insertId })
}

/** What a party owes on its bills, less what it paid in advance. */
async function owedBy(db: Database, cus_id: unknown, without?: number) {
  const bills = await pending(db, 'sale', { party: Number(cus_id), without })
  const advances = await openAdvances(db, heads.advanceReceived, Number(cus_id), without)
  const sum = (amounts: number[]) => toPaise(amounts.reduce((total, amount) => total + amount, 0))
  return { bills: sum(bills.map(({ final_credit }) => final_credit)), advances: sum(advances.map(({ rem_adv_amt }) => rem_adv_amt)) }
}

/** The advance that an overpaid bill has left. */
export async function leftOver(db: Database, inv_id: number) {
  const [advance] = await db.query<{ adv_id: number; rem_adv_amt: number; in_cash: number; in_bank: number }>(
    `SELECT a.id AS adv_id, a.rem_adv_amt, d.in_cash, d.in_bank FROM adv_pay a JOIN adv_det d ON d.adv_id = a.id AND d.entry_stat = 0
     WHERE a.inv_id = ? AND a.per_sub_id = ? AND a.del_flag = 0`,
    inv_id,
    heads.advanceReceived,
  )
  return advance
}

export const billing: Subsystem = {
  tables: {
    bill_mas: columns({
      entered: true,
      keeps: { cus_id: 'sales' },
      whole: 'sales_type est_stat pos_stat gst_price_mode cus_pr_type stock_skip trans_type existingPerformaId created_usr',
      money: 'discount_amt tot_amt tot_cgst tot_sgst grand_tot_amt',
      text: `inv_num resp_num inv_date created_at discount_reason spec_note walkin_name walkin_phone walkin_addr driver_name vehicle_no distance vehicleType
        transactionType ewayDocType ewaySupplyType ewaySubSupplyType shippingName shippingGst shippingNumber shippingCity shippingState shippingStateCode
        shippingAddress shippingPin dispatchName dispatchNumber dispatchGst dispatchAddr dispatchPin dispatchCity dispatchState dispatchStateCode
        irn ack_no ack_date einvoice_pdf_url einvoice_qr ewb_no ewb_date ewb_pdf_url`,
    }),
    bill_det: columns({
      entered: true,
      keeps: { prod_id: 'sales' },
      whole: 'bill_mas_id batch_id part ledg_stat',
      money: 'qty free_qty mrp price disc_percentage productDiscount tot_price tot_cgst tot_sgst tax_percent part_wdv',
      text: 'serial_num',
    }),
    acc_mas: columns({
      entered: true,
      keeps: { cus_id: 'opening balances' },
      whole: 'inv_id adv_id sales_type tax_type settlement_group_id',
      money: 'inv_amt adv_inv_amt tot_cgst tot_sgst',
      text: 'date',
    }),
    acc_det: columns({
      entered: true,
      keeps: { org_bank_id: 'sales' },
      whole: 'acc_id per_id entry_stat group_id created_usr',
      money: 'in_cash in_bank in_credit discount',
      text: 'bank_ref_no entry_date',
    }),
    money_group: columns({ entered: true, whole: 'cus_id org_bank_id created_usr', text: 'entry_date bank_ref_no remarks' }),
    sales_return_mas: columns({ entered: true, keeps: { cus_id: 'sales returns' }, whole: 'inv_id shown_inv_id', money: 'tot_amt', text: 'salesrt_date' }),
  },
  indexes: { bill_mas: ['inv_num', 'cus_id'], bill_det: ['bill_mas_id'], acc_mas: ['inv_id', 'cus_id'], acc_det: ['acc_id', 'group_id'] },

  async seed(db, { code }) {
    if (code !== 'NIVRA1') return
    // Every year is open while the past is written.
    const [active] = await db.query('SELECT id FROM fy_mas WHERE active = 1')
    await db.update('fy_mas', {}, { active: 1 })
    await seedHistory(db)
    await db.update('fy_mas', {}, { active: 0 })
    await db.update('fy_mas', { id: active!.id }, { active: 1 })
  },

  answers: {
    generateInvoice_desk: async ({ data }, { db }) => done(await saveBill(db, data)),
    async getLastInvoiceNumber_desk({ cus_id, invDate }, { db }) {
      const b2cSeriesOn = (await numbering(db))?.b2c_series_on ? 1 : 0
      return done({ invoiceNumber: await billNumber(db, invDate || today(new Date()), { customerId: cus_id ?? undefined }), b2cSeriesOn })
    },
    getLastEstimateInvoiceNumber_desk: async (_request, { db }) => done({ invoiceNumber: await billNumber(db, today(new Date()), { est_stat: 1 }) }),
    getLastInvoiceNumberBlock_desk: async (_request, { db }) => done({ invoiceNumber: await billNumber(db, today(new Date()), { salesType: 1 }) }),
    async getInvoiceById_desk({ invoiceId }, { db }) {
      const [bill] = await db.query('SELECT * FROM bill_mas WHERE id = ? AND del_flag = 0', Number(invoiceId))
      if (!bill) return done(null)
      const [customer] = await db.query('SELECT * FROM cus_mas WHERE id = ?', bill.cus_id!)
      return done({ ...bill, customer_id: bill.cus_id, salesType: bill.sales_type, customer, items: await billLines(db, bill.id as number) })
    },
    getInvoiceProducts_desk: async ({ invoiceId }, { db }) => done(invoiceId ? await billLines(db, invoiceId) : []),
    async markInvoiceDeleted_desk({ invoiceId }, { db }) {
      await deleteBill(db, Number(invoiceId))
      return done()
    },

    async getCustomerDetails_desk({ customerId }, { db }) {
      const [party] = await db.query(
        `SELECT c.cus_name, c.cus_phone, c.cus_addr AS cus_address, c.gst_num AS gst_number, c.state_name AS state, c.roll_no, k.class_name
         FROM cus_mas c LEFT JOIN class_mas k ON k.id = c.class_id WHERE c.id = ? AND c.cus_cat <> 1 AND c.del_flag = 0`,
        Number(customerId),
      )
      return done(party ?? null)
    },
    getCustomerPendingAmount: async ({ cus_id }, { db }) => done(undefined, { final_credit: (await owedBy(db, cus_id)).bills }),
    async getCustomerPendingAmountSigned({ cus_id, exclude_inv_id }, { db }) {
      const { bills, advances } = await owedBy(db, cus_id, Number(exclude_inv_id) || undefined)
      return done(undefined, { final_credit: toPaise(bills - advances) })
    },

    async saveStockSales_desk({ data: { prod_id, qty, date, created_usr } }, { db, user }) {
      await needOpenYear(db, date)
      await useStock(db, Number(prod_id), Number(qty), date, created_usr || user.id)
      return done()
    },
    async saveStockSalesBatch_desk({ data: { prod_id, lines, date, created_usr, bill_mas_id } }, { db, user }) {
      await needOpenYear(db, date)
      await useBatches(db, Number(bill_mas_id), Number(prod_id), lines, date, created_usr || user.id)
      return done()
    },
    getBillStockSkip_desk: async ({ bill_id }, { db }) => done(undefined, { skipped: (await findBill(db, bill_id)).stock_skip === 1 }),
    async setBillStockSkip_desk({ bill_id, skipped }, { db }) {
      await db.update('bill_mas', { id: bill_id }, { stock_skip: Boolean(skipped) })
      return done()
    },

    checkSalesReturnExists: async ({ invoiceId }, { db }) =>
      done((await db.query('SELECT id FROM sales_return_mas WHERE inv_id = ? AND del_flag = 0', Number(invoiceId) || -1)).length > 0),
    checkSalesAccAdjusted: async ({ invoiceId }, { db }) => done(await isSettledLater(db, invoiceId ?? -1)),

    checkSalesExistStat: async ({ invoiceId }, { db }) => done((await findBill(db, invoiceId ?? -1)).sales_type === 1),

    getAccMasByInvoice_desk: async ({ inv_id }, { db }) => done(await entryOf(db, inv_id)),
    getAccMasById_desk: async ({ accMasId }, { db }) =>
      done((await db.query('SELECT * FROM acc_mas WHERE id = ? AND del_flag = 0', Number(accMasId)))[0] ?? null),
    async getOldInvoiceDetails_desk({ inv_id }, { db }) {
      const entry = await entryOf(db, inv_id)
      if (!entry) return done({ acc_id: null, old_inv_amt: 0, old_det: null, adv_inv_amt: 0, tot_cgst: 0, tot_sgst: 0 })
      const { id: acc_id, inv_amt: old_inv_amt, settlement_group_id, ...saved } = entry
      const [settlementAmount] = settlement_group_id
        ? await db.query(
            'SELECT SUM(in_cash) AS in_cash, SUM(in_bank) AS in_bank FROM acc_det WHERE group_id = ? AND entry_stat = 1 AND del_flag = 0 HAVING COUNT(*) > 0',
            settlement_group_id,
          )
        : []
      return done({
        ...saved, // with the party and tax type of then, for taking tax off the right heads
        acc_id,
        old_inv_amt,
        settlement_group_id,
        old_det: await splitOf(db, 'sale', acc_id),
        linkedAdvance: (await leftOver(db, Number(inv_id))) ?? null,
        settlementAmount: settlementAmount ?? null,
      })
    },
    async insertAccMas_desk(sent, { db }) {
      if (await entryOf(db, sent.inv_id)) return refuse('The accounts of this invoice are already saved')
      const entry = await accountsOf(db, sent, sent.inv_id)
      return done(undefined, { insertId: await save(db, 'sale', null, () => db.insert('acc_mas', entry)) })
    },
    async updateAccMas_desk({ id, ...sent }, { db }) {
      const [entry] = await db.query<Request>('SELECT inv_id, date FROM acc_mas WHERE id = ? AND del_flag = 0', Number(id))
      if (!entry) return refuse('This invoice has no accounts yet')
      await needOpenYear(db, entry.date)
      const changes = await accountsOf(db, sent, entry.inv_id)
      await save(db, 'sale', Number(id), () => db.update('acc_mas', { id }, changes))
      return done()
    },
    insertAccDet_desk: async (sent, { db }) => settledBy(db, sent, sent.ent_dt),
    updateAccDet_desk: async (sent, { db }) => settledBy(db, sent, sent.ed_date),

    async claimPendingSalesReturns_desk({ cus_id, inv_id }, { db }) {
      await db.update('sales_return_mas', { cus_id, shown_inv_id: 0, del_flag: 0 }, { shown_inv_id: inv_id })
      return done()
    },

    getCustomerAdvancesForBilling_desk: async ({ cus_id, exclude_invoice_adv_id }, { db }) =>
      done(await openAdvances(db, heads.advanceReceived, Number(cus_id), Number(exclude_invoice_adv_id) || undefined)),
    async applyAdvanceAmount_desk({ data: { adv_id, amt } }, { db }) {
      await setRemainder(db, Number(adv_id), Math.abs(Number(amt) || 0))
      return done()
    },
    async reconcileInvoiceAdvance_desk(sent, { db, user }) {
      const per_sub_id = sent.adv_side === 'purchase' ? heads.advancePaid : heads.advanceReceived
      const [owned] = await db.query<{ id: number }>(
        'SELECT id FROM adv_pay WHERE inv_id = ? AND per_sub_id = ? AND del_flag = 0',
        Number(sent.invoice_adv_id),
        per_sub_id,
      )
      await needOpenYear(db, sent.entry_date)
      const [in_cash, in_bank] = [Number(sent.target_cash) || 0, Number(sent.target_bank) || 0]
      if (in_cash + in_bank < 0.01) {
        if (owned && sent.cancel_if_zero) await cancelAdvance(db, owned.id)
        return done(undefined, { adv_id: null, rem_adv_amt: 0 })
      }
      const { cus_id, org_bank_id, bank_ref_no, description, group_id } = sent
      const advance = {
        in_cash,
        in_bank,
        cus_id,
        org_bank_id,
        bank_ref_no,
        description,
        group_id,
        per_sub_id,
        adv_date: sent.entry_date,
        inv_id: sent.invoice_adv_id,
        created_usr: user.id,
      }
      const adv_id = await rebook(db, advanceKind(per_sub_id), owned?.id ?? null, () => saveAdvance(db, owned?.id ?? null, advance))
      return done(undefined, { adv_id, rem_adv_amt: (await findAdvance(db, adv_id)).rem_adv_amt })
    },

    async getDebtorsList_desk({ fd, td, cus_id, exclude_inv_id }, { db }) {
      const bills = await pending(db, 'sale', { from: fd, to: td, party: Number(cus_id) || undefined, without: Number(exclude_inv_id) || undefined })
      return done(bills.map(bill => ({ ...bill, doc_date: shownDay(bill.date), doc_created_at: createdText(bill.created_at ?? bill.date) })))
    },
    async saveFullSettlement_desk(
      { mode, amount, in_cash = mode === 'bank' ? 0 : amount, in_bank = mode === 'bank' ? amount : 0, ...settlement },
      { db, user },
    ) {
      const group_id = await settle(db, 'sale', {
        ...(settlement as { cus_id: number; entry_date: string }),
        in_cash: Number(in_cash),
        in_bank: Number(in_bank),
        created_usr: user.id,
      })
      return done(undefined, { group_id })
    },
  },
}
