import { expect, test } from 'vitest'
import { noTransport } from '../../billing/rules/sales-invoice.ts'
import { readReply } from '../../core/rules/reply.ts'
import { type LoginRow, loginChanges } from '../../organisation/rules/portal-login.ts'
import { allCombinations, allowedTypes, ownCombinations } from '../rules/combinations.ts'
import { type EwayData, shownTime, type Travelling } from '../rules/documents.ts'
import { ackDateOf, type EinvoiceData, invoiceJson } from '../rules/einvoice.ts'
import { refusalParts } from '../rules/refusal.ts'
import { badBoxes, detailsOf, filledWith, missingDetails, shownParts, type TransportRules, transportOf, wayOfBill } from '../rules/transport.ts'

test.each([
  ['an inward supply', allCombinations, { supply: 'I', sub: 2, doc: 'INV' }, [1, 2, 5, 12, 8], 2, 'BOE'],
  ['stored types that are no longer allowed together', allCombinations, { supply: 'O', sub: 2, doc: 'BOE' }, [1, 3, 4, 5, 12, 10, 11, 8], 1, 'INV'],
  ['another sub type, which keeps the document', allCombinations, { supply: 'O', sub: 8, doc: 'BIL' }, [1, 3, 4, 5, 12, 10, 11, 8], 8, 'BIL'],
  ['goods that stay in the business', ownCombinations, { supply: 'O', sub: 1, doc: 'INV' }, [5, 12, 10, 11, 8], 5, 'CHL'],
])('only types that the portal allows together are offered: %s', (_what, combinations, chosen, subs, sub, doc) => {
  expect(allowedTypes(combinations, chosen)).toMatchObject({ subs, sub, doc })
})

const usual: TransportRules = { combinations: allCombinations, starts: () => ({ supply: 'I', sub: 1, doc: 'INV' }) }
const unsaid = { ...wayOfBill(noTransport), ewb_transaction_type: 0, id: 1, eway_bill_no: '', eway_valid_till: '', eway_pdf: '' }
const data = (own: Partial<Travelling> = {}, pin = '400003'): EwayData => ({
  document: { ...unsaid, ...own },
  items: [],
  org: { org_gst: '29AAECS1234F1Z5', org_name: 'Shop', state_code: '29' },
  from: { name: 'Dry Fruits', pin, city: 'Mumbai', addr: '' },
  to: { name: 'Shop', pin: '570001', city: 'Mysuru', addr: '14, Ashoka Road' },
})
const way = { vehicle_no: 'KA09B1207', trans_type: 1, distance: 0 }

test.each([
  [['Vehicle No', 'Transport Type', 'Distance'], data()],
  [[], data(way)],
  [['Dry Fruits Pin'], data(way, '0')],
  [[], data({ ...way, from_pin: '400003' }, '0')],
  [['Dispatch Pin', 'Shipping Pin'], data({ ...way, ewb_transaction_type: 4 }, '0')],
])('these details are missing before an e-way bill can be made: %j', (missing, of) => {
  expect(missingDetails(usual, of)).toEqual(missing)
})

test('the pop-up asks for a PIN where the master has none and no other address is named; a hidden PIN is kept', () => {
  const lacks = data({}, '0')
  expect([1, 2, 3, 4].map(type => shownParts(usual, lacks, type)).map(({ from, to }) => [from, to])).toEqual([
    [true, false],
    [true, false],
    [false, false],
    [false, false],
  ])
  const boxes = { ...filledWith(usual, lacks), vehicleNo: ' ka 09 b 1207 ', transportType: '1', vehicleDistance: '-1', shippingState: '' }
  expect(boxes).toMatchObject({ shippingPin: '570001', shippingAddress: '14, Ashoka Road', transactionType: '1', fromPin: '' })
  expect(badBoxes(usual, boxes, shownParts(usual, lacks, 1))).toEqual(['vehicleDistance', 'fromPin'])
  expect(badBoxes(usual, boxes, shownParts(usual, lacks, 2))).toEqual(['vehicleDistance', 'shippingState', 'fromPin'])
  expect(badBoxes({ isBill: true }, boxes, shownParts({ isBill: true }, lacks, 2))).toEqual(['vehicleDistance'])
  const shown = shownParts(usual, data(), 1)
  expect(detailsOf({ ...boxes, ewaySubDesc: 'Samples' }, shown, { ...unsaid, to_pin: '570008' })).toMatchObject({
    vehicle_no: 'KA09B1207',
    ship_pin: '',
    from_pin: '',
    to_pin: '570008',
    ewb_sub_desc: '',
  })
})

test('goods are shipped to the customer’s state, or to the company’s own', () => {
  const { to, ...rest } = data()
  expect([to, { ...to, state_code: '32' }].map(to => filledWith(usual, { ...rest, to }).shippingState)).toEqual(['29', '32'])
  expect(filledWith(usual, data({ ewb_transaction_type: 1 }))).toMatchObject({ shippingPin: '', shippingState: '' }) // saved as empty
  expect(filledWith(usual, data({ ewb_transaction_type: 1, ship_pin: null }))).toMatchObject({ shippingPin: '570001' }) // never saved
})

test('a bill’s transport stays the same when it is read into the pop-up and saved again', () => {
  const transport = {
    ...noTransport,
    vehicle_no: 'KA09B1207',
    distance: '120',
    trans_type: 1,
    transactionType: '2',
    shippingName: 'Sea Shop',
    shippingAddress: '1, Pier',
    shippingCity: 'Kochi',
    shippingPin: '682001',
    shippingStateCode: '32',
  }
  const details = detailsOf(
    filledWith({ ...usual, isBill: true }, data(wayOfBill(transport))),
    { shipping: true, dispatch: false, from: false, to: false },
    unsaid,
  )
  expect(transportOf(details, code => (code === '32' ? 'Kerala' : ''))).toEqual({
    ...transport,
    shippingState: 'Kerala',
    ewaySupplyType: 'I',
    ewaySubSupplyType: '1',
    ewayDocType: 'INV',
  })
})

const coded = 'Invalid HSN Code (216)'
test.each([
  ['', { leads: ['Something went wrong. Please try again.'] }],
  [coded, { leads: ['Invalid HSN Code'], issues: [] }],
  [`Refused •  • ${coded} • a•b (1)`, { leads: ['Refused', 'a•b (1)'], issues: [{ code: '216', text: 'Invalid HSN Code' }] }],
  ['Check it — the distance between both', { leads: [], hints: [{ heading: 'Check it', body: 'The distance between both', icon: 'bi-signpost' }] }],
  [
    'Check product HSN codes — Tea <b>: HSN 12, Oil: HSN ',
    {
      hints: [
        {
          products: [
            { name: 'Tea <b>', hsn: '12' },
            { name: 'Oil', hsn: '—' },
          ],
        },
      ],
    },
  ],
  ['Check product HSN codes — all of them', { hints: [{ body: 'all of them', icon: 'bi-upc-scan' }] }],
])('a portal’s refusal is taken apart into reason, notes and hints: %s', (line, parts) => {
  expect(refusalParts(line)).toMatchObject(parts)
})

test.each([
  ['2027-01-05 23:59:00.0', '05 Jan 2027, 11:59 PM'],
  ['2027-01-05T18:29:00.000Z', '05 Jan 2027, 11:59 PM'],
  ['05/01/2027', '05/01/2027'],
])('the validity of an e-way bill is told in India’s time, and the portal’s own way of writing it stays: %s', (stored, shown) => {
  expect(shownTime(stored)).toBe(shown)
})

/** The e-invoice made of a reply whose server leaves out empty fields. */
const einvoice = (data: object) => invoiceJson(readReply('getEinvoiceData', JSON.stringify({ success: true, data }))!.data as EinvoiceData)

test('the e-invoice of a buyer without a GSTIN says URP, and marks a service as one', () => {
  const json = einvoice({
    invoice: { inv_date: '2026-05-08T18:30:00.000Z', gst_num: '0', tot_amt: '95.00', tot_cgst: 8.55, tot_sgst: 8.55 },
    items: [
      {
        hsn_code: '998540',
        qty: 3,
        unit_price: '33.333',
        tot_price: 95,
        productDiscount: 5,
        tot_cgst: 8.55,
        tot_sgst: 8.55,
        tax_percent: '18%',
        uom: 'PCS-PIECES',
      },
    ],
    org: {},
  })
  expect(json).toMatchObject({
    TranDtls: { SupTyp: 'B2C' },
    DocDtls: { Dt: '09/05/2026' },
    BuyerDtls: { Gstin: 'URP', Loc: 'N/A', Em: null, Pin: 0 },
    ItemList: [{ SlNo: '1', IsServc: 'Y', TotAmt: 100, AssAmt: 95, CgstAmt: 8.55, IgstAmt: 0, TotItemVal: 112.1, GstRt: 18, Unit: 'PCS' }],
  })
})

test('the e-invoice of many cheap pieces adds up, and one with CGST and SGST has the seller’s state as place of supply', () => {
  const org = { state_code: '29' }
  const sent = (line: object, invoice: object = {}) => {
    const { ItemList, BuyerDtls } = einvoice({ invoice: { cus_state_code: 33, ...invoice }, items: [line], org })
    const [{ UnitPrice, TotAmt, Discount, AssAmt } = ItemList[0]!] = ItemList
    return [BuyerDtls.Pos, UnitPrice, TotAmt, Discount, AssAmt]
  }
  expect(sent({ qty: 8000, unit_price: 0.381, tot_price: 3050.85 })).toEqual(['29', 0.382, 3056, 5.15, 3050.85])
  expect(sent({ qty: 8000, unit_price: 0.382, tot_price: 3054.4 }, { tax_type: 1 })).toEqual(['33', 0.382, 3056, 1.6, 3054.4])
  expect(sent({ qty: 2, unit_price: 97.63, tot_price: 0, productDiscount: 195.26 })).toEqual(['29', 97.63, 195.26, 195.26, 0]) // given for nothing
  // A server that sends prices and discounts as they were typed, with GST
  expect(sent({ qty: 2, unit_price: 118, productDiscount: 11.8, tot_price: 190, tax_percent: '18%' })).toEqual(['29', 100, 200, 10, 190])
  // A discount on the whole bill is in the taxable value alone.
  expect(sent({ qty: 1, unit_price: 100, tot_price: 90, tax_percent: '18%' })).toEqual(['29', 100, 100, 0, 90])
  // A difference that no rounding explains is sent as it is: the portal refuses it.
  expect(sent({ qty: 8000, unit_price: 0.381, tot_price: 3060 }, { cus_state_code: '' })).toEqual(['', 0.381, 3048, 0, 3060])
})

const [none, api] = [
  { username: '', password: '' },
  { username: 'api', password: 'pw' },
]
const stored: LoginRow = { ewb: { saved: true, username: 'api' } }
test.each([
  [{ ewb: none, einv: none, same: true }, {}, { title: 'Enter a username and password to save', kind: 'ewb', field: 'username' }],
  [{ ewb: { username: 'api', password: '' }, einv: none, same: true }, {}, { title: 'Enter the E-Way Bill password', kind: 'ewb', field: 'password' }],
  [{ ewb: none, einv: { username: '', password: 'pw' }, same: false }, {}, { title: 'E-Invoice username is required', kind: 'einv', field: 'username' }],
  [{ ewb: { username: 'api', password: '' }, einv: none, same: true }, stored, { ewb: { username: 'api', password: '' }, einv: { same_as_ewb: true } }],
  [{ ewb: api, einv: api, same: false }, {}, { ewb: api, einv: api }],
])('a portal login is saved as typed, or the user is told what is missing: %j', (typed, before, sent) => {
  expect(loginChanges(typed, before)).toEqual(sent)
})

test.each([
  ['30-12-2026 14:30:00', '2026-12-30 14:30:00'], // as e-invoices write it
  ['5/9/2026', '2026-09-05'],
  ['2026-05-09 14:30', '2026-05-09 14:30'],
  ['', ''],
  ['31-02-2026', undefined],
  ['9 May', undefined],
])('the acknowledgement date %j of an e-invoice is kept as %j', (typed, kept) => {
  expect(ackDateOf(typed)).toBe(kept)
})
