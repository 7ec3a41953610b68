import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

/** Makes the browser end the page's process, unless the page closes first. */
async function end(page: Page) {
  const died = new Promise(done => page.once('error', done).once('close', done))
  const control = await page.createCDPSession()
  control.send('Page.crash').catch(() => {}) // nobody is left to answer
  await died
}

test('a page that has died is loaded again and says so; when it dies again at once, Home opens, and after that nothing', async () => {
  const { page, origin } = await openScreen('ledger_account')
  const said = () => page.evaluate(() => `${document.body.dataset.screen}: ${document.querySelector('.swal2-title')?.textContent}`).catch(() => '')
  const stands = (screen: string) => expect.poll(said, { timeout: 10_000 }).toBe(`${screen}: The page had stopped working`)
  await page.waitForSelector('main')
  await end(page)
  await stands('ledger_account')
  await end(page)
  await stands('home')
  expect(page.url()).toBe(`${origin}/home`)
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => !document.querySelector('.swal2-popup'))
  await end(page)
  const silence = new Promise(done => setTimeout(done, 1000, 'nothing'))
  expect(await Promise.race([page.title().catch(String), silence])).toBe('nothing')
})

test('a document whose page dies is laid out once more, also when the page died before it was needed', async () => {
  const { hidden } = await openScreen('login')
  const pages: Page[] = []
  const print = (dies: boolean) =>
    hidden.use('<h1>Bill 7</h1>', async page => {
      pages.push(page)
      if (dies && pages.length === 1) await end(page)
      return page.$eval('h1', title => title.textContent)
    })
  expect(await print(true)).toBe('Bill 7')
  expect(pages).toHaveLength(2)
  const browser = pages[1]!.browser()
  const ready = () => browser.pages().then(all => all.find(page => page.url().endsWith('/document') && !pages.includes(page)))
  await expect.poll(ready).toBeDefined()
  await end((await ready())!)
  expect(await print(false)).toBe('Bill 7')
  // The next page dies while it opens.
  const dying = new Promise<void>(done => browser.once('targetcreated', async target => done(end((await target.page())!))))
  expect(await print(false)).toBe('Bill 7')
  await dying
  expect(await print(false)).toBe('Bill 7')
})
