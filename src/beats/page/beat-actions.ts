// The actions for a whole beat: start it, complete it, add another one to the day, and show its route on a map.
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Point } from '../operations.ts'
import { nextShop, stateOf } from '../rules/day.ts'
import { stopsOf } from '../rules/points.ts'
import type { Call, DayState } from './day.ts'
import { notDone } from './not-done.ts'
import { positionNow, sendPositionLater } from './position.ts'
import { tellAndReload } from './visits.ts'

const START_MS = 3000

/** Opens the map in the browser, with the route through these stops. If there are no stops or no map, a message says so. */
export async function openMap(stops: Point[]) {
  const { success, message } = await ask('beatOpenMap', { stops })
  if (!success) await ui.alert('No location', message || 'No location saved for this customer yet.', 'info')
}

/**
 * Returns the functions of the buttons for a whole beat, such as `startBeat()`. Before a beat is completed, `leaveVisit` is called for each open visit.
 * `leaveVisit` must ask about an unsaved order, and call `goOn` if the user agrees.
 */
export function beatActions(day: DayState, leaveVisit: (call: Call, goOn: () => Promise<unknown>) => Promise<unknown>) {
  const startBeat = once(async () => {
    const { run } = day
    if (!run || !day.isOpen() || !(await day.isStillToday())) return
    await startPlan(run.beat_id, true)
  })
  /** Starts a run, and returns true when it has started. `tracks`: if the position isn't found at once, it is looked for later. */
  async function startPlan(beat_id: number, tracks: boolean) {
    const begun = { beat_id, date: day.date, salesman_id: day.salesman }
    const at = await positionNow(START_MS)
    const answer = await ui.busy('Starting beat...', () => ask('beatPlanStart', { ...begun, ...at }))
    if (!answer.success) return void (await tellAndReload(day, answer.message))
    if (!tracks) return true
    if (!at) void sendPositionLater({ plan_id: answer.plan_id }, 'start')
    ui.toast('Beat started')
    await day.load()
    if (!day.shop) day.mark(nextShop(day.run?.customers ?? [])?.cus_id)
  }

  const completeBeat = once(async () => {
    const { run } = day
    if (!run?.plan || !day.isOpen()) return
    const pending = run.customers.filter(({ visit }) => !visit).length
    const still = { title: 'A visit is still open', text: 'It will be closed as visited. Continue?', yes: 'Continue', no: 'Cancel', icon: 'warning' } as const
    const open = run.customers.filter(shop => stateOf(shop) === 1)
    if (open.length > 0 && !(await ui.ask(still))) return
    await open.reduce<() => Promise<unknown>>(
      (way, shop) => () => leaveVisit({ run, shop }, way),
      () => complete(run.plan!.id, pending),
    )()
  })
  async function complete(plan_id: number, pending: number) {
    const missed = html`<b>${pending}</b> customer(s) not visited — they will show in the Missed Visit report.`
    const given = await ui.form({
      title: 'Complete this beat?',
      content: html`<p>${pending > 0 ? missed : 'All customers covered. 👍'}</p><input class="form-control" id="beatRemarks" aria-label="Remarks" placeholder="Remarks (optional)" maxlength="500" data-no-unsaved>`,
      read: popup => ({ remarks: the<HTMLInputElement>('#beatRemarks', popup).value.trim() }),
      yes: 'Complete Beat',
      no: 'Cancel',
    })
    if (!given) return
    const at = await positionNow(START_MS)
    const { success, message } = await ui.busy('Completing...', () => ask('beatPlanComplete', { plan_id, ...given, ...at }))
    if (!success) return void (await tellAndReload(day, message))
    if (!at) void sendPositionLater({ plan_id }, 'end')
    ui.toast('Beat completed')
    await day.load()
    return true
  }

  /** Lets the user start another beat on the same day. */
  const extraBeat = once(async () => {
    if (!day.isOpen() || !(await day.isStillToday())) return
    const answer = await ui.busy('Loading beats...', () => must('beatList', { active_only: 1 })).catch((error: Error) => error)
    if (answer instanceof Error) return notDone(answer.message)
    const others = answer.beats.filter(({ id }) => !day.runs?.some(({ beat_id }) => beat_id === id))
    if (others.length === 0)
      return ui.alert(
        'No other beat available',
        day.meta.me.sales ? 'Only beats assigned to you can be run.' : 'Create beats in Beat Management first.',
        'info',
      )
    const chosen = await ui.form({
      title: 'Start another beat',
      content: html`<select class="form-select" id="otherBeat" aria-label="Beat" data-no-search="true" data-no-unsaved><option value="">Choose a beat</option>${others.map(
        ({ id, beat_name, area, cus_count }) => html`<option value="${id}">${[beat_name, area].filter(Boolean).join(' — ')} (${cus_count})</option>`,
      )}</select><small class="bad" hidden>Choose a beat</small>`,
      read(popup) {
        const beat = Number(the<HTMLSelectElement>('#otherBeat', popup).value)
        the('small.bad', popup).hidden = beat > 0
        return beat > 0 && beat
      },
      yes: 'Start',
      no: 'Cancel',
    })
    if (!chosen || !(await startPlan(chosen, false))) return
    day.mark(undefined)
    await day.load()
    await day.show({ beat: chosen })
  })

  /** Shows the beat on the map. */
  const route = () => {
    const stops = stopsOf(day.run?.customers ?? [])
    if (stops.length > 0) return openMap(stops)
    return ui.alert('No locations saved', "Capture each shop's location during visits (ALT+X) — then the route opens in Google Maps.", 'info')
  }

  return { startBeat, completeBeat, extraBeat, route }
}
