// Adds a button for greetings to Home's title bar, with the number of new ones, and shows new greetings once in a card. No failure is shown.
import { settingsOf, settingsSavedAt } from '../../core/rules/settings.ts'
import { addTitleIcon, askLater, setBadge, showIcon } from '../../frame/page/title-bar.ts'
import { openTool } from '../../frame/page/tools.ts'
import { must } from '../../toolkit/page/ask.ts'
import { lacks } from '../../toolkit/page/lacks.ts'
import { once } from '../../toolkit/page/once.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { greetingTime, newGreetings } from '../rules/season.ts'
import { keptFor } from './kept.ts'
import './launcher.css'

const FIRST_MS = 2500
const EVERY_MS = 15 * 60_000
const title = 'Festival & event greetings'

/** Whether the settings allow greetings. Undefined until they are read. */
let isOn: boolean | undefined
let closeWindow: (() => void) | undefined
let closeCard: (() => void) | undefined

const icon = addTitleIcon({
  id: 'eventsTitlebarBtn',
  icon: 'bi-stars',
  title,
  badge: 'eventsTitlebarCount',
  key: 'Alt+Shift+E',
  before: '#settingsTitlebarBtn',
  later: true,
  press: () => open(),
})

function showCount(count: number) {
  setBadge('eventsTitlebarCount', count, 9)
  icon.classList.toggle('swings', count > 0)
  icon.title = `${count > 0 ? `${count} new festival / event greeting${count > 1 ? 's' : ''}` : title} (Alt+Shift+E)`
}

/** Opens the greetings, also over another pop-up. */
const show = once(async (id?: number) => {
  if (!isOn) return
  closeCard?.()
  const { openGreetingsLayer: openGreetings } = await import('./greetings-window.ts')
  if (!isOn) return
  const { closed, close } = openGreetings({ id, seen: () => showCount(0) })
  closeWindow = close
  await closed
  closeWindow = undefined
  quietly(false)
})
const open = (id?: number) => void openTool(() => show(id))

async function check(mayAnnounce: boolean) {
  if (!isOn) return
  const { success, data, secure_code = '', org, mediaBase } = await askLater('customerEventsList')
  const { openCard } = await import('./card.ts') // at once: add-ons look for its `EventFrame` also when no greeting is new
  if (!success || !isOn) return
  const kept = keptFor(secure_code)
  const fresh = newGreetings(data, kept.seen.read(), today(new Date()))
  showCount(fresh.length)
  const alerted = kept.alerted.read()
  const announced = fresh.filter(greeting => greetingTime(greeting) > alerted).sort((a, b) => (a.event_date ?? '').localeCompare(b.event_date ?? ''))
  if (!mayAnnounce || closeWindow || announced.length === 0) return
  kept.alerted.write(Math.max(...announced.map(greetingTime)))
  closeCard?.()
  const close = openCard({
    greetings: announced.map(kept.inChosenDesign),
    org: org ?? {},
    mediaBase,
    view: open,
    closed: () => closeCard === close && (closeCard = undefined),
  })
  closeCard = close
}
const quietly = (mayAnnounce: boolean) => void check(mayAnnounce).catch(error => console.error('greetings', error))

async function readSetting() {
  const settings = await must('getSettings').catch(() => undefined)
  isOn = settings ? settingsOf(settings).events_greetings_enabled : (isOn ?? true)
  showIcon(icon, isOn)
  if (isOn) return
  closeCard?.()
  closeWindow?.()
}

publish({ openCustomerEvents: (id?: unknown) => void show(Number(id) || undefined) }) // add-ons may have the id as a text

if (!lacks('greetings')) {
  addEventListener('storage', async ({ key }) => {
    if (key !== settingsSavedAt) return
    await readSetting()
    quietly(false)
  })
  void readSetting().then(() => setTimeout(quietly, FIRST_MS, true)) // a check without the setting would do nothing
  setInterval(quietly, EVERY_MS, true)
}
