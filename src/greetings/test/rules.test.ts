import { expect, test, vi } from 'vitest'
import { plainText } from '../../toolkit/rules/html.ts'
import { isSoundOn, keepSound, keptFor } from '../page/kept.ts'
import { asDrawn, footLines, frameMarkup, greetingName, initials, nameSize, palette } from '../rules/frame.ts'
import { readGradient } from '../rules/gradient.ts'
import { boxCss } from '../rules/look.ts'
import { angleAt, flameScale, ringLight, scaleInto, shineAt } from '../rules/motion.ts'
import { chakra, diyaRow, mandala, rangoliTile, stars, toran } from '../rules/ornaments.ts'
import { cardWidth, greetingTime, longDate, newGreetings, ofSeason, relativeDay, shareText } from '../rules/season.ts'
import { mediaType, toUpload } from '../rules/uploads.ts'

test('a frame mixes all its colours from one; without a valid one it is brown', () => {
  const brown = { fc: 'rgb(180,83,9)', 'fc-dark': 'rgb(81,37,4)', 'fc-deep': 'rgb(40,18,2)', 'fc-soft': 'rgb(248,238,230)', 'fc-light': 'rgb(221,178,144)' }
  for (const colour of ['#b45309', 'B45309', 'red', undefined])
    expect(palette('floral', colour)).toMatchObject({ ...brown, bowl: 'rgb(206,110,27)', orn: brown.fc })
  expect(palette('diya', '#1d4ed8')).toMatchObject({ orn: '#f5c86b', orn2: '#ffe9b0' })
  expect(asDrawn({ frame_style: 'neon', frame_color: 'B45309' })).toEqual({ frame_style: 'royal', frame_color: '#b45309' }) // as the form shows and saves it
})

test.each([
  [{ org_addr: '12 MG Road, Mysuru', org_city: 'Mysuru', org_pin: '570001' }, [['📍 12 MG Road, Mysuru, Mysuru - 570001']]],
  [{ org_addr: 'MG Road', org_city: ' mg road ', org_pin: 570001 as unknown as string }, [['📍 MG Road - 570001']]],
  [{ org_phone: '98450' }, [['📞 98450']]],
  [{ org_addr: 'x'.repeat(36), org_phone: '98450' }, [[`📍 ${'x'.repeat(36)}`, '📞 98450']]],
  [{ org_addr: 'x'.repeat(37), org_phone: '98450' }, [[`📍 ${'x'.repeat(37)}`], ['📞 98450']]],
  [{ org_name: 'Alone' }, []],
])('below a greeting the company’s address has one line when short, else two: %o', (org, lines) => expect(footLines(org)).toEqual(lines))

test('a greeting shows the company and its own words, as text', () => {
  const org = { org_name: 'Ravi & <b>Sons</b>', org_logo: '"><script>' }
  const frame = frameMarkup({ event: { frame_style: 'neon', greeting: 'x'.repeat(17), title: ' ', category: 'business' }, org })
  expect(frame.text).toContain('class="frame greeting fs-royal"')
  expect(frame.text).toContain('Ravi &amp; &lt;b&gt;Sons&lt;/b&gt;')
  expect(frame.text).not.toContain('<script>')
  expect(frame.text).toContain('fr-greet g-lg')
  expect(frame.text).not.toMatch(/fr-title|fr-msg|fr-foot/)
  expect(plainText(frame)).toContain('🎉')
  expect(plainText(frameMarkup({ event: null, org: null } as never))).toContain('Your Organisation Name')
  expect(['Green Valley Stores', 'आशा स्टोर', ''].map(initials)).toEqual(['GV', 'आस', 'N'])
  expect([13, 20, 27, 60].map(length => nameSize('x'.repeat(length)))).toEqual(['7.40', '4.85', '3.60', '3.60'])
  expect(greetingName({ title: ' ', category: 'national' })).toBe('National day greeting')
})

test('a frame is tall for a tall picture whose shape is known, unless it is told otherwise', () => {
  const media = { media_type: 'video', url_path: 'a.mp4' }
  const isTall = (tall?: boolean, ratio = 0.5625) => frameMarkup({ media, mediaBase: '/media/', tall }, () => ratio).text.includes('fr-tall')
  expect([isTall(), isTall(undefined, 0.8), isTall(undefined, 0), isTall(false), isTall(true, 0)]).toEqual([true, false, false, false, true])
})

test.each([
  ['square', 0, 1, 'flex: none; height: 80.000cqw; margin-block: auto'],
  ['wide', 0, 16 / 9, 'flex: none; height: 45.000cqw; margin-block: auto'],
  ['upright', 0, 0.75, 'width: 67.500cqw'],
  ['upright, with a ring', 8, 0.75, 'width: 67.900cqw'],
  ['unknown', 0, 0, ''],
])('the box around a picture takes its shape: %s', (_, ring, ratio, style) =>
  expect(boxCss({ width: 1000, height: 1250 }, { width: 800, height: 900 }, ring, ratio, false)).toBe(style),
)
test('a tall picture runs the full width, and never beyond the frame', () => {
  const room = (ratio: number) => boxCss({ width: 1080, height: 2340 }, { width: 1080, height: 2340 }, 8, ratio, true)
  expect(room(9 / 16)).toBe('width: 100.000cqw; height: 177.778cqw')
  expect(room(0.4)).toBe('width: 86.667cqw; height: 216.667cqw')
})

test('the ornaments are drawn where they belong, and always the same', () => {
  expect(mandala('red', 'blue').text).toContain('<circle cx="199.0" cy="100.0" r="1.3"')
  expect(chakra('navy').text).toMatch(/x2="92.00" y2="50.00".*?cx="93.62" cy="55.74"/s)
  expect([...diyaRow(5, 'red').text.matchAll(/delay:([\d.]+)s/g)].map(([, delay]) => Number(delay))).toEqual([0, 0.35, 0.7, 0, 0.35])
  expect(toran('green').text).toContain('<circle cx="60.0" cy="34.0" r="7" fill="#facc15"/>')
  expect(toran('green').text).toContain('<circle cx="120.0" cy="8.0" r="7" fill="#f97316"/>')
  expect(stars(2).text).toMatch(/cx="49.0" cy="33.6" r="0.19" opacity="0.55".*cx="44.3" cy="30.4" r="0.18" opacity="0.93"/)
  expect(rangoliTile('rgb(180,83,9)', 'rgb(248,238,230)').text).toMatch(/^url\('data:image\/svg\+xml,[^"'\n()]+'\)$/)
})

test('a gradient is read with its angle and places, which are even where none are given', () => {
  const stop = (color: string, pos: number) => ({ color, pos })
  expect(readGradient('linear-gradient(120deg, red, rgba(255,240,200,.5), blue)')).toEqual({
    angle: 120,
    stops: [stop('red', 0), stop('rgba(255,240,200,.5)', 0.5), stop('blue', 1)],
  })
  expect(readGradient(' linear-gradient(red 20%, blue)')).toEqual({ angle: 180, stops: [stop('red', 0.2), stop('blue', 1)] })
})

test('what moves in a video is where the screen has it', () => {
  expect([angleAt(15, 30), angleAt(15, 40)].map(angle => (angle * 180) / Math.PI)).toEqual([180, 135])
  const scales: [time: number, delay: number, across: number, up: number][] = [
    [0, 0, 1, 1],
    [0.64, 0, 0.92, 1.08],
    [1.6, 0, 1.05, 0.94],
    [3.2, 0, 1, 1],
    [0.5, 0.7, 1, 1],
  ]
  for (const [time, delay, across, up] of scales) {
    const scale = flameScale(time, delay)
    expect(scale[0]).toBeCloseTo(across, 5)
    expect(scale[1]).toBeCloseTo(up, 5)
  }
  const ring = { x: 0, y: 0, w: 100, h: 50, angle: 90, period: 7 }
  for (const [time, left] of [
    [0, 0],
    [3.5, -70],
    [7, -140],
    [14, 0],
  ] as const)
    expect(ringLight(ring, time).left).toBeCloseTo(left, 5)
  expect(shineAt({ x: 100 }, 10, 0)).toBe(-200)
  expect(shineAt({ x: 100 }, 10, 3)).toBeUndefined()
  expect(scaleInto(1920, 1080, 90, { w: 1080, h: 1920 }, 'contain')).toBe(1)
  expect(scaleInto(1920, 1080, 0, { w: 960, h: 1080 }, 'cover')).toBe(1)
})

test('a greeting is new from its last change on, and not when it is long over', () => {
  const day = (event_date: string, more = {}) => ({ event_date, created_at: '2026-12-01 10:00:00', ...more })
  expect(greetingTime(day('', { updated_at: 'soon', media: [{ media_type: 'image', created_at: '2026-12-02T10:00:00Z' }] }))).toBe(
    Date.parse('2026-12-02T10:00Z'),
  )
  expect(greetingTime({})).toBe(0)
  const all = [day('2026-12-21'), day('2026-12-20'), day('2026-12-24'), day('2027-01-03')]
  expect(newGreetings(all, 0, '2026-12-24').map(({ event_date }) => event_date)).toEqual(['2026-12-21', '2026-12-24', '2027-01-03'])
  expect(newGreetings(all, Date.parse('2026-12-01T10:00Z'), '2026-12-24')).toEqual([])
  expect(ofSeason([...all, day('2026-10-24')], 'recent', '2026-12-24').map(({ event_date }) => event_date)).toEqual(['2026-12-21', '2026-12-20'])
})

test('days and texts are written as users read them, and a card fits into the window', () => {
  expect(['2026-08-22', '2026-01-26', '', '0-1-1'].map(longDate)).toEqual(['Saturday, 22 August 2026', 'Monday, 26 January 2026', '', ''])
  expect(['2026-12-24', '2026-12-25', '2027-01-02', '2026-12-23', '2026-12-18'].map(day => relativeDay(day, '2026-12-24'))).toEqual([
    'Today',
    'Tomorrow',
    'in 9 days',
    'Yesterday',
    '6 days ago',
  ])
  expect([{ greeting: 'Happy Pongal' }, { title: ' Pongal ' }, {}].map(greeting => shareText(greeting, 'Asha'))).toEqual([
    'Happy Pongal — Asha',
    'Happy Pongal — Asha',
    'Warm wishes — Asha',
  ])
  expect([cardWidth(1366, 768, 76), cardWidth(900, 500, 76), cardWidth(280, 300, 76)]).toEqual([300, 212.8, 200])
})

test('photos and videos are uploaded, twenty at once', () => {
  const photos = Array.from({ length: 23 }, (_, at) => `/home/gita/PHOTO${at}.JPG`)
  expect(toUpload(['a.txt', ...photos, 5, 'b.exe'])).toEqual(photos.slice(0, 20))
  expect([toUpload(undefined), mediaType('Diwali.MOV'), mediaType('jpg')]).toEqual([[], 'video/quicktime', undefined])
})

test('a design and the sound can be chosen also while the browser’s storage is full', () => {
  const setItem = () => {
    throw new Error('QuotaExceededError')
  }
  vi.stubGlobal('localStorage', { getItem: () => '{"7":{"style":"royal","color":"#b91c1c"}}', setItem })
  keptFor('NIVRA1').keepDesign({ id: 7 }, { style: 'minimal' })
  expect(keptFor('NIVRA1').inChosenDesign({ id: 7 })).toEqual({ id: 7, frame_style: 'minimal', frame_color: '#b91c1c' })
  keepSound(false)
  expect(isSoundOn()).toBe(false)
})
