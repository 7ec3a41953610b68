// Measures saves: how much the record of each step on this PC's disk slows them, and large purchases.
import { renameSync } from 'node:fs'
import { join } from 'node:path'
import { aPayment, aSale } from '../src/billing/test/a-sale.ts'
import type { PurchaseToSave } from '../src/purchase/operations.ts'
import { today } from '../src/toolkit/rules/calendar.ts'
import type { Row } from './bench.ts'
import { answerOf } from './road.ts'
import type { Trial } from './trial.ts'

export function savedBill(trial: Trial): Row {
  const { cloud, folder } = trial
  async function save() {
    const sale = aSale(
      1001,
      Array.from({ length: 20 }, (_, at) => [at + 1, 1, 100]),
    )
    cloud.misbehave('*', 'far')
    const from = performance.now()
    const { invoiceId } = await answerOf<{ invoiceId: number }>(trial, 'saveSale', sale)
    await answerOf(trial, 'saveSalePayment', { ...aPayment(sale.bill, {}), invoiceId, number: '' })
    const time = performance.now() - from
    cloud.behave()
    return time
  }
  /** Saves a bill while its steps can't be written to the disk, which doesn't stop a sale. */
  async function saveWithout() {
    const records = join(folder, 'unfinished')
    const { error } = console
    renameSync(records, `${records}-away`)
    console.error = () => {}
    return save().finally(() => {
      console.error = error
      renameSync(`${records}-away`, records)
    })
  }
  return {
    what: 'Saving and paying a bill of 20 lines, each answer taking 50 ms',
    go: save,
    against: { what: 'the same without its record', go: saveWithout },
    limit: 1.1,
  }
}

let number = 0
/** Returns a purchase of so many different products, so that the stock changes in as many rows. */
async function aPurchase({ cloud }: Trial, lines: number): Promise<PurchaseToSave> {
  const db = cloud.books()
  const goods = await db.query<{ id: number }>('SELECT id FROM prod_mas WHERE del_flag = 0 AND ledg_stat = 0 ORDER BY id LIMIT ?', lines)
  if (goods.length < lines) throw new Error('The shop has too few products')
  const [supplier] = await db.query<{ id: number }>('SELECT id FROM cus_mas WHERE cus_cat = 1 LIMIT 1')
  const date = today(new Date())
  const line = { qty: 1, free_qty: 0, price: 10, productDiscount: 0, discPercentage: 0, groupDiscount: 0, serial_num: '' }
  const invNum = `BENCH/${++number}`
  return {
    bill: {
      invoiceId: null,
      customerId: supplier!.id,
      invNum,
      invDate: date,
      purchaseType: 0,
      gstPriceMode: 0,
      autoInvNum: false,
      uploaded_invoice_base64: null,
      stock: goods.map(({ id }) => ({ prod_id: id, qty: 1, amt: 10, date })),
      totals: { discount: 0, discountReason: '', spec_note: '', subtotal: 10 * lines, cgst: 0, sgst: 0, grandTotal: 10 * lines },
      items: goods.map(({ id }) => ({ ...line, prod_id: id, totalPrice: 10, p_tot_cgst: 0, p_tot_sgst: 0, taxPercent: 0 })),
    },
    names: {},
    party: 'Supplier',
    draft: invNum,
  }
}

async function savePurchase(trial: Trial, asked: PurchaseToSave) {
  const { invoiceId, left } = await answerOf<{ invoiceId: number; left?: string[] }>(trial, 'savePurchase', asked)
  if (left?.length) throw new Error('The purchase was not saved')
  return invoiceId
}

/** Runs in the page: changes the rate of a line in the middle, and returns the milliseconds until the new amounts are shown. */
function changeRate(rate: number) {
  const boxes = document.querySelectorAll<HTMLInputElement>('#billingTableBody [data-field=prod_price]')
  const box = boxes[boxes.length >> 1]!
  box.focus()
  box.value = String(rate)
  document.body.getBoundingClientRect()
  const from = performance.now()
  box.dispatchEvent(new Event('change', { bubbles: true }))
  document.body.getBoundingClientRect() // makes the browser lay out the page
  return performance.now() - from
}

export function purchaseRate(trial: Trial): Row {
  let rate = 10
  let opened: Promise<unknown> | undefined
  async function open() {
    const id = await savePurchase(trial, await aPurchase(trial, 200))
    await trial.opens(`purchaseorder?edit=${id}`, '#billingTableBody tr:nth-child(200)')
    await trial.stocked()
  }
  return {
    what: 'A rate changed on a purchase of 200 lines',
    async go() {
      await (opened ??= open())
      return trial.page.evaluate(changeRate, ++rate)
    },
    limit: 16,
  }
}

export function savedPurchase(trial: Trial): Row {
  const LINES = 100
  const { cloud } = trial
  return {
    what: `Saving a new purchase of ${LINES} lines until it can be paid, each answer taking 50 ms, without those for its stock`,
    async go() {
      const asked = await aPurchase(trial, LINES)
      cloud.misbehave('*', 'far')
      const from = performance.now()
      await savePurchase(trial, asked)
      const time = performance.now() - from
      cloud.behave()
      return time - LINES * 50 // the stock of its products is booked one after the other
    },
    limit: 800,
  }
}
