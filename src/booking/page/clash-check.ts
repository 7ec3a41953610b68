// Finds out while a booking is typed whether its room is free at that time, and says so below the dates if it isn't.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { BookingToSave, Clash } from '../operations.ts'
import { clashText, datesOf, isItself } from '../rules/draft.ts'
import { nightsOf } from '../rules/stay.ts'
import type { Stepped } from './guest-step.ts'

const CLASH_MS = 250

/**
 * Says below the dates of a booking if its room is taken. Call `check` when room or dates have changed, and `stop` at the end. `clash()` returns the other
 * booking in the room, or null. `unanswered` must return the new booking whose save got no answer: that booking doesn't count.
 */
export function clashCheck(wizard: Stepped, unanswered: () => BookingToSave | undefined) {
  let clash: Clash | null = null
  let waiting: ReturnType<typeof setTimeout> | undefined
  let look = async () => {}
  let looking = Promise.resolve()
  /** The number of the newest question. Only its answer counts. */
  let asked = 0
  /** The newest question has no answer yet. */
  let isAsking = false
  const say = (text: string) => void (the('#clash').textContent = text)

  return {
    check() {
      clearTimeout(waiting)
      waiting = undefined
      const turn = ++asked
      clash = null
      isAsking = false
      const { roomId, bookingId, cus } = wizard.now
      const dates = datesOf(wizard.now)
      const isLate = nightsOf(dates) < 1
      say(isLate ? 'Check-out must be after check-in.' : '')
      if (!roomId || isLate) return
      look = async () => {
        waiting = undefined
        isAsking = true
        const found = await ask('hotelAvailability', { room_id: roomId, ...dates, id: bookingId })
        if (turn !== asked || !wizard.isOpen) return
        isAsking = false
        clash = found && isItself(found, unanswered(), cus?.cus_name ?? '') ? null : found
        say(clash ? `⚠ ${clashText(clash)}` : '')
      }
      waiting = setTimeout(() => void (looking = look()), CLASH_MS)
    },
    /** Waits for the server, and returns the other booking that has the room; null when there is none. */
    async clash() {
      if (waiting) looking = look()
      clearTimeout(waiting)
      if (isAsking) await ui.busy('Please wait...', () => looking) // another booking can't be opened meanwhile
      return clash
    },
    stop() {
      clearTimeout(waiting)
      asked++
    },
  }
}
