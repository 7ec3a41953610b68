// The front desk of a hotel: the rooms of a day, who comes and who leaves, and what becomes of a stay.

import { ask } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { needed } from '../../toolkit/page/needed.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { timeText, today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { BoardRoom, Room } from '../operations.ts'
import { CLEANING, OUT_OF_SERVICE, READY, roomWords, stateWords } from '../rules/stay.ts'
import { boardMarkup, showBoard } from './board.ts'
import { bookingsMarkup, showBookings } from './bookings.ts'
import { doneOr, openDesk } from './desk.ts'
import { bookingDrawer } from './drawer.ts'
import { facilitiesMarkup, showFacilities } from './facilities.ts'
import { photoViewer } from './photos.ts'
import { roomsMarkup, showRoomMaster } from './room-master.ts'
import { bookingWizard, wizardMarkup } from './wizard.ts'
import '../../toolkit/page/report-page.css'
import './booking.css'

const CLOCK_MS = 15_000
const tabs = {
  board: { says: 'Room Board', markup: boardMarkup },
  list: { says: 'Bookings', markup: bookingsMarkup },
  rooms: { says: 'Room Master', markup: roomsMarkup },
  fac: { says: 'Facilities', markup: facilitiesMarkup },
}
type Tab = keyof typeof tabs

document.body.dataset.kbdNofocus = '' // the arrow keys begin on the board
show(html`<div class="page-head"><h1>Booking</h1><div class="tabs" role="group" aria-label="Booking">${Object.entries(tabs).map(
  ([name, { says }]) => html`<button type="button" class="tab" data-tab="${name}">${says}</button>`,
)}</div><div class="head-boxes"><span class="muted" id="deskClock"></span><input type="date" class="form-control" id="boardDate" aria-label="Date">
  <button type="button" class="btn btn-primary" id="newBookingBtn">New Booking <span class="key">ALT+N</span></button></div></div>
  ${Object.entries(tabs).map(([name, { markup }]) => html`<div class="pane" id="${name}Pane" data-no-unsaved hidden>${markup}</div>`)}
  <div class="pane" id="wizardPane" data-no-unsaved hidden>${wizardMarkup}</div>`)
the('#page').classList.add('desk')

const day = the<HTMLInputElement>('#boardDate')
day.value = today(new Date())
const tick = () => void (the('#deskClock').textContent = timeText(new Date()))
tick()
setInterval(tick, CLOCK_MS)

const opening = openDesk()
opening.catch(() => {}) // asked below
const view = photoViewer()
let cover = (_id: number): string | undefined => undefined
const board = showBoard({ cover: id => cover(id), open: room => openRoom(room), housekeeping: room => housekeeping(room), addRoom: () => addRoom() })
const drawer = bookingDrawer({
  desk: () => opening,
  edit: (booking, what) => void startWizard(() => wizard.edit(booking, what)),
  changed: () => (now === 'list' ? bookings.load() : board.load()),
})
const bookings = showBookings(drawer.open)

let now: Tab | undefined
function showPane(name: Tab | undefined) {
  now = name
  for (const other of Object.keys(tabs) as Tab[]) {
    the(`#${other}Pane`).hidden = other !== name
    the(`[data-tab=${other}]`).classList.toggle('active', other === name)
  }
  the('#wizardPane').hidden = name !== undefined
  day.hidden = name !== 'board'
}
const query = new URLSearchParams(location.search)
const first = (Object.keys(tabs) as Tab[]).find(name => name === query.get('tab')) ?? 'board'
showPane(first)
if (first === 'board') void board.load() // nobody waits for the rest

const desk = await needed(opening)
cover = id => desk.photosOf(id)[0]?.small
board.draw()
const rooms = showRoomMaster(desk, view)
const facilities = showFacilities(desk)
const wizard = bookingWizard(desk, view, {
  day: board.day,
  facilities: () => open('fac'),
  async left(roomId) {
    await open('board')
    board.focus(roomId)
  },
})

const load: Record<Tab, () => unknown> = { board: () => board.load(), list: bookings.load, rooms: rooms.draw, fac: facilities.draw }
/** Another tab drops a booking that is being made. */
function open(name: Tab) {
  wizard.drop()
  showPane(name)
  return load[name]()
}
function startWizard(start: () => void) {
  showPane(undefined)
  start()
}
const book = (room: Room | undefined) => startWizard(() => wizard.book(room))

// ---- rooms of the board

async function openRoom({ id, room_no, state, booking }: BoardRoom) {
  await opening
  if (booking) return drawer.open(booking.id)
  if (state === 'available') return book(desk.room(id))
  const isCleaned = state === 'cleaning'
  const text = isCleaned ? 'Mark the room ready once housekeeping is done.' : 'This room is not available for booking.'
  const way = await ui.choose({
    title: `Room ${room_no} — ${stateWords[state]}`,
    text,
    yes: 'Mark Ready',
    no: 'Close',
    icon: 'info',
    ...(isCleaned && { other: 'Book Anyway' }),
  })
  if (way === 'yes') await setStatus({ id, room_no }, READY)
  if (way === 'other') book(desk.room(id))
}
async function housekeeping({ id, room_no, room_stat }: BoardRoom) {
  const chosen = await ui.form<number>({
    title: `Room ${room_no} · Housekeeping`,
    content: html`<div class="housekeeping">${[READY, CLEANING, OUT_OF_SERVICE].map(
      stat => html`<button type="button" class="btn btn-quiet ${stat === Number(room_stat) && 'active'}" data-stat="${stat}">${roomWords[stat!]}</button>`,
    )}</div>`,
    read: (_popup, pressed) => (pressed ? Number(pressed.dataset.stat) : false),
  })
  if (chosen !== undefined) await setStatus({ id, room_no }, chosen)
}
async function setStatus({ id, room_no }: Pick<BoardRoom, 'id' | 'room_no'>, room_stat: number) {
  if (!(await doneOr('Please wait...', () => ask('hotelRoomStatus', { id, room_stat })))) return
  const room = desk.room(id)
  if (room) room.room_stat = room_stat
  ui.toast(`Room ${room_no} marked ${roomWords[room_stat]}`)
  await board.load()
  board.focus(id)
}
async function addRoom() {
  await opening
  await open('rooms')
  await rooms.add()
}

/** On the first room that is free on the day of the board. */
const newBooking = once(async () => {
  if (wizard.isOpen && !(await wizard.mayClose())) return
  if (desk.hotel.rooms.length === 0) {
    open('rooms')
    return ui.alert('No rooms yet', 'Create your rooms in Room Master first.', 'info')
  }
  if (!board.now) await board.load()
  const free = board.now?.rooms.find(({ state }) => state === 'available')
  book(desk.room(free?.id ?? 0) ?? desk.hotel.rooms.find(({ room_stat }) => Number(room_stat) !== OUT_OF_SERVICE))
})

the('#newBookingBtn').addEventListener('click', () => void newBooking())
for (const name of Object.keys(tabs) as Tab[]) the(`[data-tab=${name}]`).addEventListener('click', () => void open(name))
addKeys([
  { key: 'Alt+N', label: 'New booking', when: () => !topModal(), act: () => void newBooking() },
  { key: 'Alt+L', label: 'Bookings', when: () => !topModal(), act: () => void open('list') },
  { key: 'Alt+F', label: 'Search', act: ['#roomSearch', '#bookSearch', '#cardSearch', '#itemSearch'] },
  { key: 'Alt+G', label: 'Load again', when: () => now === 'board' || now === 'list', act: () => void load[now!]() },
])

if (first !== 'board') void load[first]()
if (query.get('resume') === '1') {
  const address = new URL(location.href)
  address.search = ''
  history.replaceState(history.state, '', address)
  showPane(undefined)
  if (!wizard.resume()) showPane(first)
}
