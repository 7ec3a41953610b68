// Measures orders that a PC keeps while the Shop Server is away.
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { billRows } from '../src/books/bills.ts'
import { saveOrder } from '../src/books/orders.ts'
import { today } from '../src/toolkit/rules/calendar.ts'
import type { Row } from './bench.ts'
import type { Trial } from './trial.ts'

/**
 * Compares work on orders kept in a file of the PC with a limit in milliseconds, or with the same
 * work on an order in the books. Each go writes the file anew, so what an earlier go added or used
 * up doesn't count. An order reaches the billing page through the session storage, and the page is
 * ready when its last line is drawn. The first row takes the Shop Server away and has to bring it
 * back before it ends.
 */
const KEPT = 100
const LINES = 40

/** Runs in the page from the press of the key on, and returns the milliseconds until the order's number is shown. */
async function untilNumbered() {
  // Has to be started before the key is pressed. While no number is shown the comparison yields
  // undefined or false, and the loop lets the page work between two looks.
  const from = performance.now()
  while (!document.querySelector('.swal2-html-container b')?.textContent?.includes('SO/')) await new Promise(done => setTimeout(done))
  return performance.now() - from
}

export async function billsWithoutServer({ cloud, folder, host, page, origin, opens, windows }: Trial): Promise<Row[]> {
  const day = today(new Date())
  const db = cloud.books()
  const goods = await db.query<{ id: number; prod_name: string }>(
    'SELECT id, prod_name FROM prod_mas WHERE del_flag = 0 AND ledg_stat = 0 AND prod_cat = 0 ORDER BY id LIMIT ?',
    LINES,
  )
  const line = { qty: 1, free_qty: 0, mrp: 12, prod_price: 10, discPercentage: 0, productDiscount: 0, amount: 10, cgstAmount: 0, sgstAmount: 0 }
  // `place` sets the orders apart: it is in the uuid and the number, and counts as milliseconds in
  // `created_at`. A line comes to 10, so 20 lines give a total of 200.
  const kept = (place: number, lines: number) => ({
    uuid: `kept-${place}`,
    so_no: `SO/ASHARAO/26-27/${place}`,
    created_at: new Date(place).toISOString(),
    status: 'waiting',
    user_id: 1,
    user_name: 'AshaRao',
    sale_date: day,
    customer: { id: 1001, cus_name: 'Ganesh', cus_phone: '', gst_num: '' },
    walkin: null,
    gst_price_mode: 0,
    customer_type: null,
    items: goods
      .slice(0, lines)
      .map(({ id, prod_name }) => ({ ...line, prod_id: id, prod_name, batch_id: null, totalAmount: 10, serial_num: '', ledg_stat: 0 })),
    totals: { overall_discount: 0, discount_reason: '', spec_note: '', grand_total: 10 * lines },
    received: { cash: 0, bank: 0 },
    transport: {},
    origins: {},
    proforma_id: null,
    by_touch: false,
  })
  const store = (orders: object[]) => {
    mkdirSync(join(folder, 'offline-orders'), { recursive: true })
    writeFileSync(join(folder, 'offline-orders', 'NIVRA1.json'), JSON.stringify({ seq: {}, orders }))
  }
  const items = goods.map(({ id }) => ({ prod_id: id, qty: 1, mrp: 12, price: 10, totalPrice: 10, p_tot_cgst: 0, p_tot_sgst: 0, taxPercent: 0 }))
  const totals = { discount: 0, subtotal: 10 * LINES, cgst: 0, sgst: 0, grandTotal: 10 * LINES }
  // Saved once, with the same 40 products as the kept order, so that both conversions draw equally
  // many lines. Each go uses its id again.
  const order = await saveOrder(db, null, billRows({ customerId: 1001, invDate: day, gstPriceMode: 0, totals, items }), 1)
  const last = `#billingTableBody tr:nth-child(${LINES})`
  const handedOver = async (key: string, value: string) => {
    // Session storage belongs to an origin, so a page of this origin must be open before the value
    // is set, and the billing page opened after it.
    await page.goto(`${origin}/blank`)
    await page.evaluate((key, value) => sessionStorage.setItem(key, value), key, value)
    return opens('billing', last)
  }

  return [
    {
      what: `From "Save as Sales Order" until its number shows, ${KEPT} orders kept`,
      async go() {
        store(Array.from({ length: KEPT }, (_, place) => kept(place, 20)))
        cloud.shopServer(false)
        await host.ask('saveSettings', { advance_auto_apply: '1' }, windows.main) // by its refusal the host hears of it
        await host.ask('remoteState', {}, windows.main)
        await handedOver('pendingSoConversionId', String(order.id))
        await page.click('#generateInvoiceBtn')
        await page.waitForSelector('#offlineCash:focus')
        // Not awaited here: the number comes only after Enter, so waiting at this point would
        // never end.
        const numbered = page.evaluate(untilNumbered)
        await page.keyboard.press('Enter')
        const time = await numbered
        // Later goes and rows need the server again; the host is then asked for the state anew.
        cloud.shopServer(true)
        await host.ask('remoteState', { fresh: true }, windows.main)
        return time
      },
      limit: 100,
      goes: 8,
    },
    {
      what: `A kept bill of ${LINES} lines until it is a bill, 100,000 products`,
      go() {
        // Puts `kept-1` back for each go, whatever the last conversion did to it.
        store([kept(1, LINES)])
        return handedOver('offlineSo.convert', 'kept-1')
      },
      against: { what: 'a sales order of as many', go: () => handedOver('pendingSoConversionId', String(order.id)) },
      limit: 1.1,
      goes: 8,
    },
  ]
}
