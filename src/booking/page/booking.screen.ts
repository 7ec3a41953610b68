// The front desk of a hotel: the board with the rooms of a day, the bookings, and the rooms and facilities themselves.
import { leaveBox } from '../../toolkit/page/controls.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { ignoreSecondClick } from '../../toolkit/page/double-tap.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { timeText, today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { boardMarkup, showBoard } from './board.ts'
import { type FrontDesk, openFrontDesk, type Tab } from './front-desk.ts'
import '../../toolkit/page/report-page.css'
import './booking.css'

const CLOCK_MS = 15_000
const tabs: Record<Tab, string> = { board: 'Room Board', list: 'Bookings', rooms: 'Room Master', fac: 'Facilities' }
const names = Object.keys(tabs) as Tab[]

document.body.dataset.kbdNofocus = '' // the arrow keys begin on the board
document.body.classList.add('notes-below')
show(html`<div class="page-head"><h1>Booking</h1><div class="tabs" role="group" aria-label="Booking">${names.map(
  name => html`<button type="button" class="tab" data-tab="${name}">${tabs[name]}</button>`,
)}</div><div class="head-boxes"><span class="muted" id="deskClock"></span><input type="date" class="form-control" id="boardDate" aria-label="Date" data-no-unsaved>
  <button type="button" class="btn btn-primary" id="newBookingBtn">New Booking <span class="key">ALT+N</span></button></div></div>
  <div class="pane" id="boardPane" data-no-unsaved hidden>${boardMarkup}</div><p class="pane muted" id="loadingPane" hidden>Loading rooms...</p>`)
the('#page').classList.add('desk')

const day = the<HTMLInputElement>('#boardDate')
day.value = today(new Date())
const tick = () => void (the('#deskClock').textContent = timeText(new Date()))
tick()
setInterval(tick, CLOCK_MS)

let now: Tab | undefined
/** Shows a tab; without a name the wizard. */
function showPane(name: Tab | undefined) {
  now = name
  ignoreSecondClick()
  for (const pane of document.querySelectorAll<HTMLElement>('.pane')) pane.hidden = pane.id !== `${name ?? 'wizard'}Pane`
  for (const other of names) the(`[data-tab=${other}]`).classList.toggle('active', other === name)
  day.hidden = name !== 'board'
}

/** Buttons that are pressed before the front desk is ready act as soon as it is. */
let opened = (_desk: FrontDesk) => {}
const desk = new Promise<FrontDesk>(done => void (opened = done))
const does = (act: (desk: FrontDesk) => unknown) => void desk.then(act)

const board = showBoard({
  open: room => does(({ openRoom }) => openRoom(room)),
  housekeeping: room => does(({ housekeeping }) => housekeeping(room)),
  addRoom: () => does(({ addRoom }) => addRoom()),
})
the('#newBookingBtn').addEventListener('click', () => does(({ newBooking }) => newBooking()))
for (const name of names)
  the(`[data-tab=${name}]`).addEventListener('click', () => {
    leaveBox(document.activeElement) // so that the keys act on the opened tab
    does(({ open }) => open(name))
  })
addKeys([
  {
    key: 'Alt+N',
    label: 'New booking',
    when: () => (topModal()?.id ?? 'bookingDrawer') === 'bookingDrawer', // also while a booking is open in the drawer
    act: () => does(({ newBooking }) => newBooking()),
  },
  { key: 'Alt+L', label: 'Bookings', act: () => does(({ open }) => open('list')) },
  { key: 'Alt+F', label: 'Search', act: ['#roomSearch', '#bookSearch', '#cardSearch', '#itemSearch'] },
  { key: 'Alt+G', label: 'Load again', when: () => now === 'board' || now === 'list', act: () => does(({ reloadTab }) => reloadTab()) },
])

const query = new URLSearchParams(location.search)
const first = names.find(name => name === query.get('tab')) ?? 'board'
showPane(first)
if (first === 'board') await board.load()
else the('#loadingPane').hidden = false // until the tab is there and shown
const front = await openFrontDesk(board, { show: showPane, now: () => now })
if (first !== 'board') void front.open(first)
if (query.get('resume') === '1') {
  const address = new URL(location.href)
  address.search = ''
  history.replaceState(history.state, '', address)
  front.resume(first)
}
opened(front)
