/*
 * Checks the rules that turn a plan, punches, leave and holidays into the result of a day, and the
 * results into the sums of a month. The path is the same throughout: `planned` finds the shift or
 * the free day, `judged` gives the code, the minutes and the paid share, and `monthSums` adds them
 * up. No browser or server takes part, and the current moment is passed in as a text, so the
 * results don't depend on when the tests run. The shifts and small builders at the top are shared
 * by the tests and never changed.
 */
import { expect, test } from 'vitest'
import { addDays, eachDay, monthEnd } from '../../toolkit/rules/calendar.ts'
import { type DayRow, missing, toMark } from '../rules/attendance.ts'
import { type DayLeave, dayOfPunch, type Entry, judged, leaveDays, momentOf, monthSums, planned, rotated } from '../rules/days.ts'

/**
 * Both shifts last 540 minutes. Less the break of 60, that is exactly the 480 of a full day, so a
 * single minute decides in the cases below.
 */
const hours = { grace_min: 10, early_grace_min: 10, break_min: 60, full_day_min: 480, half_day_min: 240, ot_after_min: 540, color: '' }
const general = { id: 1, shift_name: 'General', start_time: '09:00:00', end_time: '18:00:00', is_night: 0, ...hours }
const night = { id: 2, shift_name: 'Night', start_time: '21:00:00', end_time: '06:00:00', is_night: 1, ...hours }
const shifts = [general, night]
/**
 * `free` holds weekdays, with 0 for Sunday. Shift 0 names no shift, and `planned` then falls back
 * on the general one.
 */
const sundaysOff = { shift_id: 0, free: [0] }

const tuesday = '2026-12-15'
/**
 * Lies after all days used here, so a day counts as over unless a test passes another moment.
 */
const later = '2027-01-05 12:00:00'
/**
 * An entry from punches alone: without a status of its own, its code has to come from the times.
 * An empty `to` stays empty instead of becoming a moment. The shift is passed on because a clock
 * time such as 06:20 may belong to the next morning.
 */
const punched = (day: string, from: string, to: string, shift = general): Entry => ({
  status: '',
  by_hand: 0,
  clock_in: momentOf(day, from, shift),
  clock_out: to && momentOf(day, to, shift),
})
/**
 * Judges a day by the usual plan. `facts` come last, so they can add leave, an entry or a holiday.
 */
const day = (facts: Partial<Parameters<typeof judged>[1]>, on = tuesday, now = later) => judged(on, { plan: planned(on, sundaysOff, shifts), ...facts }, now)

// In the third case, 09:11 to 14:11 is 300 minutes, less the break 240: just half a day. All 11
// late minutes count, not only the one beyond the grace, and 14:11 is 229 minutes before 18:00.
// Overtime is measured with the break: 09:00 to 19:30 is 630 minutes, 90 more than 540, though
// only 570 count as work.
test.each([
  ['within both graces', '09:10', '18:10', 'P', 480, 0, 0, 0],
  ['what is forgiven costs no half day', '09:10', '17:50', 'P', 460, 0, 0, 0],
  ['a minute beyond the grace counts from the start', '09:11', '14:11', 'HD', 240, 11, 229, 0],
  ['overtime after nine hours in the office', '09:00', '19:30', 'P', 570, 0, 0, 90],
  ['a minute less than half a day', '09:11', '14:10', 'A', 239, 11, 230, 0],
  ['nobody punched out', '09:00', '', 'A', 0, 0, 0, 0],
])('%s: in %s, out %s', (_what, from, to, code, work_min, late_min, early_min, ot_min) => {
  expect(day({ entry: punched(tuesday, from, to) })).toMatchObject({ code, work_min, late_min, early_min, ot_min })
})

test('the hours of a night shift belong to the day on which it began', () => {
  const plan = planned(tuesday, { shift_id: 2, free: [0] }, shifts)
  expect(judged(tuesday, { plan, entry: punched(tuesday, '21:20', '06:20', night) }, later)).toMatchObject({ code: 'P', late_min: 20, early_min: 0 })
  // `dayOfPunch` gets the punch, the plan and clock-in of the day before, and the plan of the
  // punch's own day. At 06:05 the night shift is ending, so the punch belongs to Tuesday; at 20:50
  // the next one is about to begin.
  const came = { ...plan, clock_in: `${tuesday} 20:55:00` }
  expect(dayOfPunch('2026-12-16 06:05:00', came, plan)).toBe(tuesday)
  expect(dayOfPunch('2026-12-16 20:50:00', came, plan)).toBe('2026-12-16')
  expect(dayOfPunch('2026-12-16 00:20:00', { ...plan, clock_in: '' }, plan)).toBe(tuesday) // hours late, but still that day's shift
  expect(dayOfPunch('2026-12-16 08:50:00', { ...plan, clock_in: `${tuesday} 09:00:00` }, plan)).toBe('2026-12-16') // who works by day instead comes again
  const byDay = planned(tuesday, sundaysOff, shifts)
  expect(dayOfPunch('2026-12-16 08:50:00', { ...byDay, clock_in: `${tuesday} 09:00:00` }, byDay)).toBe('2026-12-16') // yesterday's missing clock-out doesn't matter
  // Just after midnight, a punch by somebody who works by day still closes the day before.
  expect(dayOfPunch('2026-12-16 00:30:00', { ...byDay, clock_in: `${tuesday} 09:00:00` }, byDay)).toBe(tuesday)
})

test('at ten past nine in the morning nobody is missing from the night shift, but marking everybody without a mark includes it', () => {
  const register = ['21:00:00', '09:00:00', '10:00:00', ''].map(shift_start => ({ shift_start, status: 'NM' }) as DayRow) // what every cloud tells
  // The shift at 10:00 is listed although it is only 09:10, and so is a row without a start. Just
  // the night shift, nearly twelve hours away, is left out.
  expect(missing(register, tuesday, `${tuesday} 09:10:00`).map(({ shift_start }) => shift_start)).toEqual(['09:00:00', '10:00:00', ''])
  expect(missing(register, tuesday, `${addDays(tuesday, 1)} 09:10:00`)).toHaveLength(4)
  expect(toMark(register)).toHaveLength(4)
})

/**
 * `half_day` is 0 for a whole day, 1 for the first half and 2 for the second, as the hours worked
 * beside it below show.
 */
const leave = (half_day: number, is_paid = 1): DayLeave => ({ half_day, is_paid })
const byHand = (status: string): Entry => ({ status, by_hand: 1, clock_in: '', clock_out: '' })
// `pays` is the paid share of the day, and leave and work add up: half a day of unpaid leave with
// half a day of work pays 0.5, with paid leave 1. Times with `in_src` 'Shift' were filled in, not
// punched, so 09:00 to 18:00 doesn't prove a whole day there, while the same times punched do.
test.each([
  ['nobody came', {}, 'A', 0],
  ['paid leave', { leave: leave(0) }, 'L', 1],
  ['unpaid leave', { leave: leave(0, 0) }, 'L', 0],
  ['half a day of paid leave, half a day of work', { leave: leave(2), entry: punched(tuesday, '09:05', '13:05') }, 'HD', 1],
  ['half a day of unpaid leave, half a day of work', { leave: leave(1, 0), entry: punched(tuesday, '14:00', '18:00') }, 'HD', 0.5],
  ['half a day of paid leave, and nobody came', { leave: leave(1) }, 'A', 0.5],
  ['half a day of unpaid leave, and marked as present', { leave: leave(1, 0), entry: byHand('P') }, 'HD', 0.5],
  ['the same, with the times of his shift', { leave: leave(1, 0), entry: { ...punched(tuesday, '09:00', '18:00'), status: 'P', in_src: 'Shift' } }, 'HD', 0.5],
  ['half a day of leave, and only his coming was filled in', { leave: leave(2), entry: { ...punched(tuesday, '09:00', '13:05'), in_src: 'Shift' } }, 'HD', 1],
  ['a whole day of work in spite of half a day of unpaid leave', { leave: leave(1, 0), entry: punched(tuesday, '09:00', '18:00') }, 'P', 1],
  ['half a day of work in spite of paid leave', { leave: leave(0), entry: byHand('HD') }, 'HD', 1],
  ['a whole day of work in spite of unpaid leave', { leave: leave(0, 0), entry: punched(tuesday, '09:00', '18:00') }, 'P', 1],
  ['an hour of work in spite of paid leave', { leave: leave(0), entry: punched(tuesday, '09:00', '10:00') }, 'L', 1],
  ['paid leave that was approved after he was marked as absent', { leave: leave(0), entry: byHand('A') }, 'L', 1],
  ['leave on a holiday takes nothing', { leave: leave(0, 0), isHoliday: true }, 'H', 1],
  ['two hours of work on a holiday', { isHoliday: true, entry: punched(tuesday, '10:00', '12:00') }, 'H', 1],
  ['half a day of work on a holiday', { isHoliday: true, entry: byHand('HD') }, 'HD', 1],
  ['somebody says he was on duty elsewhere', { leave: leave(0, 0), entry: byHand('OD') }, 'OD', 1],
])('%s', (_what, facts, code, pays) => {
  // Nobody is late in these cases. Who comes at 14:00 after leave in the first half isn't 300
  // minutes late.
  expect(day(facts)).toMatchObject({ code, pays, late_min: 0 })
})

test('a day has no result before it is over', () => {
  const at = (clock: string, facts = {}) => day(facts, tuesday, `${tuesday} ${clock}`).code
  expect([at('17:00:00'), at('11:00:00', { entry: punched(tuesday, '09:00', '') })]).toEqual(['NM', 'P'])
  // A working day in the future has no code yet, but a free Sunday is known beforehand.
  expect([day({}, tuesday, '2026-12-14 12:00:00').code, day({}, '2026-12-20', `${tuesday} 12:00:00`).code]).toEqual(['', 'WO'])
})

test('the roster replaces the weekly plan; if it names a deleted shift, the employee’s own shift holds', () => {
  const sunday = '2026-12-20'
  const plan = (shift_id: number, is_off = 0) => planned(sunday, sundaysOff, shifts, { shift_id, is_off })
  expect(planned(sunday, sundaysOff, shifts)).toEqual({ off: 'WO', shift: general, byRoster: false })
  // Both roster entries make the free Sunday a working day. Shift 9 doesn't exist, so its shift
  // comes from the weekly plan, but the day stays a working day.
  expect([plan(2), plan(9)].map(({ off, shift }) => [off, shift?.id])).toEqual([
    [undefined, 2],
    [undefined, 1],
  ])
  expect(plan(0, 1).off).toBe('OFF')
})

test('a month adds up its paid and unpaid days', () => {
  const first = '2026-12-01'
  const free = (on: string) => planned(on, sundaysOff, shifts).off !== undefined || on === '2026-12-25'
  const working = eachDay(first, monthEnd(first)).filter(on => !free(on))
  // The first four working days, 1 to 4 December, each get a special case; the last seven are
  // late.
  const [half, paid, unpaid, away] = working
  const late = working.slice(-7)
  const days = eachDay(first, monthEnd(first)).map(on =>
    day(
      {
        isHoliday: on === '2026-12-25',
        ...(on === paid && { leave: leave(0) }),
        ...(on === unpaid && { leave: leave(0, 0) }),
        ...(!free(on) && ![paid, unpaid, away].includes(on) && { entry: punched(on, late.includes(on) ? '09:20' : '09:00', on === half ? '14:00' : '18:30') }),
      },
      on,
    ),
  )
  const sums = monthSums(days, { daysPassed: 31, lateMarks: 3 })
  // December has 26 working days: 22 present and four special ones. Payable are 22 + 0.5 + 1 for
  // paid leave + 4 Sundays + 1 holiday = 28.5, less a penalty of 1 for seven late days at three
  // marks each. The remaining 3.5 of 31 are lost.
  expect(sums).toMatchObject({ P: 22, HD: 1, LP: 1, LU: 1, A: 1, WO: 4, H: 1, late: 7, late_penalty: 1, payable_days: 27.5, lop_days: 3.5 })
  // Seven days have passed, and the first has no result, so it counts neither as paid nor as lost.
  // Paid are the 2nd, 5th, 6th and 7th, lost the 3rd and 4th. Codes after the 7th are still shown.
  const soFar = monthSums([undefined, ...days.slice(1)], { daysPassed: 7, lateMarks: 0 })
  expect([soFar.codes[0], soFar.codes[30], soFar.payable_days, soFar.lop_days]).toEqual(['', 'P', 4, 2])
})

test('leave takes only working days, while a rotation counts all days', () => {
  const isFree = (on: string) => on === '2026-12-25' || on === '2026-12-27'
  // Of the five days, the 25th and the 27th are free, which leaves 3.
  expect([leaveDays('2026-12-24', '2026-12-28', 0, isFree), leaveDays('2026-12-24', '2026-12-24', 1, isFree)]).toEqual([3, 0.5])
  const days = rotated(shifts, { from: '2026-12-07', to: '2026-12-20', every: 7, weekdays: [1, 2, 3, 4, 5, 6] })
  // The free Sunday, the 13th, counts towards the seven days, so the night shift starts on the
  // 14th. Counting only working days, it would start on the 15th.
  expect([days.length, days.find(({ item }) => item === night)?.day]).toEqual([12, '2026-12-14'])
  expect(addDays(days.at(-1)!.day, 1)).toBe('2026-12-20')
})
