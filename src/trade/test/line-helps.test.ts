import { expect, test } from 'vitest'
import { productDetails } from '../rules/product-details.ts'
import { calculated, type Operator } from '../rules/quantity.ts'
import { fromEditor, needsEditor, serialNumHtml, serialNumLines } from '../rules/serial-text.ts'

test.each<[number, Operator, string, number | string]>([
  [1, '+', '2', 3],
  [10, '/', '3', 3.333],
  [2, '*', '1,000', 2000],
  [2, '-', '2', 'Qty must be greater than 0'],
  [2, '/', '0', 'Cannot divide by 0'],
  [2, '+', '', 'Enter a number'],
])('%d %s %s makes %s', (now, operator, typed, result) => expect(calculated(now, operator, typed)).toBe(result))

test('the card of a line tells what the line knows', () => {
  const line = { prod_name: 'Soap', brand_name: '', cgst: 9, sgst: 9, mrp: 0, prod_price: 1250, cp: undefined, expire: '2026-11-11', available_stock: 0 }
  expect(productDetails(line)).toEqual([
    ['GST', '18.00%'],
    ['MRP', '₹0.00'],
    ['Price', '₹1250.00'],
    ['Stock', '0'],
    ['Expiry', '11 Nov 2026'],
  ])
  expect(productDetails({ ledg_stat: 1, available_stock: 5 })).toEqual([])
})

test.each([
  ['A1<div>B&amp;2</div>', 'A1\nB&2'],
  ['<div>A1</div>B2<br>C3', 'A1\nB2\nC3'],
  ['A1<br><br><div>B2<br>C3</div>', 'A1\n\nB2\nC3'],
  ['A1<div><br></div><div>B2&nbsp; </div><div><br></div>', 'A1\n\nB2'],
  ['<strong style="x">A1</strong><div>B2</div>', '<b>A1</b><div>B2</div>'],
  ['<ol><li>A</li><li>B</li></ol>', '<ol><li>A</li><li>B</li></ol>'],
  ['<span style="color:red">A1</span>', 'A1'],
  ['<ul><li><br></li></ul>', ''],
  ['<b>A1</b><!-- x --><o:p>B2</o:p>', '<b>A1</b>B2'],
  ['<b>A1</b><im<x>g src=x onerror=alert(1)>', '<b>A1</b>'],
])('serial numbers written as %j are kept as %j', (written, kept) => expect(fromEditor(written)).toBe(kept))

test('kept serial numbers are shown as they were written', () => {
  expect(serialNumHtml('A<1\nB').text).toBe('A&lt;1<br>B')
  expect(serialNumLines('<ul><li>A</li><li></li></ul>', '• ')).toEqual(['• A'])
  expect(['A1', 'A1\nB2', '<b>A</b>'].map(needsEditor)).toEqual([false, true, true])
})
