/*
 * Walks one company through its purchase statement: it books five purchases, signs in to the
 * portal by OTP, downloads the month's GSTR-2B, and checks the saved copy, the matching with the
 * books and the filled GSTR-3B form against it. The steps share one database and build on each
 * other, so the refused download has to come before the sign-in, and the logged upload of three
 * months after the first statement is read.
 */
import { expect, test } from 'vitest'
import { inputDocuments } from '../../src/books/gst.ts'
import { type Gstr2bJson, reportedDocuments, statementTotals } from '../../src/filing/rules/gstr2b.ts'
import { emptyForm } from '../../src/filing/rules/gstr3b.ts'
import { fillFromPortal } from '../../src/filing/rules/gstr3b-fill.ts'
import { matchBooks, matchStates } from '../../src/filing/rules/match-books.ts'
import { addDays, addMonths, monthEnd, monthStart, slashedDay, today } from '../../src/toolkit/rules/calendar.ts'
import { openTill } from './till.ts'

const gstin = '29ABCPL1234F1Z0'

test('a GSTR-2B has the company’s purchases with all usual faults of suppliers, and the portal’s values for GSTR-3B follow from it', async () => {
  const { cloud, db, ask } = await openTill()
  // Even if 50 days back is the 1st of a month of 31 days, the 14th of the month after it was 6
  // days ago.
  const from = monthStart(addDays(today(new Date()), -50)) // the portal has its statement by now
  const ret_period = from.slice(5, 7) + from.slice(0, 4)
  const [supplier] = await db.query<{ id: number }>("SELECT id FROM cus_mas WHERE gst_num LIKE '29%' AND cus_name LIKE 'Nandi%'")
  for (const number of [101, 102, 103, 104, 105]) {
    const inv_id = await db.insert('pur_order_mas', { inv_num: `N-${number}`, inv_date: from, cus_id: supplier!.id, tot_amt: number * 10 })
    // Tax is 5% of the amount, half in each column: number 101 gives 1010, twice 25.25, and 1060.5
    // in all.
    await db.insert('pur_acc_mas', { inv_id, inv_amt: number * 10.5, tot_cgst: number * 0.25, tot_sgst: number * 0.25 })
  }
  const portal = (endpoint: string, fields: object = {}) => ask(endpoint, { gstin, return_type: 'GSTR2B', ret_period, ...fields })
  expect(await portal('gstr2bDownload_desk')).toMatchObject({ success: false, message: 'Not connected to the GST portal.' })
  await portal('gstOtp_desk', { gst_username: 'lakshmi' })
  await portal('gstVerify_desk', { otp: cloud.outbox.at(-1)!.text })
  const now = today(new Date())
  expect(await portal('gstr2bDownload_desk', { ret_period: now.slice(5, 7) + now.slice(0, 4) })).toMatchObject({ hint: expect.stringMatching(/ on 14-/) })
  expect(await portal('gstr2bSaved_desk')).toMatchObject({ success: true, saved: null })

  const { data, saved } = await portal('gstr2bDownload_desk')
  expect((await portal('gstr2bSaved_desk', { with_data: true })).data).toEqual(data)
  const statement = reportedDocuments(data as Gstr2bJson)
  expect(saved.doc_count).toBe(statement.b2b.length + statement.notes.length)
  const inputs = await inputDocuments(db, { from, to: monthEnd(from) })
  // Sets drop the repeats, so this asks that each state of `matchStates` comes up at least once,
  // and no other.
  expect(new Set(matchBooks(statement.b2b, inputs, from.slice(0, 7)).map(({ status }) => status))).toEqual(new Set(Object.keys(matchStates)))
  const { blocked, notes, reverse } = statementTotals(statement)
  expect([blocked.count, notes.count, reverse.count]).toEqual([1, 1, 1])

  const form = emptyForm()
  expect(fillFromPortal(form, (await portal('gstr3bAutoLiab_desk')).data)).toBeGreaterThan(5)
  expect(form.boxes['isup_rev.txval']).toBe(2400)

  // A company that has uploaded the sales of three months as one gets one statement for them.
  const payload = { b2b: [{ inv: [{ idt: slashedDay(addMonths(from, -2)).replaceAll('/', '-') }] }] }
  await db.insert('gst_log', { gstin, return_type: 'GSTR1', ret_period, step: 'SAVE', ok: 1, detail: JSON.stringify({ payload }) })
  // The period is the same as before and only the log row is new, so the longer list is due to it.
  const ofQuarter = reportedDocuments((await portal('gstr2bDownload_desk')).data as Gstr2bJson)
  expect(ofQuarter.b2b.length).toBeGreaterThan(statement.b2b.length)
})
