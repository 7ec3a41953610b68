// A day as it is said: "today", "15 October", "15/10/26", "2nd".
import { addDays, addMonths, type Day, isDay, months, today } from '../../toolkit/rules/calendar.ts'

const days: Record<string, number> = {
  today: 0,
  aaj: 0,
  indu: 0,
  innaiku: 0,
  tomorrow: 1,
  yesterday: -1,
  kal: -1,
  ninne: -1,
  netru: -1,
  'day before yesterday': -2,
}
const monthOf = (word: string) => months.findIndex(name => name.toLowerCase() === word.slice(0, 3)) + 1
const two = (number: number) => String(number).padStart(2, '0')

/**
 * Returns the day that was said: "today", "15 October", "15/10/26", "2nd". Where year or month is missing, the present one is meant. Undefined when it is no
 * day, such as "31/9"; but "31 September" is 1 October.
 */
export function spokenDate(said: string, now: Date): Day | undefined {
  const text = said
    .toLowerCase()
    .replace(/(\d)(?:st|nd|rd|th)\b/g, '$1')
    .replace(/[,.]|\bof\b/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  if (isDay(text)) return text
  const day = today(now)
  if (Object.hasOwn(days, text)) return addDays(day, days[text]!)
  const thisYear = day.slice(0, 4)
  /** A day past the month's end runs on into the next. */
  const inMonth = (year: string, month: number, date: string) => addDays(`${year}-${two(month)}-01`, Number(date) - 1)

  const figures = /^(\d{1,2})[ /-](\d{1,2})(?:[ /-](\d{4}|\d\d))?$/.exec(text)
  if (figures) {
    const [, date, month, year = thisYear] = figures
    if (Number(month) < 1 || Number(month) > 12) return
    const meant = inMonth(year.length === 2 ? `20${year}` : year, Number(month), date!)
    return Number(meant.slice(5, 7)) === Number(month) ? meant : undefined
  }
  const named = /^(?:(\d{1,2}) ([a-z]+)|([a-z]+) (\d{1,2}))(?: (\d{4}))?$/.exec(text)
  if (named) {
    const [, date = named[4]!, , , , year = thisYear] = named
    const month = monthOf((named[2] ?? named[3])!)
    return month > 0 ? inMonth(year, month, date) : undefined
  }
  return /^\d{1,2}$/.test(text) ? inMonth(thisYear, Number(day.slice(5, 7)), text) : undefined
}

const ofSomeYear = /^(?:\d{1,2}(?:st|nd|rd|th)?(?: of)? [a-z]+|[a-z]+ \d{1,2}(?:st|nd|rd|th)?|\d{1,2}[ /-]\d{1,2})$/i
/**
 * Returns the day that was said, even when it isn't allowed. A day without a year is last year's or next year's if this year's isn't allowed: "31 December",
 * said in January. Undefined when the text names no day.
 */
export function dayMeant(said: string, now: Date, isAllowed: (day: Day) => boolean): Day | undefined {
  const day = spokenDate(said, now)
  if (!day || isAllowed(day) || !ofSomeYear.test(said.trim())) return day
  const others = [-12, 12].map(by => addMonths(day, by)).filter(other => other.slice(5) === day.slice(5)) // few years have a 29 February
  return others.find(isAllowed) ?? day
}
