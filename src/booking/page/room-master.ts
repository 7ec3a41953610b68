// The tab with the hotel's rooms as cards.
import { the } from '../../toolkit/page/dom.ts'
import { keptRows } from '../../toolkit/page/kept-rows.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { trimmedRupees } from '../../toolkit/rules/inr.ts'
import type { Photo, Room } from '../operations.ts'
import { READY, roomWords } from '../rules/stay.ts'
import type { Desk } from './desk.ts'
import type { PhotoViewer } from './photos.ts'
import { roomForm } from './room-form.ts'
import { walkTiles } from './walk-tiles.ts'

export const roomsMarkup = html`<div class="filters"><span class="muted" id="roomCount"></span>
  <input type="search" class="form-control list-search" id="cardSearch" placeholder="Room, floor, type" aria-label="Room, floor, type" autocomplete="off">
  <button type="button" class="btn btn-quiet" id="addRoomBtn">Add Room</button></div><div class="cards" id="roomCards"></div>`

const looks = ['good', 'warn', 'bad']

function card(room: Room, photos: readonly Photo[]) {
  const gst = room.cgst + room.sgst
  return html`<button type="button" class="sheet card" data-card="${room.id}"><span class="card-photo">${photos[0] ? html`<img src="${photos[0].small}" alt="" loading="lazy">` : html`<i class="bi bi-image"></i>`}</span>
    <b>${room.room_no}</b><span class="badge-soft ${looks[room.room_stat] ?? 'good'}">${roomWords[room.room_stat] ?? roomWords[READY]}</span><strong>${trimmedRupees(room.rate_day)}/day</strong>
    <span class="card-type">${room.room_type}</span><span class="muted">${room.floor_name} <i class="bi bi-person"></i> ${room.max_adults}${photos.length > 0 && html` <i class="bi bi-images"></i> ${photos.length}`}</span>
    <small class="muted"><i class="bi bi-receipt"></i> ${room.prod_name || '—'}${gst > 0 && ` · GST ${gst}%`}</small></button>`
}

/** Lets the user add, change and delete rooms in `roomsMarkup`, which must be on the page. Call `draw` to show the rooms. */
export function showRoomMaster(desk: Desk, view: PhotoViewer) {
  const search = the<HTMLInputElement>('#cardSearch')
  const cards = keptRows(the('#roomCards'))
  const open = roomForm(desk, view, () => draw())

  function draw() {
    const { rooms, role } = desk.hotel
    the('#roomCount').textContent = counted(rooms.length, 'room')
    the('#addRoomBtn').hidden = !role.manager
    const typed = search.value.trim().toLowerCase()
    const found = rooms.filter(({ room_no, floor_name, room_type }) => [room_no, floor_name, room_type].some(text => text.toLowerCase().includes(typed)))
    const [title, text] = rooms.length > 0 ? ['No rooms match', 'Clear the search.'] : ['No rooms yet', 'Click “Add Room” to create your first room.']
    cards.show(
      found.length > 0
        ? found.map(room => [String(room.id), card(room, desk.photosOf(room.id))])
        : [['empty', html`<div class="sheet empty"><h2>${title}</h2><p>${text}</p></div>`]],
    )
  }
  search.addEventListener('input', draw)
  walkTiles(
    () => [...document.querySelectorAll<HTMLElement>('#roomCards .card')],
    search,
    () => !the('#roomsPane').hidden && !topModal(),
  )
  the('#addRoomBtn').addEventListener('click', () => void open())
  the('#roomCards').addEventListener('click', ({ target }) => {
    const id = (target as Element).closest<HTMLElement>('[data-card]')?.dataset.card
    if (id) void open(desk.room(Number(id)))
  })
  return {
    draw,
    /** Opens the form for a new room. */
    add: () => open(),
  }
}
