import { expect, test } from 'vitest'
import { openTill } from '../../../practice-cloud/test/till.ts'
import { billNumber, feeNumber } from '../../books/bills.ts'
import { paperNumber } from '../../books/papers.ts'
import { nextReturnNumber } from '../../books/returns.ts'

test('numbers that Nivra makes are never too long for GST, and never used twice', async () => {
  const { db } = await openTill()
  await db.update('org_mas', { id: 1 }, { b2c_series_on: 1 })
  const [consumer] = await db.query<{ id: number }>("SELECT id FROM cus_mas WHERE gst_num IN ('', '0') LIMIT 1")
  let day = ''
  const series = [
    { table: 'bill_mas', next: () => billNumber(db, day, {}) },
    { table: 'bill_mas', next: () => billNumber(db, day, { customerId: consumer!.id }) },
    { table: 'bill_mas', next: () => billNumber(db, day, { salesType: 1 }) },
    { table: 'bill_mas', next: () => billNumber(db, day, { est_stat: 1 }) },
    { table: 'edu_bill_mas', next: () => feeNumber(db, day, {}) },
    { table: 'edu_bill_mas', next: () => feeNumber(db, day, { salesType: 1 }) },
    { table: 'dup_mas', next: () => paperNumber(db, 'challan', day) },
    { table: 'sales_return_mas', column: 'sales_return_inv_num', next: () => nextReturnNumber(db, 'salesReturn', day) },
  ]
  for (let letters = 1; letters <= 10; letters++) {
    const comp_inv = 'MEENAKSHIS'.slice(-letters)
    await db.update('org_mas', { id: 1 }, { comp_inv })
    day = `${2030 + letters}-06-01` // no number yet
    const given = new Set<string>()
    for (const { table, column = 'inv_num', next } of series) {
      for (const count of [9, 99, 999]) {
        const number = await next()
        // The books continue with this number, with the series' present text.
        await db.insert(table, { [column]: number.replace(/\d+$/, String(count)) })
        for (let more = 0; more < 3; more++) {
          const number = await next()
          expect(number).toMatch(/^[A-Z1-9][A-Z\d/-]{0,15}$/)
          expect(given).not.toContain(number)
          expect(Number(number.split('/').at(-1))).toBeGreaterThan(count + more)
          given.add(number)
          await db.insert(table, { [column]: number })
        }
      }
    }
  }
})
