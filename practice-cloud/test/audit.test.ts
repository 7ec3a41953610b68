// Who changed what, down to the single value.
import { expect, test } from 'vitest'
import type { Request } from '../answers.ts'
import { openTill } from './till.ts'

test('a bill keeps what it held before each change, also before the first; steps behind a save stand aside, and ids that come back begin anew', async () => {
  const { ask, must, sell, db } = await openTill({ onBoth: true })
  const trail = async (more = {}): Promise<Request> => (await must('getAuditTrail_desk', { page: 1, pageSize: 100, ...more })).data
  const log = async (id: number): Promise<Request> => (await must('getAuditEditLog_desk', { rk: `sales:${id}` })).data

  await sell({ party: 1001, lines: [[1, 2, 50, 5]], cash: 105 })
  const { rows, total } = await trail()
  const [made] = rows
  expect([made, total]).toMatchObject([{ mod: 'Sales', act: 'Created', v: 1, user: 'Asha Rao', chg: [] }, 1])
  expect((await trail({ includeSteps: true })).rows.filter(({ lvl }: Request) => lvl === 'step').length).toBeGreaterThan(2)

  const [old] = await db.query<Request>(
    'SELECT b.id, b.cus_id, b.inv_date FROM bill_mas b WHERE b.del_flag = 0 AND b.est_stat = 0 AND b.id <> ? ORDER BY b.id DESC LIMIT 1',
    made.rk.slice(6),
  )
  const before = (await must('getInvoiceProducts_desk', { invoiceId: old!.id })).data
  await sell(
    {
      party: old!.cus_id,
      day: old!.inv_date,
      lines: [
        [1, 3, 60, 5],
        [1, 1, 60, 5],
      ],
      cash: 252,
    },
    old!.id,
  )
  const { versions } = await log(old!.id)
  expect(versions.map(({ v, act, d }: Request) => [v, act, d !== ''])).toEqual([
    [1, 'Original', false],
    [2, 'Updated', true],
  ])
  const items = (version: Request) => version.f.filter(([label]: string[]) => label!.startsWith('Item: '))
  expect(items(versions[0])).toHaveLength(before.length)
  expect(items(versions[1])).toEqual([
    [expect.stringMatching(/^Item: Aashirvaad/), '3 × 60.00 = 180.00'],
    [expect.stringMatching(/ #2$/), '1 × 60.00 = 60.00'],
  ])

  expect((await ask('deleteInvoice_desk', { invoiceId: 0 })).success).toBe(false)
  expect((await trail()).total).toBe(2)
  expect((await ask('getAuditTrail_desk', {}, 5)).status).toBe(403)

  await must('deleteDemoData')
  await sell({ party: 1001, lines: [[1, 1, 50, 5]], cash: 53 })
  const after = await trail()
  expect(after.rows.map(({ msg }: Request) => msg)).toContain('Demo data deleted')
  const again = Number(after.rows[0].rk.slice(6))
  expect((await log(again)).versions).toMatchObject([{ v: 1, act: 'Created' }])
})
