import { expect, test } from 'vitest'
import { layouts } from '../rules/layouts.ts'
import { oldCopies } from '../rules/old-copies.ts'
import { addToHtml, dineLine, dineOf, stampLine } from '../rules/stamp.ts'
import { aBill } from './a-bill.ts'

test('the stamp names who made the document, or who prints it now', () => {
  const now = new Date('2026-11-11T18:35:00Z')
  expect(stampLine({ at: '11 Nov 2026', by: '', user: 'Asha Rao' }, now)).toBe('Created on: 11 Nov 2026 | Created by: Asha Rao')
  expect(stampLine({ at: '', by: 'Dev', user: '' }, now)).toBe('Printed on: 12 Nov 2026, 12:05 AM | Printed by: -')
})

test('a restaurant’s table is taken from the bill just made, the waiter from the saved one', () => {
  expect(dineLine(dineOf({ table: ' T9-A\n', waiter: 'x' }), dineOf({ table: 'T9', waiter: 'Ravi', waiter_label: 'Captain' }))).toBe(
    'Table: T9-A  |  Captain: Ravi',
  )
  expect(dineOf({ table: ' ', waiter: '' })).toBe(undefined)
  expect(dineOf({ table: 'x'.repeat(70) })!.table).toHaveLength(60)
})

test.each([...Object.entries(layouts), ['old', oldCopies] as const])('template %s names the table of a restaurant once on each copy', (template, draw) => {
  const { text } = draw(aBill({ dine_info: { table: 'T9' } }), { org: {} })
  expect(addToHtml(text, 'Created', 'Table: T9').split('Table: T9')).toHaveLength(['1', 'old'].includes(template) ? 3 : 2)
})

const line = 'Created on: 1 < 2'
test.each([
  [
    'at the end of the page',
    '<BODY><p>İzmir</p></BODY>', // its first letter is longer in lower case
    /<p>İzmir<\/p><style>.*<div class="nivra-line" data-nivra-stamp style="[^"]*text-align: right">Created on: 1 &lt; 2<\/div><\/BODY>$/s,
  ],
  ['at the end of a text that is no page', 'Bill', /data-nivra-stamp [^>]*>Created on: 1 &lt; 2<\/div>$/],
  ['when only a style sheet names its mark', '<style>[data-nivra-stamp=print] {}</style>Bill', /data-nivra-stamp [^>]*>Created on: 1 &lt; 2<\/div>$/],
  ['not when it is there already', '<p data-nivra-stamp>Printed on</p>', /^<p data-nivra-stamp>Printed on<\/p>$/],
  [
    "in place of the last copy's own line",
    '<p>Invoice Created: 1</p><p class="small"> Invoice Created: 1</p><td>Soap</td>',
    /^<p>Invoice Created: 1<\/p><p class="small" data-nivra-stamp>Created on: 1 &lt; 2<\/p><td>Soap<\/td>$/,
  ],
  [
    'nowhere where the layout says it all',
    '<td>Prepared By Asha, Invoice Created: 1</td>',
    /^<td data-nivra-stamp>Prepared By Asha, Invoice Created: 1<\/td>$/,
  ],
])('the stamp is added %s', (_where, document, stamped) => {
  expect(addToHtml(document, line)).toMatch(stamped)
})
