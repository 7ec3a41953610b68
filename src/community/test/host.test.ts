import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openTill } from '../../../practice-cloud/test/till.ts'
import { billing } from '../../billing/operations.ts'
import { dispatcher } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { SaveRecord } from '../../toolkit/host/unfinished.ts'
import { type Operation, Refusal } from '../../toolkit/rules/operations.ts'
import { packed } from '../../toolkit/rules/travel.ts'
import { originTable } from '../../trade/host/origins.ts'
import { openBillSharing } from '../host/exchange.ts'
import { community } from '../operations.ts'

async function openCounter() {
  const { cloud, db, host, ask, sell } = await openTill()
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const origins = originTable()
  const session = { onChange: () => {} }
  const around = { folder, session, cloud: { ...host, asNow: () => host } } as unknown as Host
  const asked = () => cloud.log.flatMap(({ endpoint }) => (/^communityTxnSet|^communityPush/.test(endpoint) ? endpoint : []))
  const [party] = await db.find('cus_mas', { community_code: 'NIVRA2' })
  const source = { cus_id: party!.id, direction: 'sales_to_purchase' as const, source_ref: 7 }
  const bill = { ...source, source_inv_no: 'SLT/7', doc_type: 'invoice', txn_date: null, grand_total: 100, payload: {} }
  return { cloud, host, ask, sell, origins, asked, source, bill, open: () => openBillSharing(around, origins).work }
}

test('a payment never overtakes its bill; with Community off nothing is sent, and no user sees a failure', async () => {
  const { cloud, host, bill, source, asked, open } = await openCounter()
  const heard: string[] = []
  host.addStep(endpoint => void heard.push(endpoint))
  const exchange = open()
  const split = { ...source, cash: 100, bank: 0, credit: 0 }
  cloud.misbehave('communityPush_desk', 'far', 1)
  expect(await Promise.all([exchange.communityPush(bill), exchange.communityTxnSetPayment(split)])).toEqual([{ pushed: true }, { updated: true }])
  expect(await exchange.communityPush({ ...bill, cus_id: 0 })).toEqual({ pushed: false })
  for (const fault of ['drop', 'locked'] as const) {
    cloud.misbehave('communityPush_desk', fault, 1)
    await expect(exchange.communityPush(bill)).rejects.toThrow(Refusal)
  }
  expect(heard).toEqual([]) // a locked year, for one, would be told to the user

  await exchange.communitySetOptIn(0)
  const before = asked().length
  expect([await exchange.communityPush(bill), asked().length]).toEqual([{ pushed: false }, before])
})

test('the host tells the server that a partner’s bill is booked until it gets an answer, also after a new start, so that nobody books it again', async () => {
  const { cloud, host, ask, origins, open } = await openCounter()
  open()
  const [{ id: txn_id }] = (await ask('communityInbox_desk')).data
  await ask('communityRespondTxn_desk', { txn_id, action: 'accept' })
  const origin = { sharedBill: { txn_id, update_at: null } }
  const whyNot = () => origins.whyNot(host, {} as SaveRecord<never>, origin)
  expect(await whyNot()).toBeUndefined()
  cloud.misbehave('communityTxnSetTargetRef_desk', 'drop', 1)
  expect(await origins.close(host, 1, origin)).toEqual([])
  await expect.poll(() => cloud.log.at(-1)!.endpoint).toBe('communityTxnSetTargetRef_desk')
  const { recent } = await open().communityInbox()
  expect(recent.find(({ id }) => id === txn_id)).toMatchObject({ target_ref: 1 })
  expect(await whyNot()).toBe('This invoice of your partner is booked already.')
})

test('an entry that is tied to a changed bill without naming a version has the latest one', async () => {
  const { ask } = await openCounter()
  const { updates } = await ask('communityInbox_desk')
  const read = async () => (await ask('communityTxnDetail_desk', { txn_id: updates[0].id })).data
  const { update_payload: payload, update_grand_total: grand_total } = await read()
  await ask('communityTxnSetTargetRef_desk', { txn_id: updates[0].id, target_ref: 1 })
  expect(await read()).toMatchObject({ payload, grand_total, has_update: false })
})

test('a cancelled bill is gone at once, and its partner hears of it when he can, also after a new start; bills that he rejected or still has stay as they are', async () => {
  const { cloud, host, sell, source, bill, open } = await openCounter()
  const { ask } = await openTill({ company: 'NIVRA2', near: { cloud, base: cloud.base, headers: {} } })
  const work = open()
  const kept = await sell({ party: source.cus_id, lines: [[8, 1, 100, 0]] })
  await work.communityPush({ ...bill, source_ref: kept.id, source_inv_no: kept.number })
  await work.communityTxnSetPayment({ ...source, source_ref: kept.id, cash: 100, bank: 0, credit: 0 })
  cloud.misbehave('communityOutbox_desk', 'silent')
  cloud.misbehave('markInvoiceDeleted_desk', 'refuse', 1)
  await expect(work.markInvoiceDeleted({ invoiceId: kept.id, was: await host.must(billing.getInvoiceById, { invoiceId: kept.id }) })).rejects.toThrow()
  const numbers: string[] = []
  for (const action of ['accept', 'reject']) {
    const { id: invoiceId, number } = await sell({ party: source.cus_id, lines: [[8, 1, 100, 0]] })
    await work.communityPush({ ...bill, source_ref: invoiceId, source_inv_no: number })
    const txn = (await ask('communityInbox_desk')).data.find(({ source_inv_no }: { source_inv_no: string }) => source_inv_no === number)
    await ask('communityRespondTxn_desk', { txn_id: txn.id, action })
    await work.markInvoiceDeleted({ invoiceId, was: await host.must(billing.getInvoiceById, { invoiceId }) })
    expect(await host.must(billing.getInvoiceById, { invoiceId })).toBeNull()
    numbers.push(number)
  }
  cloud.behave()
  // Bills that are sent meanwhile take all the room of the list.
  for (let sent = 0; sent < 200; sent++) await host.must(community.communityPush, { ...bill, source_ref: 10_000 + sent, source_inv_no: `NEW/${sent}` })
  await open().communityInbox()
  const status = async () => {
    const { recent, updates } = await ask('communityInbox_desk')
    return numbers.map(number => {
      const { id, status } = recent.find(({ source_inv_no }: { source_inv_no: string }) => source_inv_no === number)
      return [status, updates.some((update: { id: number }) => update.id === id)]
    })
  }
  await expect.poll(status).toEqual([
    ['accepted', true],
    ['rejected', false],
  ])
  const { id: txn_id } = (await ask('communityInbox_desk')).data.find(({ source_inv_no }: { source_inv_no: string }) => source_inv_no === kept.number)
  expect((await ask('communityTxnDetail_desk', { txn_id })).data.payload.payment.cash).toBe(100)
})

test('add-ons read in each reply that nobody is logged in, and its status', async () => {
  const forward = () => Promise.reject(new Refusal('Not logged in', { status: 401 }))
  const { ask } = dispatcher(community, {}, { forward, commonApi: forward }, { call: forward })
  for (const [name, { inReply }] of Object.entries<Operation>(community)) {
    const { answer } = JSON.parse(packed({ ...(await ask(name, undefined, { tell: () => {} })), inReply }))
    expect(answer, name).toMatchObject({ status: 401, success: false, message: 'Not logged in' })
  }
})
