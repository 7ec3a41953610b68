import { expect, test } from 'vitest'
import type { Party, Product } from '../../masters/operations.ts'
import { type BillTotals, billTotals } from '../../trade/rules/trade-math.ts'
import { billToShare } from '../rules/bill-to-share.ts'
import { feedOf, feedTime, friendLine } from '../rules/feed.ts'
import { inOwnUnit, type Meant, matchParty, pointsToCheck, receivedBill, receivedLine } from '../rules/received.ts'
import { cardTotals, discountShown, type SharedBillLine } from '../rules/shared-bill.ts'

const line = (given: Partial<SharedBillLine>): SharedBillLine => ({
  name: 'Soap',
  qty: 3,
  rate: 118,
  amount: 284.75,
  tax_percent: 18,
  discount_amount: 18,
  ...given,
})
const soap = { id: 7, prod_name: 'Soap', cgst: 9, sgst: 9, cp: 80, prod_price: 130, batch_id: 1 } as Product

/** The total of an entry that is filled from the bill. */
function entered(lines: SharedBillLine[], discount: number, total: number, { taxed = true, untaxed = false, product = soap } = {}) {
  const bill = receivedBill({ items: lines, totals: { discount } }, total, taxed)
  const pricing = {
    inclusive: bill.inclusive,
    untaxed,
    mrpPricing: false,
    customerType: 0,
    taxFree: false,
    rates: ['cp'] as const,
    discountOn: 'line' as const,
  }
  const items = bill.lines.map(line => receivedLine(product, line, pricing))
  const { rounded } = billTotals(items, { taxed: !untaxed, overallDiscount: bill.discount })
  return { bill, items, rounded }
}

test.each<[what: string, ...Parameters<typeof entered>]>([
  ['without GST in its rates', [line({ rate: 400, amount: 1200, discount_amount: 0 })], 0, 1416],
  ['with GST in them, a discount on the line and one on the bill', [line({})], 10, 326],
  ['of a version whose discount counts the lines’ own, too', [line({})], 28, 326],
  ['whose discounts are told in percent alone', [line({ rate: 100, amount: 285, discount_amount: 0, discount_percent: 5 })], 0, 336],
  ['of a seller without a GSTIN', [line({ rate: 100, amount: 300, tax_percent: 0, discount_amount: 0 })], 0, 300, { untaxed: true }],
  [
    'for a buyer without one, whose products hold no GST',
    [line({ rate: 400, amount: 1200, discount_amount: 0 })],
    0,
    1416,
    { taxed: false, product: { ...soap, cgst: 0, sgst: 0 } },
  ],
])('a bill %s comes to what was paid', (_what, lines, discount, total, own) => {
  expect(entered(lines, discount, total, own).rounded).toBe(total)
})

test('a bill that doesn’t tell its total comes to the sum of its lines', () => {
  expect(receivedBill({ items: [line({ rate: 400, amount: 1200, discount_amount: 0 })] }, 0, true).total).toBe(1416)
})

test('a received line has the partner’s rate and discount, never the own cost', () => {
  const { items } = entered([line({ qty: 1, rate: 499, amount: 484, discount_amount: 15, discount_percent: 3 })], 0, 571)
  expect(items[0]).toMatchObject({ prod_price: 499, cp: 499, productDiscount: 15, discPercentage: 3.01, batch_id: 1 })
})

test('goods that come free with others reach the partner, and his stock, as a line that costs nothing', () => {
  const [sold] = entered([line({ qty: 12, rate: 100, amount: 1200, discount_amount: 0 })], 0, 1416).items
  const totals = { discount: 0, subtotal: 1200, cgst: 108, sgst: 108, rounded: 1416 } as BillTotals
  const { payload } = billToShare({ lines: [{ ...sold!, free_qty: 2 }], number: 'V/1', date: '2026-05-10', note: '' }, {}, totals)
  expect(entered(payload.items, 0, 1416)).toMatchObject({
    items: [
      { qty: 12, cp: 100 },
      { qty: 2, cp: 0 },
    ],
    rounded: 1416,
  })
})

test.each([
  ['pieces', 178, 36, 15, [3, 180], 'Soap: 36 Pcs at ₹ 15.00 are entered as 3 Box at ₹ 180.00'],
  ['half a box', 178, 6, 15, [0.5, 180], 'Soap: 6 Pcs at ₹ 15.00 are entered as 0.5 Box at ₹ 180.00'],
  ['pieces that make no boxes', 178, 10, 15, [10, 15], 'Soap: 10 Box at ₹ 15.00, but the last cost was ₹ 178.00. Are these Pcs?'],
  ['boxes', 178, 3, 190, [3, 190], undefined],
  ['free boxes', 178, 2, 0, [2, 0], undefined, 190],
  ['free pieces', 178, 12, 0, [1, 0], 'Soap: 12 Pcs at ₹ 0.00 are entered as 1 Box at ₹ 0.00', 15],
  ['neither', 178, 3, 80, [3, 80], 'Soap: 3 Box at ₹ 80.00, but the last cost was ₹ 178.00. Are these Pcs?'],
  ['what was never bought', 0, 24, 20, [24, 20], 'Soap: 24 Box at ₹ 20.00, but it has no last cost. Are these Pcs?'],
] as const)('of a product that is sold loose, %s are entered by the last cost', (_what, cp, qty, rate, entered, says, paid?: number) => {
  const product = { ...soap, cp, uom: 'Box', loose_stat: 1, loose_count: 12, sales_uom_name: 'Pcs' }
  const { line: own, guessed } = inOwnUnit(product, line({ qty, rate }), { rates: ['cp'] }, paid)
  expect([[own.qty, own.rate], guessed?.says]).toEqual([entered, says])
})

test('the seller is found by the link, else by the GSTIN, else by the name, and only the first two are sure', () => {
  const party = (id: number, cus_name: string, gst_num = '', community_code = '') => ({ id, cus_name, gst_num, community_code }) as Party
  const parties = [party(1, 'Valley Stores & Co'), party(2, 'Other', '29ABC'), party(3, 'Valley Stores'), party(4, 'Linked', '', 'VALLEY')]
  const found = (code: string, gstin: string, name: string) => {
    const match = matchParty(parties, code, { gstin, name })
    return match && [match.party.id, match.by]
  }
  expect(found('VALLEY', '29ABC', 'Valley Stores')).toEqual([4, 'link'])
  expect(found('', ' 29abc ', 'Valley Stores')).toEqual([2, 'gstin'])
  expect(found('NOBODY', '', 'valley  stores')).toEqual([3, 'name'])
  expect(found('', '', 'Valley Stores &')).toEqual([3, 'name'])
  expect(found('', '', 'Hill Stores')).toBeUndefined()
})

test('the entry lists what differs from the bill, or is only guessed, before anything is saved', () => {
  const party = { id: 4, cus_name: 'Valley Stores' } as Party
  const { items, rounded } = entered([line({ rate: 400, amount: 1200, discount_amount: 0 })], 0, 1416)
  const meant = (by: Meant['by'], tax_percent = 18) => new Map([[7, { line: line({ name: 'Soap Rose', tax_percent }), by }]])
  const year = { from: '2026-04-01', to: '2027-03-31' }
  const entry = { now: { party, lines: items, number: 'V/1', date: '2026-05-10' }, pricing: {}, rounded, taxed: true }
  const asked = { seller: 'Valley', word: 'supplier', total: 1416, matched: { party, by: 'link' as const }, meant: meant('name'), year }
  expect(pointsToCheck(entry, asked)).toEqual([])
  expect(pointsToCheck({ ...entry, now: { ...entry.now, date: '2026-03-31' } }, asked)).toEqual([expect.stringContaining('31/03/2026, lies outside')])
  expect(pointsToCheck(entry, { ...asked, matched: { party, by: 'name' } })).toEqual(['Valley Stores was found by its name only'])
  expect(pointsToCheck(entry, { ...asked, meant: meant('start') })).toEqual(['“Soap Rose” is taken as Soap'])
  expect(pointsToCheck(entry, { ...asked, meant: meant('user', 12) })).toEqual(['Soap: 18% GST here, 12% on the invoice'])
  expect(pointsToCheck({ ...entry, rounded: 1415 }, asked)).toEqual(['This entry comes to ₹ 1,415.00, the invoice to ₹ 1,416.00'])
  const unnumbered = { ...entry, now: { ...entry.now, party: null, number: '' } }
  expect([pointsToCheck(unnumbered, asked), pointsToCheck({ ...unnumbered, numberedByServer: true }, asked)].map(({ length }) => length)).toEqual([2, 1])
})

test('changed bills come first, then the newest; a friend’s card tells the latest', () => {
  const bill = { source_inv_no: '7', grand_total: 5, txn_date: null, created_at: '', responded_at: null }
  const got = { ...bill, from_code: 'A', party_name: 'A', direction: 'sales_to_purchase' as const, item_count: 1 }
  const feed = feedOf(
    {
      data: [{ ...got, id: 1, status: 'pending', created_at: '2026-05-02T10:00:00Z' }],
      recent: [
        { ...got, id: 2, status: 'accepted', responded_at: '2026-05-01T10:00:00Z', target_ref: null },
        { ...got, id: 3, status: 'accepted', responded_at: null, target_ref: 9 },
      ],
      updates: [{ id: 3 }],
    },
    [{ ...bill, id: 4, to_code: 'A', to_name: 'A', direction: 'sales_to_purchase', status: 'rejected', created_at: '2026-05-03T10:00:00Z' }],
  )
  expect(feed.map(({ id, isUnbooked }) => [id, isUnbooked])).toEqual([
    [3, false],
    [4, false],
    [1, false],
    [2, true],
  ])
  expect(feed.map(friendLine)).toEqual([
    'Updated invoice #7 — review it',
    'They rejected invoice #7',
    'New Purchase entry waiting for you',
    'New Purchase entry waiting for you', // accepted, and left unsaved
  ])
  const now = new Date('2026-05-03T12:00:00Z')
  expect(['2026-05-03T10:05:00Z', '2026-05-02T10:05:00Z', '2026-04-02T10:05:00Z', 'soon', null].map(time => feedTime(time, now))).toEqual([
    '03:35 PM',
    'Yesterday',
    '02 Apr',
    '-',
    '-',
  ])
})

test('a bill’s card rounds GST rates and discounts to the nearer decimal', () => {
  const half = (tax_percent: number) => cardTotals([line({ tax_percent })]).half
  expect([half(18), half(3.9), half(11.5), discountShown(line({ discount_percent: 12.35 }))]).toEqual(['9%', '2.0%', '5.8%', '12.4%'])
})
