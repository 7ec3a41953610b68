// India's festivals, as the government's holiday lists and the almanacs have them. Those of Islam can move by a day with the moon. Their names are
// plain, for greetings print them.
import type { Day } from '../../toolkit/rules/calendar.ts'

/** Whether offices close: for everybody, for those who choose it, or for nobody. */
export const festivalTypes = { gazetted: 'Public holiday', restricted: 'Festival', observance: 'Observance' }
export interface Festival {
  name: string
  type: keyof typeof festivalTypes
}

/** The same days every year, for ever. */
const national: [day: string, name: string][] = [
  ['01-26', 'Republic Day'],
  ['08-15', 'Independence Day'],
  ['10-02', 'Gandhi Jayanti'],
]

const years = [2025, 2026, 2027]
/** Each festival has one day for every year, or one for each of `years`. */
const known: Record<Festival['type'], [name: string, ...days: string[]][]> = {
  gazetted: [
    ['Maha Shivaratri', '02-26', '02-15', '03-06'],
    ['Holi', '03-14', '03-04', '03-22'],
    ['Eid ul-Fitr', '03-31', '03-21', '03-10'],
    ['Ram Navami', '04-06', '03-26', '04-15'],
    ['Mahavir Jayanti', '04-10', '03-31', '04-19'],
    ['Good Friday', '04-18', '04-03', '03-26'],
    ['Buddha Purnima', '05-12', '05-01', '05-20'],
    ['Eid ul-Adha', '06-07', '05-27', '05-17'],
    ['Muharram', '07-06', '06-26', '06-16'],
    ['Janmashtami', '08-16', '09-04', '08-25'],
    ['Milad un-Nabi', '09-05', '08-26', '08-15'],
    ['Dussehra', '10-02', '10-20', '10-09'],
    ['Diwali', '10-20', '11-08', '10-29'],
    ['Guru Nanak Jayanti', '11-05', '11-24', '11-14'],
    ['Christmas', '12-25'],
  ],
  restricted: [
    ['New Year’s Day', '01-01'],
    ['Lohri', '01-13'],
    ['Makar Sankranti', '01-14', '01-14', '01-15'],
    ['Pongal', '01-14', '01-15', '01-15'],
    ['Vasant Panchami', '02-02', '01-23', '02-11'],
    ['Shivaji Jayanti', '02-19'],
    ['Holika Dahan', '03-13', '03-03', '03-21'],
    ['Ugadi', '03-30', '03-19', '04-07'],
    ['Gudi Padwa', '03-30', '03-19', '04-07'],
    ['Vaisakhi', '04-13', '04-14', '04-14'],
    ['Ambedkar Jayanti', '04-14'],
    ['Easter', '04-20', '04-05', '03-28'],
    ['Akshaya Tritiya', '04-30', '04-19', '05-09'],
    ['Rath Yatra', '06-27', '07-16', '07-05'],
    ['Guru Purnima', '07-10', '07-29', '07-18'],
    ['Raksha Bandhan', '08-09', '08-28', '08-17'],
    ['Ganesh Chaturthi', '08-27', '09-14', '09-04'],
    ['Onam', '09-05', '08-26', '09-12'],
    ['Navratri', '09-22', '10-11', '09-30'],
    ['Durga Ashtami', '09-30', '10-19', '10-07'],
    ['Karwa Chauth', '10-10', '10-29', '10-18'],
    ['Dhanteras', '10-18', '11-06', '10-27'],
    ['Govardhan Puja', '10-22', '11-10', '10-30'],
    ['Bhai Dooj', '10-23', '11-11', '10-31'],
    ['Chhath Puja', '10-28', '11-15', '11-04'],
  ],
  observance: [
    ['National Youth Day', '01-12'],
    ['International Women’s Day', '03-08'],
    ['Labour Day', '05-01'],
    ['International Yoga Day', '06-21'],
    ['National Doctors’ Day', '07-01'],
    ['Teachers’ Day', '09-05'],
    ['Children’s Day', '11-14'],
  ],
}

const byDay = new Map<Day, Festival[]>()
const add = (day: Day, festival: Festival) => void byDay.set(day, [...(byDay.get(day) ?? []), festival])
for (const year of years) for (const [day, name] of national) add(`${year}-${day}`, { name, type: 'gazetted' })
for (const type of Object.keys(known) as Festival['type'][])
  for (const [name, ...days] of known[type]) for (const [place, year] of years.entries()) add(`${year}-${days[place] ?? days[0]}`, { name, type })

/** True for a year whose festivals are listed; in other years only the national days are known. */
export const hasFestivalData = (year: number | string) => years.includes(Number(year))

/** Returns the festivals of a day, public holidays first. In years without data only the national days are known. */
export const festivalsOn = (day: Day): readonly Festival[] =>
  hasFestivalData(day.slice(0, 4))
    ? (byDay.get(day) ?? [])
    : national.flatMap(([date, name]): Festival[] => (day.slice(5) === date ? [{ name, type: 'gazetted' }] : []))
