import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

test('a text that is cut off shows whole under the mouse, until it has room', async () => {
  const { page } = await openScreen('amounts')
  await page.evaluate(() => {
    const look = 'position: fixed; top: 200px; left: 200px; width: 60px; overflow: hidden; text-overflow: ellipsis; white-space: nowrap'
    document.body.insertAdjacentHTML('beforeend', `<p id="long" style="${look}"><b>Ganesh Provision Stores</b></p>`)
  })
  const told = async () => {
    await page.mouse.move(0, 0)
    await page.hover('#long')
    return page.$eval('#long', one => (one as HTMLElement).title)
  }
  expect(await told()).toBe('Ganesh Provision Stores')
  await page.$eval('#long b', name => void (name.textContent = 'Asha'))
  expect(await told()).toBe('')
  await page.$eval('#long', one => {
    one.outerHTML = `<input type="password" id="long" value="a long password" style="${one.getAttribute('style')}">`
  })
  expect(await told()).toBe('')
})
