// Measures the small tools: a picture behind every screen, the summary of a year on Home, and the calculator over a long bill.
import type { Measure, Row } from './bench.ts'
import type { Trial } from './trial.ts'

/** Runs in the page: makes a picture that is as hard to draw as a photo, adds it as a theme, and returns its id. */
async function photo() {
  const canvas = Object.assign(document.createElement('canvas'), { width: 1920, height: 1280 })
  const brush = canvas.getContext('2d')!
  const pixels = brush.createImageData(1920, 1280)
  for (let at = 0; at < pixels.data.length; at += 4) {
    const place = at / 4
    const light = 120 + 80 * Math.sin((place % 1920) / 90) * Math.cos(place / 1920 / 70) + Math.random() * 20
    pixels.data.set([light, light * 0.9, light * 0.7, 255], at)
  }
  brush.putImageData(pixels, 0, 0)
  const ask = async (name: string, args: unknown) =>
    (await (await fetch(`/host/home-theme:${name}`, { method: 'POST', body: JSON.stringify(args) })).json()).answer
  const { themes } = await ask('add', { picture: canvas.toDataURL('image/jpeg', 0.82), extension: 'jpg', tones: null })
  await ask('set-apply-all', true)
  return themes[0].id as string
}

export function themedBill({ page, opens }: Trial, against: Measure): Row {
  let picture: string | undefined
  const choose = (id: string) => page.evaluate(id => fetch('/host/home-theme:select', { method: 'POST', body: JSON.stringify(id) }), id)
  return {
    what: 'Opening billing with a picture on every screen',
    async go() {
      await choose((picture ??= await page.evaluate(photo)))
      const time = await opens('billing', 'input:focus')
      await choose('default')
      return time
    },
    against,
    limit: 3,
  }
}

const days = Array.from({ length: 365 }, (_, place) => new Date(Date.UTC(2025, 3, 1 + place)).toISOString().slice(0, 10))
const rows = days.map(d => ({ d, cnt: 12, amt: 48_260.5, in: 48_260.5, out: 1200 }))
const worth = days.map(k => ({ k, amt: 1234.5 }))
const money = { opening: 5000, closing: 90_000, rows }
const year = {
  getDashboardPeriodReport: {
    widgets: Object.fromEntries(['sales', 'other_income', 'adv_received', 'purchase', 'expense', 'adv_paid', 'suspense'].map(key => [key, rows])),
  },
  getDashboardPeriodBalances: { to: days.at(-1), cash: money, bank: money, pl: { total: 1, rows: worth }, stock: { opening: 1, closing: 2, rows: worth } },
}

/** Runs in the page, when the answers are there already: shows the summary, and returns the milliseconds until it is drawn. */
async function showSummary() {
  const from = performance.now()
  document.querySelector<HTMLElement>('#hdfShow')!.click()
  while (document.querySelectorAll('.sums tbody tr').length < 20 || document.querySelector('.sums .skeleton')) await new Promise(done => setTimeout(done))
  await new Promise(done => requestAnimationFrame(() => setTimeout(done)))
  return performance.now() - from
}

export const yearOnHome = ({ page, opens, host }: Trial): Row => ({
  what: 'The summary of a year, day by day, from the answers until it shows',
  async go() {
    const { ask } = host
    host.ask = async (name, ...asked) =>
      name in year ? JSON.stringify({ answer: { success: true, ...year[name as keyof typeof year] } }) : ask(name, ...asked)
    await opens('home', '#homeFilterBtn:not([hidden])')
    await page.click('#homeFilterBtn')
    await page.waitForSelector('#hdfPeriod:focus')
    await page.select('#hdfPeriod', 'lastfy')
    await new Promise(done => setTimeout(done, 700)) // the answers arrive while the user is still choosing
    host.ask = ask
    return page.evaluate(showSummary)
  },
  limit: 100,
  goes: 8,
})

/** Runs in the page: opens the calculator over the bill, and returns the milliseconds until it has taken a key. */
async function useCalculator() {
  const press = (key: string, held = {}) =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...held }))
  const from = performance.now()
  press('C', { altKey: true, shiftKey: true })
  while (!document.querySelector('#calculatorModal.show')) await new Promise(done => setTimeout(done))
  press('7')
  await new Promise(done => requestAnimationFrame(() => setTimeout(done)))
  if (document.querySelector('#calcDisplay')!.textContent !== '7') throw new Error('The calculator took no key')
  const time = performance.now() - from
  press('Escape')
  press('Escape')
  return time
}

export const calculator = ({ page }: Trial, openLongBill: () => Promise<void>): Row => ({
  what: 'The calculator over a bill of 200 lines, until it takes a key',
  async go() {
    await openLongBill()
    return page.evaluate(useCalculator)
  },
  limit: 100,
})
