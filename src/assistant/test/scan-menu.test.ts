import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { aiService } from '../../../practice-cloud/ai-service.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { photoTerms } from '../host/menu-photos.ts'
import { menuRows, toCreate, typedPrice } from '../rules/menu-rows.ts'
import { menuScan } from '../rules/scans.ts'

const dish = (name: string, price = 10, category = 'Drinks') => ({ name, price, category, photo_query: '' })

test('the answer of the service becomes names, prices and sections', () => {
  const prices = [null, -5, 'free', 99.999, 12.345, '80'].map(price => ({ ...dish('Tea'), price }))
  expect(menuScan.clean({ items: prices })?.items.map(({ price }) => price)).toEqual([0, 0, 0, 100, 12.35, 80])
  expect(menuScan.clean({ items: [dish(' Masala\n  Tea ', 1, ' '), dish(' '), null] })?.items).toEqual([{ ...dish('Masala Tea', 1), category: 'General' }])
  expect([menuScan.clean({ items: 'none' }), menuScan.clean({ is_menu: false, items: [] })]).toEqual([{ is_menu: true, items: [] }, undefined])
  expect(['1,250.50', '₹ 99', 'Rs. 150', 'abc', '1.2.3'].map(typedPrice)).toEqual([1250.5, 99, 150, 0, 0])
})

test('each dish is listed once, from the first file; those that the company has are not ticked', () => {
  const rows = menuRows([[dish('Tea', 10)], [], [dish('TEA', 20), dish('Hakka  Noodles'), dish('Coffee')]], new Set(['hakka noodles']))
  expect(rows.map(({ name, price, include }) => [name, price, include])).toEqual([
    ['Tea', 10, true],
    ['Hakka  Noodles', 10, false],
    ['Coffee', 10, true],
  ])
  expect(
    toCreate([
      { ...rows[0]!, category: ' ' },
      { ...rows[2]!, name: ' ' },
    ]),
  ).toEqual([{ ...dish('Tea'), category: 'General' }])
})

test('a printed menu becomes products; when the answer gets lost and the user tries again, nothing is made twice', async () => {
  const service = await aiService()
  onTestFinished(service.close)
  vi.stubEnv('NIVRA_AI', service.base)
  vi.stubEnv('OPENAI_API_KEY', service.key)
  const { page, cloud, folder } = await openScreen('product', { company: 'NIVRA3' })
  const text = (selector: string) => page.$eval(selector, element => element.textContent)
  const choose = async (...names: string[]) => {
    const paths = names.map(name => join(folder, name))
    for (const path of paths) writeFileSync(path, '%PDF-1.4')
    const box = (await page.waitForSelector('#menuFiles')) as import('puppeteer-core').ElementHandle<HTMLInputElement>
    await box.uploadFile(...paths)
  }
  vi.spyOn(console, 'error').mockReturnValue()
  service.goesWrong('silent')
  await choose('late.pdf')
  await page.waitForSelector('::-p-text(Reading menu… 0 / 1)')
  await press(page, 'Escape')
  await page.waitForSelector('#menuReview', { hidden: true })
  service.says({ is_menu: true, items: [dish('Filter Kaapi', 40), dish('hakka noodles', 150), { ...dish('Sulaimani', 30), category: null }] })
  await choose('menu.pdf', 'notes.gif')
  await page.waitForSelector('#menuReview tbody')
  expect([await text('#menuReview .scan-note.bad'), await text('#menuReview .btn-primary'), await text('#menuReview b')]).toEqual([
    'notes.gif: Not a PDF or image',
    'Create All (2)',
    '3 items found in 2 categories',
  ])
  await page.keyboard.type('Kaapi <b>')
  await page.click('[data-row="1"] [data-remove]') // the cursor stays in the list
  expect(await page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe('Sulaimani')
  await page.click('[data-row="0"] [data-field=price]', { count: 3 })
  await page.keyboard.type('1.2.3') // no price
  await press(page, 'Tab')
  expect(await page.$eval('[data-row="0"] [data-field=price]', box => (box as HTMLInputElement).value)).toBe('')
  await page.click('[data-row="0"] [data-field=price]')
  await page.keyboard.sendCharacter('₹ 45')
  const books = cloud.books('NIVRA3')
  await books.insert('prod_mas', { prod_name: 'Sulaimani' }) // as if an earlier try had arrived
  cloud.misbehave('bulkCreateMenuProducts_desk', 'refuse', 2)
  await press(page, 'Alt+S') // of the list, not of the product's form behind it
  await page.locator('.swal2-confirm').click()
  await page.waitForSelector('[data-row="0"] [data-field=price]:focus') // the button was disabled, and had lost the cursor
  await page.click('#menuReview .btn-primary')
  await page.locator('.swal2-confirm').click()
  await page.waitForSelector('#menuReview .btn-primary:focus')
  await press(page, 'Alt+S')
  await page.waitForSelector('::-p-text(1 product created)')
  await page.waitForSelector('::-p-text(1 skipped (already exist). Photos are being added)')
  const made = await books.query(
    `SELECT p.prod_name, p.category, p.uom, p.hsn_code, b.cp, b.prod_price, b.barcode FROM prod_mas p JOIN prod_batch b ON b.prod_id = p.id ORDER BY p.id DESC LIMIT 1`,
  )
  expect(made).toEqual([{ prod_name: 'Kaapi <b>', category: 'Drinks', uom: 'Nos', hsn_code: '0', cp: 1, prod_price: 45, barcode: '' }])
  await page.waitForSelector('#menuPhotoPill')
  vi.stubEnv('OPENAI_API_KEY', '')
  const asked = service.log.length
  await choose('menu.pdf')
  await page.waitForSelector('::-p-text(AI is not configured)')
  expect(service.log.length).toBe(asked)
})

test('a wrong photo can be replaced with keys alone; without access to the AI service photos are found by name', async () => {
  vi.stubEnv('OPENAI_API_KEY', '')
  const { page, cloud } = await openScreen('product', { company: 'NIVRA3' })
  await page.waitForSelector('#menuFiles')
  await page.click('[data-pane=allProducts]')
  const books = cloud.books('NIVRA3')
  await books.update('prod_mas', { prod_name: 'Tomato Soup' }, { prod_img: `${cloud.base}gone.png` })
  await page.locator('::-p-text(Fix Photos)').click()
  await page.waitForSelector('#fixPhotos.show tr:last-child .bad') // nobody has scrolled to it
  const photoOf = async (name: string) => (await books.query<{ prod_img: string }>('SELECT prod_img FROM prod_mas WHERE prod_name = ?', name))[0]!.prod_img
  const [before, without] = [await photoOf('Filter Coffee'), await photoOf('Mini Meals')]
  await page.keyboard.type('filter')
  await press(page, 'Enter')
  await press(page, 'Enter')
  await page.waitForFunction(() => document.activeElement?.matches('.options button'))
  await press(page, 'Enter')
  await page.waitForSelector('.picked')
  expect([await photoOf('Filter Coffee')]).not.toEqual([before])
  await press(page, 'Alt+S')
  await page.waitForSelector('::-p-text(Searching photos for)')
  await page.waitForSelector('::-p-text(Adding photos…)')
  expect([without, (await photoOf('Mini Meals')).slice(0, 10)]).toEqual(['', 'data:image'])
})

test('the English names of dishes are asked for in blocks; when one fails, only its names are missing', async () => {
  const service = await aiService()
  onTestFinished(service.close)
  vi.stubEnv('NIVRA_AI', service.base)
  vi.stubEnv('OPENAI_API_KEY', service.key)
  vi.spyOn(console, 'error').mockReturnValue()
  const dishes = Array.from({ length: 1001 }, (_, id) => ({ id: String(id), name: 'Kozhi Varuval', category: '' }))
  service.goesWrong(500)
  service.says({ items: [{ id: '7', photo_query: ' chicken  fry ' }, { id: '8', photo_query: ' ' }, null] })
  expect([...(await photoTerms(dishes))]).toEqual([['7', 'chicken fry']])
  expect(service.log.map(({ sent }) => JSON.parse(sent.messages[1].content).length).toSorted()).toEqual([100, 150, 150, 150, 150, 150])
})
