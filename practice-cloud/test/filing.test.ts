import { expect, test } from 'vitest'
import { buildReturn } from '../../src/gst/rules/return-json.ts'
import type { Request } from '../../src/server/answers.ts'
import { openTill } from './till.ts'

const gstin = '29ABCPL1234F1Z0'

test('the portal files a return once, as it was reviewed, and only for users who may file; the log also has what it refuses', async () => {
  const { cloud, ask } = await openTill()
  const period = { gstin, ret_period: '062026' }
  const otp = () => cloud.outbox.at(-1)!.text
  const why = async (endpoint: string, fields: object = {}, as = 1) => {
    const { success, code, message } = await ask(endpoint, { ...period, ...fields }, as)
    return success || code || message
  }
  const upload = async (pos: string): Promise<Request> => {
    const b2cs = { rows: [{ pos, rate: 18, taxableValue: 100 }], org: { org_gst: gstin } }
    const payload = buildReturn({ b2b: {}, b2cs, cdnr: {}, hsn: {}, hsnB2c: {}, docs: {}, fromDate: '2026-04-01', toDate: '2026-06-30' })
    const sent = await ask('gstr1Save_desk', { ...period, payload })
    for (const _time of ['in progress', 'processed']) await ask('gstStatus_desk', { ...period, ref_id: sent.reference_id, for_step: 'SAVE' })
    return (await ask('gstr1Summary_desk', period)).summary
  }
  const proceed = async () => {
    const { reference_id: ref_id } = await ask('gstr1Proceed_desk', { ...period, is_nil: false })
    for (const _time of ['in progress', 'processed']) await ask('gstStatus_desk', { ...period, ref_id, for_step: 'PROCEED' })
  }

  expect(await why('gstr1Proceed_desk')).toBe('AUTH4037')
  await ask('gstOtp_desk', { gstin, gst_username: 'lakshmi' })
  await ask('gstVerify_desk', { gstin, otp: otp() })
  expect(await why('gstr1Proceed_desk')).toBe('RET191133')

  const first = await upload('29')
  await proceed()
  const second = await upload('32')
  expect(second.sec_sum.find(({ sec_nm }: Request) => sec_nm === 'B2CS')).toMatchObject({ ttl_rec: 1, ttl_val: 100, ttl_igst: 18 })
  await ask('gstEvcOtp_desk', { ...period, pan: 'ABCPL1234F' })
  const filing = { sign_method: 'EVC', evc_otp: otp(), summary_chksum: second.chksum }
  expect(await why('gstr1File_desk', filing)).toBe('RET191140') // the summary is of an older upload
  await proceed()
  expect(await why('gstr1File_desk', filing, 3)).toContain('Only Super Admin')
  expect(await why('gstr1File_desk', { ...filing, summary_chksum: first.chksum })).toBe('RET191175')
  expect(await why('gstr1File_desk', { ...filing, evc_otp: '0' })).toBe('AUTH4033')
  expect([await why('gstr1File_desk', filing), await why('gstr1File_desk', filing)]).toEqual([true, 'RET191204'])

  const { history, filed } = await ask('gstSession_desk', period)
  expect(history.slice(0, 5).map(({ step, ok }: Request) => `${step} ${ok}`)).toEqual(['FILE 0', 'FILE 1', 'FILE 0', 'FILE 0', 'FILE 0'])
  expect([filed.ref_id, history[1].user_name]).toEqual([expect.stringMatching(/^AA2906/), 'Asha Rao'])
})
