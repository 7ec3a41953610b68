// Starts and ends visits. The salesman's position is sent along when it is known; nobody waits for it longer than said here.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { onceForEach } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { nextShop } from '../rules/day.ts'
import { cancelledOrder, notAvailable, visited } from '../rules/runs.ts'
import type { Call, DayState } from './day.ts'
import { dialog } from './dialog.ts'
import { notDone } from './not-done.ts'
import { clockNow, findPosition, positionNow, sendPositionLater, stopLooking } from './position.ts'

const START_MS = 3000
const END_MS = 2500

const noOrderReasons = ['Stock still available', 'Shop closed', 'Owner not available', 'Payment pending', 'Price issue', 'Will order next visit']

/** Tells the user that something wasn't done, and why. Then reads the day again: perhaps it was done, and only the server's answer got lost. */
export async function tellAndReload(day: DayState, message?: string) {
  await notDone(message)
  void day.load(true)
}

/**
 * Returns functions that start and end visits. `notThere` ends a visit where nobody was available. `start` returns the visit's id, the others true. Each
 * returns undefined when the user cancels or the server refuses.
 */
export function visitsOf(day: DayState) {
  /** Starts a visit, or opens one again that was ended. Returns its id. A second press joins the first, also when the visit only starts to be ended. */
  const start = onceForEach(
    ({ run, shop }: Call) => `${run.beat_id} ${shop.cus_id}`,
    async ({ run, shop }) => {
      const begun = { beat_id: run.beat_id, date: day.date, salesman_id: day.salesman, cus_id: shop.cus_id }
      stopLooking()
      const at = await positionNow(START_MS)
      const answer = await ui.busy('Starting visit...', () => ask('beatVisitStart', { ...begun, ...at }))
      if (!answer.success) return void (await tellAndReload(day, answer.message))
      const { visit_id, start_tracked } = answer
      if (!start_tracked) void sendPositionLater({ visit_id }, 'start')
      day.visited({ run, shop }, { id: visit_id, visit_stat: 1, check_in: shop.visit?.check_in ?? clockNow(), check_out: null })
      void day.load()
      return visit_id
    },
  )

  /** Ends a visit, and marks the next shop, unless the salesman has marked another one himself. Returns true when it has ended. */
  async function close({ run, shop }: Call, ended: { visit_id: number; visit_stat: 2 | 3; no_order_reason?: string; notes?: string }, wait: string) {
    const at = await positionNow(END_MS)
    const answer = await ui.busy(wait, () => ask('beatVisitEnd', { ...ended, ...at }))
    if (!answer.success) return void (await tellAndReload(day, answer.message))
    if (!answer.end_tracked) void sendPositionLater({ visit_id: ended.visit_id }, 'end')
    if (ended.visit_stat === visited) ui.toast('Visit completed')
    else ui.toast('Marked not available', 'info')
    day.visited({ run, shop }, { visit_stat: ended.visit_stat, check_out: clockNow() })
    const next = nextShop(day.runs?.find(({ beat_id }) => beat_id === run.beat_id)?.customers ?? [], shop.cus_id)
    if (next && day.shop?.cus_id === shop.cus_id) day.mark(next.cus_id)
    void day.load()
    return true
  }

  /**
   * Asks why nothing was ordered, unless a reason or an order is there. Returns nothing when the user cancels. If the visit can't be read, the reason can be
   * given again.
   */
  async function whyNoOrder(call: Call) {
    void findPosition() // looked for during the question, so that nobody waits for it afterwards: the browser keeps it for a minute
    const found = await day.visitOf(call).catch(() => null)
    const hasOrder = found ? found.orders.some(({ del_flag }) => del_flag !== cancelledOrder) : call.shop.visit!.orders > 0
    if (hasOrder || found?.visit.no_order_reason) return { reason: '' }
    return ui.form({
      title: 'No order taken',
      content: html`<p>Why? (optional)</p><div class="reasons">${['', ...noOrderReasons].map(
        (reason, place) =>
          html`<label><input type="radio" class="form-check-input" name="reason" value="${reason}" ${place === 0 && 'checked'}> ${reason || '— skip —'}</label>`,
      )}</div>`,
      read: popup => ({ reason: the<HTMLInputElement>('[name=reason]:checked', popup).value }),
      yes: 'End Visit',
      no: 'Cancel',
    })
  }

  /** Ends a visit, and marks the next shop. Asks for a reason if nothing was ordered. */
  async function end(call: Call) {
    const chosen = await whyNoOrder(call)
    if (!chosen) return
    const { reason } = chosen
    return close(call, { visit_id: call.shop.visit!.id, visit_stat: visited, ...(reason && { no_order_reason: reason }) }, 'Ending visit...')
  }

  /** Ends a visit, started or not, because nobody was available. */
  async function notThere(call: Call) {
    void findPosition() // during the question, as in `whyNoOrder`
    const given = await ui.form({
      title: 'Customer not available?',
      content: html`<input class="form-control" id="notThere" aria-label="Note" placeholder="Note (optional) — e.g. shop closed" maxlength="4000" data-no-unsaved>`,
      read: popup => ({ notes: the<HTMLInputElement>('#notThere', popup).value.trim() }),
      yes: 'Mark Not Available',
      no: 'Cancel',
      loses: true,
    })
    if (!given) return
    const begun = call.shop.visit
    const found = given.notes && begun ? await ask('beatVisitGet', { visit_id: begun.id }) : undefined
    if (found === null) return void (await notDone('What was noted during the visit could not be read. Please try again.'))
    const visit_id = begun?.id ?? (await start(call))
    const notes = [found?.visit.notes, given.notes].filter(Boolean).join('\n') // the server replaces what was noted during the visit
    return visit_id && close(call, { visit_id, visit_stat: notAvailable, ...(given.notes && { notes }) }, 'Saving...')
  }

  return { start, end, notThere }
}

/** Returns the function that opens the pop-up for a visit's notes, and for the reason why nothing was ordered. The visit must have begun. */
export function noteDialog(day: DayState): (call: Call) => Promise<unknown> {
  let call: Call
  const { modal, box, open } = dialog({
    id: 'visitNote',
    save: 'Save',
    body: html`<div class="boxes"><div class="whole"><label for="noteText">Notes</label><textarea class="form-control" id="noteText" name="notes" rows="5" maxlength="4000"></textarea></div>
      <div class="whole"><label for="noteReason">No-order reason</label><input class="form-control" id="noteReason" name="no_order_reason" maxlength="255" placeholder="(only if no order was taken)" list="noteReasons">
      <datalist id="noteReasons">${noOrderReasons.map(reason => html`<option value="${reason}"></option>`)}</datalist></div></div>`,
    async submit() {
      const [notes, no_order_reason] = [box('notes').value, box('no_order_reason').value.trim()]
      const answer = await ui.busy('Saving...', () => ask('beatVisitNote', { visit_id: call.shop.visit!.id, notes, no_order_reason }))
      if (!answer.success) return notDone(answer.message)
      void day.load()
      return true
    },
  })
  return async (at: Call) => {
    const found = await day.visitOf(at).catch((error: Error) => error)
    if (!found || found instanceof Error) return notDone(found?.message) // saved empty, the note would be lost
    if (modal.classList.contains('show')) return
    call = at
    box('notes').value = found.visit.notes ?? ''
    box('no_order_reason').value = found.visit.no_order_reason ?? ''
    return open('Visit Note')
  }
}
