// Entries are dated in the company's active financial year. The boxes that this holds for stand in the screens' rows; one that is marked
// `data-until-today` takes no later day.
import { isDay, nearest, slashedDay, startYear, today, yearLabel } from '../rules/calendar.ts'
import { screenAt } from '../rules/screens.ts'
import { ask } from './ask.ts'
import { setLimit } from './date-picker.ts'
import { write } from './dom.ts'
import { renewed } from './lifetime.ts'
import { ui } from './ui.ts'

export async function installEntryDates() {
  const ids = screenAt(document.body.dataset.screen ?? '')?.dates
  if (!ids) return
  // A date that was only passed through stays as it is.
  let before = ''
  document.addEventListener('focusin', ({ target }) => {
    if (target instanceof HTMLInputElement && ids.includes(target.id)) before = target.value
  })

  // Seen before the box's own handlers: they get the day that counts.
  const noLater = ({ target: box }: Event) => {
    const day = today(new Date())
    if (!(box instanceof HTMLInputElement) || !ids.includes(box.id) || !('untilToday' in box.dataset) || box.value <= day) return
    write(box, day)
    void ui.alert('Future Date Not Allowed', 'You cannot select a future date.')
  }
  document.addEventListener('blur', noLater, true)

  const active = await ask('getActiveFy')
  if (!isDay(active?.from_dt) || !isDay(active.to_dt)) return
  const { fy, from_dt, to_dt, open_from: from = from_dt, open_to: to = to_dt } = active
  const year = `${fy} (${slashedDay(from)} – ${slashedDay(to)})`
  const inYear = (day: string) => nearest(day, from, to)
  const isEditing = () => /[?&](edit|editReturn)=./.test(location.search)

  /** A saved entry of another year, which the screen only shows. */
  const isLoaded = ({ value }: HTMLInputElement) => isDay(value) && value !== today(new Date()) && inYear(value) !== value

  /** Screens fill their boxes without a word, after a reset for one, so the boxes are looked at again and again. */
  function check() {
    const boxes = ids!.map(id => document.getElementById(id)).filter(box => box instanceof HTMLInputElement)
    showBar(boxes.find(box => isLoaded(box) && box.checkVisibility())?.value)
    for (const box of boxes) if (!isEditing() && !box.disabled) bound(box)
  }

  function bound(box: HTMLInputElement) {
    const loaded = isLoaded(box)
    setLimit(box, 'min', loaded ? '' : from)
    setLimit(box, 'max', loaded ? '' : 'untilToday' in box.dataset ? inYear(today(new Date())) : to)
    // Of the dates outside the year only today's is left here: the default of a new entry.
    if (!loaded && box !== document.activeElement && isDay(box.value) && inYear(box.value) !== box.value) write(box, inYear(box.value))
  }

  const bar = Object.assign(document.createElement('div'), { id: 'fyReadOnlyBar', role: 'status', hidden: true })
  function showBar(day: string | undefined) {
    bar.hidden = !day
    if (!day) return
    if (!bar.isConnected) document.body.append(bar)
    const text = `🔒 Read only — this entry is dated ${slashedDay(day)} (FY ${yearLabel(startYear(day))}). Entries can be saved only in the active financial year ${year}.`
    if (bar.textContent !== text) bar.textContent = text
  }

  document.addEventListener('focusout', ({ target: box }) => {
    if (isEditing() || !(box instanceof HTMLInputElement) || !ids.includes(box.id) || !isDay(box.value) || box.value === before) return
    const day = inYear(box.value)
    if (day === box.value) return
    write(box, day)
    ui.toast(`Entries are allowed only in the active financial year ${year}. Date set to ${slashedDay(day)}.`, 'info', '', 3500)
  })

  check()
  renewed.on(check)
  setInterval(check, 1000)
}
