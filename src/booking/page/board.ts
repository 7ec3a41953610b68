// The board with the rooms of a day, floor by floor. It is read again every minute; tiles that don't change stay as they are, with the cursor.
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { comeFrom } from '../../toolkit/page/come-from.ts'
import { the } from '../../toolkit/page/dom.ts'
import { keptRows } from '../../toolkit/page/kept-rows.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { type Day, dashedDay, today } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { trimmedRupees } from '../../toolkit/rules/inr.ts'
import type { Board, BoardRoom } from '../operations.ts'
import { floorsOf, type Looked, roomsFor, tagOf } from '../rules/board.ts'
import { type RoomState, stateWords } from '../rules/stay.ts'
import { time } from '../rules/words.ts'
import { walkTiles } from './walk-tiles.ts'

const stateIcons: Record<RoomState, string> = {
  available: 'bi-door-open',
  occupied: 'bi-person-fill',
  reserved: 'bi-calendar-check',
  cleaning: 'bi-bucket',
  oos: 'bi-slash-circle',
}
const others = { arrivals: 'Arrivals', departures: 'Departures', overdue: 'Overdue' }
const AGAIN_MS = 60_000
/** These floors fill the window. The others are drawn a moment later. */
const FIRST_FLOORS = 2

export const boardMarkup = html`<div class="day">${Object.entries(stateWords).map(
  ([state, word]) =>
    html`<button type="button" class="${state}" data-state="${state}" aria-pressed="false"><i class="bi ${stateIcons[state as RoomState]}"></i><b>–</b>${word}</button>`,
)}${Object.entries(others).map(([count, word]) => html`<span data-count="${count}"><b>–</b>${word}</span>`)}</div>
  <div class="filters"><div class="tabs" id="floorTabs"></div><input type="search" class="form-control list-search" id="roomSearch" placeholder="Room, guest, phone, booking" aria-label="Room, guest, phone, booking" autocomplete="off"></div>
  <div class="floors" id="floors"></div>`

/** Writes the number of rooms for each state above the board; dashes while `counts` aren't known. `chosen`: the state by which the rooms are filtered. */
function showCounts(counts: Board['counts'] | undefined, chosen: RoomState | undefined) {
  for (const button of document.querySelectorAll<HTMLElement>('#boardPane .day > *')) {
    const name = (button.dataset.state ?? button.dataset.count) as keyof Board['counts']
    const count = counts?.[name] ?? 0
    the('b', button).textContent = counts ? String(count) : '–'
    if (button.dataset.state) button.ariaPressed = String(chosen === name)
    if (name === 'overdue') button.classList.toggle('bad', count > 0)
  }
}

/** What stands at the foot of a room's tile: its guest, its state or its rate. */
const footer = ({ state, booking, rate_day, next_in }: BoardRoom): Markup => {
  const icon = html`<i class="bi ${stateIcons[state]}"></i>`
  if (state === 'occupied') return html`${icon}Checked In<strong>${booking?.cus_name}</strong>`
  if (state === 'reserved') return html`${icon}Reserved${booking?.in_time && ` · ${time(booking.in_time)}`}<strong>${booking?.cus_name}</strong>`
  if (state !== 'available') return html`${icon}${stateWords[state]}`
  return html`${icon}<strong>${trimmedRupees(rate_day)}</strong> / day${next_in && html`<small>Next: ${dashedDay(next_in)}</small>`}`
}

/** `date`: the day of the board. `photo`: the address of the room's cover, if it has one. */
const tile = (room: BoardRoom, date: Day, photo: string | undefined) => {
  const { id, state, room_no, room_type } = room
  const [says, isUrgent] = tagOf(room, date) ?? []
  return html`<div class="room ${state}"><button type="button" class="room-open" data-room="${id}" title="${stateWords[state]}"><b>${room_no}</b><small>${room_type}</small>${photo && html`<img src="${photo}" alt="" loading="lazy">`}${
    says && html`<em class="${!isUrgent && 'warn'}">${says}</em>`
  }<span>${footer(room)}</span></button><button type="button" class="icon-row" tabindex="-1" data-menu="${id}" title="Housekeeping status" aria-label="Housekeeping status of room ${room_no}"><i class="bi bi-three-dots-vertical"></i></button></div>`
}

/** The one row of a board without rooms. `more`: a button below the text. */
const noRooms = (title: string, text: string, more?: Markup) => [
  ['empty', html`<div class="sheet empty"><h2>${title}</h2><p>${text}</p>${more}</div>`] as const,
]

interface Does {
  open(room: BoardRoom): unknown
  housekeeping(room: BoardRoom): unknown
  addRoom(): unknown
}

export type ShownBoard = ReturnType<typeof showBoard>

/** Makes the board of rooms in `boardMarkup`. Call `load` to fill it. `open` and `housekeeping` are called with the room that the user picks. */
export function showBoard({ open, housekeeping, addRoom }: Does) {
  const pane = the('#boardPane')
  const box = the('#floors')
  const day = the<HTMLInputElement>('#boardDate')
  const search = the<HTMLInputElement>('#roomSearch')
  const sections = keptRows(box)
  const looked: Looked = { typed: '' }
  let board: Board | undefined
  let cover = (_id: number): string | undefined => undefined
  let isWhole = false
  /** Why the board of this day couldn't be read. */
  let failed = ''

  function draw() {
    showCounts(board?.counts, looked.state)
    if (!board)
      return void sections.show(
        failed
          ? noRooms('The rooms could not be read', failed, html`<button type="button" class="btn btn-quiet" id="readAgain">Try again</button>`)
          : [['loading', html`<p class="muted">Loading rooms...</p>`]],
      )
    const { rooms, date } = board
    const floors = floorsOf(board).filter(([name]) => name !== '') // small hotels don't name their floors
    if (!floors.some(([name]) => name === looked.floor)) looked.floor = undefined
    the('#floorTabs').innerHTML = html`${[['', rooms.length] as const, ...floors].map(
      ([name, count]) =>
        html`<button type="button" class="tab ${name === (looked.floor ?? '') && 'active'}" data-floor="${name}">${name || 'All Floors'} <small>${count}</small></button>`,
    )}`.text
    if (rooms.length === 0) {
      const add = html`<button type="button" class="btn btn-primary" id="firstRoom">Add Room</button>`
      return void sections.show(noRooms('No rooms yet', 'Create your rooms in Room Master — number, floor, type, rate and photos.', add))
    }
    const found = roomsFor(board, looked)
    if (found.length === 0) return void sections.show(noRooms('No rooms match', 'Clear the search or status filter.'))
    const inView = isWhole ? found : found.slice(0, FIRST_FLOORS)
    sections.show(
      inView.map(([name, rooms]) => [
        name,
        html`<section><h2>${name} <span class="muted">${counted(rooms.length, 'room')}</span></h2><div class="rooms">${rooms.map(room => tile(room, date, cover(room.id)))}</div></section>`,
      ]),
    )
    if (!isWhole) requestAnimationFrame(draw)
    isWhole = true
  }

  const shownDay = () => day.value || today(new Date())
  const take = latest(
    async () => ({ date: shownDay(), read: (await must('hotelBoard', { date: shownDay() }))! }),
    ({ date, read }) => {
      board = { ...read, date }
      failed = ''
      draw()
    },
  )
  /** Reads the board. Meanwhile, and after a failure, the rooms of another day are never on the screen. `quietly`: a failure changes nothing and isn't shown. */
  async function load(quietly = false) {
    if (board?.date !== shownDay()) board = undefined
    if (!board && !failed) draw()
    try {
      await take()
      if (!quietly) for (const [at, tile] of tiles().entries()) comeFrom(tile, { opacity: 0.2, translate: '0 8px' }, Math.min(at, 20) * 8)
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      if (quietly && board) return
      if (board) return void ui.alert('Booking', error.message || 'Something went wrong', 'error')
      failed = error.reason
      draw()
    }
  }

  const tiles = () => [...box.querySelectorAll<HTMLElement>('.room-open')]
  const roomOf = (id: string | undefined) => board?.rooms.find(room => room.id === Number(id))
  pane.addEventListener('click', ({ target }) => {
    const pressed = (target as Element).closest<HTMLElement>('button')
    if (!pressed) return
    const { room, menu, state, floor } = pressed.dataset
    const chosen = roomOf(room ?? menu)
    if (chosen) return void (room ? open(chosen) : housekeeping(chosen))
    if (pressed.id === 'firstRoom') return void addRoom()
    if (pressed.id === 'readAgain') return void load()
    if (state) looked.state = looked.state === state ? undefined : (state as RoomState)
    if (floor !== undefined) looked.floor = floor || undefined
    draw()
  })
  search.addEventListener('input', () => {
    looked.typed = search.value
    draw()
  })
  day.addEventListener('change', () => void load())

  const isHere = () => !pane.hidden && !topModal()
  walkTiles(tiles, search, isHere)
  setInterval(() => void (isHere() && !document.hidden && (board || failed) && load(true)), AGAIN_MS)
  return {
    load,
    /** Draws the rooms with their covers. `photoOf` returns the address of a room's small photo. */
    showCovers(photoOf: typeof cover) {
      cover = photoOf
      draw()
    },
    /** The board that was read. */
    get now() {
      return board
    },
    shownDay,
    /** Puts the cursor on this room, else on the first one. */
    focus(id?: number) {
      draw() // the first drawing has only the first floors
      ;(box.querySelector<HTMLElement>(`[data-room="${id}"]`) ?? tiles()[0])?.focus()
    },
  }
}
