import { expect, test } from 'vitest'
import { onHead, onParty, openDebts } from '../../../practice-cloud/test/on-credit.ts'
import { openTill } from '../../../practice-cloud/test/till.ts'
import type { Request } from '../../server/answers.ts'
import { today } from '../../toolkit/rules/calendar.ts'

const day = today(new Date())

test('a proforma is billed once, and again when its fee bill was cancelled; students can pay in advance', async () => {
  const { db, ask, must } = await openTill({ company: 'NIVRA4', onBoth: true })
  const [pupil] = await db.query<{ id: number; cus_name: string }>('SELECT id, cus_name FROM cus_mas WHERE cus_cat = 3 ORDER BY id LIMIT 1')
  expect((await must('getCustomersadvance_desk')).data).toContainEqual(expect.objectContaining(pupil!))

  const proforma = await db.insert('performa_mas', { cus_id: pupil!.id, inv_num: 'FPI/1', inv_date: day, checktable: 2 })
  const madeOf = async () =>
    (await must('getPerformaReport_desk', { fromDate: day, toDate: day, checktable: 2 })).data.find(({ id }: Request) => id === proforma).bill_hardware_id
  const totals = { discount: 0, subtotal: 0, cgst: 0, sgst: 0, grandTotal: 0 }
  const bill = { customerId: pupil!.id, invDate: day, salesType: 0, created_usr: 1, items: [], totals, existingPerformaId: proforma }
  const { invoiceId, invNum_pass } = (await must('generateInvoice_edu_desk', { data: bill })).data
  expect(await madeOf()).toBe(invoiceId)
  const again = await ask('generateInvoice_edu_desk', { data: bill })
  expect(again).toMatchObject({ success: false, message: `This proforma was billed meanwhile, with ${invNum_pass}` })
  await must('generateInvoice_edu_desk', { data: { ...bill, invoiceId } })
  await must('markInvoiceDeletededu_desk', { invoiceId })
  expect(await madeOf()).toBe(0)
  await must('generateInvoice_edu_desk', { data: bill })
})

test('the pending amount of a student is his fees and the old balance, less his credit', async () => {
  const { must, newParty, bill, journal } = await openDebts({ company: 'NIVRA4' })
  const party = await newParty('Bhavana', 3)
  await bill('feeBill', party, 600)
  await bill('sale', party, 1500)
  await journal(onParty(0, party, 700), onHead(1, 1, 700))
  expect(await must('getCustomerPendingAmountedu', { cus_id: party })).toMatchObject({ final_credit: 1400 })
})

test('the day book shows payments in advance', async () => {
  const { must } = await openTill()
  const data = {
    adv_date: day,
    adv_amt: 900,
    in_cash: 900,
    in_bank: 0,
    org_bank_id: 1,
    per_sub_id: 12,
    cus_id: 110,
    adv_name: 'Rent',
    adv_stat: 1,
    description: '',
  }
  await must('addAdvanceFull_desk', { data })
  expect((await must('getDayBook_desk')).data).toContainEqual(expect.objectContaining({ name: 'Rent', debit: 900 }))
})
