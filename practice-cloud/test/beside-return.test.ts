import { expect, test } from 'vitest'
import { taxEntries } from '../../src/books/beside-return.ts'
import type { Database } from '../../src/books/database.ts'
import { gstWorkbook } from '../../src/books/gst.ts'
import { heads } from '../../src/books/heads.ts'
import { saveJournal } from '../../src/books/journals.ts'
import { soldIn } from '../../src/filing/rules/gstr3b-fill.ts'
import { type Beside, besideReturn, besideText } from '../../src/gst/rules/beside-return.ts'
import { today } from '../../src/toolkit/rules/calendar.ts'
import { roundMoney } from '../../src/toolkit/rules/inr.ts'
import { disagreements } from '../agree/disagreements.ts'
import { portalErrors } from '../gst-portal.ts'
import { emptyShop, returnOf } from './hand-month.ts'

const day = today(new Date())
const named = async (db: Database) => {
  const span = { from: day, to: day }
  return besideReturn(await gstWorkbook(db, span), await taxEntries(db, span), '29')
}
const taxes = ({ reason, tax, returned }: Beside) => [reason, tax?.cgst, tax?.sgst, tax?.igst, ...(returned ? [returned.cgst, returned.sgst] : [])]
const movedOn = async (db: Database, ...own: number[]) => {
  const rows = await db.query<{ per_id: number; sum: number }>('SELECT per_id, SUM(per_amt) AS sum FROM per_mas_trans GROUP BY per_id')
  return own.map(head => roundMoney(rows.find(({ per_id }) => per_id === head)?.sum ?? 0))
}

test('each difference between the return and the ledgers is named, in a month that was worked out by hand', async () => {
  const { db, sell, takeBack, earn } = await emptyShop()
  const first = await sell('A', [['charger', 8, 1000]])
  await takeBack([first], [1])
  await sell('E', [['charger', 3, 1000]])
  await sell('D', [['charger', 5, 1000]])
  await earn(6000, 18)
  await sell('C', [['milk', 20, 100]], { isPaid: false })

  expect(await movedOn(db, heads.cgst, heads.sgst, heads.igst)).toEqual([1170, 1170, 1440])
  const file = await returnOf(db)
  expect(portalErrors(file)).toEqual([])
  const { taxed, places } = soldIn(file)
  expect(taxed).toMatchObject({ txval: 15_000, camt: 900, samt: 900, iamt: 900 })
  expect(places).toEqual([{ pos: '32', txval: 5000, iamt: 900 }])
  expect((await named(db)).map(taxes)).toEqual([
    ['unpaid', 50, 50, 0],
    ['income', 540, 540, 0],
    ['place', 0, 0, 540, 270, 270],
  ])
  expect(await disagreements(db)).toEqual([])
})

test('IGST on a meal is named as a fault, and IGST on goods for another state isn’t', async () => {
  const { db, sell } = await emptyShop()
  await db.update('prod_mas', { prod_name: 'Fresh milk' }, { hsn_code: '996331' })
  await sell('D', [
    ['milk', 10, 100],
    ['charger', 1, 1000],
  ])
  expect((await named(db)).map(taxes)).toEqual([['served', 0, 0, 50]])
})

test('a bill of more than a lakh to a consumer in another state is named, and no other', async () => {
  const { db, sell } = await emptyShop()
  for (const party of ['A', 'B', 'C', 'D'] as const) await sell(party, [['charger', 85, 1000]])
  await sell('D', [['charger', 84, 1000]])
  expect((await named(db)).map(({ reason, value }) => [reason, value])).toEqual([['large', 100_300]])
})

test('document numbers that are too long are named as the return shortens them, and so are those that are equal then', async () => {
  const { db, sell } = await emptyShop()
  for (const inv_num of ['MEENAKSHI/26-27/1', '26-27/1', 'MEENAKSHI/26-27/2']) {
    const id = await sell('A', [['charger', 1, 1000]])
    await db.update('bill_mas', { id: Number(id) }, { inv_num })
  }
  expect((await named(db)).map(({ reason, what }) => [reason, what])).toEqual([
    ['long', 'MEENAKSHI/26-27/1 to MEENAKSHI/26-27/2 → 26-27/1 to 26-27/2'],
    ['twice', 'MEENAKSHI/26-27/1'],
    ['twice', '26-27/1'],
  ])
})

test('a journal that pays tax from credit corrects no bill, whichever taxes it sets against each other', async () => {
  const { db, sell } = await emptyShop()
  await sell('A', [['charger', 8, 1000]])
  const line = { led_src: 'head' as const, ref_type: null, ref_no: null, ref_acc_id: null, ref_party_id: null, ref_date: null }
  /** Takes tax off the first accounts and sets it against the others. */
  const journal = (off: Record<number, number>, against: Record<number, number>) =>
    saveJournal(
      db,
      {
        id: null,
        jvDate: day,
        narration: '',
        lines: [off, against].flatMap((heads, side) =>
          Object.entries(heads).map(([led_id, amount]) => ({ ...line, dr_cr: side === 0 ? (1 as const) : (0 as const), led_id: Number(led_id), amount })),
        ),
      },
      1,
    )
  await journal({ [heads.cgst]: 300, [heads.sgst]: 100 }, { [heads.inputIgst]: 400 })
  expect(await named(db)).toEqual([])
  await journal({ [heads.cgst]: 100 }, { [heads.inputCgst]: 60, [heads.cash]: 40 })
  await journal({ [heads.inputCgst]: 50 }, { [heads.cgst]: 50 })
  expect((await named(db)).map(taxes)).toEqual([
    ['entry', -100, 0, 0],
    ['entry', 50, 0, 0],
    ['entry', -60, 0, 0],
    ['entry', 50, 0, 0],
  ])
  expect(await disagreements(db)).toEqual([])
})

test('exports are named with their value, and so are returns from abroad', async () => {
  const { db, sell, takeBack } = await emptyShop()
  await db.update('cus_mas', { cus_name: 'Kochi Homes' }, { state_code: '97' })
  const taxed = await sell('D', [['charger', 2, 1000]])
  await sell('D', [['rice', 10, 50]])
  await takeBack([taxed], [1])
  const found = await named(db)
  expect(found.map(({ reason, value }) => [reason, value])).toEqual([
    ['abroad', 2360],
    ['abroad', 500],
    ['abroad', -1180],
  ])
  expect(besideText(found[1]!)).toMatch(/, ₹500.00: Sold to Other Territory$/)
})
