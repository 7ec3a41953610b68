// Two companies exchange bills by chance: they are sold, corrected, given to another customer or cancelled, and accepted, rejected, updated or typed from
// paper. The buyer's books must have each bill once, as the seller has it, or name it as cancelled.
import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { billingWork } from '../../src/billing/host/work.ts'
import { billing } from '../../src/billing/operations.ts'
import { newSale, salesInvoice } from '../../src/billing/rules/sales-invoice.ts'
import type { Rows } from '../../src/books/rows.ts'
import { stockMoves } from '../../src/books/stock.ts'
import { openBillSharing } from '../../src/community/host/exchange.ts'
import { type BillDetail, community } from '../../src/community/operations.ts'
import { billToShare } from '../../src/community/rules/bill-to-share.ts'
import { inOwnUnit, matchParty, matchProducts, receivedBill, receivedLine } from '../../src/community/rules/received.ts'
import { isWithdrawn, type SharedBillPayload } from '../../src/community/rules/shared-bill.ts'
import type { Host } from '../../src/core/host/host.ts'
import type { Party } from '../../src/masters/operations.ts'
import { purchaseWork } from '../../src/purchase/host/work.ts'
import { purchase } from '../../src/purchase/operations.ts'
import { newPurchase, purchaseRecord } from '../../src/purchase/rules/purchase-record.ts'
import { stockRows } from '../../src/purchase/rules/stock-rows.ts'
import { today } from '../../src/toolkit/rules/calendar.ts'
import { originTable } from '../../src/trade/host/origins.ts'
import { newLine } from '../../src/trade/rules/line.ts'
import type { Origins } from '../../src/trade/rules/origins.ts'
import { billTotals } from '../../src/trade/rules/trade-math.ts'
import { chances } from './chances.ts'
import { openTill } from './till.ts'

const page = { tell: () => {} }
const day = today(new Date())
type Till = Awaited<ReturnType<typeof openTill>>

function openPc({ host, openSaves }: Pick<Till, 'host' | 'openSaves'>, pc: string) {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const origins = originTable()
  const exchange = openBillSharing({ folder, cloud: host, session: { onChange: () => {} } } as unknown as Host, origins)
  const withdrawn = join(folder, 'withdrawn-bills')
  return { origins, exchange, unfinished: openSaves(pc), isUntold: () => existsSync(withdrawn) && readdirSync(withdrawn).length > 0 }
}

interface Paper {
  payload: SharedBillPayload
  total: number
}

/** Opens the seller, who sells soap by the piece and lamps, to his partner and to others. */
async function openSeller(till: Till) {
  const { db, host } = till
  for (const [prod_name, prod_price, rate] of [
    ['Neem Soap', 15, 0],
    ['Brass Lamp', 200, 18],
  ] as const) {
    const prod_id = await db.insert('prod_mas', { prod_name, cgst: rate / 2, sgst: rate / 2, uom: 'Nos' })
    await db.insert('prod_batch', { prod_id, prod_price })
  }
  const { products, customers } = await host.must(billing.getBillingData, { inv_date: day })
  const goods = ['Neem Soap', 'Brass Lamp'].map(name => products.find(({ prod_name }) => prod_name === name)!)
  const { origins, exchange, unfinished, isUntold } = openPc(till, 'seller')
  const work = billingWork(unfinished, origins, exchange.rememberCustomer)
  const pricing = { inclusive: false, untaxed: false, mrpPricing: false, customerType: 0, taxFree: false }
  return {
    /** Waits until the partner knows of all cancelled bills. */
    told: () => expect.poll(() => exchange.work.communityInbox().then(isUntold)).toBe(false),
    partner: customers.find(({ community_code }) => community_code === 'NIVRA2')!,
    other: customers.find(({ community_code, id }) => !community_code && Number(id) > 1000)!,
    /** Saves a bill as the Sales page does, which also sends it to the partner. */
    async save(savedId: number | null, party: Party, [soaps, lamps]: [number, number], estimate = false) {
      const lines = [soaps, lamps].flatMap((qty, place) => (qty > 0 ? newLine(goods[place]!, qty, null, pricing) : []))
      const totals = billTotals(lines, { taxed: true, overallDiscount: 0 })
      const now = { ...newSale, party, lines, date: day, salesType: 0 as const, savedId, number: '', inclusive: false, discountReason: '', note: '', estimate }
      const bill = salesInvoice(now, { taxed: true, userId: 1, customerType: 0, totals })
      const saved = await work.saveSale({ bill, names: {}, party: party.cus_name, draft: `sale ${savedId}` }, page)
      if (!saved.success) throw new Error(`${saved.title}: ${saved.message}`)
      await work.leaveUnpaid(saved.invoiceId, page)
      const source = { cus_id: Number(party.id), direction: 'sales_to_purchase' as const, source_ref: saved.invoiceId }
      const [{ inv_num: number }] = (await db.find('bill_mas', { id: saved.invoiceId })) as [Rows['bill_mas']]
      const sent = { ...source, ...billToShare({ ...now, number }, pricing, totals) }
      if (!estimate) await exchange.work.communityPush(sent)
      const payload: SharedBillPayload = { ...sent.payload, source_inv_no: number }
      return { id: saved.invoiceId, number, total: totals.rounded, pieces: soaps + lamps, payload, isHis: party.community_code === 'NIVRA2' && !estimate }
    },
    async cancel(invoiceId: number) {
      await exchange.work.markInvoiceDeleted({ invoiceId, was: await host.must(billing.getInvoiceById, { invoiceId }) })
    },
  }
}

/** Opens the buyer, who buys soap by the box of 12 and sells it loose. */
async function openBuyer(till: Till) {
  const { db, host } = till
  const soap = await db.insert('prod_mas', { prod_name: 'Neem Soap', uom: 'Box', loose_stat: 1, loose_count: 12, sales_uom_name: 'Pcs' })
  await db.insert('prod_batch', { prod_id: soap, cp: 178 })
  const lamp = await db.insert('prod_mas', { prod_name: 'Brass Lamp', cgst: 9, sgst: 9, uom: 'Nos' })
  await db.insert('prod_batch', { prod_id: lamp, cp: 190 })
  const { origins, exchange, unfinished } = openPc(till, 'buyer')
  const work = purchaseWork(unfinished, origins)
  const { products, customers } = await host.must(purchase.getBillingpurchaseDataother, {})
  const { data, recent } = await exchange.work.communityInbox()
  const earlier = new Set([...data, ...recent].map(({ id }) => id))
  const pricing = { inclusive: false, mrpPricing: false, customerType: 0, taxFree: false, rates: ['cp'] as const }

  let typed = 0
  /** Enters what a bill says, with the figures of the Purchase page. */
  async function enter({ payload, total }: Paper, savedId: number | null = null, given: Origins = {}): Promise<void> {
    const { lines: sent } = receivedBill(payload, total, true)
    const search = matchProducts(products, sent)
    let step = search.next()
    while (!step.done) step = search.next()
    const found = step.value
    const lines = sent.map((line, place) => {
      const { row } = found[place]!
      return receivedLine(row, inOwnUnit(row, line, pricing).line, pricing)
    })
    const { party } = matchParty(customers, 'NIVRA1', undefined)!
    const now = {
      ...newPurchase,
      party,
      lines,
      date: day,
      salesType: 0,
      savedId,
      number: payload.source_inv_no!,
      inclusive: false,
      discountReason: '',
      note: '',
    }
    const record = purchaseRecord(now as never, pricing, billTotals(lines, { taxed: true, overallDiscount: 0 }), {
      autoInvNum: false,
      uploaded_invoice_base64: null,
    })
    const draft = given.sharedBill ? `partner's bill ${given.sharedBill.txn_id}` : `typed ${++typed}`
    const save = (origins: Origins) =>
      work.savePurchase(
        {
          bill: { ...record, stock: stockRows(lines, false, day), origins },
          names: {},
          party: party.cus_name,
          draft,
        },
        page,
      )
    const answer = await save(given)
    if (answer.success || !answer.anyway) return
    const { origins } = answer.anyway.knows as { origins: Origins }
    expect(await save(origins)).toMatchObject({ isThere: true })
    // A bill that was typed before the seller corrected it is corrected by hand.
    if (answer.message.includes('your partner sent')) await enter({ payload, total }, origins.sharedBill!.isPurchase)
  }

  const detail = (txn_id: number) => host.must(community.communityTxnDetail, { txn_id }) as Promise<BillDetail>
  async function all() {
    const { data, recent } = await exchange.work.communityInbox()
    return [...data, ...recent].filter(({ id }) => !earlier.has(id))
  }
  return {
    enter,
    all,
    detail,
    /** Does with a received bill what the panel on Home offers. */
    async takes(id: number, rejects = false) {
      const bill = await detail(id)
      const { status, target_ref, update_at } = bill
      const isOver = isWithdrawn(bill)
      const txn = { txn_id: id }
      if (status === 'pending') {
        await host.must(community.communityRespondTxn, { ...txn, action: rejects || isOver ? 'reject' : 'accept' })
        if (!rejects && !isOver) await enter({ payload: bill.payload!, total: bill.grand_total }, null, { sharedBill: { ...txn, update_at: null } })
      } else if (status !== 'accepted') return
      else if (bill.has_update && !target_ref) await host.must(community.communityTxnRestartFromUpdate, txn)
      else if (bill.has_update && isOver) await host.must(community.communityTxnSetTargetRef, { ...txn, target_ref: target_ref!, update_at })
      else if (bill.has_update)
        await enter({ payload: bill.update_payload!, total: bill.update_grand_total! }, target_ref, { sharedBill: { ...txn, update_at } })
      else if (!target_ref && !isOver) await enter({ payload: bill.payload!, total: bill.grand_total }, null, { sharedBill: { ...txn, update_at: null } })
    },
    purchases: () =>
      db.query<{ id: number; inv_num: string; total: number; pieces: number }>(
        `SELECT b.id, b.inv_num, b.grand_tot_amt AS total, (SELECT SUM(qty) FROM ${stockMoves} m WHERE kind = 'purchase' AND doc = b.id) AS pieces
         FROM pur_order_mas b WHERE b.del_flag = 0 AND b.cus_id = ?`,
        Number(matchParty(customers, 'NIVRA1', undefined)!.party.id),
      ),
    cancels: (invoiceId: number) => host.must(purchase.markPurchaseDeleted, { invoiceId }),
  }
}

test('whatever two partners do, the buyer’s books have each bill once, in its latest form, and name cancelled ones', async () => {
  const shop = await openTill()
  const seller = await openSeller(shop)
  const { cloud } = shop
  const buyer = await openBuyer(await openTill({ company: 'NIVRA2', near: { cloud, base: cloud.base, headers: {} } }))
  const { whole, once, of } = chances(73)
  const amounts = (): [number, number] => [of([12, 24, 36, 48]), whole(0, 3)]

  const bills: (Awaited<ReturnType<typeof seller.save>> & { isCancelled?: true })[] = []
  const standing = () => of(bills.filter(({ isCancelled }) => !isCancelled))
  const steps = {
    sells: async () => void bills.push(await seller.save(null, seller.partner, amounts())),
    async corrects() {
      const bill = standing()
      if (bill) Object.assign(bill, await seller.save(bill.id, bill.isHis ? seller.partner : seller.other, amounts()))
    },
    async moves() {
      const bill = standing()
      if (bill) Object.assign(bill, await seller.save(bill.id, bill.isHis ? seller.other : seller.partner, amounts()))
    },
    async estimates() {
      const bill = standing()
      if (bill) Object.assign(bill, await seller.save(bill.id, seller.partner, amounts(), bill.isHis))
    },
    async cancels() {
      const bill = standing()
      if (!bill) return
      await seller.cancel(bill.id)
      bill.isCancelled = true
    },
    async types() {
      const bill = standing()
      if (bill?.isHis) await buyer.enter(bill)
    },
    async answers() {
      const bill = of(await buyer.all())
      if (bill) await buyer.takes(bill.id, once(0.1))
    },
    async tidies() {
      const bought = of(await buyer.purchases())
      if (bought) await buyer.cancels(bought.id)
    },
  }

  for (let step = 0; step < 150; step++) {
    const name = of([...(Object.keys(steps) as (keyof typeof steps)[]), 'answers', 'answers', 'sells'] as const)
    if (once(0.2)) cloud.misbehave('communityOutbox_desk', 'drop') // the partner hears of cancelled bills only later
    if (once(0.5)) {
      cloud.behave()
      await seller.told()
    }
    await steps[name]()
  }
  cloud.behave()
  await seller.told()
  for (const { id } of await buyer.all()) for (let times = 0; times < 3; times++) await buyer.takes(id)

  const [sent, bought] = await Promise.all([buyer.all(), buyer.purchases()])
  const wrong = []
  for (const { number, isHis, isCancelled, total, pieces } of bills) {
    const booked = bought.filter(({ inv_num }) => inv_num === number)
    const shared = await Promise.all(sent.filter(({ source_inv_no }) => source_inv_no === number).map(({ id }) => buyer.detail(id)))
    const isRight =
      shared[0]?.status === 'rejected' || // then the buyer has the bill that he has typed
      (isHis && !isCancelled
        ? booked.length === 1 && booked.every(one => one.total === total && one.pieces === pieces)
        : booked.length === 0 || shared.every(isWithdrawn))
    if (!isRight || booked.length > 1) wrong.push({ number, isHis, isCancelled, total, pieces, booked, shared })
  }
  expect(wrong).toEqual([])
})
