import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

test('In any form, Enter and Tab lead from box to box and to the button that saves, before the one that deletes', async () => {
  const { page } = await openScreen('focus-flow')
  const active = () => page.evaluate(() => document.activeElement!.id || (document.activeElement as HTMLElement).dataset.for)
  for (const key of ['Enter', 'Tab'] as const) {
    const seen = []
    await page.focus('#name')
    for (let step = 0; step < 3; step++) {
      await page.keyboard.press(key)
      seen.push(await active())
    }
    expect(seen).toEqual(['kind', 'active', 'save'])
  }
  await page.focus('#active')
  await page.keyboard.down('Shift')
  for (const place of ['kind', 'name', 'save']) {
    await page.keyboard.press('Enter')
    expect(await active()).toBe(place) // and nothing half filled is saved
  }
  await page.keyboard.up('Shift')
  await page.keyboard.press('Tab')
  expect(await active()).toBe('delete')
})

test('Enter and the arrows move the cursor through a bill, also after a changed line was drawn again', async () => {
  const { page } = await openScreen('focus-flow')
  const where = () =>
    page.evaluate(() => {
      const { id, dataset } = document.activeElement as HTMLElement
      return id || dataset.for || `${dataset.field} ${dataset.index}`
    })
  const way = async (...keys: string[]) => {
    const seen = []
    for (const key of keys) {
      await new Promise(done => setTimeout(done, 40)) // Enter sooner after Enter counts as a bounced key
      await page.keyboard.press(key as 'Enter')
      seen.push(await where())
    }
    return seen
  }
  await page.focus('#invoiceNo')
  for (let i = 0; i < 5; i++) await page.keyboard.down('Enter') // a finger that rests on it goes one step
  await page.keyboard.up('Enter')
  expect(await where()).toBe('type')
  await page.focus('#invoiceNo')
  expect(await way('Enter', 'Enter', 'Enter')).toEqual(['type', 'productSearch', 'generate']) // the choice stands; the empty search has no more lines
  await page.click('[data-field=qty]', { count: 3 })
  await page.keyboard.type('30')
  expect(await way('Enter', 'ArrowDown', 'ArrowDown', 'ArrowUp', 'ArrowUp')).toEqual([
    'prod_price 0',
    'prod_price 1',
    'prod_price 1',
    'prod_price 0',
    'productSearch',
  ])
  expect(await page.$eval('#lines', body => body.textContent)).toContain('2700')
  await page.focus('[data-for=type]')
  await page.keyboard.type('whole')
  expect(await way('Enter')).toEqual(['productSearch'])
  expect(await page.$eval('#type', type => (type as HTMLSelectElement).value)).toBe('1')
})
