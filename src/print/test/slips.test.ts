import { expect, test, vi } from 'vitest'
import type { Host } from '../../core/host/host.ts'
import { openSlipStreams, type Slip } from '../host/slip-streams.ts'
import type { InvoiceData, PrintMeta } from '../rules/document.ts'
import { escPos } from '../rules/esc-pos.ts'
import { receiptRows } from '../rules/receipt.ts'
import { gridOf, type PaperSize, receiptSheet, rollOf, ticketSheet } from '../rules/roll.ts'
import { laidOut, type Row, wrap } from '../rules/slip.ts'
import { kotRows } from '../rules/ticket.ts'
import { drawingOfPage, tspl } from '../rules/tspl.ts'
import { aBill, aLine, aParty } from './a-bill.ts'
import { linesOf, sheetsOf } from './paper.ts'

const shop = { org_name: 'Sharada', org_gst: '29ABCDE1234F1Z5', org_type: 2 }
const latin1 = (stream: string) => Buffer.from(stream, 'latin1')
const receipt = (bill: Partial<InvoiceData> = {}, meta: Partial<PrintMeta> = {}) => receiptRows(aBill(bill), { org: shop, ...meta })

function inEscPos(rows: Row[], size: PaperSize = '80') {
  const { cols } = receiptSheet(rollOf(size)).escPos
  return escPos(laidOut(rows, gridOf(cols, false)), cols, 'each')
}
const linesAt = (size: PaperSize, bill: Partial<InvoiceData>, meta?: Partial<PrintMeta>) => linesOf(latin1(inEscPos(receipt(bill, meta), size)))

test('a receipt sets the style of every line, but its alignment only when that changes', () => {
  const rows = receipt({}, { org: { org_name: 'Sharada', org_gst: '0' }, bank: { upi_id_bank: 's@upi' } })
  const [plain, bold, head, total] = ['\x1bE\0\x1bM\0\x1d!\0', '\x1bE\x01\x1bM\0\x1d!\0', '\x1bE\0\x1bM\0\x1d!\x11', '\x1bE\x01\x1bM\0\x1d!\x01']
  const rule = `${'-'.repeat(46)}\n`
  const pay = 'upi://pay?pa=s%40upi&pn=Sharada&am=263.00&cu=INR'
  expect(inEscPos(rows)).toBe(
    [
      `\x1b@\x1ba\x01${head}Sharada\n\x1ba\0${rule}`,
      `${plain}Inv No.: SLT/26-27/1                 By: Admin\n${plain}Date: 12 Nov 2026\n${plain}To: Hotel Mayura\n${plain}GSTIN: 29ABCDE1234F1Z5\n${rule}`,
      `\x1ba\x01${bold}SALES INVOICE\n\x1ba\0${bold}Sl Item                   Qty    Rate      Amt\n${rule}`,
      `${plain}1  Tata Salt 1 kg          10   25.00   250.00\n${rule}`,
      `${plain}Total Qty: 10                           250.00\n${rule}`,
      `${total}Grand Total                          Rs.263.00\n${rule}`,
      `${plain}Total Amount in Words: Two Hundred and Sixty\n${plain}Three Rupees Only\n`,
      `\x1ba\x01${plain}Scan & Pay\n\x1d(k\x04\x001A2\0\x1d(k\x03\x001C\x06\x1d(k\x03\x001E1\x1d(k${String.fromCharCode(pay.length + 3)}\x001P0${pay}\x1d(k\x03\x001Q0\n${plain}Rs.263.00\n`,
      `${plain}THANK YOU, VISIT AGAIN!\n\x1bE\0\x1bM\0\x1d!\0\x1ba\0\n\x1dVB\0`,
    ].join(''),
  )
})

test('an item takes two lines on a roll of two inches, or when its figures are too long for a table', () => {
  const items = [
    aLine({ prod_name: 'Aashirvaad Superior Whole Wheat Atta 10 kg', qty: 2, prod_price: 525.5, amount: 1051 }),
    aLine({ prod_price: 12500, amount: 125000 }),
  ]
  expect(linesAt('58', { items }).slice(12, 19)).toEqual([
    '1. Aashirvaad Superior Whole',
    'Wheat Atta 10 kg',
    '2 x 525.50             1051.00',
    'HSN 2501 Pcs',
    '2. Tata Salt 1 kg',
    '10 x 12500.00        125000.00',
    'HSN 2501 Pcs',
  ])
  expect(linesAt('80', { items }).slice(11, 17)).toEqual([
    '1  Aashirvaad Superior      2  525.50  1051.00',
    'Whole Wheat Atta 10 kg',
    'HSN 2501 Pcs',
    '2. Tata Salt 1 kg',
    '10 x 12500.00                        125000.00',
    'HSN 2501 Pcs',
  ])
  const long = 'x'.repeat(64)
  expect(
    linesAt('58', { customer: aParty({ cus_name: long }) })
      .filter(line => line.startsWith('x'))
      .map(line => line.length),
  ).toEqual([30, 30, 4])
})

test.each<[Partial<InvoiceData>, Partial<PrintMeta>, string[]]>([
  [
    {},
    {},
    [
      'Inv No.: SLT/26-27/1                 By: Admin',
      'TAX INVOICE',
      'CGST 2.5%                                 6.25',
      'Tax                                      12.50',
    ],
  ],
  [{}, { user: { f_name: 'Lakshminarayanan', l_name: 'Iyengar' } }, ['Inv No.: SLT/26-27/1', 'By: Lakshminarayanan Iyengar']],
  [{ docType: 'PROFORMA' }, {}, ['PI No.: SLT/26-27/1                  By: Admin', 'PROFORMA INVOICE']],
  [{ docType: 'PURCHASE' }, {}, ['Inv No.: SLT/26-27/1                 By: Admin', 'PURCHASE INVOICE', 'To: Hotel Mayura']],
  [
    {},
    { org: { org_name: 'Sharada', org_gst_display: '29X', is_composition: 1 } },
    ['GSTIN: 29X', 'BILL OF SUPPLY', 'Declaration:- "Composition taxable person, not'],
  ],
  [{ irn: 'f'.repeat(64) }, {}, ['IRN:', 'f'.repeat(46), 'f'.repeat(18)]],
  [{}, { org: { ...shop, org_email: `${'a'.repeat(40)}@mysuru.test` } }, ['Email:', `${'a'.repeat(40)}@mysur`, 'u.test']],
  [{ items: [aLine({ free_qty: 2, productDiscount: 12.5, discPercentage: 5 })] }, {}, ['Free Qty 2', 'Disc 5%', 'You Saved: Rs.12.50']],
  [{ totals: { ...aBill().totals, discount: 150, discountReason: 'Festival offer for members' } }, {}, ['You Saved - Festival offer for memb: Rs.150.00']],
  [
    { terms_rtf: '<p>No <b>returns</b></p><p><br></p>' },
    { created_time: '2026-11-12 09:30:00' },
    ['Terms & Conditions', 'No returns', 'Invoice Created: 12 Nov 2026, 03:00 PM'],
  ],
])('a receipt of %o for %o says %o', (bill, meta, said) => {
  expect(linesAt('80', bill, meta)).toEqual(expect.arrayContaining(said))
})

test('the time of a bill stays on one line on a roll of two inches: small letters are narrower', () => {
  expect(linesAt('58', {}, { created_time: '2026-11-12 09:30:00' })).toContain('Invoice Created: 12 Nov 2026, 03:00 PM')
})

const order = {
  kotNo: 12,
  customerName: 'Table 4',
  items: [
    { name: 'Butter Naan with extra garlic and coriander', qty: 2 },
    { name: 'Lassi "sweet"', qty: 1 },
  ],
}

test("signs that the printer's own font lacks are written with others: none changes a number", () => {
  expect(wrap('Crème Brûlée “hot” · 1½ plates @ ₹90 in 7–10 min', 60)).toEqual(['Creme Brulee "hot" - 1 1/2 plates @ Rs.90 in 7-10 min'])
})

test('consonants joined into one letter, wider than the roll, are left out', () => {
  expect(wrap(`${'क्'.repeat(14)}क Ghee`, 20, { splits: true })).toEqual(['Ghee'])
})

test('a kitchen ticket sets a style only where it changes', () => {
  const { cols } = ticketSheet(rollOf('58')).escPos
  const rule = `${'-'.repeat(28)}\n`
  const stream = escPos(laidOut(kotRows({ ...order, notes: ['Moved'], customerName: '' }, 'Created'), gridOf(cols, false)), cols, 'changes')
  expect(stream).toBe(
    `\x1b@\x1ba\x01\x1bE\x01\x1d!\x11KOT #12\n\x1d!\0\x1bE\0\x1ba\0${rule}\x1bE\x01Moved\nCustomer: -\n\x1bE\0${rule}Item                     Qty\n${rule}` +
      `\x1bE\x01Butter Naan with           2\nextra garlic and\ncoriander\nLassi "sweet"              1\n\x1bE\0${rule}Created\n\n\x1dVB\0`,
  )
})

test('a label printer gets a page, and a quote in a name does not end its text', () => {
  const { cols } = ticketSheet(rollOf('58')).tspl
  const stream = tspl(laidOut(kotRows(order), gridOf(cols, false)), ticketSheet(rollOf('58')).tspl)
  expect(stream.split('\r\n')).toEqual([
    'SIZE 48.0 mm,39 mm',
    'GAP 0,0',
    'DIRECTION 0',
    'REFERENCE 0,0',
    'CLS',
    'TEXT 84,12,"2",0,2,2,"KOT #12"',
    'BAR 12,62,312,2',
    'TEXT 12,74,"2",0,1,1,"Customer: Table 4"',
    'BAR 12,104,312,2',
    'TEXT 12,116,"2",0,1,1,"Item                   Qty"',
    'BAR 12,146,312,2',
    'TEXT 12,158,"2",0,1,1,"Butter Naan with         2"',
    'TEXT 12,184,"2",0,1,1,"extra garlic and"',
    'TEXT 12,210,"2",0,1,1,"coriander"',
    `TEXT 12,236,"2",0,1,1,"Lassi 'sweet'            1"`,
    'BAR 12,266,312,2',
    'PRINT 1,1',
    '',
  ])
})

test.each([
  ['Sharada General Stores', ['2,2,"Sharada General"', '2,2,"Stores"']],
  ['Venkateshwaraswamy Stores', ['1,2,"Venkateshwaraswamy Stores"']],
])("a label printer writes a company's name twice as wide where its words fit: %s", (org_name, lines) => {
  const page = receiptSheet(rollOf('58')).tspl
  const stream = tspl(laidOut(receipt({}, { org: { ...shop, org_name } }), gridOf(page.cols, false, true)), page)
  expect([...stream.matchAll(/,0,(\d,2,".*")/g)].map(([, line]) => line).slice(0, -1)).toEqual(lines) // the last one is the total
})

test("everything on a label printer's receipt has room: the logo beside the name, the code below", () => {
  const dots = { width: 80, height: 80, rowBytes: 10, packed: new Uint8Array(800) }
  const page = receiptSheet(rollOf('58')).tspl
  const meta = { org: { ...shop, org_name: 'Sharada Stores' }, bank: { upi_id_bank: 'sharada@upi' } }
  const rows = laidOut(receipt({}, meta), gridOf(page.cols, false), { logo: dots, signature: dots })
  const [{ width, height, marks }] = sheetsOf(latin1(tspl(rows, page))) as [ReturnType<typeof sheetsOf>[number]]
  const overlapping = marks.filter(one =>
    marks.some(other => one !== other && one.x < other.x + other.w && other.x < one.x + one.w && one.y < other.y + other.h && other.y < one.y + one.h),
  )
  expect(overlapping).toEqual([])
  expect(marks.filter(({ x, y, w, h }) => x < 0 || x + w > width || y + h > height)).toEqual([])
  expect(marks.slice(0, 3)).toMatchObject([
    { x: 12, y: 12 },
    { text: 'Sharada', y: 12 },
    { text: 'Stores', y: 58 },
  ])
  // drawn letters are wider, and are squeezed between the logo and the edge
  expect(drawingOfPage(rows, page).items).toContainEqual(expect.objectContaining({ text: 'Stores', cx: 238, room: 268 }))
})

test('the code to pay a company with a long name in another script fits a narrow roll', () => {
  const rows = receipt({}, { org: { ...shop, org_name: 'ಶ್ರೀ ಲಕ್ಷ್ಮಿ ವೆಂಕಟೇಶ್ವರ ಟ್ರೇಡರ್ಸ್' }, bank: { upi_id_bank: 'sharada@upi' } })
  const page = receiptSheet(rollOf('58')).tspl
  for (const stream of [inEscPos(rows, '58'), tspl(laidOut(rows, gridOf(page.cols, false)), page)]) {
    const code = sheetsOf(latin1(stream), 384)[0]!.marks.find(({ code }) => code)!
    expect([code.w > 240, code.w <= 360]).toEqual([true, true])
  }
})

test('on paper that is wider than its columns, a dish in letters that the printer lacks begins where the others do', () => {
  const dots = { width: 480, height: 8, rowBytes: 60, packed: new Uint8Array(480) }
  expect(tspl([{ dots, isText: true }], ticketSheet(rollOf('80')).tspl)).toContain('BITMAP 12,12,60,8')
})

test('a logo that could not be drawn for one receipt is on the next', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const logo = { width: 8, height: 1, rowBytes: 1, packed: new Uint8Array(1) }
  const picture = vi.fn().mockResolvedValue(logo).mockRejectedValueOnce(new Error('no canvas'))
  const streamOf = openSlipStreams({ dots: { picture } } as unknown as Host['hidden'])
  const slip: Slip = { rows: [{ picture: 'logo' }], sheet: receiptSheet(rollOf('80')), styling: 'each', pictures: { logo: 'AAAA' } }
  const hasLogo = async () => sheetsOf(await streamOf(slip, 'escpos', 'classic')).some(({ marks }) => marks.some(({ dots }) => dots))
  expect([await hasLogo(), await hasLogo(), await hasLogo()]).toEqual([false, true, true])
  expect(picture).toHaveBeenCalledTimes(2)
})
