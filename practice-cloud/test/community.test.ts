import { expect, onTestFinished, test } from 'vitest'
import type { Request } from '../../src/server/answers.ts'
import { practiceCloud } from '../cloud.ts'

async function openExchange() {
  const cloud = await practiceCloud()
  onTestFinished(() => cloud.close())
  /** Asks as a user of one of the companies. */
  const at = async (secure_code: string) => {
    const db = cloud.books(secure_code)
    await db.update('user_mas', { id: 1 }, { desk_auth_key: 'key' })
    const ask = async (endpoint: string, fields: object = {}): Promise<Request> =>
      (
        await fetch(`${cloud.base}community${endpoint}_desk`, {
          method: 'POST',
          body: JSON.stringify({ ...fields, user_id: 1, desk_auth_key: 'key', secure_code }),
        })
      ).json() as Promise<Request>
    return { db, ask, party: async (code: string) => (await db.find('cus_mas', { community_code: code }))[0]?.id }
  }
  return { seller: await at('NIVRA1'), buyer: await at('NIVRA2'), hotel: await at('NIVRA3') }
}
const bill = (cus_id: unknown, grand_total: number) => ({
  cus_id,
  direction: 'sales_to_purchase',
  source_ref: 7,
  source_inv_no: 'SLT/7',
  doc_type: 'invoice',
  txn_date: '2026-05-10',
  grand_total,
  payload: { items: [{ name: 'Rice', qty: 1, rate: grand_total, amount: grand_total, tax_percent: 0 }], totals: null, note: '' },
})

test('a bill reaches the partner; a correction replaces it while it waits, and is an update once it is accepted; a deleted entry no longer counts as booked', async () => {
  const { seller, buyer, hotel } = await openExchange()
  const cus_id = await seller.party('NIVRA2')
  const push = async (total: number) => (await seller.ask('Push', bill(cus_id, total))).data.pushed
  const pay = async (credit: number) =>
    (await seller.ask('TxnSetPayment', { cus_id, direction: 'sales_to_purchase', source_ref: 7, cash: 0, bank: 0, credit })).data.updated
  expect([await pay(100), await push(100), await push(120), await pay(120)]).toEqual([false, true, true, true])
  const { data: waiting } = await buyer.ask('Inbox')
  expect(waiting).toMatchObject([{ source_inv_no: 'SLT/7', grand_total: 120, party_name: 'Shree Lakshmi Traders' }])
  const [{ id: txn_id }] = waiting
  const detail = async () => (await buyer.ask('TxnDetail', { txn_id })).data

  expect(await hotel.ask('TxnDetail', { txn_id })).toMatchObject({ success: false })
  expect(await seller.ask('RespondTxn', { txn_id, action: 'accept' })).toMatchObject({ success: false })
  expect(await buyer.ask('RespondTxn', { txn_id, action: 'accept' })).toMatchObject({ success: true, data: { payload: { payment: { credit: 120 } } } })
  expect(await push(150)).toBe(true)
  const target_ref = await buyer.db.insert('pur_order_mas', { inv_num: 'SLT/7' })
  expect(await buyer.ask('TxnSetTargetRef', { txn_id, target_ref, update_at: null })).toMatchObject({ success: true })
  const changed = await detail()
  expect(changed).toMatchObject({ grand_total: 120, has_update: true, update_grand_total: 150, target_ref })
  await pay(150)
  expect((await detail()).update_payload.payment).toEqual({ cash: 0, bank: 0, credit: 150 })

  await push(160)
  await buyer.ask('TxnSetTargetRef', { txn_id, target_ref, update_at: changed.update_at })
  const newer = await detail()
  expect(newer).toMatchObject({ has_update: true, update_grand_total: 160 })
  await buyer.ask('TxnSetTargetRef', { txn_id, target_ref, update_at: newer.update_at })
  expect(await detail()).toMatchObject({ has_update: false, grand_total: 160 })
  expect((await buyer.ask('Inbox')).update_count).toBe(0)

  await buyer.db.update('pur_order_mas', { id: target_ref }, { del_flag: 1 }) // then the bill can be entered again
  expect([(await detail()).target_ref, (await buyer.ask('Inbox')).recent[0].target_ref]).toEqual([null, null])
})

test('companies become partners when both agree; without that, or with Community off, nothing is shared', async () => {
  const { seller, hotel } = await openExchange()
  const found = async () => (await seller.ask('Directory', { search: 'gokula' })).data.length
  expect([await found(), (await hotel.ask('Directory', { search: '' })).success]).toEqual([0, false])
  await hotel.ask('SetOptIn', { opt_in: 1 })
  expect(await found()).toBe(1)
  await seller.ask('Request', { to_code: 'NIVRA3' })
  expect(await seller.ask('Request', { to_code: 'NIVRA3' })).toMatchObject({ success: false })

  const { incoming } = (await hotel.ask('Partners')).data
  const { outgoing } = (await seller.ask('Partners')).data
  expect([incoming[0].name, outgoing[0].name, await found()]).toEqual(['Shree Lakshmi Traders', 'Sri Gokula Residency', 0])
  const answer = { partner_id: incoming[0].id, action: 'accept' }
  expect(await seller.ask('Respond', answer)).toMatchObject({ success: false })
  await hotel.ask('Respond', answer)
  expect([await hotel.party('NIVRA1'), await seller.party('NIVRA3')]).toEqual([expect.any(Number), undefined])

  const cus_id = (await seller.db.find('cus_mas', { cus_name: 'Hotel Sagar Residency' }))[0]!.id
  const pushed = async () => (await seller.ask('Push', bill(cus_id, 50))).data.pushed
  expect(await pushed()).toBe(false)
  await seller.ask('LinkCustomer', { cus_id, community_code: 'NIVRA3' })
  expect(await pushed()).toBe(true)
  await hotel.ask('SetOptIn', { opt_in: 0 })
  expect(await pushed()).toBe(false)
  await hotel.ask('SetOptIn', { opt_in: 1 })
  await hotel.ask('Revoke', { partner_id: incoming[0].id })
  expect([await pushed(), (await hotel.ask('Inbox')).data.length]).toEqual([false, 1])
})
