// Goods that customers return, and goods that go back to suppliers.
import { partyOf } from '../books/bills.ts'
import { type Database, dayPart } from '../books/database.ts'
import { trades } from '../books/documents.ts'
import { isDeclared } from '../books/gst.ts'
import { billsAndCredits } from '../books/pending.ts'
import {
  nextReturnNumber,
  ofBills,
  type ReturnKind,
  returnable,
  returnKinds,
  type SentReturn,
  savedReturn,
  saveRefund,
  saveReturn,
  type Which,
} from '../books/returns.ts'
import { stockOf } from '../books/stock.ts'
import { today } from '../toolkit/rules/calendar.ts'
import { type Answer, done, type Request, type Subsystem } from './answers.ts'
import { pendingFilter } from './settlements.ts'
import { columns } from './tables.ts'

/** The condition for the bills that a request means: a list, one, or all of a party. */
const asked = ({ invoiceId, customerId, invoiceIds }: Request) => {
  const bills = invoiceIds?.length > 0 ? invoiceIds : invoiceId ? [invoiceId] : []
  return bills.length > 0 ? ofBills(bills) : (['b.cus_id = ?', Number(customerId) || 0] as const)
}

const tablesOf = (kind: ReturnKind, called: string) => {
  const { header, lines, refund, number } = returnKinds[kind]
  return {
    [header]: columns({
      entered: true,
      keeps: { cus_id: called },
      whole: 'inv_id shown_inv_id group_id tax_type created_usr',
      money: 'tot_amt tot_cgst tot_sgst grand_tot_amt',
      text: `salesrt_date ${number} created_at`,
    }),
    [lines]: columns({
      entered: true,
      keeps: { prod_id: called },
      whole: 'sales_rt_id',
      money: 'qty price tot_price tot_cgst tot_sgst bill_discount',
    }),
    [refund]: columns({
      entered: true,
      keeps: { org_bank_id: called },
      whole: 'match_stat sales_rt_id inv_id cus_id tax_type created_usr',
      money: 'in_cash in_bank in_credit tot_cgst tot_sgst',
      text: 'date bank_ref_no',
    }),
  }
}
const indexesOf = (kind: ReturnKind) => {
  const { header, lines, refund } = returnKinds[kind]
  return { [header]: ['inv_id'], [lines]: ['sales_rt_id'], [refund]: ['sales_rt_id', 'inv_id'] }
}

/** True when all these sales are estimates without GST. One that has charged GST gives it back like any other sale. */
async function areEstimates(db: Database, [which, ...values]: Which) {
  const [taxed] = await db.query(`SELECT b.id FROM bill_mas b WHERE b.del_flag = 0 AND b.sales_type = 0 AND ${isDeclared} AND ${which} LIMIT 1`, ...values)
  return !taxed
}

/** Returns whose bill it is and its day, for any one of these bills. */
async function anyBill(db: Database, kind: ReturnKind, [which, ...values]: Which) {
  const { bill } = trades[returnKinds[kind].trade]
  const [found] = await db.query<{ cus_id: number; inv_date: string }>(
    `SELECT b.cus_id, b.inv_date FROM ${bill} b WHERE b.del_flag = 0 AND ${which} LIMIT 1`,
    ...values,
  )
  return found
}

const forReturn =
  (kind: ReturnKind): Answer =>
  async (request, { db }) => {
    const which = asked(request)
    const items = await returnable(db, kind, which)
    // Fixed assets don't come back: a bill with them has no items, but its party.
    const last = items.at(-1) ?? (await anyBill(db, kind, which)) // the latest bill comes first
    const [customer] = await db.query('SELECT *, state_name AS state FROM cus_mas WHERE id = ?', Number(last?.cus_id ?? request.customerId) || 0)
    if (!customer) return done(null)
    const inv_date = last?.inv_date
    const charged = items[0] && (await partyOf(db, returnKinds[kind].trade, { id: items[0].bill_id, cus_id: Number(items[0].cus_id) }))
    const party = { ...customer, mobile: customer.cus_phone, tax_type: (charged ?? customer).tax_type, inv_date }
    return done({ customer: kind === 'salesReturn' ? { ...party, est_stat: items[0] && (await areEstimates(db, which)) ? 1 : 0 } : party, items })
  }
const existing =
  (kind: ReturnKind): Answer =>
  async ({ salesReturnId, ...request }, { db }) => {
    if (salesReturnId) return done(await savedReturn(db, kind, salesReturnId))
    const { header, trade } = returnKinds[kind]
    const [which, ...values] = asked(request)
    const [latest] = await db.query<{ id: number }>(
      `SELECT r.id FROM ${header} r JOIN ${trades[trade].bill} b ON b.id = r.inv_id WHERE r.del_flag = 0 AND ${which} ORDER BY r.id DESC LIMIT 1`,
      ...values,
    )
    return done(latest ? await savedReturn(db, kind, latest.id) : null)
  }
const all =
  (kind: ReturnKind): Answer =>
  async (_request, { db }) => {
    const { header, trade } = returnKinds[kind]
    return done(
      await db.query(
        `SELECT r.*, b.inv_num, c.cus_name FROM ${header} r JOIN ${trades[trade].bill} b ON b.id = r.inv_id JOIN cus_mas c ON c.id = r.cus_id
         WHERE r.del_flag = 0 ORDER BY ${dayPart('r.salesrt_date')} DESC, CASE WHEN r.group_id > 0 THEN r.group_id ELSE r.id END DESC, r.id`,
      ),
    )
  }

export const returns: Subsystem = {
  tables: { ...tablesOf('salesReturn', 'sales returns'), ...tablesOf('purchaseReturn', 'purchase returns') },
  indexes: { ...indexesOf('salesReturn'), ...indexesOf('purchaseReturn') },

  answers: {
    getInvoiceForSalesReturn_desk: forReturn('salesReturn'),
    getExistingSalesReturn_desk: existing('salesReturn'),
    getAllSalesReturns_desk: all('salesReturn'),
    async saveSalesReturn_desk({ data }, { db, user }) {
      return done(undefined, await saveReturn(db, 'salesReturn', { ...data, created_usr: user.id }))
    },
    async saveSalesReturnAcc_desk({ data }, { db }) {
      await saveRefund(db, 'salesReturn', data.sales_rt_id, data)
      return done()
    },
    getDebtorsReturnCredits_desk: async (request, { db }) => done((await billsAndCredits(db, 'sale', pendingFilter(request), true)).credits),

    getPurchaseInvoiceList: async (_request, { db }) =>
      done(await db.query('SELECT b.id, b.inv_num, b.del_flag, c.cus_name FROM pur_order_mas b JOIN cus_mas c ON c.id = b.cus_id ORDER BY b.id DESC')),
    getInvoiceForPurchaseReturn: forReturn('purchaseReturn'),
    getExistingPurchaseReturn: existing('purchaseReturn'),
    getAllPurchaseReturns_desk: all('purchaseReturn'),
    async savePurchaseReturnMasSub(request, { db, user }) {
      return done(undefined, await saveReturn(db, 'purchaseReturn', { ...(request as SentReturn), created_usr: user.id }))
    },
    async savePurchaseReturnAcc(request, { db }) {
      await saveRefund(db, 'purchaseReturn', request.sales_rt_id, request)
      return done()
    },
    getNextPurchaseReturnInvNum_desk: async ({ ret_date }, { db }) => done(await nextReturnNumber(db, 'purchaseReturn', ret_date || today(new Date()))),
    checkStockAvailableForReturn: async ({ prod_id }, { db }) => done(await stockOf(db, prod_id, today(new Date()))),
  },
}
