// Lets Settings open over every screen, and shows on entry pages when today's financial year takes no entries.
import { entryDay, type Times, whenAnotherDay } from '../../toolkit/page/another-day.ts'
import { isEditing } from '../../toolkit/page/entry-dates.ts'
import { renewed } from '../../toolkit/page/lifetime.ts'
import { loadedLater, publish } from '../../toolkit/page/publish.ts'
import type { Day } from '../../toolkit/rules/calendar.ts'
import { screenAt } from '../../toolkit/rules/screens.ts'
import './settings-panel.css'

const panel = () => import('./settings-panel.ts')
publish({
  openSettingsPanel: async () => (await panel()).openSettings(),
  closeSettingsPanel: async () => (await panel()).closeSettings(),
  ...loadedLater(() => import('./gate.ts'), ['guardEditDelete']),
})

const dates = screenAt(document.body.dataset.screen ?? '')?.dates
let now: Times
/** The hint beside the dates. It loads when it is first needed. */
let hint: Promise<(outside?: Day) => Promise<void>> | undefined
/** Shows the hint while entries get another day than today, and removes it afterwards. */
async function lookAtYear() {
  const isOutside = entryDay(now) !== now.day && !isEditing()
  if (isOutside) hint ??= import('./year-hint.ts').then(({ yearHintAt }) => yearHintAt(dates!))
  await (await hint)?.(isOutside ? now.day : undefined)
}
if (dates) {
  whenAnotherDay(times => {
    now = times
    void lookAtYear()
  })
  renewed.on(() => void lookAtYear())
}
