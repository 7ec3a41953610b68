import { expect, test } from 'vitest'
import type { GstInputRow } from '../../gst/rules/excel-report.ts'
import { reportedDocuments, statementTotals } from '../rules/gstr2b.ts'
import { isoFromAny, matchBooks } from '../rules/match-books.ts'

const ctin = '29AADCK4455P1ZB'
type Reported = [inum: string, txval: number, tax: number, day?: string]
type Booked = [inv_num: string, taxable: number, tax: number, day?: string, type?: string]

const inputs = (booked: Booked[]) =>
  booked.map(([inv_num, taxable, igst, inv_date = '2026-08-09', type = 'Purchase']) => {
    return { gst_num: ctin.toLowerCase(), cus_name: 'Kaveri', cgst: 0, sgst: 0, inv_num, taxable, igst, inv_date, type } as GstInputRow
  })
/** Matches invoices with the books. Returns for each its number in the statement, its number in the books, and the result. */
function matched(reported: Reported[], booked: Booked[], older?: Booked[]) {
  const inv = reported.map(([inum, txval, igst, day = '09']) => ({ inum, txval, igst, dt: day.length > 2 ? day : `${day}-08-2026` }))
  const { b2b } = reportedDocuments({ docdata: { b2b: [{ ctin, trdnm: 'Kaveri', inv }] } })
  const found = matchBooks(b2b, inputs(booked), '2026-08', older && { until: '2026-04-01', inputs: inputs(older) })
  return found.map(({ no2b, noBooks, status }) => [no2b, noBooks, status])
}

test('invoices are matched by number, by its digits, and by amounts, with a tolerance of a rupee', () => {
  const reported: Reported[] = [
    ['INV-042', 200, 36],
    ['0043', 500, 90],
    ['A7', 100, 5],
    ['B8', 1000, 180],
    ['C9', 70, 5],
  ]
  const booked = (tax: number): Booked[] => [
    ['inv/042', 150, 27],
    ['inv/042', 50, 9], // another line of the same bill
    ['INV-43', 500, 90],
    ['12', 100, 5, '11/08/2026', 'Expense'],
    ['B8', 1000, tax],
    ['D10', 60, 3],
    ['D11', 60, 3, '2026-07-31'],
    ['PR-1', -60, -3, '2026-08-02', 'Purchase Return'],
  ]
  expect(matched(reported, booked(178.99))).toEqual([
    ['B8', 'B8', 'mismatch'],
    ['C9', '', 'only2b'],
    ['', 'D10', 'onlyBooks'],
    ['A7', 'Expense #12', 'amount'],
    ['0043', 'INV-43', 'fuzzy'],
    ['INV-042', 'inv/042', 'matched'],
  ])
  expect(matched(reported, booked(179)).find(([number]) => number === 'B8')).toEqual(['B8', 'B8', 'matched'])
})

test('amounts are compared in whole paise; an entry goes with one invoice, the earlier one or that of the nearest day', () => {
  const cases: [reported: Reported[], booked: Booked[], result: string[]][] = [
    [[['A1', 1024.43, 0]], [['A1', 1023.43, 0]], ['A1 A1 matched']],
    [[['A1', 1024.44, 0]], [['A1', 1023.43, 0]], ['A1 A1 mismatch']],
    [
      [
        ['X', 10, 1],
        ['Y', 10, 1],
      ],
      [['1', 10.9, 1.9]],
      ['Y  only2b', 'X 1 amount'],
    ],
    [[['X', 10, 1]], [['1', 11.01, 1]], ['X  only2b', ' 1 onlyBooks']],
    [
      [['X', 10, 1]],
      [
        ['1', 10, 1, '2026-08-13'],
        ['2', 10, 1, '2026-08-08'],
        ['3', 10, 1, '2026-08-10'],
      ],
      [' 1 onlyBooks', ' 3 onlyBooks', 'X 2 amount'],
    ],
    [[['X', 10, 1, '20']], [['1', 10, 1, '2026-08-04']], ['X  only2b', ' 1 onlyBooks']],
    [[['X', 10, 1]], [['1', 10, 1, '']], ['X  only2b']],
  ]
  for (const [reported, booked, result] of cases) expect(matched(reported, booked).map(row => row.join(' '))).toEqual(result)
})

test('an invoice of the year before is looked for in that year’s books first, for its number may be used again', () => {
  const march = '25-03-2026'
  const reported: Reported[] = [
    ['INV-12', 5000, 900, march],
    ['INV-12', 6000, 1080],
    ['INV-13', 70, 5, march],
    ['INV-14', 70, 5, march],
    ['INV-15', 80, 5, march],
  ]
  const older: Booked[] = [
    ['INV-12', 5000, 900, '2026-03-25'],
    ['PUR-7', 70, 5, '2026-03-24'],
    ['PUR-8', 99, 5, '2026-03-24'],
  ]
  // INV-13 arrived when the old year was closed, and was entered in the new one.
  const booked: Booked[] = [
    ['INV-12', 6000, 1080],
    ['INV-13', 70, 5, '2026-04-02'],
  ]
  expect(matched(reported, booked, older)).toEqual([
    ['INV-15', '', 'only2b'],
    ['INV-14', 'PUR-7', 'amount'],
    ['INV-12', 'INV-12', 'matched'],
    ['INV-12', 'INV-12', 'matched'],
    ['INV-13', 'INV-13', 'matched'],
  ])
})

test('days are read in all forms in which they are written', () => {
  const written = ['31/08/2026', '31-08-2026', '2026-08-31', '2026-08-31 18:30:00', '2026-08-31T18:30:00.000Z', 'soon', undefined]
  expect(written.map(isoFromAny)).toEqual(['2026-08-31', '2026-08-31', '2026-08-31', '2026-08-31', '2026-09-01', '', ''])
})

test('the sums above the documents deduct credit notes, and count a document as credit unless it says no', () => {
  const statement = reportedDocuments({
    docdata: {
      b2b: [
        {
          ctin: 'A',
          inv: [
            { txval: 100, cgst: 9, sgst: 9, cess: 1 },
            { txval: 100, igst: 18, itcavl: 'N', rev: 'Y' },
          ],
        },
      ],
      cdnr: [{ ctin: 'B', nt: [{ nt_num: 'CN1', cgst: 2, sgst: 2 }] }],
      impg: [{ igst: 30 }],
    },
  })
  expect(statementTotals(statement)).toEqual({
    available: { tax: 45, iamt: 30, camt: 7, samt: 7, csamt: 1 },
    blocked: { tax: 18, count: 1 },
    suppliers: 2,
    b2b: { count: 2, txval: 200 },
    notes: { count: 1, tax: -4 },
    imports: { count: 1, igst: 30 },
    reverse: { tax: 18, count: 1 },
  })
  expect(statement.notes[0]).toMatchObject({ docNo: 'CN1', docType: 'Credit note', sign: -1 })
})
