import { expect, test } from 'vitest'
import type { InvoiceData } from '../rules/document.ts'
import { oldCopies, taxRows } from '../rules/old-copies.ts'
import { completed } from '../rules/print-payload.ts'
import { aBill, aLine, aParty } from './a-bill.ts'

const lines = [9, 2.5, 9].map(half => aLine({ cgst: half, sgst: half, cgstAmount: half, sgstAmount: half }))
const org = { org_name: 'Sharada Traders', org_gst: '29ABCDE1234F1Z5' }

test.each([
  ['DC', 1, ['CGST 9%', 'SGST 9%', 'CGST 2.5%', 'SGST 2.5%']],
  [undefined, 0, ['CGST 9%', 'SGST 9%', 'CGST 2.5%', 'SGST 2.5%']],
  [undefined, '', ['CGST 9%', 'SGST 9%', 'CGST 2.5%', 'SGST 2.5%']],
  [undefined, 1, ['IGST 18%', 'IGST 5%']],
  [undefined, null, ['IGST 18%', 'IGST 5%']],
] as const)('a %s for tax type %j names its taxes by rate', (docType, tax_type, labels) => {
  const rows = taxRows(completed(aBill({ docType, items: lines, customer: { ...aParty(), tax_type } })))
  expect(rows.map(([label]) => label)).toEqual(labels)
  expect(rows[0]![1]).toBe(labels.length === 4 ? 18 : 36)
})

test('both copies are marked; only an invoice names its discount; markup in a name is printed as text', () => {
  const bill = aBill({ items: [aLine({ prod_name: '<b>Salt</b>' })] })
  bill.totals.discount = 5
  const page = (docType?: InvoiceData['docType']) => oldCopies({ ...bill, docType }, { org }).text
  expect(page()).toMatch(/TAX INVOICE \(ORIGINAL\).*&lt;b&gt;Salt.*Discount.*Subtotal.*TAX INVOICE \(DUPLICATE\)/s)
  expect(page('DC')).toContain('DELIVERY CHALLAN (DUPLICATE)')
  expect(page('DC')).not.toContain('Discount')
  const untaxed = { ...lines[0]!, cgstAmount: 0, sgstAmount: 0 }
  const withoutGstin = (items: InvoiceData['items']) => oldCopies({ ...bill, items, docType: 'DC' }, { org: { org_name: 'Sharada Traders' } }).text
  expect([lines, [untaxed]].map(items => withoutGstin(items).includes('CGST'))).toEqual([true, false])
})
