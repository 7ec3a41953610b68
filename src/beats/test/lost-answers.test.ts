// On the road every other save meets a broken line: what had arrived is there once.
import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openTill } from '../../../practice-cloud/test/till.ts'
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

test('whatever a visit brings is there once, though its answer got lost', async () => {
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
    // The same once more is another one: a second payment of the same amount, for one.
    if (name === 'beatCollectionSave') expect([await enter(), await count()]).toMatchObject([{ success: true }, before + 2])
  }
  expect([unfinished.list(), await disagreements(db)]).toEqual([[], []])
})
