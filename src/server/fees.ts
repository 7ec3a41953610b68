// What a school bills its students: the bill and its lines, how it was settled, and the receipts that came later. The rules are those of sales bills.
import { accountsBefore, accountsOf, findAccounts, saveAccounts, settleBill } from '../books/accounts.ts'
import { moveAssets } from '../books/balances.ts'
import { billLines, feeNumber, saveBill } from '../books/bills.ts'
import { cancelBill } from '../books/cancel-bill.ts'
import type { Database } from '../books/database.ts'
import { balanceOf, billsAndCredits } from '../books/pending.ts'
import { billSettledBy } from '../books/settled-by.ts'
import { savedSettlement } from '../books/settlements.ts'
import { endOf, placeOf, stockOn } from '../books/stock.ts'
import { entryDay } from '../books/years.ts'
import { student } from '../masters/rules/party.ts'
import { today } from '../toolkit/rules/calendar.ts'
import { nameSearch } from '../toolkit/rules/names.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, isSettled, refuse, type Subsystem } from './answers.ts'
import { splitIn } from './billing.ts'
import { listedProduct, withBatch } from './products.ts'
import { narrowedBy } from './reports.ts'
import { groupPaymentAnswer, listOpenAnswer, payMany, payOneAnswer } from './settlements.ts'
import { columns } from './tables.ts'

/** Returns the students, sorted by name, each with the name of his class. `which`: further conditions in SQL on the student `c`, such as " AND c.id = ?". */
export const students = (db: Database, which = '', ...values: (string | number)[]) =>
  db.query<{ id: number; cus_name: string; roll_no: string; class_id: number }>(
    `SELECT c.*, k.class_name FROM cus_mas c LEFT JOIN class_mas k ON k.id = c.class_id AND k.del_flag = 0
     WHERE c.cus_cat = ${student} AND c.del_flag = 0${which} ORDER BY c.cus_name, c.id`,
    ...values,
  )

const found = async (db: Database, typed: unknown) => nameSearch(await students(db), ({ cus_name }) => cus_name)(String(typed ?? ''))

/** What a student owes, for fees and for all else. Old balances and other sales are among the sales bills; what he has to his credit counts once. */
async function owedBy(db: Database, party: number) {
  const [{ bills, credits }, sales] = await Promise.all([billsAndCredits(db, 'feeBill', { party }), billsAndCredits(db, 'sale', { party })])
  return balanceOf({ bills: [...bills, ...sales.bills], credits })
}

/** Refuses a second bill for the proforma `id`: another desk may have billed it since this one opened it. */
async function needUnbilled(db: Database, id: number) {
  const [bill] = await db.query<{ inv_num: string }>(
    'SELECT b.inv_num FROM performa_mas p JOIN edu_bill_mas b ON b.id = p.bill_hardware_id AND b.del_flag = 0 WHERE p.id = ?',
    id,
  )
  if (bill) throw new Refusal(`This proforma was billed meanwhile, with ${bill.inv_num}`)
}

export const fees: Subsystem = {
  tables: {
    edu_bill_mas: columns({
      entered: true,
      keeps: { cus_id: 'fee bills' },
      whole: 'sales_type gst_price_mode existingPerformaId acd_id created_usr',
      money: 'discount_amt tot_amt tot_cgst tot_sgst grand_tot_amt',
      text: `inv_num resp_num inv_date created_at discount_reason spec_note driver_name vehicle_no shippingAddress shippingPin
        irn ack_no ack_date ewb_no ewb_date`,
    }),
    edu_bill_det: columns({
      entered: true,
      keeps: { prod_id: 'fee bills' },
      whole: 'bill_mas_id batch_id part ledg_stat',
      money: 'qty free_qty mrp price disc_percentage productDiscount tot_price tot_cgst tot_sgst tax_percent part_wdv book_value',
    }),
    edu_acc_mas: columns({
      entered: true,
      keeps: { cus_id: 'fee bills' },
      whole: 'inv_id adv_id sales_type tax_type settlement_group_id',
      money: 'inv_amt adv_inv_amt tot_cgst tot_sgst',
      text: 'date ref_no',
    }),
    edu_acc_det: columns({
      entered: true,
      keeps: { org_bank_id: 'fee receipts' },
      whole: 'acc_id per_id entry_stat group_id jv_id match_stat created_usr',
      money: 'in_cash in_bank in_credit discount setoff',
      text: 'bank_ref_no entry_date',
    }),
  },
  indexes: { edu_bill_mas: ['inv_num', 'cus_id'], edu_bill_det: ['bill_mas_id'], edu_acc_mas: ['inv_id', 'cus_id'], edu_acc_det: ['acc_id', 'group_id'] },

  answers: {
    getBillingDataedu_desk: async ({ inv_date }, { db, user }) =>
      done({
        products: await db.query(
          `SELECT ${listedProduct}, COALESCE(s.qty, 0) AS available_stock FROM ${withBatch} LEFT JOIN ${stockOn(await placeOf(db, user.id))} s ON s.prod_id = p.id
           WHERE p.del_flag = 0 AND p.prod_cat = 0 AND (p.ledg_stat = 0 OR p.spec_stat = 1) ORDER BY p.id DESC`,
          endOf(inv_date || today(new Date())),
        ),
        customers: await students(db),
      }),
    getLastInvoiceNumber_edu_desk: async (_request, { db }) => done({ invoiceNumber: await feeNumber(db, await entryDay(db), {}) }),
    async generateInvoice_edu_desk({ data }, { db }) {
      if (data.existingPerformaId && !data.invoiceId) await needUnbilled(db, Number(data.existingPerformaId))
      const saved = await saveBill(db, 'feeBill', data)
      if (data.existingPerformaId) await db.update('performa_mas', { id: Number(data.existingPerformaId) }, { bill_hardware_id: saved.invoiceId })
      return done({ ...saved, respNum: saved.invNum_pass }) // the page tells it as the number of the saved bill
    },
    async getInvoiceById_edu_desk({ invoiceId }, { db }) {
      const [bill] = await db.query('SELECT * FROM edu_bill_mas WHERE id = ? AND del_flag = 0', invoiceId)
      if (!bill) return done(null)
      const [customer] = await students(db, ' AND c.id = ?', Number(bill.cus_id))
      return done({ ...bill, customer_id: bill.cus_id, customer, items: await billLines(db, 'feeBill', bill.id as number) })
    },
    async getInvoiceReportedu_desk({ fromDate, toDate, customerId }, { db }) {
      const { where, values } = narrowedBy([
        ['b.inv_date >= ?', fromDate],
        ['b.inv_date <= ?', toDate],
        ['b.cus_id = ?', customerId],
      ])
      return done(
        await db.query(
          `SELECT b.id, b.inv_date, b.inv_num, b.grand_tot_amt, b.del_flag, b.created_at, c.cus_name,
             CASE WHEN a.id IS NULL AND b.del_flag = 0 THEN 1 ELSE 0 END AS is_unpaid
           FROM edu_bill_mas b JOIN cus_mas c ON c.id = b.cus_id LEFT JOIN edu_acc_mas a ON a.inv_id = b.id AND a.del_flag = 0 WHERE 1 = 1${where} ORDER BY b.inv_date DESC, b.id DESC`,
          ...values,
        ),
      )
    },
    getCustomersBySearchedu_desk: async ({ q }, { db }) => done(await found(db, q)),
    async markInvoiceDeletededu_desk({ invoiceId }, { db }) {
      await cancelBill(db, 'feeBill', invoiceId)
      return done()
    },
    checkSalesAccAdjustededu: async ({ invoiceId }, { db }) => isSettled(await billSettledBy(db, 'feeBill', invoiceId)),

    getOldeduInvoiceDetailse_desk: async ({ inv_id }, { db }) => done(await accountsBefore(db, 'feeBill', inv_id)),
    getAccMasByInvoiceedu_desk: async ({ inv_id }, { db }) => done(await accountsOf(db, 'feeBill', inv_id)),
    getAccMasByIdedu_desk: async ({ accMasId }, { db }) => done(await findAccounts(db, 'feeBill', accMasId)),
    insertAccMasedu_desk: async ({ advId, ...sent }, { db }) =>
      done(undefined, { insertId: await moveAssets(db, null, () => saveAccounts(db, 'feeBill', null, { ...sent, adv_id: advId }), 'feeBill') }),
    async updateAccMasedu_desk({ id, advId, ...sent }, { db }) {
      await moveAssets(db, id, () => saveAccounts(db, 'feeBill', id, { ...sent, adv_id: advId }), 'feeBill')
      return done()
    },
    insertAccDetedu_desk: async (sent, { db }) => done(undefined, { insertId: await settleBill(db, 'feeBill', sent.acc_id, sent.ent_dt, splitIn(sent)) }),
    updateAccDetedu_desk: async (sent, { db }) => done(undefined, { insertId: await settleBill(db, 'feeBill', sent.acc_id, sent.ed_date, splitIn(sent)) }),
    async saveEwayDetails({ invoiceId, eway_no: ewb_no, valid_till: ewb_date }, { db }) {
      return (await db.update('edu_bill_mas', { id: invoiceId, del_flag: 0 }, { ewb_no, ewb_date })) ? done() : refuse('This bill no longer exists')
    },
    getfeepenList_desk: listOpenAnswer('feeBill'),
    getFeeCustomers_desk: async ({ q }, { db }) => done(await found(db, q)),
    saveFeePayment_desk: payOneAnswer('feeBill', 'acc_id', 'cus_id'),
    saveFeeFullSettlement_desk: (request, { db, user }) => payMany(db, 'feeBill', user.id, request, request.cus_id),
    /** Returns a receipt with what this bill got of it, also when it has settled several. */
    async getFeeGroupPaymentData_desk({ group_id, acc_id }, { db }) {
      const { bills, ...group } = await savedSettlement(db, 'feeBill', group_id)
      // What a journal has charged is listed by its line, with an id below 0, and has a bill since it was paid.
      const own = acc_id < 0 && bills.length === 1 ? bills[0] : bills.find(bill => bill.acc_id === acc_id)
      if (!own) return refuse('This receipt no longer exists')
      const [party] = await db.query<{ cus_name: string }>('SELECT cus_name FROM cus_mas WHERE id = ?', group.cus_id)
      const { in_cash, in_bank, inv_num, original_credit } = own
      return done({ ...group, ...party, acc_id: own.acc_id, inv_num, in_cash, in_bank, original_credit })
    },
    getFeeFullSettlementGroupData_desk: groupPaymentAnswer('feeBill'),
    getCustomerPendingAmountedu: async ({ cus_id }, { db }) => done(undefined, { final_credit: Math.max(await owedBy(db, cus_id), 0) }),
  },
}
