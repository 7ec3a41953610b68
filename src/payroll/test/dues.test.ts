import type { KeyInput } from 'puppeteer-core'
import { expect, test, vi } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openTill } from '../../../practice-cloud/test/till.ts'
import { heads } from '../../books/heads.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { otherCloud } from '../../test/system.ts'
import { today } from '../../toolkit/rules/calendar.ts'

// Reads replies that only Nivra's own server sends.
test.skipIf(otherCloud)('a due is what wages have not kept back; a due of GST clears the taxes that it names', async () => {
  const { db, ask, must, balances } = await openTill({ onBoth: true })
  const amounts = { gross: 10_000, pf: 1_200, esi: 0, rfd: 0, lwf: 0, pf2: 0, net: 8_800 }
  const moves = { 33: 17_600, 34: 2_400, 25: 20_000 }
  await must('savePayroll', { date: '2026-12-20', rows: [1, 2].map(emp_id => ({ emp_id, ...amounts })) })
  for (const [per_id, delta] of Object.entries(moves)) await must('changePerMasAmount_desk', { data: { per_id, delta, date_d: '2026-12-20' } })
  const start = await balances()
  const moved = async () => {
    const now = await balances()
    return Object.fromEntries([19, 20, 21, 22, 23, 24, 25, 34, 50].map(head => [head, Math.round(((now[head] ?? 0) - (start[head] ?? 0)) * 100) / 100]))
  }
  const natures = async (statutory_id: string) => (await must('getNatureSupplies', { statutory_id })).data.map(({ id }: { id: number }) => id)
  const none = { igst: '', cgst: '', sgst: '', other_amt: '' }

  const [own, employer] = await natures('3')
  const pf = {
    date: '2026-12-21',
    statutory_id: '3',
    net: '2400.00',
    subData: [
      { ...none, nature_id: own, other_amt: '1200' },
      { ...none, nature_id: employer, other_amt: '1200' },
    ],
  }
  await must('saveStatutory', pf) // the company's own part is a cost, however much wages have kept back
  expect(await moved()).toMatchObject({ 25: 1_200, 34: 1_200 })

  const [outward, reverse, , imports, credit] = await natures('1')
  const gst = {
    date: '2026-12-21',
    statutory_id: '1',
    subData: [
      { nature_id: outward, igst: 100, cgst: 50, sgst: 50 },
      { nature_id: imports, igst: '120' },
    ],
  }
  expect(await ask('saveStatutory', { ...gst, net: '79.00' })).toMatchObject({ success: false })
  await must('saveStatutory', { ...gst, net: '80.00' })
  expect(await moved()).toMatchObject({ 24: -100, 22: -50, 23: -50, 21: -120, 50: 80 })
  // Reverse charge is paid in place of the supplier. It becomes credit, which is used at once.
  const taxes = (nature_id: number, half: number) => ({ nature_id, cgst: half, sgst: half })
  await must('saveStatutory', { ...gst, subData: [taxes(outward, 250), taxes(reverse, 80), taxes(credit, 80)], net: '500.00' })
  expect(await moved()).toMatchObject({ 24: 0, 22: -250, 23: -250, 19: 0, 20: 0, 21: 0, 50: 500 })
  await must('saveStatutory', { ...gst, subData: gst.subData.slice(1), net: '-120.00' }) // stored, but nothing is to be paid
  expect(await moved()).toMatchObject({ 24: 0, 21: 0, 50: 0 })
  // The credit pays all of it, also when an earlier Nivra stored the due without moving the accounts.
  await db.update('payable_mas', { pay_date: gst.date, statutory_id: 1 }, { amount: 0 })
  expect(await moved()).toMatchObject({ 22: 0, 23: 0, 19: 0, 20: 0 })
  await must('saveStatutory', { ...gst, subData: [taxes(outward, 100), taxes(credit, 100)], net: '0.00' })
  expect(await moved()).toMatchObject({ 22: -100, 23: -100, 19: -100, 20: -100, 50: 0 })

  const { data: open } = await must('getStatutoryPayables', { fd: '2026-12-21', td: '2026-12-21' })
  expect(open).toMatchObject([{ name: 'Provident Fund', amount: 2_400 }])
  await must('savePayablePayment', { exp_id: open[0].id, in_cash: 400, in_bank: 0, entry_date: '2026-12-22' })
  expect(await ask('saveStatutory', pf)).toMatchObject({ success: false })
  expect(await disagreements(db)).toEqual([])
})

// Only Nivra's own servers tell journals what is due to the state.
test.skipIf(otherCloud)('a due that a journal pays is no longer asked for, and costs nothing once more', async () => {
  const { db, ask, must } = await openTill()
  const line = (dr_cr: number, led_id: number, amount: number, more = {}) => ({ dr_cr, led_src: 'head', led_id, amount, ...more })
  await must('jvSave_desk', { jvDate: '2026-12-20', lines: [line(1, heads.grossSalary, 150), line(0, heads.labourWelfare, 150)] })
  const [{ id: nature_id }] = (await must('getNatureSupplies', { statutory_id: '6' })).data
  await must('saveStatutory', { date: '2026-12-21', statutory_id: '6', net: '150.00', subData: [{ nature_id, other_amt: '150' }] })
  const [due] = (await must('jvPartyBills_desk', { cus_id: 0, side: 100 + heads.labourWelfare, jv_id: 0 })).data
  expect(due).toMatchObject({ inv_num: 'Labour Welfare Fund', pending: 150 })

  const state = async () => {
    const open = (await must('getStatutoryPayables', { fd: '2026-12-21', td: '2026-12-21' })).data.map(({ amount }: { amount: number }) => amount)
    return { open, cost: (await db.find('payable_mas', { id: due.acc_id }))[0]!.extra }
  }
  const pay = (amount: number, id = 0) => ({
    id,
    jvDate: '2026-12-22',
    lines: [line(1, heads.labourWelfare, amount, { ref_type: 2, ref_acc_id: due.acc_id }), line(0, 1, amount, { led_src: 'bank' })],
  })
  expect(await ask('jvSave_desk', pay(151))).toMatchObject({ success: false })
  const { id } = (await must('jvSave_desk', pay(150))).data
  expect(await state()).toEqual({ open: [], cost: 0 })
  await must('jvSave_desk', pay(100, id))
  expect(await state()).toEqual({ open: [50], cost: 0 })
  expect(await disagreements(db)).toEqual([])
  await must('jvDelete_desk', { id })
  expect(await state()).toEqual({ open: [150], cost: 0 })
})

test('a due that was entered under a wrong day, and is 0 now, leaves no cost with the right one', async () => {
  const { db, must } = await openTill()
  await must('savePayroll', { date: '2026-12-20', rows: [{ emp_id: 1, gross: 10_000, pf: 0, esi: 0, rfd: 0, lwf: 400, pf2: 0, net: 9_600 }] })
  const [{ id: nature_id }] = (await must('getNatureSupplies', { statutory_id: '6' })).data
  const enter = (date: string, amount: number) =>
    must('saveStatutory', { date, statutory_id: '6', net: String(amount), subData: [{ nature_id, other_amt: String(amount) }] })
  await enter('2026-12-21', 400)
  await enter('2026-12-22', 400)
  await enter('2026-12-21', 0)
  expect(await db.find('payable_mas', { pay_date: '2026-12-22', per_sub_id: heads.labourWelfare })).toMatchObject([{ amount: 400, extra: 0 }])
})

test('GST that no customer has paid is a cost: a late fee, and a composition dealer’s tax after that of the regular days is cleared', async () => {
  const { db, must } = await openTill()
  const [outward, reverse, late] = (await must('getNatureSupplies', { statutory_id: '1' })).data.map(({ id }: { id: number }) => id)
  const cost = async (name: string) =>
    (await db.query<{ amount: number }>('SELECT SUM(t.per_amt) AS amount FROM per_mas_trans t JOIN per_mas m ON m.id = t.per_id WHERE m.p_name = ?', name))[0]!
      .amount
  /** Each one replaces the one before. */
  const pay = (nature_id: number, half: number) =>
    must('saveStatutory', { date: today(new Date()), statutory_id: '1', net: String(2 * half), subData: [{ nature_id, cgst: half, sgst: half }] })
  await pay(late, 25)
  expect(await cost('Interest & Late Fee on GST')).toBe(50)

  await db.update('org_mas', {}, { org_gst_type: 'composition' })
  await pay(outward, 100)
  expect(await cost('GST Borne by the Company')).toBeNull()
  for (const half of [90_000, 80_000]) await pay(outward, half)
  expect(await cost('GST Borne by the Company')).toBe(160_000)

  const [{ left }] = (await db.query('SELECT SUM(per_amt) AS "left" FROM per_mas_trans WHERE per_id IN (22, 23, 24)')) as [{ left: number }]
  const most = Math.round(left * 0.6) // enough for one line, not for two
  const subData = [outward, reverse].map(nature_id => ({ nature_id, igst: most }))
  await must('saveStatutory', { date: today(new Date()), statutory_id: '1', net: String(2 * most), subData })
  expect(await cost('GST Borne by the Company')).toBe(most)
  expect(await disagreements(db)).toEqual([])
})

test('the amounts of a due are entered by keys, and saved for the chosen day', async () => {
  const { page } = await openScreen('statutory')
  const text = (selector: string) => page.$eval(selector, one => one.textContent)
  await page.waitForSelector('#pay_date:focus')
  await page.waitForSelector('#dueRows [data-box=igst]')
  for (const digit of '02112026') await page.keyboard.press(digit as KeyInput, { delay: 20 })
  expect(await page.$eval('#pay_date', box => (box as HTMLInputElement).value)).toBe('2026-11-02')
  for (const key of ['Enter', 'Enter']) await press(page, key)
  await page.waitForSelector('#dueRows [data-box=igst]:focus')
  await press(page, 'ArrowLeft')
  await page.waitForSelector('#statutory_id:focus')
  await press(page, 'Enter')
  await page.waitForSelector('#dueRows [data-box=igst]:focus')
  await page.keyboard.type('100\n50\n50')
  for (let rows = 0; rows < 3; rows++) await press(page, 'ArrowDown')
  await press(page, 'ArrowLeft')
  await press(page, 'ArrowLeft')
  await page.keyboard.type('120')
  expect(await text('#dueNet')).toBe('80.00')
  await press(page, 'Alt+S')
  await page.waitForSelector('.swal2-popup ::-p-text(Saved successfully)')
  await press(page, 'Enter')
  await page.select('#statutory_id', '3')
  await page.waitForFunction(() => document.querySelector('#dueTitle')!.textContent === 'Details of PF Payable')
  await page.select('#statutory_id', '1')
  await page.waitForFunction(() => document.querySelector('#dueNet')!.textContent === '80.00')
})

test('attendance is imported from the staff app, or the app’s own error is shown', async () => {
  const { page, host, cloud } = await openScreen('attendance')
  const bringIn = async () => (await host.ask('importAttendanceFromFirebase', undefined, undefined as never)) as unknown
  for (const [place, why] of [
    ['', 'not set up'],
    ['http://staff.example', 'https'],
    [`${cloud.base}staff-app/empty`, 'No attendance data found in Firebase'],
    [`${cloud.base}staff-app/closed`, 'Permission denied'],
  ] as const) {
    vi.stubEnv('NIVRA_STAFF_APP', place)
    expect(JSON.stringify(await bringIn())).toContain(why)
  }
  expect(cloud.log.some(({ endpoint }) => endpoint.startsWith('import'))).toBe(false)
  vi.stubEnv('NIVRA_STAFF_APP', `${cloud.base}staff-app`)
  await host.ask('importEmployeesFromFirebase', undefined, undefined as never)
  await page.click('#importAttendance')
  await page.locator('.swal2-confirm').click()
  await page.locator('.swal2-popup ::-p-text(Attendance imported)').wait()
  await page.keyboard.press('Enter')
  await page.waitForSelector('#importAttendance:focus')
  for (const latec of ['yellow', '']) {
    cloud.misbehave('getAttendanceByDate_desk', { status: 200, data: [{ employeeId: 'E101', latec }] })
    await page.$eval('#attendanceDate', box => box.dispatchEvent(new Event('change')))
    await page.waitForFunction(
      colour => document.querySelector<HTMLElement>('#attendanceRows tr[data-rk]')?.style.getPropertyValue('--late') === colour,
      {},
      latec,
    )
  }
  await page.focus('#attendanceDate')
  for (const key of ['ArrowDown', 'Enter'] as const) await page.keyboard.press(key)
  expect(await (await page.waitForSelector('.attendance-month p'))!.evaluate(told => told.textContent)).toMatch(/Total Days: 3\d \| Present: \d+/)
})
