// The first step of a booking: guest, room, nights and facilities.
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { roundMoney, trimmedRupees } from '../../toolkit/rules/inr.ts'
import type { BookingToSave, Facility, Room } from '../operations.ts'
import { bookable, chargesOf, type Draft, datesOf, movedText, rateOf, stayFault, withDates } from '../rules/draft.ts'
import { nightsOf } from '../rules/stay.ts'
import { clashCheck } from './clash-check.ts'
import { countMoney } from './count-money.ts'
import type { Desk } from './desk.ts'
import { facilityIcon } from './drawer.ts'
import { guestChoice, guestSection } from './guest-choice.ts'
import type { PhotoViewer } from './photos.ts'
import { roomView } from './room-view.ts'

export const guestMarkup = html`<div class="stay"><div class="stay-boxes">
  ${guestSection}
  <section class="stay-line"><div><label for="checkIn">Check In</label><input type="date" class="form-control" id="checkIn"></div><div><label for="inTime">Time</label><input type="time" class="form-control" id="inTime"></div>
    <div><label for="nights">Nights</label><input type="number" class="form-control" id="nights" min="1"></div>
    <div><label for="checkOut">Check Out</label><input type="date" class="form-control" id="checkOut"></div><div><label for="outTime">Time</label><input type="time" class="form-control" id="outTime"></div></section>
  <p class="clash bad" id="clash" role="status"></p>
  <section class="stay-line"><div class="wide"><label for="bookingRoom">Room</label><select class="form-select" id="bookingRoom"></select></div>
    <div><label for="roomRate">Rate per day</label><input type="number" step="any" class="form-control amount" id="roomRate" data-allow-blank></div>
    <div><label for="adults">Adults</label><input type="number" class="form-control" id="adults" min="1"></div><div><label for="children">Children</label><input type="number" class="form-control" id="children" min="0"></div></section>
  <section><div class="ticks" id="facilityTicks" role="group" aria-label="Facilities"></div></section>
  <section><label for="stayRemarks">Remarks</label><input class="form-control" id="stayRemarks" autocomplete="off"></section></div>
  <div class="sheet stay-side"><div id="roomBox"></div><dl class="sums" id="stayLines"></dl><div class="stay-total"><span>Room and facilities</span><b id="staySum"></b></div></div></div>`

const roomOptions = (rooms: readonly Room[], chosen: Room | undefined) =>
  html`${!chosen && html`<option value="">Select a room</option>`}${rooms.map(
    ({ id, room_no, room_type, rate_day }) => html`<option value="${id}">${[room_no, room_type, trimmedRupees(rate_day)].filter(Boolean).join(' · ')}</option>`,
  )}`

const ticksFor = (now: Draft, facilities: readonly Facility[]) =>
  facilities.length === 0
    ? html`<p class="muted">No facilities yet — add AC, Wi-Fi, Extra Bed… in the <button type="button" class="btn-link" id="toFacilities">Facilities</button> tab.</p>`
    : html`${facilities.map(
        facility =>
          html`<label class="tick"><input type="checkbox" value="${facility.id}"${now.facIds.includes(facility.id) && html` checked`}>${facilityIcon(facility.icon)}<span>${facility.fac_name}</span><small>${trimmedRupees(rateOf(now, facility))} / day</small></label>`,
      )}`

/** The lines for room and facilities, each with its amount. `rate`: the room's, per day. */
function chargeLines(rate: number, { nights, chosen, room }: ReturnType<typeof chargesOf>) {
  const days = counted(nights, 'day')
  return html`<dt>Room Rent (${trimmedRupees(rate)} × ${days})</dt><dd>${trimmedRupees(room)}</dd>${chosen.map(
    ({ name, rate_day }) => html`<dt>${name} (${trimmedRupees(rate_day)} × ${days})</dt><dd>${trimmedRupees(rate_day * nights)}</dd>`,
  )}`
}

const whole = (value: string, least: number) => Math.max(Math.trunc(Number(value)) || 0, least)
/** What a typed value changes in the booking, by the id of its box. */
const typedIn: Record<string, (value: string) => Partial<Draft>> = {
  inTime: inTime => ({ inTime }),
  outTime: outTime => ({ outTime }),
  adults: value => ({ adults: whole(value, 1) }),
  children: value => ({ children: whole(value, 0) }),
  roomRate: value => ({ rate: roundMoney(Math.max(Number(value) || 0, 0)) }),
  stayRemarks: value => ({ remarks: value.trim() }),
}
/** What changes the nights, by the id of its box. */
const datesIn: Record<string, (value: string) => Parameters<typeof withDates>[1]> = {
  checkIn: inDate => ({ inDate }),
  checkOut: outDate => ({ outDate }),
  nights: nights => ({ nights }),
}

/** The open wizard, as its steps see it. */
export interface Stepped {
  readonly now: Draft
  readonly isOpen: boolean
  change(next: Draft): void
}

interface Does {
  desk: Desk
  view: PhotoViewer
  /** Opens the tab of facilities. */
  openFacilities(): unknown
  /** Opens the page of advances for the guest. */
  openAdvances(): unknown
  /** The new booking that was sent and got no answer. */
  unanswered(): BookingToSave | undefined
}

/**
 * Connects the boxes in `guestMarkup` to the booking in the wizard. Call `fill` when a booking is opened, `draw` after each change, and `stop` when the wizard
 * closes.
 */
export function guestStep(wizard: Stepped, { desk, view, openFacilities, openAdvances, unanswered }: Does) {
  const input = (id: string) => the<HTMLInputElement>(`#${id}`)
  const edit = (changes: Partial<Draft>) => wizard.change({ ...wizard.now, ...changes, dirty: true })
  const room = () => desk.room(wizard.now.roomId)
  const showGuest = guestChoice(wizard, desk, { chosen: () => focusQuietly(input('checkIn')), openAdvances })
  const shownRoom = roomView(wizard, desk, view)
  const clashes = clashCheck(wizard, unanswered)

  // ---- the room and its nights

  input('bookingRoom').addEventListener('change', () => {
    const chosen = desk.room(Number(input('bookingRoom').value))
    if (!chosen) return
    const { rate } = wizard.now
    edit({ roomId: chosen.id, rate: chosen.rate_day })
    const moved = movedText(wizard.now, rate, today(new Date()))
    if (moved) ui.toast(`Room ${chosen.room_no} has another rate`, 'warning', moved, 8000)
    input('roomRate').value = String(wizard.now.rate)
    shownRoom.show()
    clashes.check()
  })

  function showDates() {
    const { inDate, outDate } = wizard.now
    input('checkIn').value = inDate
    input('checkOut').value = outDate
    if (document.activeElement !== input('nights')) input('nights').value = String(nightsOf(datesOf(wizard.now)))
  }
  for (const [id, changed] of Object.entries(datesIn)) {
    const box = input(id)
    /** The dates when the cursor came into the box: on its way to 05/01/2027 a date is 05/12/2026 for a moment, and must not move the check-out. */
    let before: Pick<Draft, 'inDate' | 'outDate'> | undefined
    box.addEventListener('focus', () => {
      before = { inDate: wizard.now.inDate, outDate: wizard.now.outDate }
    })
    box.addEventListener(id === 'nights' ? 'input' : 'change', () => {
      if (id !== 'nights' && !box.value) return // to fill the box again would take the rest of the date from the typist
      wizard.change(withDates({ ...wizard.now, ...before }, changed(box.value)))
      showDates()
      clashes.check()
    })
    box.addEventListener('blur', () => wizard.isOpen && showDates()) // the wizard may just have closed
  }

  // ---- the rest

  for (const [id, changed] of Object.entries(typedIn))
    input(id).addEventListener('input', () => {
      // While the box of the rate is empty, the room's usual rate counts: the stay isn't free.
      edit(id === 'roomRate' && !input(id).value ? { rate: room()?.rate_day ?? 0 } : changed(input(id).value))
      if (id === 'roomRate') shownRoom.showRate()
    })
  // When the cursor leaves a box, the box shows the figure that counts: 1 if somebody has typed 0 adults.
  for (const id of ['roomRate', 'adults', 'children'] as const)
    input(id).addEventListener('blur', () => {
      if (wizard.isOpen) input(id).value = String(wizard.now[id === 'roomRate' ? 'rate' : id])
    })

  const ticks = the('#facilityTicks')
  ticks.addEventListener('change', ({ target }) => {
    const { value, checked } = target as HTMLInputElement
    const others = wizard.now.facIds.filter(id => id !== Number(value))
    edit({ facIds: checked ? [...others, Number(value)] : others })
  })
  ticks.addEventListener('click', ({ target }) => void ((target as Element).id === 'toFacilities' && openFacilities()))

  return {
    /** Shows the booking in the boxes. */
    fill() {
      const { now } = wizard
      input('bookingRoom').innerHTML = roomOptions(bookable(desk.hotel.rooms, now), room()).text
      input('bookingRoom').value = room() ? String(now.roomId) : ''
      for (const [id, value] of Object.entries({
        inTime: now.inTime,
        outTime: now.outTime,
        adults: now.adults,
        children: now.children,
        roomRate: now.rate,
        stayRemarks: now.remarks,
      }))
        input(id).value = String(value)
      showGuest()
      showDates()
      shownRoom.show()
      ticks.innerHTML = ticksFor(now, desk.hotel.facilities).text
      clashes.check()
    },
    /** Shows the sum of room and facilities. */
    draw() {
      const { now } = wizard
      const charges = chargesOf(now, desk.hotel.facilities)
      the('#stayLines').innerHTML = chargeLines(now.rate, charges).text
      countMoney(the('#staySum'), charges.room + charges.facilities)
    },
    focus: () => (wizard.now.cus ? focusQuietly(input('checkIn')) : input('bookingCustomer').focus()), // the list of customers opens at once
    /** True when the step is complete, else the user has read what is missing. */
    async approved() {
      const clash = await clashes.clash()
      const fault = stayFault(wizard.now, room(), clash)
      return !fault || tellFault(fault)
    },
    stop() {
      shownRoom.stop()
      clashes.stop()
    },
  }
}
