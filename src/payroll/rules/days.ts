import { type Day, monthNames, weekday, weekdayNames } from '../../toolkit/rules/calendar.ts'

/** "Saturday, 19 December" */
export const dayInWords = (day: Day) => `${weekdayNames[weekday(day)]}, ${Number(day.slice(8))} ${monthNames[Number(day.slice(5, 7)) - 1]}`
