import { must, Unanswered } from '../../toolkit/page/ask.ts'

/** Reads a saved booking. Throws when the server doesn't answer, or has no such booking: some servers then send nothing. */
export async function readBooking(id: number) {
  const booking = await must('hotelBookingGet', id)
  if (!booking) throw new Unanswered('This booking no longer exists')
  return booking
}
