import { expect, test } from 'vitest'
import type { LogRow, StepStatus } from '../operations.ts'
import { aged, connectionPill, logLines, resultOf, shownTime, statusOf } from '../rules/portal.ts'
import { errorRows, progressElsewhere, progressOf } from '../rules/progress.ts'

const by = { user_name: '', username: '', gstin: '', return_type: '', ret_period: '', detail: '' }
/** A log of these steps, given in the order in which they were done. */
const log = (...rows: [step: string, ref?: string, status?: string, message?: string][]): LogRow[] =>
  rows
    .map(([step, ref_id = '', status = '', message = ''], at) => ({
      ...by,
      id: at + 1,
      step,
      ok: 1,
      ref_id,
      status,
      message,
      created_at: '2026-12-10 09:04:00',
    }))
    .reverse()
const gstr1 = { after: 'PROCEED', needsNoReference: false } as const
const gstr3b = { after: 'OFFSET', needsNoReference: true } as const
const brief = ({ sent, hadSummary, isSigned }: ReturnType<typeof progressOf>) => [
  Object.entries(sent).map(([step, { ref, status }]) => `${step} ${ref} ${status?.code ?? '?'}`),
  hadSummary,
  isSigned,
]

test.each([
  [
    'goes on at the step where it was left',
    gstr1,
    false,
    [['SAVE', 'A'], ['STATUS_SAVE', 'A', 'IP'], ['STATUS_SAVE', 'A', 'p'], ['PROCEED', 'B'], ['SUMMARY'], ['EVC_OTP']],
    ['SAVE A P', 'PROCEED B ?'],
    true,
    true,
  ],
  [
    'repeats the steps that were done before the last upload',
    gstr1,
    false,
    [
      ['PROCEED', 'B'],
      ['SAVE', 'A'],
    ],
    ['SAVE A ?'],
    false,
    false,
  ],
  ['doesn’t go on from a Nil return', gstr1, false, [['PROCEED', 'B', '', 'Nil return'], ['EVC_OTP']], [], false, true],
  ['shows how a Nil return was filed', gstr1, false, [['PROCEED', 'B', '', 'Nil return'], ['EVC_OTP'], ['FILE']], ['PROCEED B ?'], false, true],
  [
    'doesn’t go on from a regular return when it is Nil',
    gstr1,
    true,
    [
      ['PROCEED', 'B'],
      ['STATUS_PROCEED', 'B', 'P'],
    ],
    [],
    false,
    false,
  ],
  ['doesn’t know the status of a GSTR-1 step without a reference', gstr1, false, [['SAVE'], ['PROCEED']], ['SAVE  ?', 'PROCEED  ?'], false, false],
  ['counts a GSTR-3B step without a reference as done', gstr3b, false, [['SAVE'], ['SUMMARY'], ['OFFSET']], ['SAVE  P', 'OFFSET  P'], true, false],
  ['wants a new OTP for a new set-off', gstr3b, false, [['SAVE'], ['OFFSET', 'O'], ['EVC_OTP'], ['OFFSET', 'N']], ['SAVE  P', 'OFFSET N ?'], false, false],
  ['doesn’t count a set-off without an upload', gstr3b, false, [['OFFSET', 'O']], [], false, false],
  ['signs a Nil GSTR-3B without a set-off', gstr3b, true, [['EVC_OTP']], [], false, true],
] as const)('a return that is opened again %s', (_case, way, isNil, rows, sent, hadSummary, isSigned) => {
  expect(brief(progressOf(log(...(rows as unknown as Parameters<typeof log>)), way, isNil))).toEqual([sent, hadSummary, isSigned])
})

test('steps done on another PC are taken over; a log that lacks the steps sent from here is out of date', () => {
  const after = (own: object, ...rows: Parameters<typeof log>) => progressElsewhere(log(...rows), { sent: own, isNil: false }, gstr1)
  const own = { SAVE: { ref: 'A' }, PROCEED: { ref: 'B' } }
  expect(after(own, ['SAVE', 'A'], ['PROCEED', 'B'], ['STATUS_PROCEED', 'B', 'P'], ['SUMMARY'])).toBeUndefined()
  expect(after(own, ['SAVE', 'A'], ['PROCEED', 'B'], ['SAVE', 'C'])?.sent).toEqual({ SAVE: { ref: 'C', status: undefined } })
  expect(after({ SAVE: { ref: 'A' } }, ['SAVE', 'old'], ['PROCEED', 'old'])).toBeUndefined()
  expect(after({}, ['SAVE', 'A'])?.sent.SAVE?.ref).toBe('A')
  expect(after({ PROCEED: { ref: 'B' } }, ['PROCEED', 'B', '', 'Nil return'])).toBeUndefined() // sent from here, whatever the log calls it
})

test('errors are found in the portal’s report with section, document and reason, however deep they are', () => {
  const report = {
    b2b: [{ ctin: '29A', inv: [{ inum: 'S1', error_cd: 'E1', error_msg: 'Cancelled' }, { itms: [{ error_cd: 'E2' }] }] }],
    error: { error_msg: 'All' },
  }
  expect(errorRows(report).map(row => Object.values(row))).toEqual([
    ['B2B', 'S1', 'Cancelled', 'E1'],
    ['B2B', '29A', '', 'E2'],
    ['ERROR', '', 'All', ''],
  ])
})

test('the log has the same results and words on the page and in its file', () => {
  const [filed, asked] = log(['STATUS_SAVE', 'A', 'xyz'], ['FILE', 'AA1', 'FILED', 'done'])
  expect([resultOf(filed!), resultOf(asked!)]).toEqual([
    { text: 'Success', look: 'good' },
    { text: 'XYZ', look: 'warn' },
  ])
  expect(logLines([{ ...filed!, user_name: ' ', username: 'asha' }, asked!], { FILE: 'GSTR-1 filed' }).slice(1)).toEqual([
    ['10-12-2026 09:04 AM', '', '', '', 'Upload status', 'Success', 'xyz', 'A', '', ''],
    ['10-12-2026 09:04 AM', '', '', '', 'GSTR-1 filed', 'Success', 'FILED', 'AA1', 'done', 'asha'],
  ])
  expect(['2026-12-10T18:30:00Z', '2026-12-11 00:00:00', 'soon'].map(shownTime)).toEqual(['11-12-2026 12:00 AM', '11-12-2026 12:00 AM', 'soon'])
})

test('a connection warns 20 minutes before its end, and shows as not connected afterwards', () => {
  expect([21, 20, 125].map(minutes_left => connectionPill({ active: true, minutes_left }).look)).toEqual(['good', 'warn', 'good'])
  expect(connectionPill(aged({ active: true, minutes_left: 1 })).text).toBe('Not connected')
})

test('a status that a server sends as a code alone is read like a whole one', () => {
  expect(statusOf({ code: 'p', label: '', done: false, ok: false })).toEqual({ code: 'P', label: 'Processed', done: true, ok: true })
  const refused: StepStatus = { code: 'PE', label: 'Processed with errors', done: true, ok: false, hint: 'Correct the invoice' }
  expect(statusOf(refused)).toEqual(refused)
  const other: StepStatus = { code: 'RJ', label: 'Rejected', done: true, ok: false }
  expect(statusOf(other)).toEqual(other)
  expect(statusOf(undefined)).toMatchObject({ done: false, ok: false })
})
