import { expect, test } from 'vitest'
import { festivalsOn, hasFestivalData } from '../rules/festivals.ts'
import { nationalDate, panchang } from '../rules/indian-calendar.ts'
import { dayChips, draftFor, indianDay, indianMonth, monthEntries, withoutGreeting } from '../rules/planner.ts'

test('the national calendar begins with spring, a day earlier in leap years', () => {
  const days = {
    '2024-03-20': '30 Phalguna 1945 Saka',
    '2024-03-21': '1 Chaitra 1946 Saka',
    '2025-03-21': '30 Phalguna 1946 Saka',
    '2025-03-22': '1 Chaitra 1947 Saka',
    '2025-08-15': '24 Shravana 1947 Saka',
    '2025-09-22': '31 Bhadra 1947 Saka',
    '2025-09-23': '1 Ashvina 1947 Saka',
    '2026-01-01': '11 Pausha 1947 Saka',
    '2028-03-21': '1 Chaitra 1950 Saka',
  }
  expect(Object.fromEntries(Object.keys(days).map(day => [day, nationalDate(day).text]))).toEqual(days)
})

test('the panchang has the lunar day at six in the morning, and marks the day in which the moon is full or new', () => {
  const marks = (day: string) => [panchang(day).tithi.no, ...panchang(day).markers.map(({ type }) => type)]
  expect(['2025-10-07', '2025-10-21', '2025-10-22', '2025-09-21', '2025-09-22', '2025-10-03', '2025-10-17'].map(marks)).toEqual([
    [15, 'purnima'],
    [30, 'amavasya'],
    [1],
    [30],
    [1, 'amavasya'],
    [11, 'ekadashi'],
    [26, 'ekadashi', 'sankranti'],
  ])
  const years = (day: string) => [panchang(day).vikramSamvat, panchang(day).shakaSamvat]
  expect(['2024-04-08', '2024-04-09', '2025-03-29', '2025-03-30', '2026-01-31'].map(years)).toEqual([
    [2080, 1945],
    [2081, 1946],
    [2081, 1946],
    [2082, 1947],
    [2082, 1947],
  ])
})

test('lunar months are those of the almanacs, the added ones too', () => {
  const months = {
    '2015-06-20': 'Adhik Ashadha',
    '2018-05-20': 'Adhik Jyeshtha',
    '2020-09-20': 'Adhik Ashwin',
    '2023-07-20': 'Adhik Shravana',
    '2026-05-20': 'Adhik Jyeshtha',
    '2026-06-20': 'Jyeshtha',
    '2025-03-30': 'Chaitra',
  }
  expect(Object.fromEntries(Object.keys(months).map(day => [day, panchang(day).lunarMonth]))).toEqual(months)
  expect(indianMonth('2025-03-01')).toBe('Phalguna – Chaitra (Hindu month) · Vikram Samvat 2081–2082 · Shaka 1946–1947 · Phalguna – Chaitra (Indian National)')
})

test('a festival proposes its greeting; one that has a greeting proposes none', () => {
  const looks = (name: string, type: 'gazetted' | 'restricted' | 'observance' = 'restricted') => {
    const { frame_style, frame_color, category } = draftFor({ name, type })
    return [frame_style, frame_color, category]
  }
  expect(looks('Diwali', 'gazetted')).toEqual(['diya', '#7c3aed', 'festival'])
  expect(looks('Holika Dahan')).toEqual(['rangoli', '#be123c', 'festival'])
  expect(looks('Republic Day', 'gazetted')).toEqual(['tricolour', '#1d4ed8', 'national'])
  expect(looks('Republic Day')).toEqual(['royal', '#b45309', 'festival'])
  expect(looks('Eid ul-Fitr', 'gazetted')).toEqual(['royal', '#0f766e', 'festival'])
  expect(looks('International Yoga Day', 'observance')).toEqual(['floral', '#b45309', 'greeting'])

  const day = '2025-10-02'
  const festivals = festivalsOn(day)
  expect(festivals.map(({ name }) => name)).toEqual(['Gandhi Jayanti', 'Dussehra'])
  expect(withoutGreeting(festivals, [{ title: 'gandhi jayanti' }]).map(({ name }) => name)).toEqual(['Dussehra'])
  expect(dayChips(indianDay(day), [{ title: 'Sale', media: [{ media_type: 'image' }] }]).map(({ text }) => text)).toEqual([
    '★ Sale · 📷1',
    'Gandhi Jayanti',
    'Dussehra',
  ])
  expect([hasFestivalData(2028), festivalsOn('2028-12-25'), festivalsOn('2028-08-15')]).toEqual([false, [], [{ name: 'Independence Day', type: 'gazetted' }]])
  expect(monthEntries('2028-02-01', () => []).map(({ about }) => about)).toEqual(['Sankranti'])
})
