import { expect, test } from 'vitest'
import { handReturn } from '../../../practice-cloud/test/hand-month.ts'
import type { GstInputRow } from '../../gst/rules/excel-report.ts'
import type { Gstr1Return } from '../../gst/rules/return-json.ts'
import { creditOf, type Gstr2bJson, reportedDocuments } from '../rules/gstr2b.ts'
import { buildPayload, emptyForm, negatives, netItc, owedOn, withoutState } from '../rules/gstr3b.ts'
import { boughtIn, fillBought, fillCredit, fillFromPortal, fillSales, soldIn } from '../rules/gstr3b-fill.ts'

const bought = (type: string, taxable: number, taxes: Partial<GstInputRow>, gst_num = '29AADCK4455P1ZB') =>
  ({ type, gst_num, taxable, igst: 0, cgst: 0, sgst: 0, ...taxes }) as GstInputRow

test('the GSTR-3B of a month has the figures that were worked out by hand', async () => {
  const form = emptyForm()
  fillSales(form, soldIn(await handReturn()))
  const { taxes, count } = boughtIn([
    bought('Purchase', 200, { cgst: 18, sgst: 18 }),
    bought('Purchase', 1000, { igst: 180 }),
    bought('Purchase Return', -50, { cgst: -4.5, sgst: -4.5 }),
    bought('Expense', 100, { cgst: 9, sgst: 9 }, '0'), // some servers keep this for no GSTIN
    bought('Other Income', 100, { cgst: 9, sgst: 9 }),
  ])
  expect([count, fillBought(form, taxes)]).toEqual([3, 3])
  const sent = buildPayload(form, '29ABCPL1234F1Z0', '122026')
  expect(sent.sup_details).toMatchObject({
    osup_det: { txval: 121_040.4, iamt: 21_600.51, camt: 90.76, samt: 90.76, csamt: 0 },
    osup_nil_exmp: { txval: 100 },
  })
  expect(sent.inter_sup.unreg_details).toEqual([{ pos: '32', txval: 120_000, iamt: 21_600 }])
  expect(sent.itc_elg.itc_avl.map(({ ty }) => ty)).toEqual(['IMPG', 'IMPS', 'ISRC', 'ISD', 'OTH'])
  expect([sent.itc_elg.itc_avl[0], sent.itc_elg.itc_net]).toEqual([
    { ty: 'IMPG', iamt: 0, camt: 0, samt: 0, csamt: 0 },
    { iamt: 180, camt: 13.5, samt: 13.5, csamt: 0 },
  ])
  expect(owedOn(sent).credit).toEqual(expect.objectContaining({ iamt: 21_600.51, camt: 90.76 }))
})

test('sales without tax and sales that were all returned count as sales; credit notes are deducted, debit notes added', () => {
  const row = { sply_ty: 'INTER' as const, pos: '32', typ: 'OE' as const, csamt: 0 }
  const note = (ntty: string, txval: number) => ({ ntty, itms: [{ num: 1, itm_det: { txval, rt: 5, camt: 1, samt: 1, csamt: 0 } }] })
  const sold = (file: object) => soldIn(file as Gstr1Return)
  expect(sold({}).any).toBe(false)
  expect(sold({ b2cs: [{ ...row, rt: 18, txval: 0, iamt: 0 }] })).toMatchObject({ any: true })
  expect(sold({ b2cs: [{ ...row, rt: 0, txval: 70, iamt: 0 }] })).toMatchObject({ any: true, free: 70, taxed: { txval: 0 }, places: [] })
  expect(sold({ cdnr: [{ ctin: 'A', nt: [note('C', 40), note('D', 10)] }] }).taxed).toMatchObject({ txval: -30, camt: 0 })
})

test('the portal’s values replace those in the form, whichever names they have; the books fill the boxes that are left', () => {
  const form = emptyForm()
  Object.assign(form.boxes, { 'osup_det.txval': 500, 'osup_det.iamt': 7 })
  const answer = {
    liab: {
      osup_3_1a: { subtotal: { txval: 0, iamt: '90' } },
      deeper: { Isup_Rev: { txval: 20 }, unreg_details: [{ pos: 7, txval: 9, iamt: 1 }, { txval: 1 }, null] },
    },
    itc: {
      itc4a5: { iamt: 12.345 },
      itc_avl: [
        { ty: 'OTH', iamt: 1 },
        { ty: 'ISD', camt: 3 },
      ],
    },
  }
  expect(fillFromPortal(form, answer)).toBe(8)
  expect(form.boxes).toMatchObject({ 'osup_det.txval': 0, 'osup_det.iamt': 90, 'isup_rev.txval': 20, 'itc_avl.OTH.iamt': 12.35, 'itc_avl.ISD.camt': 3 })
  expect(form.from).toMatchObject({ 'osup_det.txval': 'portal' })
  expect(form.unreg).toEqual([{ pos: '07', txval: 9, iamt: 1, from: { txval: 'portal', iamt: 'portal' } }])
  const taxed = { txval: 1000, iamt: 180, camt: 0, samt: 0, csamt: 0 }
  expect(fillSales(form, { taxed, free: 0, places: [{ pos: '32', txval: 1, iamt: 1 }], any: true })).toBe(1)
  expect([form.boxes['osup_det.txval'], form.boxes['osup_det.iamt'], form.unreg.length]).toEqual([1000, 90, 1])
  expect([fillFromPortal(form, null), fillFromPortal(form, { message: 'Not ready' })]).toEqual([0, 0])
})

test('filling again from the books keeps every amount and place of supply that is there, and fills what was emptied', () => {
  const form = emptyForm()
  const sold = (txval: number, camt: number, pos: string) => ({
    taxed: { txval, iamt: 0, camt, samt: 9, csamt: 0 },
    free: 0,
    places: [{ pos, txval, iamt: 0 }],
    any: true,
  })
  expect(fillSales(form, sold(100, 9, '32'))).toBe(4)
  form.boxes['osup_det.camt'] = 0
  expect(fillSales(form, sold(50, 4.5, '33'))).toBe(1)
  expect([form.boxes['osup_det.txval'], form.boxes['osup_det.camt'], form.unreg.map(({ pos }) => pos)]).toEqual([100, 4.5, ['32']])
})

test('the credit of a GSTR-2B is split by its kind, without blocked credit and less credit notes; reverse charge is owed in any case', () => {
  const tax = (igst: number, more: object = {}) => ({ txval: igst * 10, igst, ...more })
  const statement: Gstr2bJson = {
    docdata: {
      b2b: [{ ctin: 'A', inv: [tax(100), tax(7, { itcavl: 'N' }), tax(5, { rev: 'y' }), tax(3, { rev: 'Y', itcavl: 'n' })] }],
      b2ba: [{ ctin: 'A', inv: [tax(20)] }],
      cdnr: [{ ctin: 'A', nt: [tax(10, { typ: 'C' }), tax(2, { typ: 'D' })] }],
      isd: [
        { ctin: 'B', doclist: [tax(9), tax(4, { doctyp: 'C' })] },
        { ctin: 'C', ...tax(1), itcelg: 'N' },
      ],
      impg: [tax(50, { cess: 6 })],
      impgsez: [{ ctin: 'D', boe: [tax(8)] }, tax(2)],
    },
  }
  const credit = creditOf(reportedDocuments(statement))
  expect(credit).toMatchObject({
    itc: { OTH: { iamt: 112 }, ISRC: { iamt: 5 }, ISD: { iamt: 5 }, IMPG: { iamt: 60, csamt: 6 } },
    reverse: { txval: 80, iamt: 8 },
    count: 13,
    amended: 1,
  })
  const form = emptyForm()
  fillCredit(form, credit)
  expect(netItc(form)).toMatchObject({ iamt: 182, csamt: 6 })
  expect(owedOn(buildPayload(form, '', '')).cash.iamt).toBe(8)
  for (const none of [{}, { docdata: null }, { docdata: { b2b: null, cdnr: [{ nt: null }] } }])
    expect(creditOf(reportedDocuments(none as Gstr2bJson)).count).toBe(0)
})

test('a state of one digit is sent with two; lines without a state and negative amounts are named to the user', () => {
  const form = emptyForm()
  const line = { txval: 10, iamt: 1, from: {} }
  form.unreg = [
    { ...line, pos: '7' },
    { ...line, pos: '' },
    { ...line, pos: '32', txval: 0, iamt: 0 },
  ]
  form.uin = [{ ...line, pos: '0' }]
  Object.assign(form.boxes, { 'osup_det.txval': -5, 'itc_avl.OTH.iamt': -1, 'itc_rev.RUL.camt': 0.004 })
  const sent = buildPayload(form, '', '')
  expect(sent.inter_sup).toEqual({ unreg_details: [{ pos: '07', txval: 10, iamt: 1 }], comp_details: [], uin_details: [] })
  expect(withoutState(form).map(({ list, at }) => [list, at])).toEqual([
    ['unreg', 1],
    ['uin', 0],
  ])
  expect(negatives(sent)).toEqual(['sup_details.osup_det.txval', 'itc_elg.itc_avl.4.iamt', 'itc_elg.itc_net.iamt'])
})
