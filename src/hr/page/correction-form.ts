// The form by which an employee asks to have wrong or missing times corrected. The manager decides.
import { ask } from '../../toolkit/page/ask.ts'
import { popupForm } from '../../toolkit/page/record-popup.ts'
import { type Day, today } from '../../toolkit/rules/calendar.ts'
import { asked } from '../rules/requests.ts'

interface Asked {
  date: Day
  req_status: string
  req_in: string
  req_out: string
  reason: string
}

/** Opens the form by which the user asks to have a day's attendance corrected. Resolves to true when the request was sent. */
export async function correctionForm(date: Day = today(new Date())) {
  const sent = await popupForm<Asked>({
    title: 'Attendance correction',
    icon: 'bi-pencil-square',
    fields: [
      { name: 'date', label: 'Date', kind: 'date', required: true, wide: 6 },
      { name: 'req_status', label: 'Should be', kind: 'choice', options: Object.entries(asked).map(([value, text]) => ({ value, text })), wide: 6 },
      { name: 'req_in', label: 'Correct in time', kind: 'time', wide: 6 },
      { name: 'req_out', label: 'Correct out time', kind: 'time', wide: 6 },
      { name: 'reason', label: 'Reason', kind: 'lines', required: true, wide: 12, hint: 'Forgot to punch out / client visit / network issue…' },
    ],
    values: { date },
    agree: 'Send request',
    save: request => ask('harloCorrectionRequest', request),
    saved: 'Request sent to your manager',
  })
  return sent !== undefined
}
