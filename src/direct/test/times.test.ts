// Compares a company with the same one after another program has dated every second entry with a time.
import { expect, test } from 'vitest'
import { companies, openCompany } from '../../../practice-cloud/companies.ts'
import { heads } from '../../books/heads.ts'
import type { Books } from '../../server/records.ts'
import { isRead } from '../../server/server.ts'
import type { Day } from '../../toolkit/rules/calendar.ts'
import { answer, endpoints, openTables } from '../server/own-server.ts'

/** The dates that other programs write. */
const dated = {
  bill_mas: 'inv_date',
  acc_mas: 'date',
  dup_mas: 'inv_date',
  pur_order_mas: 'inv_date',
  pur_acc_mas: 'date',
  exp_mas: 'exp_date',
  adv_pay: 'adv_date',
  contra_mas: 'contra_date',
  invest_mas: 'invest_date',
  withdrawal_mas: 'withdraw_date',
  other_income: 'other_date',
  sales_return_mas: 'salesrt_date',
  purchase_return_mas: 'salesrt_date',
  attendance_mas: 'date',
}
const key = 'a key'

async function opened(isTimed: boolean) {
  const books = await openCompany(companies[0]!)
  await openTables(books)
  await books.db.update('user_mas', { id: 1 }, { desk_auth_key: key })
  for (const [table, date] of Object.entries(isTimed ? dated : {}))
    await books.db.query(`UPDATE ${table} SET ${date} = CONCAT(SUBSTR(${date}, 1, 10), ' 18:00:00') WHERE id % 2 = 0`)
  return books
}

/** Asks for a period by each of its names. What is asked by id is asked for `id`. */
async function asked(books: Books, endpoint: string, [from, to]: [Day, Day], id: number) {
  const span = { from, to, fromDate: from, toDate: to, from_date: from, to_date: to, fd: from, td: to, date: to, selectedDate: to }
  const own = { ...span, id, cus_id: id, per_id: id, fy_id: 3, typeName: 'Capital', pl: '' }
  const request = { ...own, args: own, user_id: 1, desk_auth_key: key, secure_code: 'OWN' }
  const reply = await answer(books, endpoint, request, { base: '', send: () => {}, newOtp: () => '', profile: 'first', support: '' }).catch(String)
  return JSON.stringify(reply).replace(/(\d{4}-\d\d-\d\d)[T ]\d\d:\d\d(:\d\d)?/g, '$1')
}

test('a date to which another program has added the time counts as its day, whatever is asked', async () => {
  const [plain, timed] = [await opened(false), await opened(true)]
  const days = new Set<Day>()
  for (const [table, date] of Object.entries(dated)) {
    const [last] = await plain.db.query<{ day: Day }>(
      `SELECT SUBSTR(${date}, 1, 10) AS day FROM ${table} WHERE id % 2 = 0 AND del_flag = 0 ORDER BY id DESC LIMIT 1`,
    )
    if (last) days.add(last.day)
  }
  const periods = [['2026-04-01', '2027-03-31'], ...[...days].map(day => [day, day])] as [Day, Day][]
  const different = new Set<string>()
  for (const endpoint of endpoints.filter(isRead))
    for (const period of periods)
      for (const id of [heads.cash, heads.bank])
        if ((await asked(plain, endpoint, period, id)) !== (await asked(timed, endpoint, period, id))) different.add(endpoint)
  expect([...different]).toEqual([])
  await Promise.all([plain.close(), timed.close()])
})
