import { expect, test } from 'vitest'
import type { Product } from '../../masters/operations.ts'
import { productFinder } from '../../trade/rules/find-product.ts'
import { mostSold, splitQty, tileSearch } from '../rules/code-search.ts'

const menu: [name: string, code?: string, barcode?: string][] = [
  ['Sweet Corn Soup', '61', 'DOSA'],
  ['Set Dosa Large', '6B'],
  ['Set Dosa Small', '6a'],
  ['Set Dosa', '6'],
  ['Idli', '16'],
  ['Chicken 65', undefined, '8901'],
  ['Odd 16', '6A1'],
  ['Soda', undefined, '12+3'],
  ['Vada', '77', '77'],
  ['Vada Large', '77A'],
  ['Soda Large', undefined, '12+3'],
]
const products = menu.map(([prod_name, prod_code, barcode], id) => ({ id, prod_name, prod_code, barcode, batch_id: id }) as unknown as Product)
const batches = products.flatMap(({ id, prod_code = '', barcode = '' }) => [
  { prod_id: id, batch_id: id, prod_code, barcode },
  ...(prod_code ? [{ prod_id: id, batch_id: id, prod_code, barcode: prod_code }] : []),
])
const catalogue = { products, batches: batches as never }
const search = tileSearch(catalogue, productFinder(catalogue).named)

test.each([
  ['6', ['Set Dosa', 'Set Dosa Small', 'Set Dosa Large']],
  ['6A', ['Set Dosa Small']],
  ['65', ['Chicken 65']],
  ['8901', ['Chicken 65']],
  ['12+3', ['Soda', 'Soda Large']],
  ['scs', ['Sweet Corn Soup']],
  ['dosa', ['Sweet Corn Soup', 'Set Dosa Large', 'Set Dosa Small', 'Set Dosa']],
  ['7', []],
])('"%s" finds %j', (typed, names) => {
  expect(search.find(typed, () => true).map(({ prod_name }) => prod_name)).toEqual(names)
})

test('the code of a dish in another category finds no dish here by its name', () => {
  expect(search.find('16', ({ prod_name }) => prod_name !== 'Idli')).toEqual([])
})

test('a product code puts nothing on the bill by itself, unless it is the barcode, too', () => {
  expect(['6', '61', '8901', '12+3', '77'].map(code => search.scanned(code)?.prod_name)).toEqual([undefined, undefined, 'Chicken 65', 'Soda', 'Vada'])
  expect(mostSold(products, new Map([['4', 9]]))[0]!.prod_name).toBe('Idli')
})

test.each([
  ['1*2', '1', 2],
  ['1 * 2', '1', 2],
  ['4a*1.5', '4a', 1.5],
  ['dosa-.5', 'dosa', -0.5],
  ['12+3', '12+3', 0],
  ['12+4', '12', 4],
  ['6*', '6', 0],
  ['6*0', '6*0', 0],
])('"%s" is %s, %s times', (typed, code, qty) => {
  expect(splitQty(typed, text => search.scanned(text) !== undefined)).toEqual({ code, qty })
})
