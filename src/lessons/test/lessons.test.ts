import type { Frame, Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { intercept } from '../../shell/browser.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

const says = (page: Page, selector: string, wanted: string) =>
  page.waitForFunction((selector, wanted) => document.querySelector(selector)?.textContent.includes(wanted), {}, selector, wanted)
const asks = (log: { endpoint: string }[]) => log.filter(({ endpoint }) => endpoint === 'tutorial_customerList_desk').length
const atCursor = (page: Page) => page.evaluate(() => document.activeElement?.id || (document.activeElement as HTMLElement).title)

test('the lessons of a screen open over its pop-up, which keeps its cursor and hears no key', async () => {
  const { page, cloud } = await openScreen('billing')
  await says(page, '#tutorialTitlebarCount', '4')
  expect(await page.$eval('#tutorialTitlebarBtn', button => (button as HTMLElement).title)).toBe('Tutorials — 4 videos for this page (Alt+Shift+T)')
  await page.keyboard.press('F3')
  await page.waitForSelector('.modal.show input:focus')
  const box = await atCursor(page)
  await press(page, 'Alt+Shift+T')
  await page.waitForSelector('#tutDrawer [data-id]:focus')
  await page.keyboard.press('ArrowDown')
  expect(await atCursor(page)).toBe('E-way bills and e-invoices')
  await press(page, 'Alt+S')
  for (const _ of [1, 2]) await page.keyboard.press('ArrowUp')
  await page.evaluate(() => {
    for (const type of ['keydown', 'keypress', 'keyup']) document.addEventListener(type, () => void (document.title = 'heard'))
  })
  await page.keyboard.type('GST')
  await says(page, '#tutDrawer [role=status]', '1 result for “GST”')
  expect(await page.title()).not.toBe('heard')
  await page.keyboard.press('Escape')
  await page.waitForFunction(() => !document.querySelector('#tutBack'))
  expect([await atCursor(page), await page.$$eval('.modal.show', all => all.length)]).toEqual([box, 1])
  await page.keyboard.press('Escape')
  await page.waitForFunction(() => !document.querySelector('.modal.show'))

  const { x, y } = (await (await page.$('#tutFab'))!.boundingBox())!
  await page.mouse.move(x + 20, y + 20)
  await page.mouse.down()
  await page.mouse.move(x - 380, y - 180, { steps: 3 })
  await page.mouse.up()
  expect(await page.$('#tutDrawer')).toBeNull()
  await page.reload()
  await page.waitForSelector('#tutFab')
  expect(await page.$eval('#tutFab', button => [getComputedStyle(button).right, getComputedStyle(button).bottom])).toEqual(['420px', '220px'])
  expect(asks(cloud.log)).toBe(1)

  for (const isOpen of [true, false]) {
    await page.click('#tutorialTitlebarBtn')
    await page.waitForFunction(isOpen => !!document.querySelector('#tutDrawer [data-id]:focus') === isOpen, {}, isOpen)
  }
})

test('a screen shows nothing of lessons when there are none, or when the server doesn’t answer', async () => {
  const { page, cloud, origin } = await openScreen('login')
  cloud.misbehave('tutorial_customerList_desk', 'refuse', 1)
  cloud.lessons.put([])
  for (const times of [1, 2]) {
    await page.goto(`${origin}/customer`)
    await expect.poll(() => asks(cloud.log)).toBe(times)
    await press(page, 'Alt+Shift+T')
    expect(await page.$$eval('#tutorialTitlebarBtn:not([hidden]), #tutFab, #tutBack, .swal2-container', all => all.length)).toBe(0)
  }
})

test('a lesson plays in a window of its own, which other screens use too; what would leave it opens in the browser', async () => {
  const browser = (await openScreen('login')).page.browser()
  const headers = { 'x-frame-options': 'DENY', 'content-security-policy': "frame-ancestors 'none'" }
  const body =
    '<a id="next" href="/next">next</a> <a id="own" href="https://nivra.localhost/home">own</a> <a id="new" target="_blank" href="https://www.youtube.com/c">new</a>'
  await intercept(browser, [{ urlPattern: 'https://learn.example.com/*' }], async () => ({ type: 'text/html', headers, body }))
  await intercept(browser, [{ urlPattern: 'https://*.youtube.com/*' }], async () => ({ type: 'text/html', body: '<a id="watch" href="/watch?v=x">watch</a>' }))
  const { page, desktop } = await openScreen('gst_reports_main')
  await page.waitForSelector('#tutFab')
  await page.click('#tutFab')
  const opened = new Promise<Page>(done => page.once('popup', popup => done(popup!)))
  await page.waitForSelector('#tutDrawer [data-id]')
  await page.click('#tutDrawer [data-id]')
  const player = await opened
  const framed = async (path: string) => {
    const frame = await player.waitForFrame(frame => frame.parentFrame() !== null && frame.url().includes(path))
    await frame.waitForSelector('a')
    return frame
  }
  /** The browser leads no mouse into a frame that it hasn't drawn yet, and nobody can tell when it has. */
  const follow = (frame: Frame, link: string) => frame.$eval(link, link => (link as HTMLElement).click())
  await follow(await framed('/gst/gstr-1'), '#next')
  const next = await framed('/next')
  await follow(next, '#own')
  await follow(next, '#new')
  await expect.poll(() => desktop.asked).toEqual([['browse', 'https://www.youtube.com/c']])
  expect(next.url()).toBe('https://learn.example.com/next')

  await page.bringToFront()
  await page.click('#tutDrawer [data-id]')
  await framed('/gst/gstr-1') // begins again
  await page.click('#tutDrawer .btn-close')
  await press(page, 'Alt+Shift+T')
  await page.waitForSelector('#tutDrawer [data-tab=all]')
  await page.type('#tutQ', 'nowhere')
  await page.click('#tutDrawer [data-tab=all]') // leaves the search
  await page.locator('#tutDrawer [data-module=getting_started]').click()
  await page.click('#tutDrawer [data-id]')
  await says(player, '#listHead', 'In this module · 2')
  await follow(await framed('nivra-hello'), '#watch')
  await expect.poll(() => desktop.asked.at(-1)).toEqual(['browse', 'https://www.youtube.com/watch?v=x'])
  await player.bringToFront()
  await player.focus('#closeBtn')
  await press(player, 'Alt+ArrowRight')
  await says(player, '#vCount', 'Video 2 of 2')
  expect([await player.title(), await player.$eval('#nextBtn', button => (button as HTMLButtonElement).disabled)]).toEqual([
    'Working without the mouse · NIVRA Tutorials',
    true,
  ])

  const fromAddOn = (name: string, args: unknown = null) =>
    page.evaluate(async (name, body) => (await (await fetch(`/host/${name}`, { method: 'POST', body })).json()).answer, name, JSON.stringify(args))
  expect(await fromAddOn('tutorialPlayerInit')).toMatchObject({ index: 1 })
  await fromAddOn('tutorialPlayerSelect', 0)
  await says(player, '#vCount', 'Video 1 of 2')
  await fromAddOn('tutorialPlay', { list: [{ video_url: 'https://learn.example.com/last' }] })
  await says(player, '#vCount', 'Video 1 of 1') // the player still is the window that plays
  const closed = new Promise(done => player.once('close', done))
  await Promise.all([closed, player.keyboard.down('Escape').catch(() => {})]) // it has gone before it can answer
  await expect.poll(() => fromAddOn('tutorialPlayerInit')).toBeNull()
})
