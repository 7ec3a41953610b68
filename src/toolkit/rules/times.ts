// Makes `Date` write times in India's way where the caller chooses no other: "12 Nov 2026, 03:35 PM". Installed in every page and in the host.
import { dateTimeText, timeText } from './calendar.ts'

const clockFields = ['hour12', 'hourCycle']
const timeFields = ['hour', 'minute', 'timeStyle']
const allFields = [...timeFields, 'weekday', 'era', 'year', 'month', 'day', 'second', 'dateStyle', 'fractionalSecondDigits', 'dayPeriod']

type Locales = Intl.LocalesArgument | null
type Options = Intl.DateTimeFormatOptions | null
const hold = (options: Options | undefined, fields: string[]) => fields.some(field => field in (options ?? {}))
const capitals = (text: string) => text.replace(/(?<![a-zA-Z])[ap]m(?![a-zA-Z])/g, word => word.toUpperCase())

/**
 * Makes `toLocaleString` and `toLocaleTimeString` of all dates write India's time: "12 Nov 2026, 03:35 PM" and "03:35 PM". A call with a format keeps that
 * format. Only its clock gets AM and PM, unless the format chooses 12 or 24 hours. `dates`: the class `Date`.
 */
export function installTimes(dates: DateConstructor & { __nivra12h?: boolean }) {
  if (dates.__nivra12h) return
  dates.__nivra12h = true

  const change = (method: 'toLocaleString' | 'toLocaleTimeString', plain: (instant: Date) => string, showsTime: (options?: Options) => boolean) => {
    const platform = dates.prototype[method] as (locales?: Locales, options?: Options) => string
    dates.prototype[method] = function (this: Date, ...asked: [Locales?, Options?]) {
      const [locales, options] = asked
      try {
        if (!Number.isNaN(this.getTime()) && !hold(options, clockFields)) {
          if ((locales == null || (Array.isArray(locales) && locales.length === 0)) && options == null) return plain(this)
          if (showsTime(options)) return capitals(platform.call(this, locales ?? undefined, { ...options, hour12: true }))
        }
      } catch {} // the platform says what is wrong with the call
      return platform.apply(this, asked)
    }
  }
  change('toLocaleString', dateTimeText, options => !hold(options, allFields) || hold(options, timeFields))
  change('toLocaleTimeString', timeText, () => true)
}
