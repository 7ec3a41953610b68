// Settings open over whatever screen there is; entry pages tell when today's financial year takes no entries.
import { ask } from '../../toolkit/page/ask.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { isDay, nearest, today } from '../../toolkit/rules/calendar.ts'
import { screenAt } from '../../toolkit/rules/screens.ts'
import './settings-panel.css'

const panel = () => import('./settings-panel.ts')
publish({
  openSettingsPanel: async () => (await panel()).open(),
  closeSettingsPanel: async () => (await panel()).close(),
})

const dates = screenAt(document.body.dataset.screen ?? '')?.dates
const isSaved = ['edit', 'editReturn'].some(field => new URLSearchParams(location.search).get(field))
async function lookAtYear(dates: string[]) {
  const active = await ask('getActiveFy')
  const day = today(new Date())
  const [from, to] = [active?.open_from ?? active?.from_dt, active?.open_to ?? active?.to_dt]
  if (isDay(from) && isDay(to) && nearest(day, from, to) !== day) await (await import('./year-hint.ts')).tellYear(dates)
}
if (dates && !isSaved) void lookAtYear(dates)
