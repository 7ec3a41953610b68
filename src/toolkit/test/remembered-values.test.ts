import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { usedValues } from '../rules/used-values.ts'

declare const refreshFieldAutocomplete: (products: unknown) => void
declare const getFieldSuggestions: (id: string) => string[]

const products = [
  { brand_name: 'Apple', category: 'Phones', model_name: 'A1' },
  { brand_name: 'APPLE ', category: 'phones', model_name: 'A2' },
  { brand_name: 'Nokia', category: 'Phones', model_name: 'N1' },
  { brand_name: 'Nokia', category: 'Chargers', model_name: ' ' },
  null,
]

test.each([
  ['brand_name', {}, ['Apple', 'Nokia']],
  ['category', { brand_name: ' apple' }, ['Phones']],
  ['category', { brand_name: 'new brand' }, ['Phones', 'Chargers']],
  ['model_name', { brand_name: '', category: 'phones' }, ['A1', 'A2', 'N1']],
] as const)('%s with %o above offers %o', (field, above, values) => {
  expect(usedValues(products, field, above)).toEqual(values)
})

test("picking a value moves the cursor on, typing one doesn't", async () => {
  const { page } = await openScreen('amounts')
  await page.evaluate(products => {
    document.querySelector('#page')!.innerHTML = '<input id="brand_name"><input id="prod_category"><input id="model_name">'
    Object.assign(window, { moveNext: (box: Element) => (box.nextElementSibling as HTMLElement).focus() })
    refreshFieldAutocomplete(products)
    refreshFieldAutocomplete(products)
  }, products)
  const at = () => page.evaluate(() => [document.activeElement!.id, document.querySelector('.suggest')?.textContent?.trim()])
  await page.type('#brand_name', 'Nokia')
  expect(await at()).toEqual(['brand_name', 'Nokia'])
  await page.keyboard.press('ArrowDown')
  await Promise.all([page.keyboard.press('Enter'), page.keyboard.type('ch')]) // in one breath
  await page.click('.suggest-row')
  await page.waitForFunction(() => document.activeElement!.id === 'model_name')
  expect(await at()).toEqual(['model_name', null])
  expect(await page.$eval('#prod_category', box => [(box as HTMLInputElement).value, getFieldSuggestions('prod_category')])).toEqual([
    'Chargers',
    ['Phones', 'Chargers'],
  ])
})
