/*
 * Checks how two returns are compared: small builders make returns that differ in one respect at a
 * time, and the expected lists pin which differences get reported and in which order.
 */
import { expect, test } from 'vitest'
import type { Gstr1Return } from '../../gst/rules/return-json.ts'
import { few } from '../../toolkit/rules/counted.ts'
import { changedSince } from '../rules/since-upload.ts'

/**
 * The tax follows the 5% rate: a `txval` of 100 gives an `iamt` of 5.
 */
const item = (txval: number) => ({ num: 1, itm_det: { txval, rt: 5, iamt: txval / 20, csamt: 0 } })
const invoice = (inum: string, txval: number) => ({ inum, idt: '04-11-2026', val: txval, pos: '27', rchrg: 'N', inv_typ: 'R', itms: [item(txval)] }) as const
const hsn = (txval: number, desc = 'Rice') => ({
  hsn_b2b: [{ num: 1, hsn_sc: '1006', desc, uqc: 'KGS', qty: 1, rt: 5, txval, iamt: 0, camt: 0, samt: 0, csamt: 0 }],
  hsn_b2c: [],
})
const file = (...inv: ReturnType<typeof invoice>[]): Gstr1Return =>
  ({ gstin: '29', fp: '112026', version: '', hash: '', ...(inv.length > 0 && { b2b: [{ ctin: '27', inv }] }), hsn: hsn(100) }) as unknown as Gstr1Return

test('bills corrected, made or deleted since the upload are named; summaries only when nothing else differs', () => {
  const uploaded = file(invoice('A/1', 100), invoice('A/2', 100), invoice('A/3', 100))
  const { b2b, ...others } = uploaded
  // `b2b` also moves behind the other fields, so comparing the serialized texts would fail here.
  const stored = { ...others, b2b: b2b!.map(({ ctin, inv }) => ({ inv, ctin })) } // a server may change the order of fields
  expect(changedSince(stored, uploaded)).toEqual([])
  // A/2 fell from 100 to 90, A/3 is gone and A/4 is new. The HSN total differs too, but stays
  // unnamed beside bills.
  expect(changedSince(uploaded, { ...file(invoice('A/1', 100), invoice('A/2', 90), invoice('A/4', 100)), hsn: hsn(190) })).toEqual(['A/2', 'A/3', 'A/4'])
  // A new description alone, with equal amounts, doesn't count as a change.
  expect(changedSince(uploaded, { ...uploaded, hsn: hsn(100, 'Sona rice') })).toEqual([])
  expect(changedSince(uploaded, { ...uploaded, hsn: hsn(90) })).toEqual(['the HSN summary'])
  expect(few(['A/1', 'A/2', 'A/3', 'A/4'], 3)).toBe('A/1, A/2, A/3 and 1 more')
})
