/*
 * Drives Home in a real browser against a practice cloud whose books the tests can write to and
 * whose answers they can spoil. What a page must find when it loads, such as rows, an organisation
 * type or a spoilt answer, is set up first; several tests therefore open the login screen and go
 * to Home only afterwards. The helpers then wait until the tiles are drawn and read their texts,
 * visibility and focus. Figures that arrive late are waited for, not read once.
 */
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { inThePast } from '../../../practice-cloud/companies.ts'
import { bookStock } from '../../books/stock.ts'
import { openScreen } from '../../test/open-screen.ts'
import { today } from '../../toolkit/rules/calendar.ts'

/**
 * Rows dated with this day count as today's on the tiles, while the fixed dates below count only
 * towards totals.
 */
const day = today(new Date())
const texts = (page: Page, ...ids: string[]) => page.evaluate(ids => ids.map(id => document.getElementById(id)!.textContent), ids)
/**
 * Hidden tiles stay in the document, so visibility is asked of the browser. The ids come in the
 * order of the document, which the lists compared below rely on.
 */
const shown = (page: Page) => page.$$eval('.tile', tiles => tiles.filter(tile => tile.checkVisibility()).map(tile => tile.id))
/**
 * Both halves are needed: before anything is drawn there is no skeleton either, and the second
 * half alone would be true at once. It never comes true while all tiles are hidden.
 */
const settled = (page: Page) => page.waitForFunction(() => document.querySelector('.tile:not([hidden])') && !document.querySelector('.skeleton'))
/**
 * The function runs inside the page and can't see the test's variables, so `id` and `text` are
 * handed over after the empty options.
 */
const showsText = (page: Page, id: string, text: string) => page.waitForFunction((id, text) => document.getElementById(id)!.textContent === text, {}, id, text)

async function alt(page: Page, key: string) {
  await page.keyboard.down('Alt')
  await page.keyboard.press(key as 'A')
  await page.keyboard.up('Alt')
}

test('the demo data is deleted after a confirmation, and new entries change the tiles, also when answers get lost once', async () => {
  const { page, cloud } = await openScreen('home')
  await settled(page)
  await page.click('#deletealldata')
  await page.waitForSelector('.swal2-confirm')
  await page.click('.swal2-confirm')
  // The zeros prove that the deletion is through. Rows written before that could be deleted along
  // with the demo data.
  await showsText(page, 'totalSales', '₹ 0')
  await showsText(page, 'stockCount', '₹ 0.00')

  const books = cloud.books()
  // Total sales are 175,300 + 999.50 = 176,299.50, shown as 1,76,300. The row with `del_flag` must
  // not count, as it would lift the figure by 5. Only the first row is of today.
  await books.insert('bill_mas', { inv_date: day, grand_tot_amt: 175_300 })
  await books.insert('bill_mas', { inv_date: '2025-04-02', grand_tot_amt: 999.5 })
  await books.insert('bill_mas', { inv_date: day, grand_tot_amt: 5, del_flag: 1 })
  // The sale splits into 100,000 in cash and 75,300 on credit. Without its two taxes of 7,650 it
  // is 160,000, the amount written for `per_id` 4 below.
  const sale = { inv_id: 1, date: day, inv_amt: 175_300, tot_cgst: 7_650, tot_sgst: 7_650 }
  await books.insert('acc_det', { acc_id: await books.insert('acc_mas', sale), in_cash: 100_000, in_credit: 75_300 })
  const [year] = await books.query<{ id: number }>('SELECT id FROM fy_mas WHERE active = 1')
  await books.insert('per_mas_trans', { per_id: 3, fy: year!.id, per_amt: 75_300 })
  await books.insert('per_mas_trans', { per_id: 4, fy: year!.id, per_amt: 160_000 })
  await inThePast(books, async () => {
    await bookStock(books, 'entry', { prod_id: 1, day: '2025-05-01', qty: 10, cost: 5 })
    await bookStock(books, 'entry', { prod_id: 1, day: '2025-06-01', qty: 10, cost: 8 })
  })
  // The oldest goods go out first: 10 at 5 and 4 at 8 cost 82. The 6 that are left are worth 6 × 8
  // = 48, the stock figure expected below, and the profit is 160,000 - 82 = 159,918.
  await bookStock(books, 'use', { prod_id: 1, day, qty: 14 })

  // Each of these answers is lost once on the coming reload, so the figures can appear only if the
  // page asks again by itself.
  for (const figures of ['getDashboardStats_desk', 'getDailyCashBank_desk', 'getClosingStock_desk']) cloud.misbehave(figures, 'drop', 1)
  await page.reload()
  await showsText(page, 'dailySales', '₹ 1,75,300')
  await showsText(page, 'totalSales', '₹ 1,76,300') // half a rupee is rounded up
  await showsText(page, 'debtTotal', '₹ 75,300')
  await showsText(page, 'dailyCashTotal', '₹ 1,00,000')
  expect(await texts(page, 'stockCount', 'plcTotal', 'reserveFundCount')).toEqual(['₹ 48.00', 'Profit : ₹ 1,59,918.00', '₹ 0.00'])

  cloud.misbehave('getDashboardMonthlyTrend_desk', 'refuse', 1)
  // The wait for the response starts together with the hover, as a quick answer could otherwise be
  // missed.
  await Promise.all([page.waitForResponse(response => response.url().endsWith('getDashboardMonthlyTrend')), page.hover('#dailySalesWidget')])
  // The pointer has to leave the sales tile first, or the next hover wouldn't enter it anew.
  await page.hover('#expenseWidget')
  await page.hover('#dailySalesWidget') // the totals are read again, not shown as zero
  await page.waitForSelector('#widgetTrendPopup.show')
  const [popup] = await texts(page, 'widgetTrendPopup')
  expect(popup).toContain('Sales — Last 3 Months')
  // The `$` demands that the amount of the current month is the last thing in the pop-up.
  expect(popup).toMatch(/₹ 1,75,300.00$/)
})

test('a Sales Person sees the tiles and the menu for the counter, a Super Admin sees all', async () => {
  const sales = await openScreen('home', { as: 5 })
  await settled(sales.page)
  expect(await shown(sales.page)).toEqual(['dailySalesWidget', 'debtWidget', 'customerWidget', 'productWidget'])
  expect(await sales.page.$eval('#deletealldata', button => button.checkVisibility())).toBe(false)

  const admin = await openScreen('home')
  await settled(admin.page)
  const all = await shown(admin.page)
  expect(all).toHaveLength(22) // the tiles for fees and students are for schools
  expect(all).not.toContain('studWidget')
})

test('a school has fees and students, but no stock transfer', async () => {
  const { page, cloud } = await openScreen('login')
  await cloud.books().update('org_mas', {}, { org_type: 5 })
  await page.goto(page.url().replace('login', 'home'))
  // Waits for this very tile, because `shown` reads the page only once. The `?.` covers the time
  // before the tile exists.
  await page.waitForFunction(() => document.getElementById('studWidget')?.checkVisibility())
  const tiles = await shown(page)
  expect(tiles).toContain('feeCollectionWidget')
  expect(tiles).not.toContain('stockTransferWidget')
})

test('no tile is shown while the rights can’t be read, until the Shop Server has started; figures that can’t be read are 0', async () => {
  const { page, cloud, host } = await openScreen('login')
  // The figures stay lost for the whole test, whereas the rights are refused only once and can be
  // read at the second attempt.
  cloud.misbehave('getDashboardStats_desk', 'drop')
  cloud.misbehave('getDashboardWidgets', 'refuse', 1)
  const home = page.url().replace('login', 'home')
  await page.goto(home)
  // `settled` would wait in vain here, since it needs a tile that isn't hidden.
  await page.waitForFunction(() => document.getElementById('plcTotal') && !document.querySelector('.skeleton'))
  expect(await shown(page)).toEqual([])
  // The dot after the colon and space asks for a reason to follow, whatever its words are.
  expect((await texts(page, 'noTiles'))[0]).toMatch(/^Your tiles could not be read: ./)
  // This message from the host makes Home read the rights again, without a reload by the user.
  host.tell('shopNetwork', { tone: 'warn', text: 'Internet down', works: true })
  await settled(page)
  await showsText(page, 'cashTotal', '₹ 0')
})

test('Home works by keys', async () => {
  const { page, cloud } = await openScreen('home')
  await settled(page)
  const focused = () => page.evaluate(() => document.activeElement!.id)
  expect(await focused()).toBe('dailySalesWidget')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowRight')
  expect(await focused()).toBe('expenseWidget')
  await alt(page, 'j') // this tile is hidden
  // Still being on Home here shows that the key of the hidden tile led nowhere.
  await Promise.all([page.waitForNavigation(), alt(page, 't')])
  expect(new URL(page.url()).pathname).toBe('/customer')

  cloud.misbehave('getDashboardWidgets', 'far')
  await page.goto(page.url().replace('customer', 'home'))
  await alt(page, 't') // the tile isn't there yet
  // The key was pressed once and isn't repeated, so the page has to remember it until the tile
  // arrives.
  await page.waitForFunction(() => location.pathname === '/customer')
})

test('Alt+3 waits until the user’s right to the ledger is known, which is later than Home’s tiles', async () => {
  const { page, cloud, origin } = await openScreen('login')
  cloud.misbehave('getMenuAccess', 'far')
  await page.goto(`${origin}/home`)
  await alt(page, '3')
  await page.waitForFunction(() => location.pathname === '/ledger_account')
})

test('the maker’s active notices run across Home, and scripts in them are removed', async () => {
  const { page, cloud } = await openScreen('login')
  await cloud.books().insert('release_notes', { release_mas: '<b>Offices are closed</b><img src=x onerror="document.title=1">', active: 1 })
  await cloud.books().insert('release_notes', { release_mas: 'Old news', active: 0 })
  await page.goto(page.url().replace('login', 'home'))
  await page.waitForSelector('#notiTickerWrap:not([hidden])')
  // The notice appears twice, one copy after the other. The picture is kept but its `onerror` is
  // gone, and the anchors at both ends rule out the inactive notice.
  expect(await page.$eval('#notiTickerContent', strip => strip.innerHTML)).toMatch(
    /^(<span class="notice" data-release="4"><b>Offices are closed<\/b><img src="x"><\/span>){2}$/,
  )
  // A picture that arrives later makes the round longer. It still runs at 60 pixels a second, and all of it can be seen.
  await page.$$eval('.notice img', pictures => {
    for (const picture of pictures)
      picture.src = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="3000" height="30"/>')}`
  })
  // At its full width one picture alone takes 3000 / 60 = 50 seconds, so a duration above 20 shows
  // that the strip was measured again after the picture had loaded.
  await page.waitForFunction(() => Number.parseFloat(document.getElementById('notiTickerContent')!.style.animationDuration) > 20)
})
