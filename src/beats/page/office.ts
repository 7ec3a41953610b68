// What the tabs of Beat Management share: who works here, the company's beats, and the way from a run to the day on which it is worked.
import { must } from '../../toolkit/page/ask.ts'
import { go, isBuilt } from '../../toolkit/page/go.ts'
import { choice, type day } from '../../toolkit/page/report-filters.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Day } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { BeatMeta, BeatRow, Run, ScheduleRow } from '../operations.ts'

export { badge } from '../rules/visit-cards.ts'

export interface Office {
  meta: BeatMeta
  /** As they were read last. */
  beats: BeatRow[]
  schedules: ScheduleRow[]
  /** Reads them again; throws when they can't be. */
  readBeats(): Promise<void>
  /** Told whenever they were. */
  whenRead: (() => void)[]
  /** The numbers of what waits for the office. */
  count(): void
  /** What they have counted, by tab, and who is told. */
  waiting: { [Tab in 'coll' | 'ret']?: { day: Day; salesman_name: string }[] }
  whenCounted: (() => void)[]
  /** Opens the editor for a new beat, or for one that was saved. */
  edit?: (id?: number) => void
}

export function openOffice(meta: BeatMeta, count: () => void): Office {
  const office: Office = {
    meta,
    beats: [],
    schedules: [],
    whenRead: [],
    count,
    waiting: {},
    whenCounted: [],
    async readBeats() {
      Object.assign(office, await must('beatList', {}))
      for (const tell of office.whenRead) tell()
    },
  }
  return office
}

/** A Sales Person works without it: the server gives him his own. */
export const salesmanBox = ({ meta }: Office, id: string) => {
  const box = choice({ id, says: 'Salesman', choices: [['', 'All salesmen'], ...meta.salesmen.map(({ id, name }): [string, string] => [String(id), name])] })
  const value = () => Number(box.value())
  return meta.me.sales ? { markup: html``, value: () => 0 } : { ...box, value }
}
/** Both days of a period. */
export type Days = Record<'from' | 'to', ReturnType<typeof day>>

export function openRun({ meta: { me, today } }: Office, { date, beat_id, salesman_id }: Run) {
  if (!isBuilt('beat_today')) return
  if (date > today) return ui.toast("That day hasn't come yet", 'info')
  if (me.sales && date !== today) return ui.toast("Only today's beat can be opened", 'info')
  go('beat_today', { date, beat: beat_id, ...(!me.sales && salesman_id && { salesman: salesman_id }) })
}
