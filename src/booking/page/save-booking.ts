// Saves the booking in the wizard, together with what other PCs have changed in it meanwhile, and sends its room service to the kitchen.
import { ask, must } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { few } from '../../toolkit/rules/counted.ts'
import { replacesOthers } from '../../trade/page/changed-elsewhere.ts'
import { bookingToSave, type Draft, itemsToSave, repriced, withSent } from '../rules/draft.ts'
import { INSIDE, unsent } from '../rules/stay.ts'
import { withOthers } from '../rules/two-desks.ts'
import { type Desk, readOrAlert, saveOrAlert } from './desk.ts'
import { sendToKitchen } from './kitchen.ts'
import { readBooking } from './read-booking.ts'
import type { WizardSteps } from './wizard-steps.ts'

/**
 * Returns functions for the open booking. `save` saves all of it, `saveItems` only the room service. Both return true when that worked; otherwise the user has
 * read why not. The wizard stays open.
 */
export function bookingSaver(steps: WizardSteps, desk: Desk) {
  const named = ({ bookingId: id, roomId, cus }: Draft) => ({ id, room_no: desk.room(roomId)?.room_no ?? '', cus_name: cus?.cus_name ?? '' })

  /**
   * Takes over what other PCs have changed in the booking since it was read, or a save would undo it. False: the booking can't be read, or the user keeps the
   * changes of the others. `says`: the text on the screen meanwhile.
   */
  async function joinOthers(says: string) {
    const { bookingId, cus } = steps.draft!
    if (!bookingId) return true
    const now = await readOrAlert(() => ui.busy(says, () => readBooking(bookingId)))
    if (!now) return false
    const { joined, theirs, against } = withOthers(steps.draft!, now, desk.guest(now.cus_id))
    if (against.length > 0 && !(await replacesOthers('Booking', `has ${few(against)}`))) return false
    const isSame = joined.cus?.id === cus?.id
    steps.note(isSame ? joined : repriced(joined, id => desk.price(id, joined.cus?.cus_pr_type)))
    if (theirs.length === 0 || joined.mode === 'items') return true
    ui.toast('Changed on another PC, too', 'info', `Now: ${few(theirs)}`, 8000)
    steps.fill()
    steps.redraw()
    return true
  }

  return {
    /** Returns true when the booking is saved. `checkInNow`: the guest is checked in with it. */
    async save(checkInNow = false) {
      if (!(await steps.approved()) || !(await joinOthers('Saving booking...')) || !(await steps.approved())) return false
      const tried = steps.draft!
      steps.note({ tried })
      const asked = bookingToSave(tried, checkInNow)
      const saved = await saveOrAlert('Saving booking...', () => ask('hotelBookingSave', asked))
      if (!saved) {
        if (tried.bookingId === 0) steps.noteUnanswered(asked)
        steps.fill() // shows who has taken the room meanwhile
        return false
      }
      steps.note({
        dirty: false,
        was: tried,
        tried: undefined,
        bookingId: saved.id || tried.bookingId, // not every server sends the id for a changed booking
        bookNo: saved.book_no || tried.bookNo,
        bookStat: checkInNow ? INSIDE : tried.bookStat,
      })
      return true
    },
    /** Saves only the room service, and offers to send it to the kitchen. Returns true when it is saved. */
    async saveItems() {
      if (!(await joinOthers('Saving items...'))) return false
      const tried = steps.draft!
      steps.note({ tried })
      const { bookingId: id, items } = tried
      if (!(await saveOrAlert('Saving items...', () => ask('hotelBookingItems', { id, items: itemsToSave(tried) })))) return false
      steps.note({ dirty: false })
      if (unsent(items).length === 0) ui.toast('Room service saved')
      else if (await ui.ask({ title: 'Items saved', text: 'Send the new items to the kitchen (KOT)?', yes: 'Print KOT', no: 'Not now', icon: 'success' }))
        await sendToKitchen(named(tried))
      return true
    },
    /** Sends new room service to the kitchen. */
    async sendOrders() {
      const { bookingId } = steps.draft!
      await sendToKitchen(named(steps.draft!))
      const saved = await must('hotelBookingGet', bookingId).catch(() => null)
      if (!saved || steps.draft?.bookingId !== bookingId) return
      steps.note(withSent(steps.draft, saved))
      steps.redraw()
    },
  }
}
