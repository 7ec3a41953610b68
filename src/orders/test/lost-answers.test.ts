// Orders, challans, proformas, jobs and transfers are saved once, though their answer got lost.
import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openTill } from '../../../practice-cloud/test/till.ts'
import { savePurchaseOrder } from '../../purchase/host/order-entry.ts'
import { stockEntries } from '../../stock/host/entries.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { looksSaved } from '../../toolkit/rules/operations.ts'
import { orderEntries } from '../host/entries.ts'

const page = { tell: () => {} }
const day = today(new Date())
const line = { prod_id: 1, qty: 2, price: 50, productDiscount: 0, totalPrice: 100 }
const totals = { subtotal: 100, cgst: 0, sgst: 0, grandTotal: 100, discount: 0, discountReason: '', spec_note: '' }
const paper = { invoiceId: null, customerId: 1001, invDate: day, totals, salesType: 0, created_usr: 1, items: [line] }

const kinds: Record<
  string,
  [endpoint: string, table: string, save: (unfinished: Unfinished) => (asked: never, from: typeof page) => Promise<unknown>, asked: object]
> = {
  'sales order': [
    'soSave_desk',
    'so_mas',
    unfinished => orderEntries(unfinished).soSave,
    {
      soMasId: null,
      customerId: 1001,
      soDate: day,
      discountAmt: 0,
      discountReason: '',
      specNote: '',
      routeId: null,
      routeLocId: null,
      totals,
      gstPriceMode: 0,
      items: [line],
    },
  ],
  challan: ['saveDC', 'dup_mas', unfinished => orderEntries(unfinished)['generate-DC-save'], { ...paper, srcPage: 'hardwarebill' }],
  'challan of a purchase': [
    'addDc_desk',
    'dup_mas',
    unfinished => orderEntries(unfinished)['add-dc'],
    { invoiceId: 1, dup_id: null, items: [{ ...line, taxPercent: 5 }] },
  ],
  proforma: [
    'generatePerformaInvoice',
    'performa_mas',
    unfinished => orderEntries(unfinished)['generate-performa-invoice'],
    { ...paper, checktable: 1, gstPriceMode: 0 },
  ],
  job: [
    'addJobSheet_desk',
    'job_sheet',
    unfinished => orderEntries(unfinished).addJobSheet,
    {
      id: null,
      job_num: '',
      job_date: day,
      finished_date: '',
      cus_id: 1001,
      mobile_no: '',
      IMEI_no: '',
      mobile_name: 'X1',
      compliant: 'Dead',
      amt: 100,
      naration: '',
    },
  ],
  'purchase order': [
    'poSave_desk',
    'po_mas',
    savePurchaseOrder,
    {
      poId: null,
      customerId: 1001,
      poNum: '',
      autoNum: true,
      poDate: day,
      expDate: null,
      remarks: '',
      taxType: 0,
      gstPriceMode: 0,
      discountAmt: 0,
      discountReason: '',
      src: 0,
      totals,
      items: [line],
    },
  ],
  'stock entry': [
    'saveStockRow_desk',
    'stock_mas',
    unfinished => stockEntries(unfinished).saveStockRow,
    { id: null, prod_id: '1', qty: 5, amt: 10, date: day },
  ],
  'bag entry': [
    'insertBagEntry',
    'bag_mas',
    unfinished => stockEntries(unfinished).insertBagEntry,
    { id: null, b_name: 'B1', prod_id: 1, t_plate: '10', t_bag: '2', n_bag: '2', b_date: day },
  ],
  production: [
    'insertProductionEntry',
    'production_entry',
    unfinished => stockEntries(unfinished).insertProductionEntry,
    { id: null, prod_id: 1, plate_count: 3, p_date: day, tot_prd: 3 },
  ],
  transfer: [
    'addStockTransfer_desk',
    'stk_transfer_mas',
    unfinished => stockEntries(unfinished).addStockTransfer,
    { stk_trans_date: day, from_stk: 0, to_stk: '1', items: [{ prod_id: 1, prod_qty: 2 }] },
  ],
}

/** Saves a record whose first answer has this fault, and saves it again. Returns the second answer. `says`: part of the first try's message. */
async function savedAgain([endpoint, table, save, asked]: (typeof kinds)[string], fault: 'lost' | 'bare', says?: string) {
  const { cloud, db, openSaves } = await openTill()
  const unfinished = openSaves()
  const enter = () => save(unfinished)(asked as never, page)
  const count = async () => (await db.query(`SELECT id FROM ${table}`)).length
  const before = await count()
  cloud.misbehave(endpoint, fault, 1)
  await expect(enter()).rejects.toThrow(says)
  const answer = await enter()
  expect([await count(), unfinished.list(), await disagreements(db)]).toEqual([before + 1, [], []])
  return answer
}

test.each(Object.entries(kinds))('a %s whose answer got lost is saved once', async (_what, kind) => {
  expect(looksSaved(await savedAgain(kind, 'lost', 'did not answer'))).toBe(true)
})

test.each(['challan', 'proforma'])('a %s that the server has taken without telling its id is not saved a second time', async what => {
  expect(await savedAgain(kinds[what]!, 'bare')).toMatchObject({ success: true, invoiceId: expect.any(Number) })
})

test.each([
  ['challan', 'Delivery Challan'],
  ['proforma', 'Proforma'],
])('a %s that was cut off is listed by its name, and not as a sale', async (what, party) => {
  const [endpoint, , save, asked] = kinds[what]!
  const { cloud, openSaves } = await openTill()
  const unfinished = openSaves()
  cloud.misbehave(endpoint, 'lost', 1)
  await expect(save(unfinished)(asked as never, page)).rejects.toThrow()
  unfinished.leave(page as never)
  expect(unfinished.list()).toMatchObject([{ party }])
  await expect(save(unfinished)(asked as never, { tell: () => {} })).rejects.toThrow(`A ${party.toLowerCase()} of ₹ 100.00 was saved on this PC before`)
})
