// The support team's calendar: India's festivals, and the greetings that every company gets for them.
import { refusal, teamPage } from '../../consoles/page/team-page.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { leaveBox } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { addDays, type Day, monthNames, monthStart, monthWeeks, today, weekday, weekdays, writtenDay } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Greeting } from '../operations.ts'
import { festivalsOn, hasFestivalData } from '../rules/festivals.ts'
import { panchang } from '../rules/indian-calendar.ts'
import { calendarNote, dayChips, dayHelp, indianDay, indianMonth, monthEntries, monthTitle, turnedTo } from '../rules/planner.ts'
import { dayPanel } from './day-panel.ts'
import { openEventForm } from './event-form.ts'
import './planner.css'

const ofDate =
  <Answer>(tell: (day: Day) => Answer) =>
  (year: number, month: number, date: number) =>
    tell(writtenDay(String(year), month, String(date)))
publish({ IndianCalendar: { panchang: ofDate(panchang), festivalsOn: ofDate(festivalsOn), hasFestivalData } })

const now = today(new Date())
const thisYear = Number(now.slice(0, 4))

teamPage({
  heading: 'Event Management',
  about: 'greetings for every client',
  tools: html``,
  body: html`<div class="planner" data-no-unsaved><section><header><button type="button" class="btn btn-row" id="prevMonth" title="Previous month (PgUp)" aria-label="Previous month">‹</button>
<button type="button" class="btn btn-row" id="nextMonth" title="Next month (PgDn)" aria-label="Next month">›</button><div><h2 id="calMonth"></h2><span id="calSub"></span></div>
<select class="form-select" id="monthSel" aria-label="Month" data-no-search="true">${monthNames.map((name, at) => html`<option value="${String(at + 1).padStart(2, '0')}">${name}</option>`)}</select><select class="form-select" id="yearSel" aria-label="Year" data-no-search="true"></select>
<button type="button" class="btn btn-quiet" id="todayBtn">Today <span class="key">T</span></button><button type="button" class="btn btn-primary" id="newEventBtn">＋ New event <span class="key">N</span></button></header>
<div class="weekdays">${weekdays.map(name => html`<span>${name}</span>`)}</div><div id="calGrid"></div><p class="hint" id="calNote"></p></section>
<aside id="monthList"></aside><aside id="dayPanel" hidden></aside></div>`,
})

let month = monthStart(now)
/** The day that was chosen last: the cursor stays there when its panel closes, and a new greeting begins with it. */
let chosen = now
let held = new Map<Day, Greeting[]>()
/** Why the month's greetings couldn't be read; '' when they were. */
let unread = ''
const eventsOn = (day: Day): readonly Greeting[] => held.get(day) ?? []
const [grid, list] = [the('#calGrid'), the('#monthList')]
const [monthBox, yearBox] = [the<HTMLSelectElement>('#monthSel'), the<HTMLSelectElement>('#yearSel')]
const years = new Set(Array.from({ length: 8 }, (_, place) => thisYear - 2 + place))

const SHOWN = 3
/** A day of the calendar. `stop`: the day that Tab leads to. */
function cell(day: Day, stop: Day) {
  const [its, events] = [indianDay(day), eventsOn(day)]
  const chips = dayChips(its, events)
  const moon = its.markers.find(({ type }) => type === 'purnima' || type === 'amavasya')
  const marks = [
    day.slice(0, 7) !== month.slice(0, 7) && 'other',
    its.festivals.some(({ type }) => type === 'gazetted') && 'holiday',
    day === now && 'today',
    events.length > 0 && 'filled',
  ]
  const { paksha, name } = its.tithi
  return html`<button type="button" data-day="${day}" class="${marks.filter(Boolean).join(' ')}" title="${dayHelp(its, events)}" tabindex="${day === stop ? 0 : -1}" aria-pressed="${String(day === panel.openDay())}">
<span><b>${Number(day.slice(8))}</b>${moon?.icon}</span><div><small>${paksha === 'Shukla' ? '☽' : '☾'} ${paksha} ${name}</small><small>${its.national.day} ${its.national.month}</small></div>
${chips.slice(0, SHOWN).map(({ text, look }) => html`<em class="chip ${look}">${text}</em>`)}${chips.length > SHOWN && html`<em class="chip">+${chips.length - SHOWN} more</em>`}</button>`
}

/** True when the cursor is in the calendar, or its element is gone or hidden. */
function isOurs(at: Element | null) {
  return grid.contains(at) || (!topModal() && (at === document.body || !at?.checkVisibility() || at.matches(':disabled')))
}
function draw() {
  the('#calMonth').textContent = monthTitle(month)
  the('#calSub').textContent = indianMonth(month)
  the('#calNote').textContent = unread || calendarNote(month)
  years.add(Number(month.slice(0, 4)))
  yearBox.innerHTML = html`${[...years].sort().map(year => html`<option>${year}</option>`)}`.text
  yearBox.value = month.slice(0, 4)
  monthBox.value = month.slice(5, 7)
  const hadFocus = isOurs(document.activeElement)
  const days = monthWeeks(month, 6).flat()
  const stop = [chosen, now].find(day => days.includes(day)) ?? month
  grid.innerHTML = html`${days.map(day => cell(day, stop))}`.text
  if (hadFocus) grid.querySelector<HTMLElement>('[tabindex="0"]')?.focus()
  const entries = monthEntries(month, eventsOn)
  list.innerHTML =
    entries.length > 0
      ? html`${entries.map(({ day, text, look, about }) => html`<button type="button" data-day="${day}" class="${look}"><b>${Number(day.slice(8))}<small>${weekdays[weekday(day)]}</small></b><span>${text}<small>${about}</small></span></button>`)}`
          .text
      : unread || 'No festivals or events this month.'
}

const read = latest(
  async (days: Day[]) => {
    const reply = await ask('eventList', { from: days[0]!, to: days.at(-1)! })
    const open = panel.openDay()
    if (!open || days.includes(open)) return reply
    const { data = eventsOn(open) } = await ask('eventList', { from: open, to: open })
    return { ...reply, data: [...(reply.data ?? []), ...data] }
  },
  reply => {
    unread = refusal(reply, 'Could not load events')
    if (unread) ui.toast(unread, 'error')
    else {
      held = new Map()
      for (const event of reply.data ?? []) put(event)
    }
    panel.draw()
    draw()
  },
)
/** Shows the month at once, and its greetings when they are read. The panel keeps its day, and that day's greetings, when the day is in another month. */
function load() {
  draw()
  return read(monthWeeks(month, 6).flat())
}
function put(event: Greeting) {
  const day = event.event_date ?? ''
  const events = [...eventsOn(day), event]
  held.set(day, events)
  return events
}

const panel = dayPanel(the('#dayPanel'), {
  eventsOn,
  whyUnread: () => unread,
  openForm: event => form(event),
  replace(event) {
    for (const [day, events] of held)
      held.set(
        day,
        events.filter(({ id }) => id !== event.id),
      )
    put(event).sort((a, b) => a.id! - b.id!)
    draw()
  },
  reload: load,
  closed() {
    list.hidden = false
    draw()
  },
})

function select(day: Day, event?: number) {
  chosen = day
  list.hidden = true
  const isElsewhere = day.slice(0, 7) !== month.slice(0, 7)
  panel.show(day, event)
  if (!isElsewhere) return draw()
  month = monthStart(day)
  void load()
}
function form(event: Greeting) {
  const saved = async ({ event_date = now, id }: Greeting) => {
    month = monthStart(event_date)
    await load()
    select(event_date, id)
    if (!topModal()) grid.querySelector<HTMLElement>('[tabindex="0"]')?.focus() // the button that opened the form may have gone
  }
  openEventForm({ ...event, event_date: event.event_date || chosen }, saved, load)
}
function turn(by: number) {
  month = turnedTo(month, by)
  void load()
}

for (const part of [grid, list])
  part.addEventListener('click', ({ target }) => {
    const { day } = (target as Element).closest<HTMLElement>('[data-day]')?.dataset ?? {}
    if (day) select(day)
  })
for (const [button, act] of [
  ['#prevMonth', () => turn(-1)],
  ['#nextMonth', () => turn(1)],
  ['#todayBtn', () => select(now)],
] as const)
  the(button).addEventListener('click', ({ detail }) => {
    if (detail > 0) leaveBox(the(button)) // pressed by the mouse: the arrow keys are the calendar's
    act()
  })
the('#newEventBtn').addEventListener('click', () => form({}))
for (const box of [monthBox, yearBox])
  box.addEventListener('change', () => {
    month = `${yearBox.value}-${monthBox.value}-01`
    void load()
  })

const isFree = () => !topModal() && !document.activeElement?.matches('input, select, textarea')
const atCell = () => isFree() && grid.contains(document.activeElement)
function step(days: number) {
  const { day } = (document.activeElement as HTMLElement).dataset
  if (day) select(addDays(day, days))
}
const arrows = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 }
addKeys([
  { key: 'Escape', when: () => !topModal() && panel.openDay() !== undefined, act: () => panel.close() },
  { key: 'PageUp', says: 'Previous month', when: isFree, act: () => turn(-1) },
  { key: 'PageDown', says: 'Next month', when: isFree, act: () => turn(1) },
  { key: 'T', says: 'Today', when: isFree, act: () => select(now) },
  { key: 'N', says: 'New event', when: isFree, act: () => form({}) },
  { key: 'Shift+T', when: isFree, act: '#todayBtn' },
  { key: 'Shift+N', when: isFree, act: '#newEventBtn' },
  ...Object.entries(arrows).map(([key, days]) => ({ key, when: atCell, act: () => step(days) })),
])

const loaded = load()
grid.querySelector<HTMLElement>('[tabindex="0"]')?.focus()
await loaded
