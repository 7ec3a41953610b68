import { expect, onTestFinished, test, vi } from 'vitest'
import type { Catalogue } from '../operations.ts'
import type { Bill } from '../page/bill.ts'
import { billCatalogue } from '../page/bill-catalogue.ts'

test('goods that another counter has entered since the bill began are found; for mistyped ones the server isn’t asked again and again', async () => {
  const catalogueOf = (...names: string[]) => ({ products: names.map(prod_name => ({ prod_name })), batches: [], customers: [] }) as unknown as Catalogue
  let asked = 0
  const source = { fresh: async () => catalogueOf('Salt', `Sugar ${++asked}`) } as unknown as Bill['side']['catalogue']
  const catalogue = billCatalogue(
    source,
    () => ({ salesType: 0, date: '2026-12-24' }),
    () => {},
  )
  catalogue.set(catalogueOf('Salt'))
  const find = (typed: string) => () => catalogue.now.products.find(({ prod_name }) => prod_name.startsWith(typed))?.prod_name

  expect(catalogue.lookUp(find('Sugar'))).toBeUndefined()
  expect(await Promise.all([catalogue.lookAgain(find('Sugar')), catalogue.lookAgain(find('Sugra'))])).toEqual(['Sugar 1', undefined])
  expect([await catalogue.lookAgain(find('Sugra')), asked]).toEqual([undefined, 1])
})

test('for a code that nobody knows, a slow server holds the user up once, for three seconds', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const source = { fresh: () => new Promise(() => {}) } as unknown as Bill['side']['catalogue']
  const catalogue = billCatalogue(
    source,
    () => ({ salesType: 0, date: '2026-12-24' }),
    () => {},
  )
  const first = catalogue.lookAgain(() => 'first')
  await vi.advanceTimersByTimeAsync(3000)
  expect(await Promise.all([first, catalogue.lookAgain(() => 'second')])).toEqual(['first', 'second'])
})
