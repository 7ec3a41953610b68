import { type Day, monthNames, weekday } from '../../toolkit/rules/calendar.ts'
import { weekDays } from './schedule.ts'

/** "Saturday, 19 December" */
export const dayInWords = (day: Day) => `${weekDays[weekday(day)]}, ${Number(day.slice(8))} ${monthNames[Number(day.slice(5, 7)) - 1]}`
