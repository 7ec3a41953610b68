import { expect, test } from 'vitest'
import { stockValue } from '../../books/stock-value.ts'
import { openScreen } from '../../test/open-screen.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { currentGauge, currentRatio, debtGauge, gaugeText, grossGauge, needleAt, netGauge, oldDebtGauge, stockGauge, verdict } from '../rules/ratios.ts'

const fy = { from_dt: '2026-04-01', to_dt: '2027-03-31T00:00:00' }
const came = (qty: number, stock_amt: number, stock_date: string) => ({ prod_id: 1, qty, stock_amt, stock_date })
const went = (qty: number, use_date: string, prod_id = 1) => ({ prod_id, qty, use_date })

test('the stock for the current ratio counts the oldest goods as sold first, and nothing that came after the year', () => {
  const stocks = [came(10, 5, '2026-03-01'), came(10, 6, '2026-05-01 10:00:00'), came(100, 9, '2027-04-01')]
  const stock = (...uses: ReturnType<typeof went>[]) => currentRatio({ fy, assets: { amt: 100 }, liabilities: { amt: 50 }, stocks, uses }).stock
  expect([stock(), stock(went(15, '2027-03-31 23:00:00')), stock(went(12, '2026-03-05'), went(3, '2026-06-01')), stock(went(15, '2027-04-01'))]).toEqual([
    110, 30, 30, 110,
  ])
  expect([stock(went(15, '2026-05-02', 2)), stock(went(15, '2026-05-02'), went(-5, '2026-05-03'))]).toEqual([110, 60])
  expect(currentRatio({ fy, assets: { amt: 70 }, liabilities: { amt: 50 }, stocks, uses: [went(15, '2026-05-02')] })).toEqual({
    stock: 30,
    currentAssets: 100,
    currentLiab: 50,
    ratio: 200,
  })
  expect(currentRatio({ fy, stocks: [], uses: [] }).ratio).toBe(0)
})

test('each ratio says whether it is healthy', () => {
  const current = [150, 100, 80, Number.NaN].map(ratio => currentGauge({ currentAssets: 0, currentLiab: 0, ratio }))
  expect(current.map(gauge => `${gaugeText(gauge)} ${verdict(gauge)}`)).toEqual(['1.50 : 1 high', '1.00 : 1 healthy', '0.80 : 1 low', '0.00 : 1 low'])

  const rows = [
    { per_amt: 1000, stat: 1, acc_mn_id: 2 },
    { per_amt: 700, stat: 0, acc_mn_id: 2 },
    { per_amt: 400, stat: 0, acc_mn_id: 3 },
  ]
  const parts = { stockData: { opening: 50, closing: 50 }, rows, otherIncome: [], blockPL: [] }
  const net = netGauge(parts, 1000)
  expect([net.title, gaugeText(net), verdict(net), gaugeText(grossGauge(parts, 1000))]).toEqual(['Net Loss Ratio', '10.00 %', 'healthy', '30.00 %'])
  expect([stockGauge(700, parts.stockData).value, stockGauge(700, { opening: 0, closing: 0 }).value]).toEqual([14, 0])
  expect([debtGauge({ debt: 100, capital: 150 }, parts).value, debtGauge({ debt: 100, capital: 100 }, parts).value]).toEqual([2, 0])
})

test('the older dials end at 100, and their needles turn on beyond', () => {
  const at = (value: number) => needleAt({ title: '', value, unit: '' })
  expect([-50, 50, 150, 5000].map(at)).toEqual([-0.5, 0.5, 1.5, 10])
  const debt = (profit: number, loss: number) => oldDebtGauge({ debt: 100, capital: 150 }, { profit, loss }).value
  expect([debt(50, 0), debt(0, 100), debt(0, 200)]).toEqual([0.5, 2, 0])
})

test('the page shows the ratios of the practice company, and says which one can’t be read', async () => {
  const { page, cloud, origin } = await openScreen('login')
  cloud.misbehave('getQuickRatio', 'refuse', 1)
  await page.goto(`${origin}/ratio_analysis`)
  const allThere = () => page.waitForFunction(() => [...document.querySelectorAll('.gauge b')].every(({ textContent }) => textContent !== '…'))
  await allThere()
  const tiles = await page.$$eval('.gauge', tiles => tiles.map(tile => tile.textContent))
  expect(tiles.filter(text => text.includes('Could not be read'))).toHaveLength(1)
  expect(tiles[1]).toContain('Quick Ratio')
  for (const tile of tiles) expect(tile.includes('Healthy')).toBe(!/Could not be read|Net Loss/.test(tile))
  const [year] = await cloud.books().query<{ to_dt: string }>('SELECT to_dt FROM fy_mas WHERE active = 1')
  const answerTo = (name: string) => page.evaluate(async name => (await (await fetch(`/host/${name}`, { method: 'POST', body: 'null' })).json()).answer, name)
  expect(roundMoney((await answerTo('getCurrentRatio')).stock)).toBe(await stockValue(cloud.books(), year!.to_dt))

  const text = (name: string) =>
    page.$$eval('.gauge', (tiles, name) => tiles.find(tile => tile.textContent.includes(name))!.querySelector('b')!.textContent!, name)
  const gross = `${(await answerTo('getGrossProfitRatio')).ratio.toFixed(2)} %`
  expect(await text('Gross Profit Ratio')).toBe(gross) // as add-ons ask it, though no cloud tells it
  const [current, turnover] = [await text('Current Ratio'), await text('Stock Turnover')]
  await page.goto(`${origin}/ratio_old`)
  await allThere()
  expect(await text('Gross Profit Ratio')).toBe(gross)
  const old = [await text('Current Ratio'), await text('Stock Turnover')].map(Number.parseFloat)
  expect(old.map(value => (value / 100).toFixed(2))).toEqual([current, turnover].map(text => Number.parseFloat(text).toFixed(2)))
})
