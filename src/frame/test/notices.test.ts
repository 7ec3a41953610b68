import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

test('a page has the notices of the host when it opens, and gets each change; the login has only that of an update', async () => {
  const { page, host, origin } = await openScreen('notices')
  const says = (text: string) => page.waitForFunction(text => document.querySelector('#unfinished')?.textContent === text, {}, text)
  host.tell('unfinished', 2)
  await says('2')
  await page.reload()
  await says('2')
  host.tell('unfinished', 0)
  await says('0')
  // This notice is sent while the next page is loading, so that neither page hears it.
  const serve = host.serve
  host.serve = (path, shipped) => {
    const page = serve(path, shipped)
    if (path === '/notices') host.tell('unfinished', 3)
    return page
  }
  await page.reload()
  await says('3')
  await page.goto(`${origin}/login`)
  expect(await page.evaluate(() => document.documentElement.dataset.told)).toBeUndefined()
  host.tell('update', { phase: 'available', version: '2.0', mandatory: false, notes: '', percent: 0, fromIcon: false, pending: null, installed: null })
  await page.reload()
  await page.waitForSelector('#updateModal.show')
})
