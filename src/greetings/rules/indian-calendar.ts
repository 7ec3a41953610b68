// Indian dates of any day: the national calendar, and the panchang at six in the morning, India's time, wherever this runs. Computed from the longitudes
// of Sun and Moon, to within minutes.
import { type Day, daysFrom } from '../../toolkit/rules/calendar.ts'

const sakaMonths = ['Chaitra', 'Vaishakha', 'Jyeshtha', 'Ashadha', 'Shravana', 'Bhadra', 'Ashvina', 'Kartika', 'Agrahayana', 'Pausha', 'Magha', 'Phalguna']
const tithis = [
  'Pratipada',
  'Dwitiya',
  'Tritiya',
  'Chaturthi',
  'Panchami',
  'Shashthi',
  'Saptami',
  'Ashtami',
  'Navami',
  'Dashami',
  'Ekadashi',
  'Dwadashi',
  'Trayodashi',
  'Chaturdashi',
]
const nakshatras = [
  'Ashwini',
  'Bharani',
  'Krittika',
  'Rohini',
  'Mrigashira',
  'Ardra',
  'Punarvasu',
  'Pushya',
  'Ashlesha',
  'Magha',
  'Purva Phalguni',
  'Uttara Phalguni',
  'Hasta',
  'Chitra',
  'Swati',
  'Vishakha',
  'Anuradha',
  'Jyeshtha',
  'Mula',
  'Purva Ashadha',
  'Uttara Ashadha',
  'Shravana',
  'Dhanishta',
  'Shatabhisha',
  'Purva Bhadrapada',
  'Uttara Bhadrapada',
  'Revati',
]
const signs = [
  'Mesha (Aries)',
  'Vrishabha (Taurus)',
  'Mithuna (Gemini)',
  'Karka (Cancer)',
  'Simha (Leo)',
  'Kanya (Virgo)',
  'Tula (Libra)',
  'Vrishchika (Scorpio)',
  'Dhanu (Sagittarius)',
  'Makara (Capricorn)',
  'Kumbha (Aquarius)',
  'Meena (Pisces)',
]
const lunarMonths = ['Chaitra', 'Vaishakha', 'Jyeshtha', 'Ashadha', 'Shravana', 'Bhadrapada', 'Ashwin', 'Kartik', 'Margashirsha', 'Pausha', 'Magha', 'Phalguna']
const weekdays = ['Ravivara', 'Somavara', 'Mangalavara', 'Budhavara', 'Guruvara', 'Shukravara', 'Shanivara']
/** Where the Sun's entry into a sign has a name of its own. */
const sankrantis: Record<number, string> = { 0: 'Mesha Sankranti (Solar New Year)', 9: 'Makar Sankranti' }

const turn = (angle: number) => ((angle % 360) + 360) % 360
const sin = (degrees: number) => Math.sin((degrees * Math.PI) / 180)
const centuries = (jd: number) => (jd - 2451545) / 36525
const node = (t: number) => 125.04 - 1934.136 * t

function sunLongitude(jd: number) {
  const t = centuries(jd)
  const m = 357.52911 + 35999.05029 * t - 0.0001537 * t * t
  const centre = (1.914602 - 0.004817 * t - 0.000014 * t * t) * sin(m) + (0.019993 - 0.000101 * t) * sin(2 * m) + 0.000289 * sin(3 * m)
  return turn(280.46646 + 36000.76983 * t + 0.0003032 * t * t + centre - 0.00569 - 0.00478 * sin(node(t)))
}

/** The largest terms of the Moon's course: how much, of the elongation, the Sun's anomaly, the Moon's, and the argument of latitude. */
const terms: [size: number, d: number, m: number, moon: number, f: number][] = [
  [6.288774, 0, 0, 1, 0],
  [1.274027, 2, 0, -1, 0],
  [0.658314, 2, 0, 0, 0],
  [0.213618, 0, 0, 2, 0],
  [-0.185116, 0, 1, 0, 0],
  [-0.114332, 0, 0, 0, 2],
  [0.058793, 2, 0, -2, 0],
  [0.057066, 2, -1, -1, 0],
  [0.053322, 2, 0, 1, 0],
  [0.045758, 2, -1, 0, 0],
  [-0.040923, 0, 1, -1, 0],
  [-0.03472, 1, 0, 0, 0],
  [-0.030383, 0, 1, 1, 0],
  [0.015327, 2, 0, 0, -2],
  [-0.012528, 0, 0, 1, 2],
  [0.01098, 0, 0, 1, -2],
  [0.010675, 4, 0, -1, 0],
  [0.010034, 0, 0, 3, 0],
  [0.008548, 4, 0, -2, 0],
  [-0.007888, 2, 1, -1, 0],
  [-0.006766, 2, 1, 0, 0],
  [-0.005163, 1, 0, -1, 0],
  [0.004987, 1, 1, 0, 0],
  [0.004036, 2, -1, 1, 0],
  [0.003994, 2, 0, 2, 0],
  [0.003861, 4, 0, 0, 0],
  [0.003665, 2, 0, -3, 0],
]

function moonLongitude(jd: number) {
  const t = centuries(jd)
  const elongation = 297.8501921 + 445267.1114034 * t - 0.0018819 * t * t
  const sun = 357.5291092 + 35999.0502909 * t - 0.0001536 * t * t
  const moon = 134.9633964 + 477198.8675055 * t + 0.0087414 * t * t
  const latitude = 93.272095 + 483202.0175233 * t - 0.0036539 * t * t
  const flatter = 1 - 0.002516 * t - 0.0000074 * t * t
  let sum = 218.3164477 + 481267.88123421 * t - 0.0015786 * t * t - 0.00478 * sin(node(t))
  for (const [size, d, m, own, f] of terms) sum += size * (m === 0 ? 1 : flatter) * sin(d * elongation + m * sun + own * moon + f * latitude)
  return turn(sum)
}

/** 0 at new moon, 180 at full moon. */
const elongation = (jd: number) => turn(moonLongitude(jd) - sunLongitude(jd))
/** How far the signs have moved from the seasons, as India's almanacs count it (Lahiri). */
const ayanamsa = (jd: number) => 23.85306 + 1.39722 * centuries(jd) + 0.00031 * centuries(jd) ** 2
const sunSign = (jd: number) => Math.floor(turn(sunLongitude(jd) - ayanamsa(jd)) / 30)
const siderealMoon = (jd: number) => turn(moonLongitude(jd) - ayanamsa(jd))

const LUNAR_MONTH = 29.530589
/** The new moon that is nearest. */
function newMoonNear(jd: number) {
  let at = jd
  for (let pass = 0; pass < 8; pass++) {
    const off = ((elongation(at) + 180) % 360) - 180
    at -= (off / 360) * LUNAR_MONTH
    if (Math.abs(off) < 0.0001) break
  }
  return at
}

function lunarMonthAt(jd: number) {
  let begun = newMoonNear(jd - (elongation(jd) / 360) * LUNAR_MONTH)
  if (begun > jd) begun = newMoonNear(begun - LUNAR_MONTH)
  const sign = sunSign(begun)
  return `${sunSign(newMoonNear(begun + LUNAR_MONTH)) === sign ? 'Adhik ' : ''}${lunarMonths[(sign + 1) % 12]}`
}

/** Computes once for each key. */
function kept<Key, Value>(compute: (key: Key) => Value) {
  const known = new Map<Key, Value>()
  return (key: Key) => {
    if (!known.has(key)) known.set(key, compute(key))
    return known.get(key)!
  }
}

const jdOf = (utc: number) => utc / 86_400_000 + 2440587.5

/** The new moon that the year's first month begins with: the Sun is in the last sign, and leaves it before the next one. */
const chaitraStart = kept((year: number) => {
  const first = newMoonNear(jdOf(Date.UTC(year, 1, 15)))
  let moon = first
  for (let pass = 0; pass < 4; pass++) {
    const next = newMoonNear(moon + LUNAR_MONTH)
    if (sunSign(moon) === 11 && sunSign(next) !== 11) return moon
    moon = next
  }
  return first
})

const isLeap = (year: number) => (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0

/** Returns a day in India's national calendar: its `year` (counted from 78 AD), `month` and `day`, and all three as `text`: "17 Kartika 1948 Saka". */
export function nationalDate(day: Day) {
  const firstOf = (year: number) => `${year}-03-${isLeap(year) ? 21 : 22}`
  const given = Number(day.slice(0, 4))
  const begun = day >= firstOf(given) ? given : given - 1
  let left = daysFrom(firstOf(begun), day)
  let month = 0
  const length = () => (month === 0 ? (isLeap(begun) ? 31 : 30) : month < 6 ? 31 : 30)
  while (month < 11 && left >= length()) {
    left -= length()
    month++
  }
  const [year, name] = [begun - 78, sakaMonths[month]!]
  return { year, month: name, day: left + 1, text: `${left + 1} ${name} ${year} Saka` }
}

export interface Marker {
  type: 'purnima' | 'amavasya' | 'ekadashi' | 'sankranti'
  name: string
  icon: string
}
export type Panchang = ReturnType<typeof panchang>

/**
 * Returns the Indian almanac of a day: its lunar day (`tithi`), months, years and star signs, and as `markers` full moon, new moon, Ekadashi and Sankranti.
 */
export const panchang = kept((day: Day) => {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number)
  const midnight = Date.UTC(year, month - 1, date)
  const start = jdOf(midnight) - 5.5 / 24
  const [end, sunrise] = [start + 1, start + 0.25]
  const phase = elongation(sunrise)
  const no = Math.floor(phase / 12) + 1
  const paksha = no <= 15 ? 'Shukla' : 'Krishna'
  const place = (no - 1) % 15
  const [phaseBefore, phaseAfter, signAfter] = [elongation(start), elongation(end), sunSign(end)]
  const markers: Marker[] = []
  if (phaseBefore < 180 && phaseAfter >= 180) markers.push({ type: 'purnima', name: 'Purnima (Full Moon)', icon: '🌕' })
  if (phaseAfter < phaseBefore) markers.push({ type: 'amavasya', name: 'Amavasya (New Moon)', icon: '🌑' })
  if (place === 10) markers.push({ type: 'ekadashi', name: `${paksha} Ekadashi`, icon: '🪔' })
  if (sunSign(start) !== signAfter)
    markers.push({ type: 'sankranti', name: sankrantis[signAfter] ?? `${signs[signAfter]!.split(' ')[0]} Sankranti`, icon: '☀️' })
  const hasBegun = sunrise >= chaitraStart(year)
  const moon = siderealMoon(sunrise)
  return {
    date: `${year}-${month}-${date}`,
    weekday: weekdays[new Date(midnight).getUTCDay()]!,
    tithi: { no, name: tithis[place] ?? (no === 15 ? 'Purnima' : 'Amavasya'), paksha },
    nakshatra: nakshatras[Math.floor(moon / (360 / 27))]!,
    moonRashi: signs[Math.floor(moon / 30)]!,
    sunRashi: signs[sunSign(sunrise)]!,
    lunarMonth: lunarMonthAt(sunrise),
    vikramSamvat: year + (hasBegun ? 57 : 56),
    shakaSamvat: year - (hasBegun ? 78 : 79),
    national: nationalDate(day),
    /** 0 at new moon, 180 at full moon. */
    moonPhase: phase,
    markers,
  }
})
