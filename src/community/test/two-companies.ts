// A seller and a buyer side by side on one cloud: NIVRA1 and NIVRA2 are partners.
import type { Page } from 'puppeteer-core'
import type { PracticeCloud } from '../../../practice-cloud/cloud.ts'
import { openTill } from '../../billing/test/till.ts'
import { openScreen } from '../../test/open-screen.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { roundToRupee } from '../../toolkit/rules/inr.ts'
import type { Direction, SharedBillLine, SharedSplit } from '../rules/shared-bill.ts'

type Till = Awaited<ReturnType<typeof openTill>>

/** Opens a bill that came from a partner, as it stands in the panel on Home. */
export async function openShared(page: Page, number: string) {
  await page.locator('#communityBtn').click()
  await page.locator('#communityModal [data-tab=bills]').click()
  await page.locator(`#communityModal [data-bill]::-p-text(${number})`).click()
  await page.waitForSelector('#communityActions button')
}

export async function openPair() {
  const seller = await openTill('billing')
  const { cloud } = seller
  const buyer = await openScreen('home', { company: 'NIVRA2', cloud })
  const db = cloud.books('NIVRA2')
  /** What has reached the other company is there a moment after the save. */
  const arrived = async (endpoint: string, times: number) => {
    while (cloud.log.filter(asked => asked.endpoint === endpoint && asked.success !== undefined).length < times) await new Promise(done => setTimeout(done, 20))
  }
  return {
    cloud,
    seller,
    buyer: buyer.page,
    origin: buyer.origin,
    db,
    arrived,
    purchases: () =>
      db.query(
        `SELECT b.inv_num, b.inv_date, b.grand_tot_amt AS total, d.in_cash AS cash, d.in_credit AS credit
         FROM pur_order_mas b LEFT JOIN pur_acc_mas a ON a.inv_id = b.id LEFT JOIN pur_acc_det d ON d.acc_id = a.id WHERE b.del_flag = 0 ORDER BY b.id`,
      ),
    /** A line of a product, at a price. */
    async sell(till: Till, product: string, qty: number, price: number) {
      await till.add(product, qty)
      await till.setCell(await till.lines(), 'prod_price', price)
    },
  }
}

interface Sent {
  direction?: Direction
  txn_date?: string
  payment?: SharedSplit
}

/** What a company has sold to its partner NIVRA2, as its Sales page would have sent it. */
export async function sendFrom(cloud: PracticeCloud, secure_code: string, source_inv_no: string, items: SharedBillLine[], given: Sent = {}) {
  const { direction = 'sales_to_purchase', txn_date = today(new Date()), payment } = given
  const db = cloud.books(secure_code)
  await db.update('user_mas', { id: 1 }, { desk_auth_key: 'sent' })
  const [party] = await db.find('cus_mas', { community_code: 'NIVRA2' })
  const source = { user_id: 1, desk_auth_key: 'sent', secure_code, cus_id: party!.id, direction, source_ref: 9000 + Number(/\d+/.exec(source_inv_no)![0]) }
  const send = (endpoint: string, fields: object) => fetch(cloud.base + endpoint, { method: 'POST', body: JSON.stringify({ ...source, ...fields }) })
  const grand_total = roundToRupee(items.reduce((sum, { amount, tax_percent }) => sum + amount * (1 + tax_percent / 100), 0))
  await send('communityPush_desk', { source_inv_no, doc_type: 'invoice', txn_date, grand_total, payload: { items, totals: null, note: '' } })
  if (payment) await send('communityTxnSetPayment_desk', payment)
}
