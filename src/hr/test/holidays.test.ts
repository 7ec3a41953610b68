/*
 * Checks the rules for holidays: which ones clash, how a year's list is copied or prepared, and
 * which figures stand above it. All are called directly with small lists, and the current day is
 * passed in as a text.
 */
import { expect, test } from 'vitest'
import { collision, holidayFigures, movedTo, nationalHolidays, ofBranch, whyNotAdded } from '../rules/holidays.ts'

/**
 * Branch 0 means that the holiday holds in all branches.
 */
const holiday = (id: number, hol_date: string, hol_name: string, branch_id = 0, hol_type = 'festival') => ({ id, hol_date, hol_name, branch_id, hol_type })

test('two holidays collide when somebody would have both on one day', () => {
  const local = holiday(1, '2026-08-15', 'Temple fair', 1)
  // The fair is only for branch 1, but the other holiday is for everybody, so branch 1 would have
  // both.
  expect(collision([local], holiday(0, '2026-08-15', 'Independence Day'))).toBe(local)
  expect(collision([local], holiday(0, '2026-08-15', 'Harvest', 2))).toBeUndefined()
  // The same id is the holiday itself, being renamed, and doesn't clash with its stored row.
  expect(collision([local], { ...local, hol_name: 'Fair' })).toBeUndefined()
  expect(ofBranch([local, holiday(2, '2026-12-25', 'Christmas')], 2).map(({ id }) => id)).toEqual([2])
})

test('holidays are copied to another year, except 29 February if the year lacks it', () => {
  const leap = [holiday(1, '2028-02-29', 'Founding day'), holiday(2, '2028-10-27', 'Diwali', 3)]
  // The copy has no id, as it is a new row, but keeps its branch.
  expect(movedTo(2029, leap)).toEqual([{ hol_date: '2029-10-27', hol_name: 'Diwali', hol_type: 'festival', branch_id: 3 }])
  expect(nationalHolidays(2027).map(({ hol_date, hol_type }) => `${hol_date} ${hol_type}`)).toEqual([
    '2027-01-26 national',
    '2027-05-01 national',
    '2027-08-15 national',
    '2027-10-02 national',
    '2027-12-25 festival',
  ])
  const row = { ...nationalHolidays(2027)[0]!, isTicked: true }
  // A name of spaces counts as none.
  expect([[{ ...row, isTicked: false }], [{ ...row, hol_name: ' ' }], [{ ...row, hol_date: '' }], [row]].map(whyNotAdded)).toEqual([
    'Nothing selected',
    'Every selected row needs a date and a name',
    'Every selected row needs a date and a name',
    undefined,
  ])
})

test.each([
  ['2026-12-24', '1 day', 'Next: Christmas · 25/12/2026'],
  ['2026-12-25', 'Today', 'Next: Christmas · 25/12/2026'],
  ['2026-12-26', '—', 'No more holidays in 2026'],
])('on %s the next holiday is %s', (now, figure, caption) => {
  // Christmas has no type here and is counted as a festival.
  const year = [holiday(1, '2026-01-26', 'Republic Day', 0, 'national'), holiday(2, '2026-12-25', 'Christmas', 0, '')]
  expect(holidayFigures(year, 2026, now).slice(1)).toEqual([
    ['1 · 1', 'National · Festival'],
    ['0 · 0', 'Company · Optional'],
    [figure, caption],
  ])
})
