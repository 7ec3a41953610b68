import { expect, test } from 'vitest'
import type { BillLine } from '../../src/returns/operations.ts'
import { asPriced, returnRecord } from '../../src/returns/rules/return-lines.ts'
import { today } from '../../src/toolkit/rules/calendar.ts'
import { disagreements } from '../agree/disagreements.ts'
import { openTill } from './till.ts'

test('a return under warranty takes the goods out of the stock and moves no money; cancelling it puts them back', async () => {
  const { must, ask, balances, db } = await openTill()
  const day = today(new Date())
  const { data: all } = await must('getAllWarrantyReturns_desk')
  expect([all.length, await disagreements(db)]).toEqual([1, []])
  const bill = Number((await must('getWarrantyReturnDetail', { sales_rt_id: all[0].id })).data.mas.inv_id)
  const line = async () => {
    const { data } = await must('getInvoiceForWarrantyReturn_desk', { invoiceId: bill, customerId: 0 })
    return (data.items as BillLine[]).find(({ stock_qty }) => stock_qty! >= 2)!
  }
  const of = await line()
  const most = of.stock_qty!
  const stock = async () => (await must('checkStockAvailableForReturn', { prod_id: of.prod_id })).data as number
  const before = [await stock(), await balances()]
  const record = (qty: number, edit_id?: number) => {
    const { items } = returnRecord([{ of, most, saved_qty: 0, ...asPriced.amountsOf({ of }, qty) }], { date: day, sold: day }, asPriced.totals)
    return { waranty_date: day, narration: 'Dead on arrival', items, edit_id }
  }

  expect(await ask('saveWarrantyReturnMasSub', record(most + 1))).toMatchObject({
    success: false,
    message: `${of.prod_name}: only ${most} left in stock from this purchase.`,
  })
  const { sales_rt_id: id } = await must('saveWarrantyReturnMasSub', record(most))
  expect(await ask('saveWarrantyReturnMasSub', record(1))).toMatchObject({ success: false })
  await must('saveWarrantyReturnMasSub', record(2, id)) // a corrected return may have its own goods again
  const left = (await must('getInvoiceForWarrantyReturn_desk', { invoiceId: String(bill), customerId: 0 })).data.items as BillLine[]
  expect(left.find(({ prod_id }) => prod_id === of.prod_id)!.stock_qty).toBe(most - 2)
  expect([await stock(), await balances()]).toEqual([(before[0] as number) - 2 * (of.pieces ?? 1), before[1]])
  expect(await disagreements(db)).toEqual([])

  expect(await ask('cancelWarrantyReturn')).toMatchObject({ success: false }) // it names none
  await must('cancelWarrantyReturn', { sales_rt_id: id })
  expect(await ask('saveWarrantyReturnMasSub', record(1, id))).toMatchObject({ success: false })
  expect([await stock(), await balances()]).toEqual(before)
  expect((await must('getAllWarrantyReturns_desk')).data[0]).toMatchObject({ id, del_flag: 1 })
  expect((await must('getDocStamp_desk', { doc_type: 'WARRANTY', ref_id: id })).data.created_by_name).not.toBe('') // its slip says who made it
  expect(await disagreements(db)).toEqual([])
})

test('a corrected return under warranty keeps its purchases, so that goods left out can be chosen again', async () => {
  const { must, db } = await openTill()
  const day = today(new Date())
  const [{ cus_id: customerId }] = (await must('getAllWarrantyReturns_desk')).data
  const { items: bought } = (await must('getInvoiceForWarrantyReturn_desk', { invoiceId: 0, customerId })).data as { items: BillLine[] }
  const lines = [...new Map(bought.filter(({ stock_qty }) => stock_qty! >= 1).map(of => [of.bill_id, of])).values()].slice(0, 2)
  expect(lines).toHaveLength(2)
  const save = (lines: readonly BillLine[], edit_id?: number) => {
    const { items } = returnRecord(
      lines.map(of => ({ of, most: 1, saved_qty: 0, ...asPriced.amountsOf({ of }, 1) })),
      { date: day, sold: day },
      asPriced.totals,
    )
    return must('saveWarrantyReturnMasSub', { waranty_date: day, items, edit_id })
  }
  const { sales_rt_id: id } = await save(lines)
  await save(lines.slice(1), id)
  expect((await must('getWarrantyReturnDetail', { sales_rt_id: id })).data.mas).toMatchObject({ inv_id: lines.map(({ bill_id }) => bill_id).join(',') })
  expect(await disagreements(db)).toEqual([])
})
