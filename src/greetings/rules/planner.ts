// What the team's calendar of greetings shows, and what it proposes for a festival.
import { addMonths, type Day, eachDay, monthEnd, monthNames, monthStart } from '../../toolkit/rules/calendar.ts'
import type { Greeting } from '../operations.ts'
import { type Festival, festivalsOn, festivalTypes, hasFestivalData } from './festivals.ts'
import { greetingName } from './frame.ts'
import { type Panchang, panchang } from './indian-calendar.ts'

export const categories: Record<string, string> = { festival: 'Festival', national: 'National day', greeting: 'Greeting', business: 'Business' }
export const categoryName = ({ category = '' }: Greeting) => categories[category] ?? 'Greeting'

/** The frame colours to choose from, the usual one first. */
export const colours = ['#b45309', '#be123c', '#7c3aed', '#1d4ed8', '#0f766e', '#15803d', '#9d174d', '#7c2d12', '#334155', '#0369a1']

/** The company on the preview where no customer is chosen. */
export const sample = {
  org_name: 'Sample Organisation',
  org_addr: '12, Market Road',
  org_city: 'Bengaluru',
  org_pin: '560001',
  org_phone: '98450 00000',
  org_email: 'hello@sample.example',
}

const styles: [style: string, words: string[]][] = [
  ['diya', ['diwali', 'deepavali', 'dhanteras', 'karthigai', 'dev deepawali']],
  ['rangoli', ['holi', 'rangoli', 'pongal', 'sankranti', 'onam', 'ugadi', 'gudi']],
  ['floral', ['christmas', 'new year', 'children', 'teacher', 'women', 'yoga', 'doctor']],
]
/** Returns a greeting for a festival, with a frame and colour that suit it. Add the day yourself. */
export function draftFor({ name, type }: Festival) {
  const holds = (words: string[]) => words.some(word => name.toLowerCase().includes(word))
  const isNational = type === 'gazetted' && holds(['republic', 'independence', 'gandhi'])
  const frame_style = isNational ? 'tricolour' : (styles.find(([, words]) => holds(words))?.[0] ?? 'royal')
  const ofStyle: Record<string, string> = { tricolour: '#1d4ed8', diya: '#7c3aed', rangoli: '#be123c' }
  return {
    title: name,
    greeting: '',
    description: '',
    frame_style,
    category: isNational ? 'national' : type === 'observance' ? 'greeting' : 'festival',
    frame_color: ofStyle[frame_style] ?? (holds(['eid', 'id-ul', 'milad', 'muharram']) ? '#0f766e' : '#b45309'),
  }
}

/** Returns the festivals that have no greeting among `events`. A festival and its greeting have the same name. */
export function withoutGreeting(festivals: readonly Festival[], events: readonly Greeting[]) {
  const taken = events.map(event => greetingName(event).toLowerCase())
  return festivals.filter(({ name }) => !taken.includes(name.trim().toLowerCase()))
}

const both = (one: string | number, other: string | number, between: string) => (one === other ? `${one}` : `${one}${between}${other}`)
/** Returns a month as "November 2026". */
export const monthTitle = (month: Day) => `${monthNames[Number(month.slice(5, 7)) - 1]} ${month.slice(0, 4)}`
/** Returns the months and years of India's calendars in which this month falls, as one line. */
export function indianMonth(month: Day) {
  const [first, last] = [panchang(monthStart(month)), panchang(monthEnd(month))]
  const samvat = both(first.vikramSamvat, last.vikramSamvat, '–')
  const shaka = both(first.national.year, last.national.year, '–')
  const names = both(first.lunarMonth, last.lunarMonth, ' – ')
  return `${names} (Hindu month) · Vikram Samvat ${samvat} · Shaka ${shaka} · ${first.national.month} – ${last.national.month} (Indian National)`
}
/** Returns the note below the team's calendar. It says how reliable the festivals of that year are. */
export function calendarNote(month: Day) {
  const year = month.slice(0, 4)
  return hasFestivalData(year)
    ? 'Panchang computed for 6 AM IST; regional calendars can differ by a day. Islamic festival dates depend on moon sighting.'
    : `Festival list is loaded for 2025–2027 — for ${year} the calendar shows Panchang, Purnima / Amavasya / Ekadashi / Sankranti and fixed national days. Add your own events for any date.`
}

/** Returns the almanac of a day with its festivals. */
export const indianDay = (day: Day) => ({ ...panchang(day), festivals: festivalsOn(day) })
type IndianDay = ReturnType<typeof indianDay>

export interface Chip {
  text: string
  look: 'event' | 'marker' | Festival['type']
}
const files = ({ media = [] }: Greeting) => (media.length > 0 ? ` · 📷${media.length}` : '')
const named = ({ icon, name }: Panchang['markers'][number]) => `${icon} ${name}`
/** Returns the labels in a day of the calendar: its greetings, festivals, Ekadashi and Sankranti. */
export const dayChips = ({ festivals, markers }: IndianDay, events: readonly Greeting[]): Chip[] => [
  ...events.map((event): Chip => ({ text: `★ ${greetingName(event)}${files(event)}`, look: 'event' })),
  ...festivals.map(({ name, type }): Chip => ({ text: name, look: type })),
  ...markers.filter(({ type }) => type === 'ekadashi' || type === 'sankranti').map((marker): Chip => ({ text: named(marker), look: 'marker' })),
]
/** Returns the labels at the top of a day's panel: its festivals, full or new moon, Ekadashi and Sankranti. */
export const festivalChips = ({ festivals, markers }: IndianDay): Chip[] => [
  ...festivals.map(({ name, type }): Chip => ({ text: name, look: type })),
  ...markers.map((marker): Chip => ({ text: named(marker), look: 'marker' })),
]
/** Returns the tooltip of a day in the calendar. Its Indian date, its festivals and its greetings have a line each. */
export const dayHelp = ({ weekday, tithi, nakshatra, festivals, markers }: IndianDay, events: readonly Greeting[]) =>
  [
    `${weekday} · ${tithi.paksha} ${tithi.name} · ${nakshatra}`,
    ...[...festivals, ...markers].map(({ name }) => name),
    ...events.map(event => `Event: ${greetingName(event)}`),
  ].join('\n')

export interface Entry extends Chip {
  day: Day
  about: string
}
/** Returns all greetings, festivals and Sankrantis of a month, day by day. `on` must return the greetings of a day. */
export const monthEntries = (month: Day, on: (day: Day) => readonly Greeting[]) =>
  eachDay(monthStart(month), monthEnd(month)).flatMap((day): Entry[] => {
    const { festivals, markers } = indianDay(day)
    return [
      ...on(day).map((event): Entry => {
        const { length } = event.media ?? []
        return { day, text: greetingName(event), look: 'event', about: `Your event · ${categoryName(event)}${length > 0 ? ` · 📷 ${length}` : ''}` }
      }),
      ...festivals.map(({ name, type }): Entry => ({ day, text: name, look: type, about: festivalTypes[type] })),
      ...markers.flatMap((marker): Entry[] => (marker.type === 'sankranti' ? [{ day, text: named(marker), look: 'marker', about: 'Sankranti' }] : [])),
    ]
  })

/** Returns a day's date in the Hindu and the national calendar, as one line. */
export const hinduDate = ({ lunarMonth, tithi, vikramSamvat, national }: Panchang) =>
  `${lunarMonth} ${tithi.paksha} ${tithi.name} · Vikram Samvat ${vikramSamvat} · ${national.text}`
/** Returns the rows of a day's almanac, each with its label. `weekday`: the English name of the day. */
export const almanac = (day: Day, weekday: string): [label: string, value: string | number][] => {
  const its = panchang(day)
  return [
    ['Weekday (Vara)', `${weekday} · ${its.weekday}`],
    ['Tithi', `${its.tithi.paksha} ${its.tithi.name} (${((its.tithi.no - 1) % 15) + 1})`],
    ['Paksha', its.tithi.paksha === 'Shukla' ? 'Shukla (waxing moon)' : 'Krishna (waning moon)'],
    ['Nakshatra', its.nakshatra],
    ['Hindu month', `${its.lunarMonth} (Amanta)`],
    ['Vikram Samvat', its.vikramSamvat],
    ['Shaka Samvat', its.shakaSamvat],
    ['Indian National', its.national.text],
    ['Sun sign', its.sunRashi],
    ['Moon sign', its.moonRashi],
  ]
}

/** Returns the first day of the month that is `by` months later, or earlier when `by` is below 0. */
export const turnedTo = (month: Day, by: number) => monthStart(addMonths(monthStart(month), by))
