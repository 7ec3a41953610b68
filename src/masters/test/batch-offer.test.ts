// A new product can start from the batch of a similar one.
import { expect, test } from 'vitest'
import { openTill } from '../../billing/test/till.ts'
import type { Batch, ListedBatch, Product } from '../operations.ts'
import { batchLine, batchRows } from '../rules/batch-rows.ts'

const product = (id: number, model_name: string, variant: string, ledg_stat = 0) =>
  ({ id, brand_name: 'Nandi', category: 'Rice', model_name, variant, ledg_stat }) as Product
const products = [product(1, 'Sona', '5 kg'), product(2, ' sona', '25 kg'), product(3, 'Idli', '5 kg'), product(4, 'Idli', '1 kg', 1)]
const batches: Record<number, Partial<Batch>[]> = { 1: [{ id: 12 }, { id: 11 }], 2: [{ id: 20 }], 4: [{ id: 40 }] }

test.each([
  ['all of it', 'model_name', { brand_name: 'nandi ', category: 'Rice' }, ['Sona 12', 'Sona 11', 'Sona 20', 'Idli'], [3]],
  ['no category', 'model_name', { brand_name: 'Nandi' }, ['Sona', 'Idli'], []],
  ['no model', 'variant', { brand_name: 'Nandi', category: 'Rice' }, ['5 kg', '25 kg'], []],
  ['the model', 'variant', { brand_name: 'Nandi', category: 'Rice', model_name: 'Sona' }, ['5 kg 12', '5 kg 11', '25 kg 20'], []],
] as const)('with %s filled in above, the box %s offers the batches of similar products', (_, field, filled, shown, waiting) => {
  const values = field === 'variant' ? ['5 kg', '25 kg'] : ['Sona', 'Idli']
  const found = batchRows(values, field, filled, products, id => batches[id] as Batch[] | undefined)
  expect(found.rows.map(({ value, of }) => (of ? `${value} ${of.batch.id}` : value))).toEqual(shown)
  expect(found.waiting).toEqual(waiting)
})

test('of an offered batch, a price that was never entered shows as "-", and one of 0 as 0', () => {
  const batch = { mrp: null, cp: 19.6, ret_sel_price: 0, wh_sel_price: null, dis_sel_price: 0 } as ListedBatch
  expect(batchLine('Sona', 'model_name', { product: products[0]!, batch }).text).toContain(['-', 20, 0, '-', 0].map(price => `<span>${price}</span>`).join(''))
})

test('a chosen batch fills the form of a new product, all but its barcode', async () => {
  const till = await openTill('home')
  const { page, db, origin } = till
  await till.setting('extra_fields_enabled', '1')
  await till.setting('mrp_enabled', '1')
  await db.update('prod_mas', { prod_name: 'Toor Dal 1 kg' }, { model_name: 'Toor', variant: '1 kg' })
  await page.goto(`${origin}/billing`)
  await page.waitForSelector('.sc-row[data-key=F4]')
  await page.keyboard.press('F4')
  await page.waitForSelector('#q_brand_name', { visible: true })
  await page.waitForSelector('#q_tax_id option:nth-child(2)')
  await page.type('#q_brand_name', 'Tata Sampann')
  await page.type('#q_prod_category', 'Pulses')
  await page.click('#q_model_name')
  await page.keyboard.press('ArrowDown') // often before the batches have come
  await page.waitForSelector('.batch-row ::-p-text(210)')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.activeElement!.id === 'q_cost_price')
  const values = await page.evaluate(() =>
    ['prod_name', 'model_name', 'variant', 'hsn_code', 'cost_price', 'mrp', 'barcode_input'].map(
      id => document.querySelector<HTMLInputElement>(`#q_${id}`)!.value,
    ),
  )
  expect(values).toEqual(['Toor Dal 1 kg', 'Toor', '1 kg', '07136000', '168', '210', ''])
  await page.click('[data-step-back]')
  await page.click('#q_variant')
  await page.keyboard.press('Enter') // passes by the name, which is made of these boxes
  expect(await page.evaluate(() => document.activeElement!.id)).toBe('q_prod_code')

  // Add-ons of other makers fill the form by the same way.
  await page.evaluate(() => {
    type Assist = { findByName(name: string, lists: unknown[]): Product; fillQuickFormFromBatch(batch: object, product: Product, how: object): void }
    const { ProductBatchAssist: assist, normalProducts } = window as unknown as { ProductBatchAssist: Assist; normalProducts: Product[] }
    assist.fillQuickFormFromBatch({ mrp: 90, prod_price: 80 }, assist.findByName(' tata SALT 1 kg', [null, normalProducts]), { zeroPrice: true })
  })
  const filled = await page.evaluate(() =>
    ['prod_name', 'cost_price', 'prod_price', 'mrp', 'disc_dis'].map(id => document.querySelector<HTMLInputElement>(`#q_${id}`)!.value),
  )
  expect(filled).toEqual(['Tata Salt 1 kg', '', '0', '90', ''])
  // What they leave out stays, and the name follows the boxes that it is made of.
  const rest = await page.evaluate(() => {
    const box = (id: string) => document.querySelector<HTMLInputElement>(`#q_${id}`)!
    box('is_loose').checked = true
    const { ProductBatchAssist } = window as unknown as { ProductBatchAssist: { fillQuickFormFromBatch(batch: object, product: object): void } }
    ProductBatchAssist.fillQuickFormFromBatch({}, { variant: '2 kg' })
    return [box('prod_name').value, box('is_loose').checked]
  })
  expect(rest).toEqual(['Tata Salt & Sugar Toor 2 kg', true])
})
