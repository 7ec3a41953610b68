import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { decimalBoxes } from '../rules/field-names.ts'

test('after a touch only the tapped box opens the keyboard on the screen', async () => {
  const { page } = await openScreen('focus-flow')
  await page.setViewport({ width: 1366, height: 768, hasTouch: true })
  await page.waitForSelector('#side')
  await page.evaluate(() => {
    const box = document.querySelector<HTMLInputElement>('#productSearch')!
    box.inputMode = 'decimal'
    performance.now = () => 1 // every tap comes right after the last
    document.querySelector('#side')!.addEventListener('click', () => box.focus())
  })
  const state = () =>
    page.$eval('#productSearch', box => [
      document.activeElement === box,
      box.getAttribute('inputmode'),
      getComputedStyle(box).caretColor === 'rgba(0, 0, 0, 0)',
    ])

  await page.tap('#side') // the screen puts the cursor into the box
  expect(await state()).toEqual([true, 'none', true])
  expect(await page.$eval('#productSearch', (box, decimal) => box.matches(decimal), decimalBoxes)).toBe(true) // or a scanned code would become a quantity
  await page.keyboard.type('8901719') // the scanner still types, and the cursor shows again
  expect(await state()).toEqual([true, 'none', false])
  await page.tap('#productSearch')
  expect(await state()).toEqual([true, 'decimal', false])
  await page.tap('#side')
  await page.tap('#productSearch') // so soon after a tap elsewhere it was meant for something else
  expect(await state()).toEqual([true, 'none', true])
  await page.tap('#productSearch')
  expect(await state()).toEqual([true, 'decimal', false])
  await page.tap('#date')
  expect(await state()).toEqual([false, 'decimal', false])
  expect(await page.$eval('#date', box => box.hasAttribute('inputmode'))).toBe(false)

  await page.evaluate(() => {
    document.querySelector('#side')!.insertAdjacentHTML('afterend', '<input type="number" id="copies">')
    document.querySelector<HTMLInputElement>('#copies')!.focus()
  })
  await page.tap('#copies') // right after another box
  expect(await page.$eval('#copies', box => box.getAttribute('inputmode'))).toBe('decimal')
})
