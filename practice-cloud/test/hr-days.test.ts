/*
 * Runs the attendance, leave, roster and payroll endpoints against a sample company, and checks
 * what they make of a day or a month. In most tests `openHr` opens the till, `says` sends a
 * request as one of the users, and `dayOf` reads back how a person's day now stands. The steps of
 * a test change the same few rows of one database, so their order counts: old rows are removed or
 * flagged as deleted before a new case begins. Where the hour matters, `itIs` sets the clock.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { addDays, addMonths, type Day, eachDay, indiaTime, monthEnd, monthStart, slashedDay, today, weekday } from '../../src/toolkit/rules/calendar.ts'
import { roundMoney } from '../../src/toolkit/rules/inr.ts'
import { itIs, openStaff } from './staff.ts'
import { openTill } from './till.ts'

/**
 * Read on loading, so it doesn't move when a test sets another time.
 */
const now = today(new Date())
/**
 * The first such weekday on or after `from`, with Sunday as 0. From a Friday to Tuesday that is (2
 * - 5 + 7) % 7 = 4 days; a day that already fits gives 0 and stays. Adding 7 keeps the remainder
 * from being negative.
 */
const next = (day: number, from: Day) => addDays(from, (day - weekday(from) + 7) % 7)
/**
 * Lies 8 to 14 days back, so its shift is over at whatever hour the tests run.
 */
const tuesday = next(2, addDays(now, -14))
const [owner, manager, employee, lead] = [1, 7, 8, 9]

async function openHr() {
  const till = await openTill({ company: 'NIVRA2' })
  const { db, ask } = till
  await db.update('harlo_holiday', {}, { del_flag: 1 }) // or today might be a holiday
  const id = async (emp_name: string) => (await db.query<{ id: number }>('SELECT id FROM emp_mas WHERE emp_name = ?', emp_name))[0]!.id
  // Gives the data of an answer, or the message if it was refused. A refusal doesn't throw, so a
  // step without an `expect` can fail unnoticed until a later check.
  const says = async (as: number, name: string, fields: object = {}) => {
    const { success, message, data } = await ask(`harlo${name}_desk`, fields, as)
    return success ? data : message
  }
  const [deepika, rekha] = [await id('Deepika Poojary'), await id('Rekha Bhat')]
  // Finds one person's row in the owner's list of the day; without such a row the result is
  // undefined.
  const dayOf = async (emp_id: number, date = tuesday) =>
    (await says(owner, 'AttendanceDay', { date })).rows.find((row: { emp_id: number }) => row.emp_id === emp_id)
  return { ...till, id, says, deepika, rekha, dayOf }
}

test('a day can be punched, marked and corrected, but nobody marks his own', async () => {
  const { db, says, deepika, rekha, dayOf, id } = await openHr()
  // The next check needs somebody without a punch today.
  await db.remove('harlo_attendance', { emp_id: deepika })
  expect(await says(employee, 'Clock', { action: 'out' })).toBe('You have not clocked in yet')
  await says(employee, 'Clock', { action: 'in' })
  const first = await says(employee, 'MyToday')
  await says(employee, 'Clock', { action: 'in' }) // its answer had got lost
  // The second 'in' must neither move the first time nor clock her out.
  expect(await says(employee, 'MyToday')).toMatchObject({ clock_in: first.clock_in, clock_out: '' })

  const mark = (as: number, emp_id: number, fields: object) => says(as, 'AttendanceMark', { emp_id, date: tuesday, status: 'P', force_status: 0, ...fields })
  await mark(lead, deepika, { clock_in: '09:11', clock_out: '14:11' })
  // The shift is 09:00 to 18:00, so she is 11 minutes late and leaves 229 minutes early. From
  // 09:11 to 14:11 there are 300 minutes, of which 60 don't count as work.
  expect(await dayOf(deepika)).toMatchObject({ status: 'HD', late_min: 11, early_min: 229, work_min: 240 })
  await mark(lead, deepika, { clock_in: '09:11', clock_out: '18:00' })
  expect(await dayOf(deepika)).toMatchObject({ status: 'P', late_min: 11 }) // a late mark, but no half day for it
  expect(await mark(lead, deepika, { clock_in: '09:11', clock_out: '08:00' })).toBe('The out time must be after the in time')
  const refused = 'You are not allowed to do this'
  // Both ask for a day of their own: the employee, and the lead, who could mark her day above.
  expect([await mark(employee, deepika, {}), await mark(lead, await id('Basavaraj Chikkanagoudar'), {})]).toEqual([refused, refused])

  const bulk = (emp_ids: number[], status = 'P') => says(owner, 'AttendanceBulk', { date: tuesday, emp_ids, status, with_shift_times: 1 })
  expect([(await bulk([])).updated, (await bulk([deepika])).updated]).toEqual([0, 0]) // without names nobody is marked, and punched times stay
  // 'CLR' takes the entry away, and a past working day without one counts as absent.
  await mark(lead, deepika, { status: 'CLR' })
  expect((await dayOf(deepika)).status).toBe('A')
  // With no times in the way, the bulk mark now fills in the shift: 540 minutes less 60. Times
  // that came from a bulk mark don't protect the day as those above did, so the second one
  // replaces it with 'A'.
  expect([(await bulk([deepika])).updated, (await dayOf(deepika)).work_min, (await bulk([deepika], 'A')).updated]).toEqual([1, 480, 1])
  expect(await dayOf(deepika)).toMatchObject({ status: 'A', by_hand: 1, clock_in: '' })

  // The end of a shift isn't filled in before it is over.
  await says(owner, 'AttendanceBulk', { date: now, emp_ids: [rekha], status: 'P', with_shift_times: 1 })
  const filled = await dayOf(rekha, now)
  // Compared as text, so an out time that is still empty passes as well as one that is over.
  expect([filled.status, filled.clock_out <= indiaTime(new Date())]).toEqual(['P', true])

  // A remark on somebody who is at work doesn't pay him for the whole day.
  await db.remove('harlo_attendance', { emp_id: deepika })
  await says(employee, 'Clock', { action: 'in' })
  const { status, force_status, clock_in } = await dayOf(deepika, now)
  // The form sends the time of day alone: `slice(11, 16)` of '2026-03-03 09:11:00' is '09:11'.
  await mark(lead, deepika, { date: now, status, force_status, clock_in: clock_in.slice(11, 16), remarks: 'Has a visitor' })
  expect(await dayOf(deepika, now)).toMatchObject({ status: 'P', force_status: 0, remarks: 'Has a visitor' })

  const ask = (reason: string) => says(employee, 'CorrectionRequest', { date: tuesday, req_status: 'P', req_in: '09:00', req_out: '18:00', reason })
  const typo = { date: tuesday, req_status: 'P', req_in: '18:00', req_out: '09:00', reason: 'Forgot' }
  expect(await says(employee, 'CorrectionRequest', typo)).toBe('The out time must be after the in time') // refused at once, and not when it is decided
  await ask('Forgot')
  // A second request for the same day takes the place of the first: the list of the lead has one
  // entry, with the later reason.
  await ask('Forgot to punch')
  const waiting = (await says(lead, 'Approvals')).corrections.filter((one: { emp_id: number }) => one.emp_id === deepika)
  expect(waiting).toMatchObject([{ reason: 'Forgot to punch', can_decide: 1 }])
  const decide = (as: number, approve: number) => says(as, 'CorrectionDecide', { id: waiting[0].id, approve, remarks: '' })
  expect(await decide(employee, 1)).toBe(refused)
  await decide(lead, 1)
  await decide(lead, 1)
  // A decided request can't be turned round. The day has taken on the requested 09:00 to 18:00,
  // which is 480 minutes, and the repeated approval has changed nothing about that.
  expect([await decide(lead, 0), await dayOf(deepika)]).toMatchObject(['This request is decided already', { status: 'P', is_regularized: 1, work_min: 480 }])
  expect((await says(employee, 'NotifList'))[0]).toMatchObject({ title: 'Attendance corrected', ref_type: 'correction' })
  expect(await says(employee, 'MyAttendance', { ym: tuesday.slice(0, 7), emp_id: rekha })).toBe(refused)
})

test('once a day has both times they decide its status, unless somebody has said that it stays', async () => {
  const { db, id, says, deepika, dayOf } = await openHr()
  // The shift ended an hour before, so a bulk mark can fill in its out time, too.
  itIs(tuesday, '19:00')
  // Registered before the first check, so that real time comes back even if one fails.
  onTestFinished(() => void vi.useRealTimers())
  const mark = (fields: object) => says(lead, 'AttendanceMark', { emp_id: deepika, date: tuesday, status: 'P', force_status: 0, clock_out: '', ...fields })
  /** Opens the day's form, and saves it with another out time. */
  const leaves = async (clock_out: string) => {
    // Sends back the status and `force_status` that the day shows, as a form does with fields that
    // nobody touched. So an old 'P' comes along with the new out time, and must not win over it
    // unless it was forced.
    const { status, force_status, clock_in } = await dayOf(deepika)
    await mark({ status, force_status, clock_in: clock_in.slice(11, 16), clock_out })
    return (await dayOf(deepika)).status
  }
  // Three ways to a day with 'P': an in time only, a bulk mark with the times of the shift, and a
  // status set by force in spite of a short day.
  const begins = [
    () => mark({ clock_in: '09:00' }),
    () => says(owner, 'AttendanceBulk', { date: tuesday, emp_ids: [deepika], status: 'P', with_shift_times: 1 }),
    () => mark({ clock_in: '09:00', clock_out: '13:00', force_status: 1 }),
  ]
  const found: string[] = []
  for (const begin of begins) {
    // Each way needs an empty day, or it would build on what the one before has left.
    await db.remove('harlo_attendance', { emp_id: deepika })
    await begin()
    found.push(await leaves('14:20'))
  }
  // 09:00 to 14:20 is 320 minutes less 60, so 260 and a half day; only the forced 'P' stays.
  expect(found).toEqual(['HD', 'HD', 'P'])

  await db.remove('harlo_attendance', { emp_id: deepika })
  itIs(tuesday, '14:30')
  await mark({ clock_in: '09:00' }) // she had forgotten to clock in
  // The punch takes the time that is set, 14:30, and closes the day that the lead has opened: 330
  // minutes less 60 are 270.
  await says(employee, 'Clock', { action: 'out' })
  expect(await dayOf(deepika)).toMatchObject({ status: 'HD', work_min: 270 })

  // Whoever has the night shift, and came by day instead, was neither late nor did he leave early.
  const girish = await id('Girish Alva')
  // All three go to the same day, and only its state after the last one is checked. Whatever the
  // short day until 13:00 made of it must not outlast the out time of 18:00.
  for (const clock_out of ['', '13:00', '18:00'])
    await says(owner, 'AttendanceMark', { emp_id: girish, date: tuesday, status: 'P', clock_in: '09:00', clock_out })
  const byDay = { shift_name: 'Night', status: 'P', clock_in: `${tuesday} 09:00:00`, work_min: 480, late_min: 0, early_min: 0 }
  expect(await dayOf(girish)).toMatchObject(byDay)

  // Whoever comes on a day that was marked as free has worked on a free day.
  const used = async () => (await says(owner, 'LeaveBalance', { emp_id: deepika }))[0].used
  const clocked = []
  // Read before the leave is entered, for the comparison at the end.
  const before = await used()
  await db.insert('harlo_leave', { emp_id: deepika, lt_id: 1, from_date: tuesday, to_date: tuesday, days: 1, status: 1 })
  // Two hours of work leave the day free as 'WO', while 09:00 to 18:00 turn it into 'P'. `Clock`
  // is sent no time, so the clock is set before each punch.
  for (const clock_out of ['11:00', '18:00']) {
    await db.remove('harlo_attendance', { emp_id: deepika })
    itIs(tuesday, '09:00')
    await says(owner, 'AttendanceBulk', { date: tuesday, emp_ids: [deepika], status: 'WO', with_shift_times: 0 })
    await says(employee, 'Clock', { action: 'in' })
    itIs(tuesday, clock_out)
    await says(employee, 'Clock', { action: 'out' })
    clocked.push((await dayOf(deepika)).status)
  }
  expect(clocked).toEqual(['WO', 'P'])
  expect(await used()).toBe(before) // a free day takes no leave
})

test('leave takes only working days from its balance, is entered once, and is decided by somebody else', async () => {
  const { says, deepika, rekha, dayOf, db } = await openHr()
  await db.update('harlo_leave', {}, { del_flag: 1 })
  // The first Monday from 1 March of next year on: a run in 2026 gets 2027-03-01. So the dates are
  // ahead of today, and the later ones fall into the same year and its balance.
  const monday = next(1, addMonths(`${now.slice(0, 4)}-03-01`, 12))
  // The test relies on the order of the balances: casual leave comes first and earned leave third.
  const [casual, , earned] = await says(employee, 'LeaveBalance')
  const apply = (as: number, fields: object) =>
    says(as, 'LeaveApply', { lt_id: casual.lt_id, half_day: '0', from_date: monday, to_date: addDays(monday, 7), reason: 'Home', ...fields })
  expect([await apply(employee, {}), await apply(employee, {})]).toEqual([{ days: 7 }, { days: 7 }]) // the Sunday doesn't count
  // The same request sent twice gets the same answer, but makes one entry.
  expect(await says(employee, 'LeaveList', { mine: 1 })).toHaveLength(1)
  // Another reason makes it a new request, which then meets the days that were already asked for.
  expect(await apply(employee, { reason: 'Other' })).toMatch('There is Casual Leave on')
  expect(await apply(owner, { emp_id: deepika, approve_now: 1 })).toMatch('which waits for approval') // and not "done", for it isn't approved
  const later = addDays(monday, 14)
  // The 7 days that still wait for approval count as taken. So 5 are left, and Monday to Sunday
  // needs 6.
  expect(await apply(employee, { from_date: later, to_date: addDays(later, 6) })).toMatch('only 5 days left')
  expect(await apply(employee, { from_date: next(0, later), to_date: next(0, later) })).toBe('These days are free anyway')
  // For half a day `from_date` is enough: the default `to_date` lies a week before it and doesn't
  // matter.
  expect(await apply(employee, { from_date: later, half_day: '2' })).toEqual({ days: 0.5 })

  // Leave takes a day less for as long as that day is a holiday.
  const daysLeft = async () => (await says(employee, 'LeaveList', { mine: 1 })).at(-1).days
  const holiday = { entity: 'holiday', row: { hol_date: addDays(monday, 1), hol_name: 'Jatre', hol_type: 'festival', branch_id: 0 } }
  const { id: holidayId } = await says(owner, 'Save', holiday)
  expect(await daysLeft()).toBe(6)
  await says(owner, 'Delete', { entity: 'holiday', id: holidayId })
  expect(await daysLeft()).toBe(7)

  // The same holds for free days of the roster, which may be planned later, and of the week.
  const roster = { emp_ids: [deepika], from: addDays(monday, 1), to: addDays(monday, 2), rotation: ['OFF'], rotate_every_days: 7, weekdays: [] }
  // Tuesday and Wednesday off leave 5 of the 7 days, and clearing the roster brings both back.
  await says(owner, 'RosterSave', roster)
  expect(await daysLeft()).toBe(5)
  await says(owner, 'RosterSave', { ...roster, clear: 1 })
  expect(await daysLeft()).toBe(7)
  // Weekdays are numbers with Sunday as 0, so this makes Saturday free as well, and one Saturday
  // lies between the two Mondays.
  await says(owner, 'ProfileSave', { emp_id: deepika, profile: { week_off: '0,6' } })
  expect(await daysLeft()).toBe(6)
  await says(owner, 'ProfileSave', { emp_id: deepika, profile: { week_off: '0' } })

  const [, whole] = await says(employee, 'LeaveList', { mine: 1 })
  expect(await says(employee, 'LeaveDecide', { id: whole.id, approve: 1 })).toBe('You are not allowed to do this')
  await says(manager, 'LeaveDecide', { id: whole.id, approve: 1, remarks: '' })
  expect(await says(lead, 'LeaveDecide', { id: whole.id, approve: 0 })).toBe('This request is decided already')
  await says(employee, 'LeaveCancel', { id: whole.id })
  // Even approved leave can be cancelled by the one who asked for it. The half day still waits
  // with 0, and the cancelled leave has 3.
  expect((await says(employee, 'LeaveList', { mine: 1 })).map(({ status }: { status: number }) => status)).toEqual([0, 3])

  // An employee who begins next month already has his page, but no clock.
  await db.update('emp_profile', { emp_id: deepika }, { doj: addMonths(now, 1) })
  // The page and the refused punch must give the same reason, so one text is expected twice.
  expect([(await says(employee, 'MyToday')).no_clock, await says(employee, 'Clock', { action: 'in' })]).toEqual(
    Array(2).fill(`Your first day is ${slashedDay(addMonths(now, 1))}`),
  )

  // HR can enter past leave, and the day shows it if she didn't work.
  await db.remove('harlo_attendance', { emp_id: rekha, att_date: tuesday })
  expect(await apply(owner, { emp_id: rekha, lt_id: earned.lt_id, from_date: tuesday, to_date: tuesday, approve_now: 1 })).toEqual({ days: 1 })
  expect(await dayOf(rekha)).toMatchObject({ status: 'L', leave: 'Earned Leave' })
  // Whoever works in spite of leave keeps that day of it.
  const used = async () => (await says(owner, 'LeaveBalance', { emp_id: rekha }))[2].used
  expect(await used()).toBe(1)
  // What the leave takes follows from how the day was worked, even after approval: half a day of
  // work leaves 0.5 used, and a whole one 0.
  await says(owner, 'AttendanceMark', { emp_id: rekha, date: tuesday, status: 'HD' })
  expect(await used()).toBe(0.5)
  await says(owner, 'AttendanceMark', { emp_id: rekha, date: tuesday, status: 'P' })
  expect(await used()).toBe(0)
  await says(owner, 'AttendanceMark', { emp_id: rekha, date: tuesday, status: 'H' }) // a day that HR gives her takes no leave
  expect(await used()).toBe(0)
  expect(await apply(lead, { emp_id: deepika, from_date: addDays(later, 1), to_date: addDays(later, 1), approve_now: 1 })).toEqual({ days: 1 })
  expect((await says(lead, 'Approvals')).count).toBe(3) // with a claim
})

test('whoever joins within a year can take only his part of its leave', async () => {
  const { hire, must } = await openStaff()
  itIs('2026-12-24')
  // Hires a new person for each date, so the two cases don't share a balance.
  const leftOf = async (doj: Day) => {
    const { data } = await must('harloLeaveBalance_desk', { emp_id: await hire(doj, { doj }) })
    return data.map(({ available }: { available: number | null }) => available)
  }
  // Joining on 1 October leaves 3 of 12 months. A quarter of 12 is 3, while 1.75 of 7 and 3.75 of
  // 15 go down to the half day below, 1.5 and 3.5.
  expect([await leftOf('2025-06-01'), await leftOf('2026-10-01')]).toEqual([
    [12, 7, 15, null],
    [3, 1.5, 3.5, null],
  ])
})

test('a roster decides which days are free, and wages follow from the month’s days', async () => {
  const { says, deepika, must, db, id, ask } = await openHr()
  const first = addMonths(monthStart(now), -1)
  // Plans the first 14 days of last month unless told otherwise: 7 days 'OFF', and then 7 days
  // '2'.
  const roster = (fields: object) =>
    says(lead, 'RosterSave', {
      emp_ids: [deepika],
      from: first,
      to: addDays(first, 13),
      rotation: ['OFF', '2'],
      rotate_every_days: 7,
      weekdays: [],
      clear: 0,
      ...fields,
    })
  // Any weekday comes twice in 14 days, so clearing that of `first` takes 2 away, and the next
  // check finds 12.
  expect([await roster({}), await roster({ clear: 1, weekdays: [weekday(first)] }), await roster({ emp_ids: [] })]).toEqual([
    { saved: 14 },
    { saved: 0 },
    'Select employees',
  ])
  expect(await says(lead, 'RosterGet', { from: first, to: addDays(first, 13) })).toHaveLength(12)
  // One name that isn't allowed refuses the whole list, here because of the lead's own past days.
  expect(await roster({ emp_ids: [deepika, await id('Basavaraj Chikkanagoudar')] })).toMatch(/^Your own days that are over/)
  expect(await roster({ emp_ids: [deepika, await id('Vikram Shetty')] })).toMatch('leave out Vikram Shetty')

  await db.update('payroll', {}, { del_flag: 1 }) // or these wages wouldn't be suggested again
  const muster = await says(owner, 'AttendanceMonth', { ym: first.slice(0, 7) })
  // Asked for the first of this month, it suggests the wages of last month, the one that `muster`
  // holds.
  const hints = (await must('payrollWageGross', { date: monthStart(now) })).data
  const gross = new Map(hints.map((hint: { emp_id: number; gross: number; rate: number }) => [hint.emp_id, hint]))
  for (const { emp_id, payable_days } of muster.rows) {
    const hint = gross.get(emp_id) as { gross: number; rate: number }
    // A rate of 30000 with 16 payable days in a month of 30 gives 16000. The 1 at the end allows a
    // difference below 0.05.
    expect(hint.gross).toBeCloseTo(roundMoney((hint.rate / Number(monthEnd(first).slice(8))) * payable_days), 1)
  }
  for (const as of [lead, employee]) expect((await ask('payrollWageGross', { date: monthStart(now) }, as)).success).toBe(false)
})

test('whoever was marked as absent before the day became free has a free day, and is absent again when it is none', async () => {
  const { says, deepika, dayOf } = await openHr()
  const absent = () => says(owner, 'AttendanceMark', { emp_id: deepika, date: tuesday, status: 'A' })
  const status = async () => (await dayOf(deepika)).status
  const roster = { emp_ids: [deepika], from: tuesday, to: tuesday, rotation: ['OFF'], rotate_every_days: 7, weekdays: [] }
  await absent()
  const found = [await status()]
  const holiday = { entity: 'holiday', row: { hol_date: tuesday, hol_name: 'Jatre', hol_type: 'festival', branch_id: 0 } }
  const { id } = await says(owner, 'Save', holiday)
  found.push(await status())
  // The mark 'A' is kept beneath the holiday: once that is deleted, the day is absent again
  // without a new mark.
  await says(owner, 'Delete', { entity: 'holiday', id })
  found.push(await status())
  await absent()
  await says(owner, 'RosterSave', roster)
  found.push(await status())
  expect(found).toEqual(['A', 'H', 'A', 'WO'])
})

test('past days keep the shift, its hours, the branch and the free days of their time', async () => {
  const { says, deepika, rekha, dayOf, db } = await openHr()
  await db.update('emp_profile', { emp_id: deepika }, { branch_id: 2 })
  await db.remove('harlo_attendance', { emp_id: deepika, att_date: addDays(tuesday, -1) })
  await db.insert('harlo_holiday', { hol_date: addDays(tuesday, -1), hol_name: 'Jatre', hol_type: 'festival', branch_id: 2 })
  await says(owner, 'AttendanceMark', { emp_id: deepika, date: tuesday, clock_in: '09:00', clock_out: '18:00', status: 'P' })
  // Cuts the codes off after that Tuesday, for later days may follow the new settings: if it is
  // the 3rd, 3 codes are compared.
  const month = async () => (await says(employee, 'MyAttendance', { ym: tuesday.slice(0, 7) })).summary.codes.slice(0, Number(tuesday.slice(8)))
  // Taken before the changes to shift, settings and profile, which must leave both results as they
  // are.
  const before = [await dayOf(deepika), await month()]
  const [general, night] = await says(owner, 'List', { entity: 'shift' })
  const shift = (row: object) => says(owner, 'Save', { entity: 'shift', row: { id: general.id, ...row } })
  // These changes would all touch that Tuesday if it were worked out afresh: with a shift from
  // 06:00 an arrival at 09:00 is late, and weekday 2 is Tuesday itself.
  await shift({ start_time: '06:00', end_time: '15:00' })
  await says(owner, 'SettingsSave', { settings: { default_week_off: '2' } })
  await says(owner, 'ProfileSave', { emp_id: deepika, profile: { shift_id: night.id, week_off: '2', branch_id: 1 } })
  expect([await dayOf(deepika), await month()]).toEqual(before)
  expect((await dayOf(deepika, now)).shift_name).toBe('Night')
  // A branch that wasn't entered until now holds for past days, too.
  await db.insert('harlo_holiday', { hol_date: tuesday, hol_name: 'Jatre', hol_type: 'festival', branch_id: 2 })
  await db.remove('harlo_attendance', { emp_id: rekha, att_date: tuesday })
  // Branch 0 stands for none entered, so the save below fills a gap and replaces no known branch.
  // The holiday of branch 2 then counts for the past day as well.
  await db.update('emp_profile', { emp_id: rekha }, { branch_id: 0 })
  await says(owner, 'ProfileSave', { emp_id: rekha, profile: { branch_id: 2 } })
  expect((await dayOf(rekha)).status).toBe('H')
  // New limits of a shift count for the whole month that is still to be paid.
  await db.remove('harlo_before', {})
  await shift({ full_day_min: 300 })
  // The old limits are kept up to the last day of last month: on 2026-03-20 that is 2026-02-28.
  // This month goes by the new ones from its first day.
  expect(await db.query('SELECT last_day FROM harlo_before')).toEqual([{ last_day: addDays(monthStart(now), -1) }])
})

test('whoever joins or leaves within a month is paid for his part of it, and a month of paid leave is paid', async () => {
  const { says, db, deepika, rekha, id, must } = await openHr()
  const usha = await id('Usha Kamath')
  const first = addMonths(monthStart(now), -1)
  const [joined, left] = [next(1, addDays(first, 7)), next(6, addDays(first, 7))] // a Monday and a Saturday with Sundays before and after
  for (const table of ['payroll', 'harlo_leave', 'harlo_attendance', 'harlo_roster']) await db.update(table, {}, { del_flag: 1 })
  await db.update('emp_profile', { emp_id: deepika }, { doj: joined })
  await says(owner, 'AttendanceMark', { emp_id: await id('Basavaraj Chikkanagoudar'), date: first, status: 'P' }) // the company's first day with attendance
  for (const emp_id of [deepika, rekha]) await says(owner, 'AttendanceMark', { emp_id, date: joined, status: 'P' })
  await says(owner, 'ExitSave', { emp_id: rekha, status: '3', resign_date: first, lwd: left })
  // An opening of 31 days covers the longest month, so the leave below can't fail for want of
  // balance.
  await says(owner, 'LeaveBalanceAdjust', { emp_id: usha, lt_id: 3, year: first.slice(0, 4), opening: 31 })
  await says(owner, 'LeaveApply', { emp_id: usha, lt_id: 3, from_date: first, to_date: monthEnd(first), approve_now: 1 })

  const sundays = (from: Day, to: Day) => eachDay(from, to).filter(day => weekday(day) === 0).length
  const { rows } = await says(owner, 'AttendanceMonth', { ym: first.slice(0, 7) })
  const hints = (await must('payrollWageGross', { date: monthStart(now) })).data
  const length = Number(monthEnd(first).slice(8))
  // Paid are the one day of work and the Sundays within the employment, but no other day without
  // an entry. If last month began on Monday 2026-06-01, joining on the 8th leaves the Sundays 14,
  // 21 and 28, so 4 days, and leaving on Saturday the 13th has one Sunday before it, so 2. Paid
  // leave gives the whole month.
  for (const [emp, days] of [[deepika, 1 + sundays(joined, monthEnd(first))] as const, [rekha, 1 + sundays(first, left)] as const, [usha, length] as const]) {
    const { gross, rate } = hints.find(({ emp_id }: { emp_id: number }) => emp_id === emp)
    // Wages and attendance must agree on the days: 4 of 30 at a rate of 30000 are 4000.
    expect([gross, rows.find(({ emp_id }: { emp_id: number }) => emp_id === emp).payable_days]).toEqual([roundMoney((rate / length) * days), days])
  }
})
