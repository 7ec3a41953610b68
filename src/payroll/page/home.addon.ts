// Has the server fill in wages that are due when Home opens, and names the days. Nobody waits for this, and a failure is silent.
import { rightDay } from '../../toolkit/page/another-day.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { filledDays, savedMessage } from '../rules/auto-fill.ts'

const AFTER_MS = 3000
setTimeout(async () => {
  const days = filledDays(await ask('payrollAutoRun', { today: rightDay() }))
  if (days.length === 0) return
  const note = ui.toast(savedMessage(days), 'success', '', 4000)
  Object.assign(note.style, { position: 'fixed', right: '16px', bottom: '16px' }) // as on the payroll's own page
}, AFTER_MS)
