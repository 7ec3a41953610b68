// What it costs that a save is kept on the disk as it goes.
import { renameSync } from 'node:fs'
import { join } from 'node:path'
import { aPayment, aSale } from '../src/billing/test/a-sale.ts'
import type { PurchaseToSave } from '../src/purchase/operations.ts'
import { today } from '../src/toolkit/rules/calendar.ts'
import { unpacked } from '../src/toolkit/rules/travel.ts'
import type { Row } from './bench.ts'
import type { Trial } from './trial.ts'

export function savedBill({ host, cloud, folder, windows }: Trial): Row {
  const ask = async (name: string, args: object) => unpacked(String(await host.ask(name, args, windows.main))).answer as { success: boolean; invoiceId: number }
  async function save() {
    const sale = aSale(
      1001,
      Array.from({ length: 20 }, (_, at) => [at + 1, 1, 100]),
    )
    cloud.misbehave('*', 'far')
    const from = performance.now()
    const { success, invoiceId } = await ask('saveSale', sale)
    const paid = await ask('saveSalePayment', { ...aPayment(sale.bill, {}), invoiceId, number: '' })
    const time = performance.now() - from
    cloud.behave()
    if (!success || !paid.success) throw new Error('The bill was not saved')
    return time
  }
  /** A disk that takes nothing doesn't stop the sale. */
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

/** Its stock has a row for each product. */
export function savedPurchase({ host, cloud, windows }: Trial): Row {
  const LINES = 100
  let number = 0
  return {
    what: `Saving a new purchase of ${LINES} lines until it can be paid, each answer taking 50 ms`,
    async go() {
      const db = cloud.books()
      const goods = await db.query<{ id: number }>('SELECT id FROM prod_mas WHERE del_flag = 0 AND ledg_stat = 0 ORDER BY id LIMIT ?', LINES)
      const [supplier] = await db.query<{ id: number }>('SELECT id FROM cus_mas WHERE cus_cat = 1 LIMIT 1')
      const date = today(new Date())
      const line = { qty: 1, free_qty: 0, price: 10, productDiscount: 0, discPercentage: 0, groupDiscount: 0, serial_num: '' }
      const invNum = `BENCH/${++number}`
      const asked: PurchaseToSave = {
        bill: {
          ...{ invoiceId: null, customerId: supplier!.id, invNum, invDate: date, purchaseType: 0, gstPriceMode: 0 },
          ...{ autoInvNum: false, uploaded_invoice_base64: null, stock: goods.map(({ id }) => ({ prod_id: id, qty: 1, amt: 10, date })) },
          totals: { discount: 0, discountReason: '', spec_note: '', subtotal: 10 * LINES, cgst: 0, sgst: 0, grandTotal: 10 * LINES },
          items: goods.map(({ id }) => ({ ...line, prod_id: id, totalPrice: 10, p_tot_cgst: 0, p_tot_sgst: 0, taxPercent: 0 })),
        },
        ...{ names: {}, party: 'Supplier', draft: invNum },
      }
      cloud.misbehave('*', 'far')
      const from = performance.now()
      const { answer } = unpacked(String(await host.ask('savePurchase', asked, windows.main))) as { answer: { success: boolean; left?: string[] } }
      const time = performance.now() - from
      cloud.behave()
      if (!answer.success || answer.left?.length || goods.length < LINES) throw new Error('The purchase was not saved')
      return time
    },
    limit: 500,
  }
}
