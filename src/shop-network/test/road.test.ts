import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { practiceCloud } from '../../../practice-cloud/cloud.ts'
import { billingWork } from '../../billing/host/work.ts'
import { aPayment, aSale } from '../../billing/test/a-sale.ts'
import { openCloud } from '../../core/host/cloud.ts'
import { openSession } from '../../core/host/session.ts'
import { recordedDesktop } from '../../shell/desktop/recorded.ts'
import { answering, choosing } from '../../test/answering.ts'
import { openUnfinished } from '../../toolkit/host/unfinished.ts'
import { originTable } from '../../trade/host/origins.ts'
import { vouchersWork } from '../../vouchers/host/work.ts'
import { tea } from '../../vouchers/test/tea.ts'
import { openConfig } from '../host/config.ts'
import { pair } from '../host/link.ts'
import { openStanding } from '../host/standing.ts'
import { aShopServer } from './a-shop-server.ts'
import { silentAt } from './relay.ts'

/** A counter that works through its Shop Server, and the cloud behind both. */
async function aCounter(...says: string[]) {
  const shop = await aShopServer()
  const cloud = await practiceCloud()
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const session = openSession(folder)
  onTestFinished(async () => {
    standing.close()
    session.close()
    await cloud.close()
    rmSync(folder, { recursive: true, force: true })
  })
  for (const { books } of [shop.books, cloud]) await books().update('user_mas', { id: 1 }, { desk_auth_key: 'key' })
  session.setSecureCode('NIVRA1')
  session.login({ user_id: 1, user_type: 1, desk_auth_key: 'key' })
  const tell = () => {}
  const config = openConfig({ folder, desktop: recordedDesktop(folder) }, shop.shopPlace)
  const standing = openStanding({ session, tell }, cloud.base, config)
  const through = openCloud(cloud.base, session, standing.ways)
  standing.begin(undefined)
  standing.know(null) // the company had none yet
  expect(await pair(config, '127.0.0.1', shop.pairing.pairCode().code, 'NIVRA1')).toMatchObject({ success: true })
  await standing.look()

  const unfinished = openUnfinished({ folder, cloud: through, session, tell })
  const work = vouchersWork(unfinished)
  const page = { tell }
  const enter = () => work.saveVoucher({ kind: 'expense', voucher: { ...tea, exp_amt: 120, in_cash: 120 }, party: 'Tea', draft: 'tea' }, page)
  const save = () => answering(unfinished, choosing(...says), enter).catch(({ message }) => ({ success: false, message }))
  const made = async () =>
    Promise.all([shop.books, cloud].map(async ({ books }) => (await books().query("SELECT id FROM exp_mas WHERE exp_descr = 'Tea' AND exp_amt = 120")).length))
  return { shop, cloud, config, standing, through, unfinished, save, made }
}

test('requests of the shop’s own company go to the Shop Server, all others to the cloud', async () => {
  const { shop, cloud, config, through, standing } = await aCounter()
  await through.userApi('getSettings')
  await through.commonApi('validateSecureCode', { secure_code: 'NIVRA2' })
  await through.commonApi('support_me', { support_token: 'x', secure_code: 'NIVRA1' }, 1000, { isDirect: true })
  expect([shop.asked, shop.refused]).toEqual([['getSettings'], []])
  expect(cloud.log.map(({ endpoint }) => endpoint)).toEqual(['validateSecureCode', 'support_me'])
  shop.pairing.removeDevice(shop.pairing.devices()[0]!.id)
  expect(await through.userApi('getSettings')).toMatchObject({ success: true })
  expect([cloud.log.at(-1)?.endpoint, standing.now()]).toMatchObject(['getSettings', { error: 'not paired' }])
  await standing.look()
  standing.useCloud(Date.now() + 1000)
  await through.userApi('getStates_desk')
  expect(cloud.log.at(-1)?.endpoint).toBe('getStates_desk')
  config.become(config.role()) // as when the PC is connected anew
  expect(standing.now()).toMatchObject({ usingCloud: false })
})

test('a save whose answer from the Shop Server got lost is never repeated at the cloud', async () => {
  const { shop, save, made, standing } = await aCounter()
  shop.books.misbehave('addExpenseFull_desk', 'lost', 1)
  expect(await save()).toMatchObject({ success: false })
  await shop.stop()
  await standing.look()
  expect(await save()).toMatchObject({ success: false })
  expect(await made()).toEqual([1, 0])
  await shop.start()
  await standing.look()
  expect(await save()).toMatchObject({ success: true })
  expect(await made()).toEqual([1, 0])
})

test('a save that can’t begin at the Shop Server is made whole at the cloud; the Shop Server is soon found again', async () => {
  const { shop, save, made, standing } = await aCounter()
  await shop.stop() // and no check has told yet
  expect(await save()).toMatchObject({ success: true })
  expect([await made(), standing.now()]).toMatchObject([[0, 1], { reachable: false }])
  await shop.start()
  await expect.poll(() => standing.now()).toMatchObject({ reachable: true })
})

test('a Shop Server that was switched off at the plug is waited for once, and not long', async () => {
  const { shop, through, standing } = await aCounter()
  await shop.stop()
  onTestFinished(await silentAt(shop.config.ports.api))
  const took = async () => {
    const from = performance.now()
    expect(await through.userApi('getSettings')).toMatchObject({ success: true })
    return performance.now() - from
  }
  const times = [await took(), await took()]
  expect(times[0]).toBeGreaterThan(1900)
  expect([times[0]! < 2500, times[1]! < 500, standing.now()]).toMatchObject([true, true, { reachable: false }])
})

test.each([
  ['there', { success: false }, [1, 0]],
  ['again', { success: true }, [1, 1]],
])('when the Shop Server no longer exists, the user decides about its unfinished save: %s', async (way, reply, expected) => {
  const { shop, save, made, config } = await aCounter(way)
  shop.books.misbehave('addExpenseFull_desk', 'lost', 1)
  expect(await save()).toMatchObject({ success: false })
  await shop.stop()
  config.become({ mode: 'standalone' })
  expect(await save()).toMatchObject(reply)
  expect(await made()).toEqual(expected)
})

test('a bill that only a lost Shop Server has is entered again, although another one has got its number in the cloud', async () => {
  const { shop, cloud, config, unfinished } = await aCounter()
  const sales = billingWork(unfinished, originTable())
  const [one, other] = [{ tell() {} }, { tell() {} }] as never[] as [never, never]
  const sell = async (party: number, page: never) => {
    const sale = aSale(party, [[8, 2, 28.8]])
    const saved = await sales.saveSale({ ...sale, draft: String(party) }, page)
    if (!saved.success) throw new Error(saved.message)
    const payment = { ...aPayment(sale.bill, {}), invoiceId: saved.invoiceId, number: '' }
    return { id: saved.invoiceId, pay: () => answering(unfinished, choosing('again'), () => sales.saveSalePayment(payment, page)) }
  }
  const first = await sell(1001, one)
  await shop.stop()
  config.become({ mode: 'standalone' })
  const second = await sell(1004, other)
  expect(second.id).toBe(first.id)
  expect(await second.pay()).toMatchObject({ success: true })
  await expect(first.pay()).rejects.toThrow('The cloud doesn’t have this bill')
  unfinished.leave(one)
  const [left] = unfinished.list()
  expect(await unfinished.complete(left!.name)).toMatchObject({ opens: { edit: first.id + 1, pay: 1 } })
  const bills = await cloud.books().query('SELECT cus_id FROM bill_mas ORDER BY id DESC LIMIT 2')
  expect(bills).toEqual([{ cus_id: 1001 }, { cus_id: 1004 }])
})
