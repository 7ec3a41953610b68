// Bills typed blind on a PC whose clock goes wrong, by its zone or by its day, while the answer to each of them gets lost once.
import { expect, test } from 'vitest'
import { putClock, wrongClocks } from '../../../practice-cloud/test/pc-clock.ts'
// @ts-expect-error a plain script
import { setClock } from '../../../scripts/clock.mjs'
import { typedBlind } from './typed-blind.ts'

test('whatever the clock of this PC says, each bill is there once, as it was meant', async () => {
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
}, 90_000)
