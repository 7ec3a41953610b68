// A beat while it is edited: the lines of its schedule, the order of its customers, and what must be put right before it is saved.
import { type Day, weekday } from '../../toolkit/rules/calendar.ts'
import type { BeatToSave, SavedBeat, ScheduleToSave } from '../operations.ts'
import { monthly, weekDays } from './runs.ts'

const daily = 1
export const weekly = 2
const workdays = [1, 2, 3, 4, 5, 6]

/** A new line is for the day on which it is entered; nobody begins on a Sunday. */
export const newSchedule = (today: Day, freq_type = weekly): ScheduleToSave => ({
  id: 0,
  freq_type,
  week_days: freq_type === daily ? workdays : [weekday(today) || 1],
  month_day: 1,
  salesman_id: 0,
  start_date: today,
  end_date: null,
  active_stat: 1,
})

export const editedSchedule = (line: SavedBeat['schedules'][number], today: Day): ScheduleToSave => ({
  id: line.id,
  freq_type: line.freq_type,
  week_days: weekDays(line.week_days),
  month_day: line.month_day || 1,
  salesman_id: line.salesman_id || 0,
  start_date: line.start_date || today,
  end_date: line.end_date || null,
  active_stat: line.active_stat,
})

/** Whoever turns a line with one day to daily means every day of work. */
export const withFrequency = (line: ScheduleToSave, freq_type: number): ScheduleToSave => ({
  ...line,
  freq_type,
  ...(freq_type === daily && line.week_days.length <= 1 && { week_days: workdays }),
})

export const withDay = (line: ScheduleToSave, day: number, isOn: boolean): ScheduleToSave => {
  const others = line.week_days.filter(other => other !== day)
  return { ...line, week_days: isOn ? [...others, day] : others }
}

/** One place up or down, as far as there is one. */
export function moved<T>(list: readonly T[], place: number, by: 1 | -1) {
  const [one, other] = [list[place], list[place + by]]
  return one === undefined || other === undefined ? [...list] : list.with(place, other).with(place + by, one)
}

/** What is wrong first, in the words of a message; `at`: the box that is meant. */
export function faultOf({ beat_name, schedules }: Pick<BeatToSave, 'beat_name' | 'schedules'>) {
  if (beat_name.trim().length < 2) return { title: 'Enter the beat name', text: '', isName: true }
  for (const [place, { freq_type, week_days, month_day, start_date }] of schedules.entries()) {
    const title = `Schedule line ${place + 1}`
    if (freq_type !== monthly && week_days.length === 0) return { title, text: 'Tick at least one day.' }
    if (freq_type === monthly && !(month_day >= 1 && month_day <= 31)) return { title, text: 'Day of month must be 1–31.' }
    if (!start_date) return { title, text: 'Enter the From date.' }
  }
}
export const isUnassigned = ({ salesman_id, schedules }: Pick<BeatToSave, 'salesman_id' | 'schedules'>) =>
  !salesman_id && schedules.some(line => !line.salesman_id)
