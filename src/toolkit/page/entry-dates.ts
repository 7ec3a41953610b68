// Keeps the dates of entries right: they follow when the day changes, and stay in the company's active financial year. Which boxes these are is in the
// screens' rows (`screens.ts`). A box marked `data-until-today` takes no later day; one marked `data-saved` holds the date of a saved record. One marked
// `data-pays-earlier` chooses saved entries that are paid today: these may be of an earlier year. One marked `data-keeps-day` keeps its date over midnight.
import { type Day, isDay, slashedDay, startYear, today, yearLabel } from '../rules/calendar.ts'
import { screenAt } from '../rules/screens.ts'
import { entryDay, inYear, type Times, whenAnotherDay } from './another-day.ts'
import { watchSaves } from './ask.ts'
import { setLimit } from './date-picker.ts'
import { signBeside } from './date-sign.ts'
import { enterValue, isByUser } from './dom.ts'
import { isInUse } from './in-use.ts'
import { addKeys } from './keys.ts'
import { renewed } from './lifetime.ts'
import { latestNotice } from './notices.ts'
import { keyOfOpenRecord } from './open-record.ts'
import { inStrip } from './strip.ts'
import { ui } from './ui.ts'

/** By this time, a page that was being opened at midnight has filled its boxes. */
const OPENS_MS = 5000

/** True when the page's address opens a saved entry. */
export const isEditing = () => /[?&](edit|editReturn)=./.test(location.search)

/**
 * At midnight, moves the date of a new entry to the new day. The date stays when the user has chosen it, or has entered something. Also keeps such dates within
 * the financial year that takes entries. Dates of saved entries never change. Does nothing on screens without `dates` or `days` in `screens.ts`.
 */
export function installEntryDates() {
  const { dates = [], days = [] } = screenAt(document.body.dataset.screen ?? '') ?? {}
  if (dates.length + days.length === 0) return
  const boxesOf = (ids: string[]) => ids.map(id => document.getElementById(id)).filter(box => box instanceof HTMLInputElement)
  const isSaved = (box: HTMLInputElement) => isEditing() || box.disabled || 'saved' in box.dataset || keyOfOpenRecord() !== undefined
  let now!: Times
  const yearText = ({ fy, from, to }: NonNullable<Times['year']>) => `${fy} (${slashedDay(from)} – ${slashedDay(to)})`

  // ---- over midnight, and into another year

  /** The boxes whose date the user has chosen. */
  let chosen = new WeakSet<EventTarget>()
  /** Boxes with a message beside them as long as they hold this day: one that is over, or one that they were moved to from `was`. */
  const told = new Map<HTMLInputElement, { day: Day; was?: Day }>()
  for (const type of ['input', 'change']) addEventListener(type, event => event.target && isByUser(event) && chosen.add(event.target), true)
  watchSaves(() => () => {
    chosen = new WeakSet()
    for (const [box, { was }] of told) if (was) quiet(box)
  })
  function quiet(box: HTMLInputElement) {
    told.delete(box)
    signBeside(box, 'date-kept')
  }
  const usual = ({ id }: HTMLInputElement, times = now) => (dates.includes(id) ? entryDay(times) : times.day)

  function endDay(before: Times) {
    for (const box of boxesOf([...dates, ...days])) {
      const isShut = box.closest('.modal:not(.show)') !== null // it is filled when that opens
      if (!isShut && !isSaved(box) && !('keepsDay' in box.dataset) && box.value === usual(box, before)) told.set(box, { day: box.value })
    }
  }
  /** Moves dates of unsaved entries into the year that takes entries now. */
  function endYear(before: Times) {
    for (const box of boxesOf(dates)) {
      const was = box.value
      if (isSaved(box) || !isDay(was) || inYear(was, before) !== was || inYear(was, now) === was) continue
      enterValue(box, entryDay(now))
      told.set(box, { day: box.value, was })
    }
  }
  /** Corrects dates that a screen took from this PC's clock, when that is wrong. */
  function correct() {
    if (!latestNotice('clockLate')) return
    const pc = { ...now, day: today(new Date()) }
    for (const box of boxesOf([...dates, ...days])) {
      const isPcs = box.value !== usual(box) && [pc.day, usual(box, pc)].includes(box.value)
      if (isPcs && !isSaved(box) && !chosen.has(box) && !told.has(box)) enterValue(box, usual(box))
    }
  }
  /** Moves dates on to the new day, except for one that the user has chosen, or under which something is entered: those get a message. */
  function follow() {
    for (const [box, { day, was }] of told) {
      if (!box.isConnected || box.value !== day || isSaved(box) || (!was && day === usual(box))) quiet(box)
      else if (was) signBeside(box, 'date-kept', `Was ${slashedDay(was)}: FY ${now.year!.fy} takes the entries now.`)
      else if (chosen.has(box) || isInUse()) signBeside(box, 'date-kept', `Keeps its date: today is ${slashedDay(now.day)}.`)
      else {
        quiet(box)
        enterValue(box, usual(box))
      }
    }
  }

  // ---- in the active year

  /** Returns the box's day, or the nearest day that the box can have. */
  const allowed = (box: HTMLInputElement) => ('paysEarlier' in box.dataset && box.value < now.day ? box.value : inYear(box.value, now))

  // A date that was only passed through stays as it is.
  let passed = ''
  document.addEventListener('focusin', ({ target }) => {
    if (target instanceof HTMLInputElement && dates.includes(target.id)) passed = target.value
  })

  // Seen before the box's own handlers: they get the day that counts.
  const noLater = ({ target: box }: Event) => {
    if (!(box instanceof HTMLInputElement) || !dates.includes(box.id) || !('untilToday' in box.dataset) || box.value <= now.day) return
    enterValue(box, now.day)
    // The press that has left the box, such as one on Save, does nothing: the user hasn't seen the other day yet.
    const stop = (event: Event) => {
      if ((event.target as Element).closest('.swal2-container')) return
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    addEventListener('click', stop, true)
    // After Tab, the next box has the cursor only once this handler has ended. The message then returns the cursor to that box.
    setTimeout(() => void ui.alert('Future Date Not Allowed', 'You cannot select a future date.').finally(() => removeEventListener('click', stop, true)))
  }
  document.addEventListener('blur', noLater, true)

  /** True while a date is being typed. On its way to 24/12/2026 it is 24/01/2026 for a moment, and new limits would take the rest of it from the typist. */
  const isTyped = (box: HTMLInputElement) => box === document.activeElement && chosen.has(box)
  /** True for the date of a saved entry of another year, which the screen only shows. */
  const isLoaded = (box: HTMLInputElement) => isDay(box.value) && box.value !== now.day && allowed(box) !== box.value && !isTyped(box)

  /** Limits the days that the box's calendar offers. While the year isn't known, that is at most "until today". */
  function bound(box: HTMLInputElement) {
    const { from = '', to = '' } = now.year ?? {}
    const loaded = isLoaded(box)
    setLimit(box, 'min', loaded || 'paysEarlier' in box.dataset ? '' : from)
    const latest = 'untilToday' in box.dataset ? entryDay(now) : to
    setLimit(box, 'max', !loaded ? latest : isEditing() ? now.day : '') // of the boxes of saved entries, only those that take no later day come here
    // Of the dates outside the year only today's is left here: the default of a new entry.
    if (!loaded && !isEditing() && box !== document.activeElement && isDay(box.value) && allowed(box) !== box.value) enterValue(box, allowed(box))
  }

  const bar = Object.assign(document.createElement('div'), { id: 'fyReadOnlyBar', role: 'status' })
  function showBar(day: string | undefined) {
    inStrip(bar, day !== undefined)
    if (!day) return
    const text = `🔒 Read only — this entry is dated ${slashedDay(day)} (FY ${yearLabel(startYear(day))}). Entries can be saved only in the active financial year ${yearText(now.year!)}.`
    if (bar.textContent !== text) bar.textContent = text
  }

  document.addEventListener('focusout', ({ target: box }) => {
    if (!now.year || isEditing() || !(box instanceof HTMLInputElement) || !dates.includes(box.id) || !isDay(box.value)) return
    if (box.value === passed || !chosen.has(box)) return
    const day = allowed(box)
    if (day === box.value) return
    enterValue(box, day)
    ui.toast(`Entries are allowed only in the active financial year ${yearText(now.year)}. Date set to ${slashedDay(day)}.`, 'info', '', 3500)
  })

  /** Moves today's date into the year that takes entries as soon as the user goes on from it: what he enters next belongs to the right day. */
  function leaveToday({ target: box }: Event) {
    const day = entryDay(now)
    if (box instanceof HTMLInputElement && dates.includes(box.id) && !isSaved(box) && !chosen.has(box) && box.value === now.day && day !== now.day)
      enterValue(box, day)
    return false
  }
  addKeys([{ key: 'Enter', layer: 'first', act: leaveToday }])
  document.addEventListener('focusout', leaveToday)

  /** Looks at all boxes. It runs every second, for screens also fill their boxes without an event, such as after a reset. */
  function check() {
    correct()
    follow()
    const boxes = boxesOf(dates)
    showBar(boxes.find(box => isLoaded(box) && box.checkVisibility())?.value)
    // A form wouldn't save an edited record again whose date lies beyond the limits. Elsewhere they only say which days the calendar offers.
    const isBound = (box: HTMLInputElement) => !isEditing() || ('untilToday' in box.dataset && !box.form)
    for (const box of boxes) if (isBound(box) && !box.disabled && !isTyped(box)) bound(box)
  }

  whenAnotherDay((times, before) => {
    now = times
    if (before && before.day !== now.day) {
      endDay(before)
      setTimeout(() => endDay(before), OPENS_MS)
    }
    if (before?.year && before.year !== now.year) endYear(before)
    check()
  })
  renewed.on(check)
  setInterval(check, 1000)
  /** A saved entry of an earlier year that was opened just now may still have the limits of new ones: the form would refuse its date. */
  function beforeSave() {
    check()
    return false // others handle the key, too
  }
  addKeys([{ key: 'Alt+S', layer: 'first', act: beforeSave }])
  addEventListener('click', beforeSave, true)
}
