import { beforeEach, expect, test, vi } from 'vitest'
import { practicePassword } from '../../../practice-cloud/logins.ts'
import { openTill } from '../../../practice-cloud/test/till.ts'
import type { Host } from '../../core/host/host.ts'
import { storedLogin } from '../../organisation/rules/portal-login.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { openPortals } from '../host/portals.ts'
import { whyNotIrn } from '../rules/einvoice.ts'

const ewb = { ewbUsername: 'shree_api', ewbPassword: practicePassword }
const gst = { gstUsername: 'shree_api', gstPassword: practicePassword }
const way = { vehicle_no: 'KA09B1207', trans_type: 1, distance: 120 }
const why = { cancelRsnCode: '3', cancelRmrk: 'Wrong vehicle', ...ewb }

let said: ReturnType<typeof vi.spyOn>[]
beforeEach(() => {
  said = (['log', 'error'] as const).map(name => vi.spyOn(console, name).mockImplementation(() => {}))
})

async function openOffice({ onBoth = false } = {}) {
  const till = await openTill({ onBoth })
  const { db, cloud, must, host } = till
  const idOf = async (table: string, number: string) => (await db.query<{ id: number }>(`SELECT id FROM ${table} WHERE inv_num LIKE ?`, number))[0]!.id
  /** Sells 2 lamps to Kerala at 118 each, 18% GST included, less 11.80 on the line and 10 on the bill. Returns the id of the bill. */
  const sell = async () => {
    const [lamp] = await db.query<{ id: number }>("SELECT id FROM prod_mas WHERE prod_name LIKE 'Syska%'")
    const line = { prod_id: lamp!.id, batch_id: null, qty: 2, free_qty: 0, mrp: 0, price: 118, productDiscount: 11.8, taxPercent: 18, totalPrice: 190 }
    const totals = { discount: 10, discountReason: '', spec_note: '', subtotal: 190, cgst: 17.1, sgst: 17.1, grandTotal: 214 }
    const sent = {
      customerId: 1005,
      invDate: today(new Date()),
      created_usr: 1,
      salesType: 0,
      gst_price_mode: 1,
      totals,
      vehicle_no: 'KA09B1207',
      distance: '380',
    }
    const items = [{ ...line, p_tot_cgst: 17.1, p_tot_sgst: 17.1 }]
    return (await must('generateInvoice_desk', { data: { ...sent, trans_type: 1, vehicleType: 'R', transactionType: '1', items } })).data.invoiceId as number
  }
  return {
    ...till,
    idOf,
    sell,
    portals: openPortals({ cloud: host } as unknown as Host),
    sent: (endpoint: string) => cloud.log.filter(asked => asked.endpoint === endpoint).map(({ request }) => request),
  }
}

test('the figures sent to the portals for a purchase, a challan, a bill and a transfer add up to the paisa', async () => {
  const { db, must, idOf, sell, portals, sent } = await openOffice({ onBoth: true })
  const purId = await idOf('pur_order_mas', '4170')
  const dcId = await idOf('dup_mas', '%DC/%/3')
  await must('updatePurchaseVehicle_desk', { purId, ...way })
  await must('updateDCVehicle_desk', { dcId, ...way })
  await must('updateStockTransferVehicle_desk', { stkTransId: 1, ...way, ewb_sub_supply: 8, ewb_sub_desc: 'Samples' })
  const invoiceId = await sell()
  const made = [
    await portals.generate('transfer')({ stkTransId: 1, ...ewb } as never),
    await portals.generate('purchase')({ purId, ...ewb } as never),
    await portals.generate('challan')({ dcId, ...ewb } as never),
    await portals.generate('sale')({ invoiceId, ...ewb } as never),
    await portals.register({ invoiceId, ...gst }),
  ]
  expect(made).toMatchObject([
    ...Array(4).fill({ success: true, ewbNo: expect.stringMatching(/^\d{12}$/) }),
    { success: true, irn: expect.stringMatching(/^\w{64}$/) },
  ])

  const row = (taxableAmount: number, qtyUnit: string, rate: number, isBetween = false) =>
    isBetween ? { taxableAmount, qtyUnit, igstRate: rate, cgstRate: 0 } : { taxableAmount, qtyUnit, cgstRate: rate, sgstRate: rate, igstRate: 0 }
  expect(sent('einvoice/generatePurchaseEwaybill')[0]!.ewbPayload).toMatchObject({
    totalValue: 5140,
    igstValue: 519.08,
    otherValue: -0.08,
    totInvValue: 5659,
    itemList: [row(3124, 'NOS', 5, true), row(2016, 'BOX', 18, true)],
  })
  expect(sent('einvoice/generateDCEwaybill')[0]!.ewbPayload).toMatchObject({
    totalValue: 7152.22,
    cgstValue: 299.4,
    sgstValue: 299.4,
    otherValue: -0.02,
    totInvValue: 7751,
    itemList: [row(2989.74, 'BAG', 2.5), row(3445.68, 'BTL', 6), row(716.8, 'NOS', 2.5)],
  })
  expect(sent('einvoice/generateEwaybill')[0]!.ewbPayload).toMatchObject({
    supplyType: 'O',
    subSupplyType: '1',
    docType: 'INV',
    totalValue: 180,
    igstValue: 34.2,
    otherValue: -0.2,
    totInvValue: 214,
    itemList: [row(180, 'NOS', 18, true)],
  })
  const moved = sent('einvoice/generateStockTransferEwaybill')[0]!.ewbPayload
  const [stock] = await db.query<{ worth: number }>(
    `SELECT ROUND(SUM(worth), 2) AS worth FROM (
       SELECT ROUND(SUM(prod_qty * stock_amt), 2) AS worth FROM stk_transfer_det WHERE stk_trans_id = 1 GROUP BY prod_id) products`,
  )
  expect(moved).toMatchObject({ totalValue: stock!.worth, totInvValue: stock!.worth, igstValue: 0, fromAddr2: 'Shree Lakshmi Traders', toPincode: 570016 })
  expect(sent('einvoice/generate')[0]!.invoiceJson).toMatchObject({
    ItemList: [{ IsServc: 'N', UnitPrice: 100, TotAmt: 200, Discount: 10, AssAmt: 190, IgstAmt: 34.2, TotItemVal: 224.2 }],
    ValDtls: { AssVal: 190, Discount: 10, TotInvVal: 214 },
  })
})

test('a discount on a group of purchase lines lowers their prices before tax', async () => {
  const { db, must, idOf } = await openOffice()
  const id = await idOf('pur_order_mas', '4170')
  await db.update('pur_order_mas', { id }, { tot_amt: 5016, tot_cgst: 256.44, tot_sgst: 256.44, discount_amt: 124 })
  await db.update('pur_order_det', { bill_mas_id: id, tax_percent: 5 }, { groupDiscount: 124 })
  const { items } = (await must('getPurchaseEwayData_desk', { id })).data
  expect(items.map((line: Record<string, number>) => [line.tot_price, line.tot_cgst])).toEqual([
    [3000, 75],
    [2016, 181.44],
  ])
})

test('an e-way bill whose answer got lost counts as made, and two users who press at once make only one', async () => {
  const { cloud, db, sell, host, portals } = await openOffice()
  const invoiceId = await sell()
  const other = openPortals({ cloud: host } as unknown as Host)
  const make = (by = portals) => by.generate('sale')({ invoiceId, ...ewb } as never)

  cloud.misbehave('einvoice/generateEwaybill', 'drop', 1)
  expect(await make()).toMatchObject({ success: false, message: 'Network error' })
  cloud.misbehave('einvoice/generateEwaybill', 'lost', 1)
  const { ewbNo } = await make()
  expect([ewbNo, (await make()).ewbNo]).toEqual([expect.stringMatching(/^\d{12}$/), ewbNo])

  cloud.misbehave('einvoice/cancelEwaybill', 'lost', 1)
  expect(await portals.cancel('sale')({ invoiceId, ...why } as never)).toMatchObject({ success: true })
  expect(await db.query('SELECT ewb_no, ewb_pdf_url FROM bill_mas WHERE id = ?', invoiceId)).toEqual([{ ewb_no: '', ewb_pdf_url: '' }])

  await make()
  await db.update('bill_mas', { id: invoiceId }, { ewb_date: '2026-01-01 10:00:00' })
  expect((await portals.cancel('sale')({ invoiceId, ...why } as never)).message).toContain('(315)')
  await db.update('bill_mas', { id: invoiceId }, { ewb_no: '' })
  expect(await portals.cancel('sale')({ invoiceId, ...why, ewbPassword: 'wrong' } as never)).toMatchObject({ success: false })

  const pressed = await Promise.all([make(), make(), make(other)])
  expect(new Set(pressed.map(({ success, ewbNo }) => success && ewbNo)).size).toBe(1)
  const registered = await Promise.all([portals.register({ invoiceId, ...gst }), other.register({ invoiceId, ...gst })])
  expect(registered.map(({ irn }) => irn)).toEqual(Array(2).fill(expect.stringMatching(/^\w{64}$/)))
})

test('a refusal says what is wrong, and the portal login is in no log, trail or message', async () => {
  const { db, ask, must, sell, portals, sent } = await openOffice()
  const invoiceId = await sell()
  const secret = 'S3cret-of-the-portal'
  const refused = await portals.generate('sale')({ invoiceId, ewbUsername: 'who', ewbPassword: secret } as never)
  expect(refused.message).toContain('(108) • Check the login — ')
  expect(JSON.stringify([refused, ...said.flatMap(({ mock }) => mock.calls)])).not.toContain(secret)
  expect(JSON.stringify([await db.query('SELECT * FROM audit'), await db.query('SELECT * FROM version')])).not.toContain(secret)

  const [{ inv_num }] = (await db.query<{ inv_num: string }>('SELECT inv_num FROM bill_mas WHERE id = ?', invoiceId)) as [{ inv_num: string }]
  await db.update('bill_mas', { id: invoiceId }, { inv_num: 'MEENAKSHI/26-27/1' })
  const asked = ['einvoice/generate', 'einvoice/generateEwaybill'].map(endpoint => sent(endpoint).length)
  for (const make of [() => portals.register({ invoiceId, ...gst }), () => portals.generate('sale')({ invoiceId, ...ewb } as never)])
    await expect(make()).rejects.toThrow(/^MEENAKSHI\/26-27\/1 has more than 16 characters.*cancel this bill and make it anew/)
  expect(['einvoice/generate', 'einvoice/generateEwaybill'].map(endpoint => sent(endpoint).length)).toEqual(asked)
  await db.update('bill_mas', { id: invoiceId }, { inv_num })

  expect(await portals.register({ invoiceId, gstUsername: 'shree_api', gstPassword: storedLogin })).toMatchObject({ success: false })
  await must('saveGstPortalCreds_desk', { org_id: 1, ewb: { username: 'shree_api', password: practicePassword }, einv: { same_as_ewb: true } })
  const { data: logins } = await must('getGstPortalCreds_desk')
  expect(logins).toEqual([{ org_id: 1, ewb: { saved: true, username: 'shree_api' }, einv: { saved: true, username: 'shree_api' } }])
  expect((await ask('saveGstPortalCreds_desk', { org_id: 1, ewb: { clear: true } }, 2)).status).toBe(403)

  await db.update('prod_mas', {}, { hsn_code: '12' })
  const wrong = await portals.register({ invoiceId, gstUsername: 'shree_api', gstPassword: storedLogin })
  expect(wrong.message).toBe('Invalid HSN code(s) (2176) • Check product HSN codes — Syska LED Bulb 9 W: HSN 12')
  expect(sent('einvoice/generate').at(-1)).toMatchObject({ gstPassword: storedLogin })
  expect(JSON.stringify([await db.query('SELECT * FROM audit'), await db.query('SELECT * FROM version')])).not.toContain(practicePassword)
})

test('a number that cannot be an IRN is not saved with a bill', async () => {
  const { host, sell, db } = await openOffice()
  const invoiceId = await sell()
  for (const irn of ['', 'a'.repeat(63), 'g'.repeat(64)])
    expect(await host.userApi('saveEinvoiceDetails', { invoiceId, irn, ack_no: '1' })).toMatchObject({ success: false, message: whyNotIrn(irn) })
  expect(await db.find('bill_mas', { id: invoiceId })).toMatchObject([{ irn: '', ack_no: '' }])
})
