// Measures bills between partner companies: they must slow neither the counter nor the page that enters one.
import { aPayment, aSale } from '../src/billing/test/a-sale.ts'
import type { Row } from './bench.ts'
import { answerOf } from './road.ts'
import type { Trial } from './trial.ts'

declare global {
  interface Window {
    longestPause: () => Promise<number>
  }
}

export function billsOfPartners(trial: Trial, { page, origin }: Trial): Row[] {
  const { cloud } = trial
  const ask = (name: string, args: unknown) => answerOf<{ invoiceId: number }>(trial, name, args)
  /** Saves and pays a bill as the Sales page does, without waiting until the partner has it. `isOn`: with Community. */
  async function save(isOn: 0 | 1) {
    const [partner] = await cloud.books().find('cus_mas', { community_code: 'NIVRA2' })
    await ask('communitySetOptIn', isOn)
    const sale = aSale(partner!.id, [[1, 1, 100]])
    const source = { cus_id: partner!.id, direction: 'sales_to_purchase' }
    cloud.misbehave('*', 'far')
    const from = performance.now()
    const { invoiceId } = await ask('saveSale', sale)
    const pushed = ask('communityPush', { ...source, source_ref: invoiceId, source_inv_no: 'B/1', grand_total: 105, payload: { items: [] } })
    await ask('saveSalePayment', { ...aPayment(sale.bill, {}), invoiceId, number: '' })
    const time = performance.now() - from
    await Promise.all([pushed, ask('communityTxnSetPayment', { ...source, source_ref: invoiceId, cash: 105, bank: 0, credit: 0 })])
    cloud.behave()
    return time
  }

  /** Runs in the page: searches at once, without the usual pause after typing, and returns the milliseconds. */
  function search(text: string) {
    const box = document.querySelector<HTMLInputElement>('#partySearch')!
    box.focus()
    box.value = text
    box.dispatchEvent(new InputEvent('input', { bubbles: true }))
    const from = performance.now()
    box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
    document.body.getBoundingClientRect() // makes the browser lay out the page
    return performance.now() - from
  }
  const typed = 'sri venkateshwara'
  let keys = 0
  return [
    {
      what: 'Saving and paying a bill for a partner, each answer taking 50 ms',
      go: () => save(1),
      against: { what: 'the same with Community off', go: () => save(0) },
      limit: 1.1,
    },
    {
      what: 'The longest pause of the page while 100 lines of a partner are matched with 100,000 products',
      async go() {
        if (!page.url().endsWith('/matching')) await page.goto(`${origin}/matching`)
        return page.evaluate(() => window.longestPause())
      },
      limit: 50,
      goes: 8,
    },
    {
      what: 'A key in the search of the party links, 10,000 parties',
      async go() {
        if (!page.url().endsWith('/community')) {
          await page.goto(`${origin}/community`)
          await page.waitForSelector('#partnerList tr[data-rk]')
          await page.click('#partiesTab')
          await page.waitForSelector('#linkList tr[data-rk]')
        }
        return page.evaluate(search, typed.slice(0, ++keys % typed.length))
      },
      limit: 16,
      goes: 20,
    },
  ]
}
