import { expect, test } from 'vitest'
import { disagreements, forgetFirst } from '../../../practice-cloud/agree/disagreements.ts'
import { openTill } from '../../../practice-cloud/test/till.ts'
import { saveAdvance } from '../../books/advances.ts'
import { rebook } from '../../books/balances.ts'
import { heads } from '../../books/heads.ts'
import { stockOf } from '../../books/stock.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { originTable } from '../../trade/host/origins.ts'
import type { SalePayment } from '../../trade/operations.ts'
import { purchaseWork } from '../host/work.ts'
import type { PurchaseToSave } from '../operations.ts'
import { aPurchase } from './a-purchase.ts'

const day = today(new Date())
const page = { tell: () => {} }

async function openDesk() {
  const { cloud, db, openSaves } = await openTill()
  const [supplier] = await db.query<{ id: number; tax_type: number }>('SELECT id, tax_type FROM cus_mas WHERE cus_cat = 1 LIMIT 1')
  const asked = aPurchase(supplier!.id, 'CUT/1', [1, 4, 50])
  const payment = (invoiceId: number): SalePayment => ({
    invoiceId,
    number: 'CUT/1',
    date: day,
    cus_id: supplier!.id,
    taxType: supplier!.tax_type,
    salesType: 0,
    total: 200,
    cgst: 0,
    sgst: 0,
    split: { in_cash: 150, in_bank: 0, in_credit: 50 },
    clears: { in_cash: 0, in_bank: 0 },
    keeps: { in_cash: 0, in_bank: 0 },
    applied: 0,
    advances: [],
    org_bank_id: 1,
  })
  /** Saves purchases as a PC does. Another one on the same folder is the same PC after a restart. */
  const start = (pc?: string) => {
    const unfinished = openSaves(pc)
    const origins = originTable()
    origins.add({ sharedBill: { word: 'its seller', close: async () => ({ status: 200, success: true }) } })
    return { unfinished, ...purchaseWork(unfinished, origins) }
  }
  const made = () => db.query("SELECT id FROM pur_order_mas WHERE inv_num = 'CUT/1' AND del_flag = 0")
  return { cloud, db, asked, payment, start, made }
}

test.each(['generatepurchase_invoice_desk', 'saveStockRowpurchase_desk', 'insertpurchaseAccMas_desk', 'updatepurchasePerMasAmount_desk'])(
  'a purchase whose %s got no answer is saved once, with all that belongs to it',
  async endpoint => {
    const { cloud, db, asked, payment, start, made } = await openDesk()
    cloud.misbehave(endpoint, 'lost', 1)
    let desk = start()
    let saved = await desk.savePurchase(asked, page)
    if (!saved.success) {
      desk = start()
      saved = await desk.savePurchase(asked, page)
    }
    if (!saved.success) throw new Error(saved.message)
    let paid = await desk.savePurchaseAccounts(payment(saved.invoiceId), page)
    if (!paid.success) paid = await start().savePurchaseAccounts(payment(saved.invoiceId), page)
    expect([paid.success, (await made()).length]).toEqual([true, 1])
    expect(await disagreements(db)).toEqual([])
  },
)

test.each([
  ['changes it and pays it', 6],
  ['pays it', 4],
  ['deletes it', 0],
] as const)('a purchase lacks its stock, another PC %s, and this one pays it again: %i have come', async (there, come) => {
  const { cloud, db, asked, payment, start } = await openDesk()
  const [here, other] = [start('counter'), start('office')]
  const before = await stockOf(db, 1, day)
  cloud.misbehave('saveStockRowpurchase_desk', 'drop', 1)
  const saved = await here.savePurchase(asked, page)
  if (!saved.success) throw new Error(saved.message)
  const { invoiceId } = saved
  const six = aPurchase(asked.bill.customerId, 'CUT/1', [1, 6, 200 / 6])
  if (there === 'changes it and pays it') await other.savePurchase({ ...six, bill: { ...six.bill, invoiceId } }, page)
  if (there === 'deletes it') await db.update('pur_order_mas', { id: invoiceId }, { del_flag: 1 })
  else expect(await other.savePurchaseAccounts(payment(invoiceId), page)).toMatchObject({ success: true })
  expect(await here.savePurchaseAccounts(payment(invoiceId), page)).toMatchObject({ isOver: true })
  expect([(await stockOf(db, 1, day)) - before, here.unfinished.list(), await disagreements(db)]).toEqual([come, [], []])
})

test('a purchase is corrected also when its old stock can’t be read: the goods on it are in stock, the removed ones aren’t', async () => {
  const { cloud, db, asked, start } = await openDesk()
  const saved = await start().savePurchase(asked, page)
  if (!saved.success) throw new Error(saved.message)
  const { invoiceId } = saved
  const other = aPurchase(asked.bill.customerId, 'CUT/1', [2, 3, 70])
  cloud.misbehave('getOldpurchaseQty_desk', 'refuse', 1)
  expect(await start().savePurchase({ ...other, bill: { ...other.bill, invoiceId } }, page)).toMatchObject({ success: true, left: [] })
  expect(await db.query("SELECT prod_id, qty FROM stock_mas WHERE kind = 'purchase' AND doc_id = ?", invoiceId)).toEqual([{ prod_id: 2, qty: 3 }])
})

test('a purchase keeps the number that the server gave it, though the answer got lost and the page had offered another one', async () => {
  const { cloud, db, asked, start } = await openDesk()
  const save = (draft: string) => start(draft).savePurchase({ ...asked, draft, bill: { ...asked.bill, autoInvNum: true, invNum: 'offered' } }, page)
  const first = await save('office')
  cloud.misbehave('generatepurchase_invoice_desk', 'lost', 1)
  await save('counter')
  const numbers = () => db.query<{ inv_num: string }>('SELECT inv_num FROM pur_order_mas ORDER BY id DESC LIMIT 2')
  const given = await numbers()
  expect(await save('counter')).toMatchObject({ success: true, number: given[0]!.inv_num })
  expect([first.success, await numbers(), given.some(({ inv_num }) => inv_num === 'offered')]).toEqual([true, given, false])
})

test('a supplier’s invoice that two PCs save at the same moment becomes one purchase', async () => {
  const { db, asked, start, made } = await openDesk()
  const saved = await Promise.all(['one', 'other'].map(draft => start().savePurchase({ ...asked, draft }, page)))
  expect(saved.filter(({ success }) => success)).toHaveLength(1)
  expect(saved.find(({ success }) => !success)).toMatchObject({ message: expect.stringContaining('already exists') })
  expect([(await made()).length, await disagreements(db)]).toEqual([1, []])
})

test('suppliers can begin their numbers again each April; the user is asked once if the total is also that of last year’s invoice', async () => {
  const { cloud, db, asked, start } = await openDesk()
  const { customerId, totals } = asked.bill
  const last = await db.insert('pur_order_mas', { cus_id: customerId, inv_num: 'INV-12', inv_date: '2026-03-31', grand_tot_amt: 5900 })
  const save = async (invNum: string, grandTotal: number, more: Partial<PurchaseToSave['bill']> = {}) => {
    const saved = await start().savePurchase({ ...asked, draft: invNum, bill: { ...asked.bill, invNum, totals: { ...totals, grandTotal }, ...more } }, page)
    return saved.success ? saved.invoiceId : saved
  }
  const refused = { title: 'Duplicate Invoice!', message: 'This invoice number already exists for this supplier.' }

  const other = await save('inv-12', 7080, { origins: { sharedBill: { txn_id: 1, update_at: null } } })
  expect(other).toEqual(expect.any(Number)) // a partner's bill also isn't last year's purchase
  expect(await save('INV-12', 5900)).toMatchObject(refused)
  await db.update('pur_order_mas', { id: other as number }, { del_flag: 1 })

  const question = await save('INV-12', 5900)
  const message = 'INV-12 of 31 Mar 2026, ₹ 5,900.00, is in your books already. Is this another invoice?'
  expect(question).toMatchObject({ message, anyway: { knows: { isNot: last } } })
  const invoiceId = (await save('INV-12', 5900, { isNot: last })) as number
  expect(await save('INV-12', 5900, { invoiceId })).toBe(invoiceId) // the user has answered for this purchase before
  cloud.misbehave('getpurchaseReport_desk', 'refuse', 1)
  expect(await save('INV-12', 5900, { invoiceId })).toMatchObject(refused)
  expect(cloud.log.filter(({ endpoint, request }) => endpoint === 'generatepurchase_invoice_desk' && JSON.stringify(request).includes('isNot'))).toEqual([])
})

test.each(['drop', 'lost'] as const)(
  'the part of an advance that a corrected purchase doesn’t use any more is given back once, on whichever PC (%s)',
  async fault => {
    const { cloud, db, asked, payment, start } = await openDesk()
    const paid = { adv_date: day, per_sub_id: heads.advancePaid, cus_id: asked.bill.customerId, in_cash: 500, in_bank: 0 }
    const id = await rebook(db, 'advancePaid', null, () => saveAdvance(db, null, paid))
    const save = async (desk: ReturnType<typeof start>, invoiceId: number | null, applied: number) => {
      const saved = await desk.savePurchase({ ...asked, bill: { ...asked.bill, invoiceId } }, page)
      if (!saved.success) throw new Error(saved.message)
      const split = { in_cash: 0, in_bank: 0, in_credit: 200 - applied }
      const { success } = await desk.savePurchaseAccounts(
        { ...payment(saved.invoiceId), split, applied, advances: applied ? [{ id, amount: applied }] : [] },
        page,
      )
      return { success, invoiceId: saved.invoiceId }
    }
    const [counter, office] = [start('counter'), start('office')]
    const { invoiceId } = await save(counter, null, 120)
    cloud.misbehave('applyAdvanceAmount_desk', fault, 1)
    expect(await save(counter, invoiceId, 0)).toMatchObject({ success: false })
    expect(await save(office, invoiceId, 0)).toMatchObject({ success: fault === 'drop' }) // not more than was paid can be left
    counter.unfinished.leave(page)
    for (const { name } of counter.unfinished.list()) await counter.unfinished.complete(name)
    expect(await save(office, invoiceId, 0)).toMatchObject({ success: true })
    expect([counter.unfinished.list(), await disagreements(db)]).toEqual([[], []])
  },
)

test.each(['lost', 'drop'] as const)(
  'a purchase that was cut off (%s) is in the list; once completed, it has its stock and opens for its payment',
  async fault => {
    const { cloud, db, asked, payment, start, made } = await openDesk()
    cloud.misbehave('generatepurchase_invoice_desk', fault, 1)
    await start().savePurchase(asked, page)
    const { unfinished, savePurchaseAccounts } = start()
    const [left] = unfinished.list()
    expect(left).toMatchObject({ screen: 'purchaseorder', party: 'Supplier', number: 'CUT/1', amount: 200 })
    const done = await unfinished.complete(left!.name)
    const [{ id }] = (await made()) as [{ id: number }]
    expect(done).toEqual({ success: true, opens: { edit: id, pay: 1 } })
    await savePurchaseAccounts(payment(id), page)
    expect([unfinished.list(), await disagreements(db)]).toEqual([[], []])
  },
)

test('the user is asked before a purchase that never arrived is made from an order that another PC has converted meanwhile', async () => {
  const { cloud, asked, start, made } = await openDesk()
  const { savePurchase, unfinished } = start()
  cloud.misbehave('generatepurchase_invoice_desk', 'drop', 1)
  await savePurchase({ ...asked, bill: { ...asked.bill, origins: { purchaseOrder: 1 } } }, page)
  unfinished.leave(page as never)
  await cloud.books().update('po_mas', { id: 1 }, { po_status: 1, pur_id: 2 })
  const complete = () => unfinished.complete(unfinished.list()[0]!.name)
  await expect(complete()).rejects.toThrow('Converting it again creates another purchase entry')
  expect(await made()).toEqual([])
})

test('a purchase is whole, too, when its order was deleted meanwhile', async () => {
  const { db, asked, payment, start } = await openDesk()
  const { savePurchase, savePurchaseAccounts, unfinished } = start()
  await db.update('po_mas', { id: 1 }, { del_flag: 1 })
  const saved = await savePurchase({ ...asked, bill: { ...asked.bill, origins: { purchaseOrder: 1 } } }, page)
  if (!saved.success) throw new Error(saved.message)
  await savePurchaseAccounts(payment(saved.invoiceId), page)
  unfinished.leave(page as never)
  expect([saved.left, unfinished.list()]).toEqual([[], []])
})

test.each(['generatepurchase_invoice_desk', 'insertpurchaseAccMas_desk', 'updateBlockMasAmount_desk'])(
  'fixed assets whose %s got no answer stand in their block once, also when they are corrected',
  async endpoint => {
    const { cloud, db, asked, payment, start } = await openDesk()
    const buy = async (invoiceId: number | null, price: number) => {
      const items = asked.bill.items.map(line => ({ ...line, qty: 1, price, totalPrice: price }))
      const totals = { ...asked.bill.totals, subtotal: price, grandTotal: price }
      const bill = { ...asked.bill, invoiceId, items, totals, purchaseType: 1 as const, stock: [], blocks: { 1: price } }
      let saved = await start().savePurchase({ ...asked, bill }, page)
      if (!saved.success) saved = await start().savePurchase({ ...asked, bill }, page)
      if (!saved.success) throw new Error(saved.message)
      const split = { in_cash: 0, in_bank: 0, in_credit: price }
      const pays = { ...payment(saved.invoiceId), salesType: 1 as const, blocks: { 1: price }, total: price, split }
      if (!(await start().savePurchaseAccounts(pays, page)).success) await start().savePurchaseAccounts(pays, page)
      return saved.invoiceId
    }
    await db.update('block_mas', { id: 1 }, { blk_amt: 0 })
    await db.update('opening_mas', { ledger: 'block', ledger_id: 1 }, { del_flag: 1 })
    forgetFirst(db)
    cloud.misbehave(endpoint, 'lost', 1)
    const id = await buy(null, 200)
    cloud.misbehave(endpoint, 'lost', 1)
    await buy(id, 150)
    expect([await db.query('SELECT blk_amt FROM block_mas WHERE id = 1'), await disagreements(db)]).toEqual([[{ blk_amt: 150 }], []])
  },
)

test('of two corrections at the same moment one is saved, and only its goods are in the stock', async () => {
  const { cloud, db, asked, start } = await openDesk()
  const [first, second] = [start('first'), start('second')]
  const made = await first.savePurchase(asked, page)
  if (!made.success) throw new Error(made.message)
  const stock = () => Promise.all([2, 3].map(prod_id => stockOf(db, prod_id, day)))
  const before = await stock()
  const corrected = (prod_id: number): PurchaseToSave => {
    const { bill } = aPurchase(asked.bill.customerId, 'CUT/1', [prod_id, 7, 50])
    return { ...asked, bill: { ...bill, invoiceId: made.invoiceId } }
  }
  cloud.misbehave('generatepurchase_invoice_desk', 'far', 2) // until both have read the purchase
  const answers = await Promise.all([first.savePurchase(corrected(2), page), second.savePurchase(corrected(3), page)])
  const saved = answers.map(({ success }) => (success ? 7 : 0))
  expect([saved.toSorted(), (await stock()).map((qty, place) => qty - before[place]!)]).toEqual([[0, 7], saved])
  expect(await disagreements(db)).toEqual([])
})
