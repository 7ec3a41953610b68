// The first step of a booking: guest, room, nights and facilities.
import { phoneOf } from '../../masters/rules/party.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { toPaise, trimmedRupees } from '../../toolkit/rules/inr.ts'
import { nameRank } from '../../toolkit/rules/names.ts'
import type { BookingToSave, Clash } from '../operations.ts'
import { bookable, chargesOf, clashText, type Draft, datesOf, type Guest, isItself, movedText, rateOf, repriced, stayFault, withDates } from '../rules/draft.ts'
import { nightsOf } from '../rules/stay.ts'
import { countMoney } from './count-money.ts'
import type { Desk } from './desk.ts'
import { facilityIcon } from './drawer.ts'
import type { PhotoViewer } from './photos.ts'

const MOST = 60
const CLASH_MS = 250
const PHOTO_MS = 4500

const newGuest = { cus_name: 'Name', cus_phone: 'Phone', gst_num: 'GSTIN', cus_addr: 'Address', cus_city: 'City', cus_email: 'E-mail' }

export const guestMarkup = html`<div class="stay"><div class="stay-boxes">
  <section class="guest"><div class="guest-find"><div class="tabs" role="group" aria-label="Customer"><button type="button" class="tab" data-guest="known" tabindex="-1">Existing customer</button><button type="button" class="tab" data-guest="new" tabindex="-1">New customer</button></div>
    <input class="form-control" id="bookingCustomer" placeholder="Customer: name, phone, GSTIN or city" aria-label="Customer" autocomplete="off">
    <div class="guest-new" id="newGuest">${Object.entries(newGuest).map(
      ([name, label]) =>
        html`<div><label for="guest_${name}">${label}</label><input class="form-control" id="guest_${name}" name="${name}" autocomplete="off"></div>`,
    )}<button type="button" class="btn btn-primary" id="saveGuestBtn">Save customer</button></div></div><div class="guest-card" id="guestCard"></div></section>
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
  facilities(): unknown
  advance(): unknown
  /** The new booking that was sent and got no answer. */
  sent(): BookingToSave | undefined
}

/**
 * Connects the boxes for guest, dates, room and facilities to the booking in the wizard. Returns `fill`, which shows the booking in the boxes; `draw`, which
 * shows the sum of room and facilities; `approved`, which is true when nothing is missing and otherwise tells the user; `focus`; and `stop`, to be called when
 * the wizard closes.
 */
export function guestStep(wizard: Stepped, { desk, view, facilities, advance, sent }: Does) {
  const input = (id: string) => the<HTMLInputElement>(`#${id}`)
  const part = the('.guest')
  const find = input('bookingCustomer')
  const edit = (changes: Partial<Draft>) => wizard.change({ ...wizard.now, ...changes, dirty: true })
  const room = () => desk.room(wizard.now.roomId)

  // ---- the guest

  function pick(guest: Guest) {
    wizard.change(repriced({ ...wizard.now, cus: guest, dirty: true }, id => desk.price(id, guest.cus_pr_type)))
    showGuest()
    focusQuietly(input('checkIn'))
  }
  function choose(which: 'known' | 'new') {
    for (const tab of part.querySelectorAll<HTMLElement>('[data-guest]')) tab.classList.toggle('active', tab.dataset.guest === which)
    find.hidden = which === 'new'
    the('#newGuest').hidden = which === 'known'
  }
  function showGuest() {
    const { cus } = wizard.now
    choose('known')
    picker.settle('')
    the('.guest-find').hidden = cus !== null
    const card = the('#guestCard')
    card.hidden = cus === null
    if (!cus) return
    const phone = phoneOf(cus)
    card.innerHTML =
      html`<b class="avatar">${cus.cus_name?.trim().charAt(0).toUpperCase() || '?'}</b><div><strong>${cus.cus_name}</strong><span class="muted">${[phone, cus.gst_num ? `GST : ${cus.gst_num}` : cus.cus_addr].filter(Boolean).join(' · ')}</span></div>
      <button type="button" class="btn btn-quiet" id="advanceBtn" tabindex="-1" title="Receive an advance from this customer">Any Advances</button><button type="button" class="icon-row" id="changeGuestBtn" tabindex="-1" title="Change customer" aria-label="Change customer"><i class="bi bi-arrow-repeat"></i></button>`.text
  }
  /** No customer fits the typed text: Enter makes a new one of it. */
  let isUnknown = false
  const picker = suggest<Guest>(find, {
    rows(typed) {
      const text = typed.trim().toLowerCase()
      const rows = desk.hotel.customers.filter(
        ({ cus_name, cus_phone, gst_num, cus_city }) =>
          nameRank(cus_name, typed) > 0 || [cus_phone, gst_num, cus_city].some(value => value?.toLowerCase().includes(text)),
      )
      isUnknown = text !== '' && rows.length === 0
      return rows
    },
    text: ({ cus_name }) => cus_name,
    line: guest => html`${guest.cus_name} <small>${[phoneOf(guest), guest.gst_num, guest.cus_city].filter(Boolean).join(' · ')}</small>`,
    key: ({ id }) => id,
    pick,
    most: MOST,
    nothing: 'No match',
    note: () => (isUnknown ? 'Enter: add as a new customer' : undefined),
    wrap: true,
    eager: true,
    best: true,
    tabTakes: true,
    enter: () => isUnknown && enterGuest(find.value.trim()),
  })
  function enterGuest(name: string) {
    picker.close()
    choose('new')
    for (const field of Object.keys(newGuest)) input(`guest_${field}`).value = ''
    input('guest_cus_name').value = name
    input(name ? 'guest_cus_phone' : 'guest_cus_name').focus()
  }
  const saveGuest = once(async () => {
    const typed = Object.fromEntries(Object.keys(newGuest).map(field => [field, input(`guest_${field}`).value.trim()])) as Record<keyof typeof newGuest, string>
    const answer = await ask('hotelCustomerAdd', { ...typed, gst_num: typed.gst_num.toUpperCase() })
    if (answer.success) {
      desk.hotel.customers.unshift(answer.guest)
      ui.toast(`Customer ${answer.guest.cus_name} added`)
      return pick(answer.guest)
    }
    const { existing, message } = answer
    if (!existing) return ui.alert('Customer', message || 'Could not save the customer.')
    const text = `${message} Use "${existing.cus_name}"?`
    if (await ui.ask({ title: 'Customer exists', text, yes: 'Use this customer', no: 'Cancel' }))
      pick(desk.hotel.customers.find(({ id }) => id === existing.id) ?? existing)
  })
  the('#saveGuestBtn').addEventListener('click', () => void saveGuest())
  part.addEventListener('click', ({ target }) => {
    const pressed = (target as Element).closest<HTMLElement>('button')
    const which = pressed?.dataset.guest
    if (which === 'new') return enterGuest(find.value.trim())
    if (which) {
      choose('known')
      find.focus()
    }
    if (pressed?.id === 'advanceBtn') return void advance()
    if (pressed?.id !== 'changeGuestBtn') return
    edit({ cus: null })
    showGuest()
    find.focus()
  })

  // ---- the room, with its photos one after the other

  let photo = 0
  let turning: ReturnType<typeof setInterval> | undefined
  const photos = () => desk.photosOf(wizard.now.roomId)
  const stopPhotos = () => clearInterval(turning)
  function turn(by: number) {
    const all = photos()
    photo = (photo + by + all.length) % all.length
    the<HTMLImageElement>('#roomBox img').src = all[photo]!.url
    for (const [at, dot] of the('#roomBox .dots').childNodes.entries()) (dot as HTMLElement).classList.toggle('on', at === photo)
  }
  function showRoom() {
    stopPhotos()
    photo = 0
    const all = photos()
    const chosen = room()
    const several = all.length > 1
    const pictures =
      all.length === 0
        ? html`<div class="no-photos"><i class="bi bi-image"></i><b>No photos yet</b><span>Add them in Room Master</span></div>`
        : html`<div class="room-photos"><img src="${all[0]!.url}" alt="Room ${chosen?.room_no}"><button type="button" tabindex="-1" data-turn="0" title="View photos" aria-label="View photos"><i class="bi bi-zoom-in"></i></button>${
            several &&
            html`<button type="button" tabindex="-1" data-turn="-1" aria-label="Previous photo"><i class="bi bi-chevron-left"></i></button><button type="button" tabindex="-1" data-turn="1" aria-label="Next photo"><i class="bi bi-chevron-right"></i></button>`
          }<span class="dots">${several && all.map((_, at) => html`<i class="${at === 0 && 'on'}"></i>`)}</span></div>`
    the('#roomBox').innerHTML = chosen
      ? html`${pictures}<div class="room-about"><b>Room ${chosen.room_no}</b><strong>${trimmedRupees(wizard.now.rate)} / day</strong>
          <span>${[`${chosen.room_type} Room`, chosen.floor_name, `up to ${chosen.max_adults} adults`].filter(Boolean).join(' · ')}</span>${chosen.descr && html`<small class="muted">${chosen.descr}</small>`}</div>`
          .text
      : html`<p class="muted">Select a room.</p>`.text
    if (several) turning = setInterval(() => (wizard.isOpen && wizard.now.step === 0 ? turn(1) : stopPhotos()), PHOTO_MS)
  }
  the('#roomBox').addEventListener('click', ({ target }) => {
    const way = (target as Element).closest<HTMLElement>('[data-turn]')?.dataset.turn
    if (way === '0') view(photos(), photo)
    else if (way) turn(Number(way))
  })
  input('bookingRoom').addEventListener('change', () => {
    const chosen = desk.room(Number(input('bookingRoom').value))
    if (!chosen) return
    const { rate } = wizard.now
    edit({ roomId: chosen.id, rate: chosen.rate_day })
    const moved = movedText(wizard.now, rate, today(new Date()))
    if (moved) ui.toast(`Room ${chosen.room_no} has another rate`, 'warning', moved, 8000)
    input('roomRate').value = String(wizard.now.rate)
    showRoom()
    checkClash()
  })

  // ---- its nights

  let clash: Clash | null = null
  let waiting: ReturnType<typeof setTimeout> | undefined
  let look = async () => {}
  let looking = Promise.resolve()
  let asked = 0
  const sayClash = (text: string) => void (the('#clash').textContent = text && `⚠ ${text}`)
  /** Asks the server whether the room is free, a moment after the last change. Only the newest answer counts. */
  function checkClash() {
    clearTimeout(waiting)
    waiting = undefined
    const turn = ++asked
    clash = null
    const { roomId, bookingId, cus } = wizard.now
    const dates = datesOf(wizard.now)
    const isLate = nightsOf(dates) < 1
    sayClash(isLate ? 'Check-out must be after check-in.' : '')
    if (!roomId || isLate) return
    look = async () => {
      waiting = undefined
      const found = await ask('hotelAvailability', { room_id: roomId, ...dates, id: bookingId })
      if (turn !== asked || !wizard.isOpen) return
      clash = found && isItself(found, sent(), cus?.cus_name ?? '') ? null : found
      sayClash(clash ? clashText(clash) : '')
    }
    waiting = setTimeout(() => void (looking = look()), CLASH_MS)
  }
  /** Resolves when the server has answered whether the room is free, so that a quick user can't go on before that. */
  function clashKnown() {
    if (waiting) looking = look()
    clearTimeout(waiting)
    return looking
  }
  function showDates() {
    const { inDate, outDate } = wizard.now
    input('checkIn').value = inDate
    input('checkOut').value = outDate
    if (document.activeElement !== input('nights')) input('nights').value = String(nightsOf(datesOf(wizard.now)))
  }
  const dates: Record<string, (value: string) => Parameters<typeof withDates>[1]> = {
    checkIn: inDate => ({ inDate }),
    checkOut: outDate => ({ outDate }),
    nights: nights => ({ nights }),
  }
  for (const [id, changed] of Object.entries(dates))
    input(id).addEventListener(id === 'nights' ? 'input' : 'change', () => {
      wizard.change(withDates(wizard.now, changed(input(id).value)))
      showDates()
      checkClash()
    })
  input('nights').addEventListener('blur', showDates)

  // ---- the rest

  const whole = (value: string, least: number) => Math.max(Math.trunc(Number(value)) || 0, least)
  const others: Record<string, (value: string) => Partial<Draft>> = {
    inTime: inTime => ({ inTime }),
    outTime: outTime => ({ outTime }),
    adults: value => ({ adults: whole(value, 1) }),
    children: value => ({ children: whole(value, 0) }),
    roomRate: value => ({ rate: toPaise(Math.max(Number(value) || 0, 0)) }),
    stayRemarks: value => ({ remarks: value.trim() }),
  }
  for (const [id, changed] of Object.entries(others))
    input(id).addEventListener('input', () => {
      edit(changed(input(id).value))
      if (id === 'roomRate') the('#roomBox strong').textContent = `${trimmedRupees(wizard.now.rate)} / day`
    })

  const ticks = the('#facilityTicks')
  function showTicks() {
    const all = desk.hotel.facilities
    ticks.innerHTML =
      all.length === 0
        ? html`<p class="muted">No facilities yet — add AC, Wi-Fi, Extra Bed… in the <button type="button" class="btn-link" id="toFacilities">Facilities</button> tab.</p>`
            .text
        : html`${all.map(
            facility =>
              html`<label class="tick"><input type="checkbox" value="${facility.id}"${wizard.now.facIds.includes(facility.id) && html` checked`}>${facilityIcon(facility.icon)}<span>${facility.fac_name}</span><small>${trimmedRupees(rateOf(wizard.now, facility))} / day</small></label>`,
          )}`.text
  }
  ticks.addEventListener('change', ({ target }) => {
    const { value, checked } = target as HTMLInputElement
    const others = wizard.now.facIds.filter(id => id !== Number(value))
    edit({ facIds: checked ? [...others, Number(value)] : others })
  })
  ticks.addEventListener('click', ({ target }) => void ((target as Element).id === 'toFacilities' && facilities()))

  addKeys([
    {
      key: 'Alt+C',
      label: 'Customer',
      when: () => wizard.isOpen && wizard.now.step === 0 && !topModal(),
      act: () => (wizard.now.cus ? the('#changeGuestBtn').click() : find.focus()),
    },
  ])

  return {
    fill() {
      const { now } = wizard
      the('#bookingRoom').innerHTML = html`<option value="">Select a room</option>${bookable(desk.hotel.rooms, now).map(
        ({ id, room_no, room_type, rate_day }) =>
          html`<option value="${id}">${[room_no, room_type, trimmedRupees(rate_day)].filter(Boolean).join(' · ')}</option>`,
      )}`.text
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
      showRoom()
      showTicks()
      checkClash()
    },
    /** Shows the sum of room and facilities. */
    draw() {
      const { now } = wizard
      const { nights, chosen, room, facilities } = chargesOf(now, desk.hotel.facilities)
      const days = counted(nights, 'day')
      the('#stayLines').innerHTML = html`<dt>Room Rent (${trimmedRupees(now.rate)} × ${days})</dt><dd>${trimmedRupees(room)}</dd>${chosen.map(
        ({ name, rate_day }) => html`<dt>${name} (${trimmedRupees(rate_day)} × ${days})</dt><dd>${trimmedRupees(rate_day * nights)}</dd>`,
      )}`.text
      countMoney(the('#staySum'), room + facilities)
    },
    focus: () => focusQuietly(wizard.now.cus ? input('checkIn') : find),
    /** True when the step is complete, else the user has read what is missing. */
    async approved() {
      await clashKnown()
      const fault = stayFault(wizard.now, room(), clash)
      if (!fault) return true
      const [title, text, box] = fault
      await ui.alert(title, text)
      const place = the(`#${box}`)
      focusQuietly(place.dataset.ssEnhanced ? (place.nextElementSibling as HTMLElement) : place)
      return false
    },
    stop() {
      stopPhotos()
      clearTimeout(waiting)
      asked++
    },
  }
}
