// On the road every other save gets no answer: entries that have arrived must not be entered again.
import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openTill } from '../../../practice-cloud/test/till.ts'
import { closeOrder } from '../../books/orders.ts'
import { stockOf } from '../../books/stock.ts'
import { answering } from '../../test/answering.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { visitEntries } from '../host/visit-entries.ts'

const page = { tell: () => {} }
const goods = { prod_id: 8, qty: 2 }
const kinds = {
  beatOrderSave: ['so_mas', { items: [{ ...goods, free_qty: 1, rate: 28.8, mrp: 30, disc_per: 0, disc_amt: 0 }], spec_note: '', confirm_short: false }],
  beatCollectionSave: ['beat_collection', { amount: 500, pay_mode: 2, ref_no: '6358', remarks: '' }],
  beatReturnSave: ['beat_return', { items: [{ ...goods, reason: 'Damaged' }], inv_ref: '', remarks: '' }],
  beatPhotoAdd: ['beat_photo', { image: 'data:image/jpeg;base64,AA==', caption: 'Shelf' }],
  beatCustomerAdd: [
    'cus_mas',
    {
      beat_id: 1,
      cus_name: 'Corner Shop',
      cus_phone: '9845011111',
      cus_addr: 'Main Road',
      cus_city: '',
      cus_pin: '',
      cus_email: '',
      gst_num: '',
      cus_pan: '',
      st_id: '',
      tax_type: '0',
      cus_pr_type: 0,
    },
  ],
} as const

test('everything entered during a visit is saved only once when the answer got lost', async () => {
  const { cloud, db, must, openSaves } = await openTill()
  const { data } = await must('beatVisitStart_desk', { beat_id: 1, date: today(new Date()), salesman_id: 5, cus_id: 1004 })
  const unfinished = openSaves()
  const entries = visitEntries(unfinished)
  for (const [name, [table, asked]] of Object.entries(kinds)) {
    const enter = () =>
      entries[name as keyof typeof kinds]((name === 'beatCustomerAdd' ? asked : { visit_id: data.visit_id, ...asked }) as never, page as never)
    const count = async () => (await db.query(`SELECT id FROM ${table}`)).length
    const before = await count()
    cloud.misbehave(`${name}_desk`, 'lost', 1)
    await expect(enter()).rejects.toThrow('did not answer')
    expect([name, await enter(), await count()]).toMatchObject([name, { success: true }, before + 1])
    // The same entry once more is a new one, such as a second payment of the same amount.
    if (name === 'beatCollectionSave') expect([await enter(), await count()]).toMatchObject([{ success: true }, before + 2])
  }
  expect([unfinished.list(), await disagreements(db)]).toEqual([[], []])
})

/** A salesman in a shop, whose order of 10 pieces has arrived without an answer. */
async function orderInDoubt() {
  const till = await openTill()
  const { cloud, db, must, openSaves } = till
  const { id: prod_id } = (
    await must('addProduct_desk', { product: { prod_name: 'Ghee 1 kg', prod_cat: 0, cgst: 2.5, sgst: 2.5, prod_price: 100, barcode_type: 'none' } })
  ).data
  const { data } = await must('beatVisitStart_desk', { beat_id: 1, date: today(new Date()), salesman_id: 5, cus_id: 1004 })
  const unfinished = openSaves()
  const { beatOrderSave } = visitEntries(unfinished)
  const save = (qty: number, disc_per = 0, confirm_short = true) => {
    const items = [{ prod_id, qty, free_qty: 0, rate: 100, mrp: 0, disc_per, disc_amt: qty * disc_per }]
    const asked = { visit_id: data.visit_id, items, spec_note: '', confirm_short }
    return answering(
      unfinished,
      () => 'change',
      () => beatOrderSave(asked, page as never),
    )
  }
  const [{ last }] = (await db.query('SELECT MAX(id) AS last FROM so_mas')) as [{ last: number }]
  const orders = () =>
    db.query(`SELECT m.del_flag, m.grand_tot_amt, d.qty FROM so_mas m JOIN so_det d ON d.bill_mas_id = m.id WHERE m.id > ? ORDER BY m.id`, last)
  const keptBack = async () => -(await stockOf(db, prod_id, today(new Date()), { place: 0 })) // there is none of it
  cloud.misbehave('beatOrderSave_desk', 'lost', 1)
  await expect(save(10)).rejects.toThrow('did not answer')
  return { ...till, save, orders, keptBack, sent: last + 1, left: () => unfinished.list().length }
}
const sent = { del_flag: 0, grand_tot_amt: 1050, qty: 10 }
const gone = { ...sent, del_flag: 1 }
const corrected = { del_flag: 0, grand_tot_amt: 756, qty: 8 }

test('an order that is corrected after a lost answer is saved once, as corrected, and keeps back only its own goods', async () => {
  const { db, save, orders, keptBack, left } = await orderInDoubt()
  expect([await orders(), await keptBack()]).toEqual([[sent], 10])
  expect(await save(8, 10)).toMatchObject({ success: true, grand_tot_amt: 756 })
  expect([await orders(), await keptBack(), left(), await disagreements(db)]).toEqual([[gone, corrected], 8, 0, []])
})

test.each(['lost', 'drop'] as const)('when the connection breaks (%s) while an order is taken back, the next try goes on from there', async fault => {
  const { cloud, save, orders } = await orderInDoubt()
  cloud.misbehave('beatOrderCancel_desk', fault, 1)
  await expect(save(8, 10)).rejects.toThrow('Save once more')
  expect(await save(8, 10)).toMatchObject({ success: true })
  expect(await orders()).toEqual([gone, corrected])
})

test('an order that has been billed meanwhile stays, and no second one is entered; a refused correction says that the first order is gone', async () => {
  const billed = await orderInDoubt()
  await closeOrder(billed.db, billed.sent, 2, 1)
  await expect(billed.save(8, 10)).rejects.toThrow('The last order has arrived, and can’t be changed any more: This sales order is billed already')
  expect(await billed.orders()).toEqual([{ ...sent, del_flag: 2 }])

  const short = await orderInDoubt()
  await expect(short.save(8, 10, false)).rejects.toThrow('The last order is taken back, but this one was not entered: Not enough stock')
  expect(await short.orders()).toEqual([gone])
})
