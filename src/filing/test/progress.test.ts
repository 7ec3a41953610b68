import { expect, test } from 'vitest'
import type { LogRow } from '../operations.ts'
import { aged, connectionPill, logLines, resultOf, shownTime } from '../rules/portal.ts'
import { errorRows, overtaken, progressOf } from '../rules/progress.ts'

const by = { user_name: '', username: '', gstin: '', return_type: '', ret_period: '', detail: '' }
/** Written in the order in which it was done. */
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
const gstr1 = { after: 'PROCEED', settles: false } as const
const gstr3b = { after: 'OFFSET', settles: true } as const
const brief = ({ sent, hadSummary, isSigned }: ReturnType<typeof progressOf>) => [
  Object.entries(sent).map(([step, { ref, status }]) => `${step} ${ref} ${status?.code ?? '?'}`),
  hadSummary,
  isSigned,
]

test.each([
  [
    'goes on where it stood',
    gstr1,
    false,
    [['SAVE', 'A'], ['STATUS_SAVE', 'A', 'IP'], ['STATUS_SAVE', 'A', 'p'], ['PROCEED', 'B'], ['SUMMARY'], ['EVC_OTP']],
    ['SAVE A P', 'PROCEED B ?'],
    true,
    true,
  ],
  [
    'forgets what was prepared before the last upload',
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
  [
    'nor the other way round',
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
  ['doesn’t know of what has no reference', gstr1, false, [['SAVE'], ['PROCEED']], ['SAVE  ?', 'PROCEED  ?'], false, false],
  ['takes it as done for GSTR-3B', gstr3b, false, [['SAVE'], ['SUMMARY'], ['OFFSET']], ['SAVE  P', 'OFFSET  P'], true, false],
  ['wants a new OTP for a new set-off', gstr3b, false, [['SAVE'], ['OFFSET', 'O'], ['EVC_OTP'], ['OFFSET', 'N']], ['SAVE  P', 'OFFSET N ?'], false, false],
  ['signs a Nil return without one', gstr3b, true, [['EVC_OTP']], [], false, true],
] as const)('a return that is opened again %s', (_case, way, isNil, rows, sent, hadSummary, isSigned) => {
  expect(brief(progressOf(log(...(rows as unknown as Parameters<typeof log>)), way, isNil))).toEqual([sent, hadSummary, isSigned])
})

test('what another PC has done since counts, and a log that is older than what was sent doesn’t', () => {
  const after = (own: object, ...rows: Parameters<typeof log>) => overtaken(log(...rows), { sent: own, isNil: false }, gstr1)
  const own = { SAVE: { ref: 'A' }, PROCEED: { ref: 'B' } }
  expect(after(own, ['SAVE', 'A'], ['PROCEED', 'B'], ['STATUS_PROCEED', 'B', 'P'], ['SUMMARY'])).toBeUndefined()
  expect(after(own, ['SAVE', 'A'], ['PROCEED', 'B'], ['SAVE', 'C'])?.sent).toEqual({ SAVE: { ref: 'C', status: undefined } })
  expect(after({ SAVE: { ref: 'A' } }, ['SAVE', 'old'], ['PROCEED', 'old'])).toBeUndefined()
  expect(after({}, ['SAVE', 'A'])?.sent.SAVE?.ref).toBe('A')
})

test('a report of refusals names section, document and reason, however deep they lie', () => {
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

test('the log reads the same on the page and in its file', () => {
  const [filed, asked] = log(['STATUS_SAVE', 'A', 'xyz'], ['FILE', 'AA1', 'FILED', 'done'])
  expect([resultOf(filed!), resultOf(asked!)]).toEqual([
    { text: 'Success', look: 'good' },
    { text: 'XYZ', look: 'warn' },
  ])
  expect(logLines([{ ...filed!, user_name: ' ', username: 'asha' }, asked!], { FILE: 'GSTR-1 filed' }).slice(1)).toEqual([
    ['10-12-2026 02:34 PM', '', '', '', 'Upload status', 'Success', 'xyz', 'A', '', ''],
    ['10-12-2026 02:34 PM', '', '', '', 'GSTR-1 filed', 'Success', 'FILED', 'AA1', 'done', 'asha'],
  ])
  expect([shownTime('2026-12-10T18:30:00Z'), shownTime('soon')]).toEqual(['11-12-2026 12:00 AM', 'soon'])
})

test('a connection tells when it is about to end, and ends', () => {
  expect([21, 20, 125].map(minutes_left => connectionPill({ active: true, minutes_left }).look)).toEqual(['good', 'warn', 'good'])
  expect(connectionPill(aged({ active: true, minutes_left: 1 })).text).toBe('Not connected')
})
