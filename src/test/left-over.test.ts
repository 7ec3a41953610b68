// Tests that today's Nivra completes the saves that earlier versions have left unfinished. Each folder in `left-over` is named after the month of the version
// that left it. The next one is written by the version that goes out: `LEAVE=2027-06 npx vitest run src/test/left-over.test.ts`. Nobody changes a folder by
// hand.
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { disagreements } from '../../practice-cloud/agree/disagreements.ts'
import { aPayment } from '../billing/test/a-sale.ts'
import { BILLED } from '../booking/rules/stay.ts'
import { heads } from '../books/heads.ts'
import { stockOf } from '../books/stock.ts'
import type { Leftover } from '../toolkit/operations.ts'
import { choosing } from './answering.ts'
import { openLeft, thatDay, writeLeftOver } from './left-over.ts'

const folder = join(import.meta.dirname, 'left-over')

/** The operations by which the page of a completed bill reads and saves its payment. */
const pays = {
  billing: ['getOldInvoiceDetails', 'saveSalePayment'],
  purchaseorder: ['getOldpurchaseInvoiceDetails', 'savePurchaseAccounts'],
  educationbill: ['getOldInvoiceDetails_edu', 'saveFeeAccounts'],
} as const

test.runIf(process.env.LEAVE)('this version leaves its own folder', () => writeLeftOver(join(folder, process.env.LEAVE!)))

/** The first records of returns, vouchers and wages kept only with the request what the document had held before. */
const withoutFound = (name: string, text: string) => (/^(return|expense|wages)/.test(name) ? text.replace(/,"found":"(\[\])?"/, '') : text)
const versions = [
  ...readdirSync(folder).map(made => ({ made, form: 'as it was left', older: undefined })),
  { made: '2026-12', form: 'older', older: withoutFound },
]

test.each(versions)('$made, $form: every save that was cut off is completed, and the books hold what the users meant', async ({ made, older }) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${thatDay}T12:00Z`) })
  onTestFinished(() => void vi.useRealTimers())
  const { db, ask } = await openLeft(join(folder, made), older)
  const left = (await ask('getUnfinished')) as unknown as Leftover[]
  expect(left.length).toBe(readdirSync(join(folder, made, 'unfinished')).length)
  for (const { name, screen, amount } of left) {
    const { opens, ...done } = await ask('completeUnfinished', name, undefined, choosing('same'))
    expect({ name, ...done }).toMatchObject({ name, success: true })
    if (!opens) continue
    const [settled, pay] = pays[screen as keyof typeof pays]
    const totals = { grandTotal: amount, cgst: 0, sgst: 0 }
    const { old_det } = await ask(settled, opens.edit)
    const [bill] = await db.find(screen === 'billing' ? 'bill_mas' : screen === 'educationbill' ? 'edu_bill_mas' : 'pur_order_mas', { id: opens.edit })
    const payment = { ...aPayment({ customerId: bill!.cus_id, totals } as never, {}), invoiceId: opens.edit, number: bill!.inv_num, found: old_det }
    expect({ name, ...(await ask(pay, payment)) }).toMatchObject({ name, success: true })
  }
  const [cash] = await db.find('per_mas_trans', { per_id: heads.cash })
  const bills = [...(await db.find('bill_mas', {})), ...(await db.find('edu_bill_mas', {}))].map(({ grand_tot_amt }) => grand_tot_amt)
  expect([bills, cash!.per_amt, await stockOf(db, 1, thatDay)]).toEqual([[400, 700, 100, 500, 100, 300, 500, 100], 980, 91])
  expect(await db.find('hotel_booking', {})).toMatchObject([{ book_stat: BILLED, bill_id: 5 }])
  expect([await ask('getUnfinished'), await disagreements(db)]).toEqual([[], []])
})
