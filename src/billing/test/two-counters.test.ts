// Two counters work on the same bill or advance at the same moment.
import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openTill } from '../../../practice-cloud/test/till.ts'
import { settle } from '../../books/settlements.ts'
import { bookStock, stockOf } from '../../books/stock.ts'
import { aPayment, aSale, day, names } from './a-sale.ts'
import { openSaves } from './saves.ts'

test('if a customer gets another kind of tax while his bill is open, the bill is booked in the accounts of that tax', async () => {
  const { db, host } = await openTill()
  const { saveSale, savePayment } = openSaves()
  // 2 × 100 comes to 210 with tax, which is paid in cash below.
  const sale = aSale(1001, [[1, 2, 100]])
  const made = await saveSale(host, sale)
  if (!made.success) throw new Error(made.message)
  // The bill is saved under the old kind of tax and paid under the new one, so the payment can't
  // rely on what was true when the bill was made.
  await db.update('cus_mas', { id: 1001 }, { tax_type: 1 })
  const pay = (invoice: typeof made) => savePayment(host, { ...aPayment(sale.bill, { split: { in_cash: 210, in_bank: 0, in_credit: 0 } }), ...invoice })
  expect([await pay(made), await disagreements(db)]).toMatchObject([{ success: true }, []])
  // Now the other way round, with a payment already booked: paying the same bill again must leave
  // the books in agreement too.
  await db.update('cus_mas', { id: 1001 }, { tax_type: 0 })
  expect([await pay(made), await disagreements(db)]).toMatchObject([{ success: true }, []])
})

test('an advance can pay only one of two bills; the other counter reads that it has changed', async () => {
  const { db, host } = await openTill()
  const [party] = await db.query('SELECT * FROM cus_mas WHERE id = 1001')
  // A copy of customer 1001 under an id of its own, so that the advance below is the only one
  // found for this customer.
  const cus_id = await db.insert('cus_mas', { ...party, id: undefined, cus_name: 'Sharada Stores' })
  await settle(db, 'sale', { cus_id, entry_date: day, in_cash: 150, in_bank: 0 })
  const [advance] = await db.query<{ id: number }>('SELECT id FROM adv_pay WHERE cus_id = ?', cus_id)

  const counters = await Promise.all(
    [1, 2].map(async () => {
      // Each counter has its own folder and its own unfinished work, as two PCs would.
      const { saveSale, savePayment } = openSaves()
      const sale = aSale(cus_id, [[1, 2, 100]])
      const made = await saveSale(host, sale)
      if (!made.success) throw new Error(made.message)
      const { invoiceId, number } = made
      // Saving the bill and paying it are apart, so that both bills exist before either payment
      // starts. The rest of the 210 is paid in cash: 110 when 100 of the advance is applied.
      return (applied: number) => {
        const split = { in_cash: sale.bill.totals.grandTotal - applied, in_bank: 0, in_credit: 0 }
        return savePayment(host, { ...aPayment(sale.bill, { split, applied, advances: [{ id: advance!.id, amount: applied }] }), invoiceId, number })
      }
    }),
  )
  const answers = await Promise.all(counters.map(pay => pay(100)))
  // Either counter may be the late one. If both were served this would be -1, and the check below
  // would fail because `answers[2]` doesn't exist.
  const late = answers.findIndex(({ success }) => !success)
  expect([answers[1 - late], answers[late]]).toMatchObject([{ success: true }, { message: expect.stringContaining('This advance has changed meanwhile') }])
  // The winner took 100 of the 150. The same payment fails again, now with the amount that is
  // left, and 50 goes through and empties the advance.
  await expect(counters[late]!(100)).rejects.toThrow('Only ₹ 50.00 of it is left')
  expect(await counters[late]!(50)).toMatchObject({ success: true })
  expect([await db.query('SELECT rem_adv_amt FROM adv_pay WHERE cus_id = ?', cus_id), await disagreements(db)]).toEqual([[{ rem_adv_amt: 0 }], []])
})

test('the last piece goes to one of two counters; the other reads that it is out of stock', async () => {
  const { cloud, db, host } = await openTill()
  await db.insert('app_settings', { name: 'stock_check_enabled', value: '1' })
  const left = () => stockOf(db, 1, day, { place: 0 })
  // Uses up all but one piece at place 0.
  await bookStock(db, 'use', { prod_id: 1, qty: (await left()) - 1, day })
  cloud.misbehave('saveStockSales_desk', 'far', 2) // until both have looked at the stock
  // Two customers, so that the counters compete for nothing but the piece.
  const answers = await Promise.all([1001, 1002].map(party => openSaves().saveSale(host, aSale(party, [[1, 1, 100]]))))
  // Comparing the whole list of refusals also proves that exactly one counter was refused.
  expect(answers.filter(({ success }) => !success)).toEqual([
    { success: false, title: 'Out of Stock', message: 'Product 1 only 0 available', detail: names[1] },
  ])
  expect([await left(), await disagreements(db)]).toEqual([0, []])
})

test('whoever corrects a bill, its goods leave from where it was made, and only what is in stock there', async () => {
  const { db, host } = await openTill({ by: 2 })
  await db.insert('app_settings', { name: 'stock_check_enabled', value: '1' })
  const { saveSale } = openSaves()
  const made = await saveSale(host, aSale(1001, [[1, 1, 100]]))
  if (!made.success) throw new Error(made.message)
  const left = () => stockOf(db, 1, day, { place: 0 })
  // Read after the bill took its piece. A correction may count that piece again, so the most it
  // can ask for is `there + 1`.
  const there = await left()
  await db.update('user_mas', { id: 2 }, { godown_id: 1 }) // where there is none of it
  const correct = (qty: number) => saveSale(host, aSale(1001, [[1, qty, 100]], made.invoiceId))
  // If 9 are left, a bill of 11 needs 10 more and is refused, while one of 10 needs just those 9
  // and leaves 0.
  expect(await correct(there + 2)).toMatchObject({ message: `Product 1 only ${there} available` })
  expect([await correct(there + 1), await left(), await disagreements(db)]).toMatchObject([{ success: true }, 0, []])
  await db.update('app_settings', { name: 'stock_check_enabled' }, { value: '0' })
  await db.update('user_mas', { id: 1 }, { godown_id: 1 }) // who made the bill
  const elsewhere = () => stockOf(db, 8, day, { place: 1 })
  const salt = await elsewhere()
  await saveSale(host, aSale(1001, [[8, 1, 100]], made.invoiceId)) // other goods in place of all
  // All `there + 1` pieces of product 1 are back at place 0, and the unchanged count at place 1
  // shows that product 8 didn't leave from there.
  expect([await left(), await elsewhere()]).toEqual([there + 1, salt])
})

test('of two corrections at the same moment one is saved, with its stock; the other counter is asked to save again', async () => {
  const { cloud, db, host, ask } = await openTill()
  const counters = [openSaves(), openSaves()]
  // Taken before the bill is made, so that the differences below are all that the bill holds, not
  // what a correction added.
  const before = await stockOf(db, 1, day)
  const made = await counters[0]!.saveSale(host, aSale(1001, [[1, 3, 100]]))
  if (!made.success) throw new Error(made.message)
  const correct = (counter: number, qty: number) => counters[counter]!.saveSale(host, aSale(1001, [[1, qty, 100]], made.invoiceId))
  cloud.misbehave('generateInvoice_desk', 'far', 2) // until both have read the bill
  const answers = await Promise.all([correct(0, 5), correct(1, 1)])
  const late = answers.findIndex(({ success }) => !success)
  expect([answers[1 - late], answers[late]]).toMatchObject([
    { success: true },
    { message: expect.stringContaining('at the same moment. Please save it again') },
  ])
  // If counter 1 was late, the 5 of counter 0 are booked, otherwise the 1 of counter 1. A sum of
  // both would mean that the refused correction had moved stock as well.
  expect(before - (await stockOf(db, 1, day))).toBe(late ? 5 : 1)
  expect(await correct(late, 2)).toMatchObject({ success: true })
  expect([before - (await stockOf(db, 1, day)), await disagreements(db)]).toEqual([2, []])

  // The request of the correction to 2 pieces, kept to be sent again once the bill is paid.
  const { data } = cloud.log.findLast(({ endpoint }) => endpoint === 'generateInvoice_desk')!.request
  // The total and the goods still match the bill, as 2 × 100 is 210 with tax. Only `paid` is out
  // of date after the payment below, and that alone must get the request refused.
  const unpaid = { total: 210, held: { 1: 2 }, paid: null }
  await counters[late]!.savePayment(host, { ...aPayment(aSale(1001, [[1, 2, 100]]).bill, {}), invoiceId: made.invoiceId, number: made.number })
  const answer = await ask('generateInvoice_desk', { data: { ...data, before: unpaid } })
  expect(answer).toMatchObject({ success: false, message: expect.stringContaining('at the same moment') })
})

// One amount is below the corrected total of 105 and one above it, so that money is left over in
// the second case.
test.each([30, 210])(
  'a corrected bill of which another counter takes ₹ %s while its payment is open is paid with that money, at its new total',
  async in_cash => {
    const { db, host, must } = await openTill()
    const { saveSale, savePayment } = openSaves()
    const credit = (in_credit: number) => ({ split: { in_cash: 0, in_bank: 0, in_credit } })
    const made = await saveSale(host, aSale(1001, [[1, 2, 100]]))
    if (!made.success) throw new Error(made.message)
    const { invoiceId, number } = made
    await savePayment(host, { ...aPayment(aSale(1001, [[1, 2, 100]]).bill, credit(210)), invoiceId, number })
    const sale = aSale(1001, [[1, 1, 100]], invoiceId)
    const corrected = await saveSale(host, sale)
    // The payment as this counter knows it, read before the other counter takes money. It is sent
    // along as `found`, and is out of date by then.
    const found = (corrected.success && corrected.old?.old_det) || null
    const [accounts] = await db.query<{ id: number }>('SELECT id FROM acc_mas WHERE inv_id = ?', invoiceId)
    const received = { acc_id: accounts!.id, cus_id: 1001, in_cash, in_bank: 0, discount: 0, entry_date: day, group_id: null, org_bank_id: 0 }
    await must('saveDebtorPayment_desk', received)

    const answer = await savePayment(host, { ...aPayment(sale.bill, credit(105)), invoiceId, number, found })
    // Had the outdated payment gone through, this would be null and the next check would fail.
    const now = (!answer.success && answer.now?.old_det) || null
    // The credit still counts from the old total: 210 - 30 = 180, or 0 when all of it was taken.
    expect(now).toMatchObject({ in_cash, in_credit: 210 - in_cash })
    // Of ₹ 30 all is used and 75 stays on credit. Of ₹ 210 the bill takes 105, and the other 105
    // goes into `keeps`.
    const paid = Math.min(in_cash, 105)
    const money = { split: { in_cash: paid, in_bank: 0, in_credit: 105 - paid }, keeps: { in_cash: in_cash - paid, in_bank: 0 } }
    expect(await savePayment(host, { ...aPayment(sale.bill, money), invoiceId, number, found: now })).toMatchObject({ success: true })
    expect(await disagreements(db)).toEqual([])
  },
)
