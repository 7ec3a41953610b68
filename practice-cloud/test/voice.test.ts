import { expect, onTestFinished, test } from 'vitest'
import { practiceCloud } from '../cloud.ts'
import { voiceUsage } from '../voice-usage.ts'

test('the support team sees one invoice for all reports about a bill, and apart from it what became no bill', async () => {
  const cloud = await practiceCloud()
  onTestFinished(cloud.close)
  const db = cloud.books()
  await db.remove('voice_usage', {})
  await db.update('user_mas', { id: 1 }, { desk_auth_key: 'key' })
  const login = { secure_code: 'NIVRA1', user_id: 1, user_type: 1, desk_auth_key: 'key' }
  for (const report of [
    { sentences: 2, input_tokens: 320, cached_tokens: 800, output_tokens: 58, cost_usd: 0.00062, bill_id: 11, invoice_no: 'SLT/11' },
    { sentences: 1, input_tokens: 20, cost_usd: 0.00005, estimated: 1, bill_id: 11, invoice_no: 'SLT/11' },
    { sentences: 4, input_tokens: 10, cost_usd: 0.00001 },
  ])
    expect(await (await fetch(`${cloud.base}voiceUsageAdd_desk`, { method: 'POST', body: JSON.stringify({ ...login, ...report }) })).json()).toMatchObject({
      success: true,
    })
  const { rows } = await voiceUsage([{ secure_code: 'NIVRA1', org_name: 'Shop', db }], { view: 'client' })
  expect(rows).toEqual([
    {
      secure_code: 'NIVRA1',
      org_name: 'Shop',
      invoices: 1,
      tokens: 1208,
      sentences: 7,
      estimated: 1,
      cost_usd: expect.closeTo(0.00068, 7),
      other_cost_usd: expect.closeTo(0.00001, 7),
    },
  ])
})
