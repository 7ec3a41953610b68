// Has the server fill in wages that are due when Home opens, and names the days. Nobody waits for this, and a failure is silent.
import { rightDay } from '../../toolkit/page/another-day.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { filledDays, savedMessage } from '../rules/auto-fill.ts'

const AFTER_MS = 3000
setTimeout(async () => {
  const days = filledDays(await ask('payrollAutoRun', { today: rightDay() }))
  if (days.length > 0) ui.toast(savedMessage(days), 'success', '', 4000)
}, AFTER_MS)
