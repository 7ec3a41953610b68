// What the tabs of Beat Management share: the user, the company's beats, and the way from a run to its day.
import { must } from '../../toolkit/page/ask.ts'
import { go, isBuilt } from '../../toolkit/page/go.ts'
import { choiceFilter, type dayFilter } from '../../toolkit/page/report-filters.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Day } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { withOwn } from '../../toolkit/rules/record-fields.ts'
import type { BeatMeta, BeatRow, Run, ScheduleRow } from '../operations.ts'

export { badge } from '../rules/visit-cards.ts'

export interface Office {
  meta: BeatMeta
  /** The beats as they were read last. */
  beats: BeatRow[]
  schedules: ScheduleRow[]
  /** Reads beats and schedules again. Throws when they can't be read. */
  readBeats(): Promise<void>
  /** These are called each time the beats have been read. */
  whenRead: (() => void)[]
  /** Counts the collections and return requests that wait for a decision. */
  countWaiting(): void
  /** The entries that were counted, by tab; and the functions that are called after each count. */
  waiting: { [Tab in 'coll' | 'ret']?: { day: Day; salesman_name: string }[] }
  /** The number of collections that somebody has begun to post. */
  inPosting: number
  whenCounted: (() => void)[]
  /** Opens the editor: without an id for a new beat. */
  edit?: (id?: number) => void
}

/**
 * Returns what all tabs of Beat Management share. `beats` and `schedules` are empty until `readBeats` is called. `countWaiting` must put the entries that wait
 * for a decision into `waiting`, and then call each function in `whenCounted`.
 */
export function openOffice(meta: BeatMeta, countWaiting: () => void): Office {
  const office: Office = {
    meta,
    beats: [],
    schedules: [],
    whenRead: [],
    countWaiting,
    waiting: {},
    inPosting: 0,
    whenCounted: [],
    async readBeats() {
      Object.assign(office, await must('beatList', {}))
      for (const tell of office.whenRead) tell()
    },
  }
  return office
}

/**
 * Returns the `markup` of a box for choosing a salesman. `value` returns the salesman's id, or 0 for all. Users who are salesmen get no box: the server sends
 * them only their own entries.
 */
export const salesmanBox = ({ meta }: Office, id: string) => {
  const box = choiceFilter({
    id,
    says: 'Salesman',
    choices: [['', 'All salesmen'], ...meta.salesmen.map(({ id, name }): [string, string] => [String(id), name])],
  })
  const value = () => Number(box.value())
  return meta.me.sales ? { markup: html``, value: () => 0 } : { ...box, value }
}

/** Returns the name of a salesman, also of one who has left and still has a beat. "Salesman 7" if his name isn't known. */
export const salesmanName = ({ meta, beats }: Office, id: number) =>
  meta.salesmen.find(salesman => salesman.id === id)?.name || beats.find(({ salesman_id }) => salesman_id === id)?.salesman_name || `Salesman ${id}`

/**
 * Returns the salesmen to choose from for a beat or a line of its schedule. `own`: the id of the present salesman, 0 for none. He is among them even if he has
 * left the company.
 */
export const salesmenFor = (office: Office, own: number) =>
  withOwn(
    office.meta.salesmen.flatMap(({ id, name, has_left }) => (has_left ? [] : { value: id, text: name })),
    { value: own, text: salesmanName(office, own) },
  ).map(({ value, text }): [number, string] => [value, text])

/** The boxes for the two days of a period. */
export type Days = Record<'from' | 'to', ReturnType<typeof dayFilter>>

/** Opens a beat's day on the page Today's Beat. A day to come isn't opened: a message says so. For a salesman, a past day isn't opened either. */
export function openRun({ meta: { me, today } }: Office, { date, beat_id, salesman_id }: Run) {
  if (!isBuilt('beat_today')) return
  if (date > today) return ui.toast("That day hasn't come yet", 'info')
  if (me.sales && date !== today) return ui.toast("Only today's beat can be opened", 'info')
  go('beat_today', { date, beat: beat_id, ...(!me.sales && salesman_id && { salesman: salesman_id }) })
}
