import { expect, onTestFinished, test } from 'vitest'
import { orderAtTable } from '../../src/server/visits.ts'
import { practiceCloud } from '../cloud.ts'

/** Asks the restaurant's server as its first user. */
async function openRestaurant() {
  const cloud = await practiceCloud()
  onTestFinished(() => cloud.close())
  const db = cloud.books('NIVRA3')
  await db.update('user_mas', {}, { desk_auth_key: 'till' })
  const ask = async (endpoint: string, fields: object = {}) => {
    const login = { user_id: 1, desk_auth_key: 'till', secure_code: 'NIVRA3' }
    const response = await fetch(`${cloud.base}${endpoint}_desk`, { method: 'POST', body: JSON.stringify({ ...fields, ...login }) })
    return (await response.json()) as { success: boolean; message: string; status: number; data: never }
  }
  const floor = async () => {
    const { holds, unpaid, visits } = (await ask('loadDiningFloor')).data as Record<string, { table_id: number; party_no: number; new_items?: number }[]>
    return [holds, unpaid, visits].map(rows =>
      rows!.map(({ table_id, party_no, new_items }) => [table_id, party_no, ...(new_items === undefined ? [] : [new_items])]),
    )
  }
  return { cloud, db, ask, floor }
}

test('a bill that is paid later occupies its table until it is paid or deleted', async () => {
  const { db, ask, floor } = await openRestaurant()
  const bill_id = await db.insert('bill_mas', { cus_id: 1000, inv_num: 'A/1', inv_date: '2026-12-24', grand_tot_amt: 95 })
  const asked = { bill_id, inv_no: 'A/1', table_id: 4, party_no: 1, total: 95, item_count: 1 }
  await ask('posHoldUnpaid', asked)
  await ask('posHoldUnpaid', asked) // its answer got lost
  expect(await floor()).toEqual([[], [[4, 1]], []])
  const entry = { id: 1, tableId: 4, partyNo: 1, lines: [], kotNos: [] }
  expect(await ask('posHoldSave', { hold_key: 'late', entry, strict_table: 1 })).toMatchObject({ success: false, status: 409 })
  expect(await ask('removeDiningTable', { id: 4 })).toMatchObject({ success: false })
  await db.insert('acc_mas', { inv_id: bill_id, cus_id: 1000 })
  expect(await floor()).toEqual([[], [], []])
  expect(await ask('posHoldUnpaid', asked)).toMatchObject({ success: false, message: expect.stringContaining('paid') })
})

test('guests add to one sales order with their PIN; they can’t order while the bill is made, and the bill ends their PIN', async () => {
  const { db, ask, floor } = await openRestaurant()
  const { pin, party_no } = (await ask('openQrVisit', { table_id: 11, party_no: 2 })).data as { pin: string; party_no: number }
  expect([party_no, await floor()]).toEqual([2, [[], [], [[11, 2, 0]]]])
  const order = (qty: number, typed = pin) => db.transaction(db => orderAtTable(db, { table_id: 11, pin: typed }, [{ prod_id: 1, qty }]))
  await expect(order(1, '1')).rejects.toThrow('PIN')
  await order(2)
  const { id: visit_id, so_mas_id } = await order(1)
  const items = [{ prod_id: 1, qty: 3, price: 105, disc_percentage: 0 }] // 90, plus 10 in this hall, plus GST
  expect(await ask('readQrVisitOrder', { table_id: 11, visit_id })).toMatchObject({ data: { visit_id, pin, items } })
  expect(await ask('findQrVisitOfOrder', { so_mas_id })).toMatchObject({ data: { visit_id, table_id: 11, party_no: 2 } })
  expect(await ask('pauseQrVisit', { visit_id, pause: 1 })).toMatchObject({ data: { items } })
  await expect(order(1)).rejects.toThrow('bill')
  await ask('pauseQrVisit', { visit_id, pause: 0 })
  await order(1)
  await ask('closeQrVisit', { visit_id, bill_id: 5 })
  await expect(order(1)).rejects.toThrow('PIN')
  expect(await floor()).toEqual([[], [], []])
})

test('guests with an order at the counter can’t order by phone as well, for that would be on no bill', async () => {
  const { ask } = await openRestaurant()
  await ask('posHoldSave', { hold_key: 'one', entry: { id: 1, tableId: 11, partyNo: 2, lines: [], kotNos: [] } })
  const open = async (party_no: number) => (await ask('openQrVisit', { table_id: 11, party_no })).success
  expect([await open(2), await open(1)]).toEqual([false, true])
})

test('the kitchen’s ticket numbers continue above those that a counter has used without a connection', async () => {
  const { ask } = await openRestaurant()
  const next = async (above: number) => (await ask('posHoldKotNext', { date: '2026-12-24', above })).data
  expect([await next(0), await next(3), await next(1)]).toEqual([{ kotNo: 1 }, { kotNo: 4 }, { kotNo: 5 }])
})
