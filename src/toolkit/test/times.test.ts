import { expect, test } from 'vitest'
import { dateTimeText } from '../rules/calendar.ts'
import { installTimes } from '../rules/times.ts'

const date = new Date('2026-11-12T10:05:09Z')
const before = [date.toLocaleDateString(), date.toLocaleString('en-GB', { second: 'numeric' }), new Date(Number.NaN).toLocaleString()]
installTimes(Date)
installTimes(Date)

// The times that `Date` writes itself follow the zone of the process, here universal time; those of Nivra are always India's.
test.each([
  [date.toLocaleString(), '12 Nov 2026, 03:35 PM'],
  [date.toLocaleString([], undefined), '12 Nov 2026, 03:35 PM'],
  [date.toLocaleTimeString(), '03:35 PM'],
  [date.toLocaleString('en-GB'), '12/11/2026, 10:05:09 AM'],
  [date.toLocaleString('en-GB', { timeZone: 'Asia/Kolkata' }), '12/11/2026, 3:35:09 PM'],
  [date.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' }), '10:05 AM'],
  [date.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit', hour12: false }), '10:05'],
  [date.toLocaleString('en-GB', { year: 'numeric', month: 'short', day: 'numeric' }), '12 Nov 2026'],
  [date.toLocaleDateString(), before[0]],
  [date.toLocaleString('en-GB', { second: 'numeric' }), before[1]],
  [new Date(Number.NaN).toLocaleString(), before[2]],
  [dateTimeText(new Date(Number.NaN)), 'Invalid Date'],
])('%s', (shown, expected) => expect(shown.replaceAll('\u202f', ' ')).toBe(expected))

test("a wrong call fails as it does without Nivra's defaults", () => expect(() => date.toLocaleString('no such locale')).toThrow(RangeError))
