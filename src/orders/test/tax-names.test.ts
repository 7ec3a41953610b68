import { expect, test } from 'vitest'
import { openTill } from '../../billing/test/till.ts'

test('a line shows its tax by the name that the company gave it, as long as the product is taxed that way', async () => {
  const till = await openTill('so_order')
  const { page, db, cloud } = till
  const [salt] = await db.query<{ tax_id: number }>("SELECT tax_id FROM prod_mas WHERE prod_name LIKE 'Tata Salt%'")
  await db.update('tax_mas', { id: salt!.tax_id }, { tax_name: 'Nil rated' })
  await till.party('Ganesh')
  await till.add('Tata Salt', 5)
  await page.waitForSelector('#billingTableBody ::-p-text(Nil rated)')
  await till.setCell(1, 'qty', 4) // so that the line is drawn again
  await page.waitForSelector('#billingTableBody ::-p-text(Nil rated)')
  const other = await page.evaluate(() => {
    const { html } = (window as unknown as { TaxName: { html(id: number, rate: number, usual: string): unknown } }).TaxName
    const id = Number(document.querySelector<HTMLElement>('[data-tn-prod]')!.dataset.tnProd)
    return [html(id, 12, '12%'), html(0, 12, '12%')].map(String)
  })
  expect(other.map(markup => [markup.includes('Nil rated'), markup.includes('12%')])).toEqual([
    [false, true],
    [false, true],
  ])
  expect(cloud.log.filter(({ endpoint }) => endpoint === 'getProdTaxNames_desk')).toHaveLength(1)

  // Lines that are drawn again while their names are being read don't ask for them twice.
  await page.evaluate(async () => {
    const { ensure } = (window as unknown as { TaxName: { ensure(ids: number[]): Promise<void> } }).TaxName
    const first = ensure([2])
    await new Promise(done => setTimeout(done))
    await Promise.all([first, ensure([2])])
  })
  expect(cloud.log.filter(({ endpoint }) => endpoint === 'getProdTaxNames_desk')).toHaveLength(2)

  // Without an answer an add-on's text stays as it is, and so does the product's rate from then on.
  const alone = await page.evaluate(async () => {
    const { ensure, text } = (window as unknown as { TaxName: { ensure(ids: number[]): Promise<void>; text(id: number, rate: number, usual: string): string } })
      .TaxName
    const { fetch } = window
    window.fetch = () => Promise.reject(new TypeError('Failed to fetch'))
    await ensure([1])
    window.fetch = fetch
    await ensure([1])
    return text(1, 5, '<b>5%</b>')
  })
  expect(alone).toBe('<b>5%</b>')
  expect(cloud.log.filter(({ endpoint }) => endpoint === 'getProdTaxNames_desk')).toHaveLength(2)
})
