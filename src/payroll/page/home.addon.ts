// Home lets the server fill in wages whose day has come, and says so. Nobody waits for it, and a failure is silent.
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { filledDays, toldOf } from '../rules/auto-fill.ts'

const AFTER_MS = 3000
setTimeout(async () => {
  const days = filledDays(await ask('payrollAutoRun', { today: today(new Date()) }))
  if (days.length > 0) ui.toast(toldOf(days), 'success', '', 4000)
}, AFTER_MS)
