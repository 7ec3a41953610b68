// Bills on a PC whose clock is wrong.
import { expect, test } from 'vitest'
import { putClock, wrongClocks } from '../../../practice-cloud/test/pc-clock.ts'
// @ts-expect-error a plain script
import { setClock } from '../../../scripts/clock.mjs'
import { today } from '../../toolkit/rules/calendar.ts'
import { openTill } from './till.ts'
import { typedBlind } from './typed-blind.ts'

test.each([1, -1, -400])('a counter whose clock is %i days ahead gives its bills the right date', async days => {
  const day = today(new Date())
  const ahead = days * 24 * 3_600_000
  putClock(ahead)
  const till = await openTill('billing', { now: new Date(Date.now() + ahead).toISOString() }) // the clock of its pages, too
  const isDated = (box: string) => till.page.waitForFunction((box, day) => document.querySelector<HTMLInputElement>(box)?.value === day, {}, box, day)
  await isDated('#invoiceDate')
  for (const qty of [1, 2]) {
    await till.party('Ganesh')
    await till.add('Tata Salt', qty)
    await till.generate()
    await till.pay()
  }
  await till.page.goto(`${till.origin}/stock`)
  await isDated('#stock_date')
  putClock(0)
  expect(await till.db.query('SELECT inv_date FROM bill_mas ORDER BY id DESC LIMIT 2')).toEqual([{ inv_date: day }, { inv_date: day }])
  expect(await till.wrong()).toEqual([])
})

// Typed blind, while the clock goes wrong by its zone or by its day, and the answer to each bill gets lost once.
test('each bill is saved once and as it was meant, whatever the clock of this PC says', async () => {
  let pageAhead = 0
  const { till, found, meant } = await typedBlind({
    seed: 2,
    bills: wrongClocks.length,
    expects: /^No Answer/,
    async trouble({ cloud, page }, bill) {
      const ahead = wrongClocks[bill]!
      const put = async (ms: number) => {
        putClock(ms)
        await page.evaluate(setClock, ms - pageAhead)
        pageAhead = ms
      }
      await put(ahead)
      cloud.misbehave('generateInvoice_desk', 'lost', 1)
      if (bill < wrongClocks.length - 1) return
      const before = cloud.log.length
      const isSent = () => cloud.log.slice(before).some(({ endpoint }) => endpoint === 'generateInvoice_desk')
      void expect
        .poll(isSent, { timeout: 60_000 })
        .toBe(true)
        .then(() => put(0)) // before the second try
    },
  })
  expect(found).toEqual(meant)
  expect(await till.wrong()).toEqual([])
}, 150_000)
