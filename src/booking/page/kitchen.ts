// Sends room service to the kitchen.
import { nextKotNo, pickKotPrinter } from '../../print/page/kitchen.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Booking } from '../operations.ts'
import { unsent } from '../rules/stay.ts'
import { saveOrAlert } from './desk.ts'

const nothingNew = () => void ui.toast('Nothing new to send to the kitchen', 'info')

/**
 * Prints a ticket with the booking's orders that the kitchen doesn't have yet; without new ones, only says so. If the ticket isn't printed, the user is told,
 * and can send it again.
 */
export const sendToKitchen = once(async ({ id, room_no, cus_name, items }: Pick<Booking, 'id' | 'room_no' | 'cus_name'> & Partial<Pick<Booking, 'items'>>) => {
  if (items && unsent(items).length === 0) return nothingNew()
  const choice = await pickKotPrinter()
  if (choice === 'CANCELLED') return void ui.toast('KOT not printed', 'info')
  const marked = await saveOrAlert('Sending KOT...', () => ask('hotelBookingKot', id))
  if (!marked) return
  if (marked.items.length === 0) return nothingNew()
  const room = (await ask('hotelBookingGet', id))?.room_no ?? room_no // another desk may have moved the guest since
  const kotNo = nextKotNo()
  const printed = ask('kitchenTicket', { kotNo, customerName: `Room ${room} · ${cus_name || ''}`, items: marked.items, ...choice })
  const tell = ({ success, error }: Awaited<typeof printed>) =>
    success ? ui.toast(`KOT #${kotNo} sent for Room ${room}`) : ui.toast(`KOT #${kotNo} not printed${error ? `: ${error}` : ''}`, 'error')
  void printed.then(tell, () => ui.toast('KOT print failed', 'error')) // the user doesn't wait for the printer
})
