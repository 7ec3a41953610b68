// The chosen room beside the boxes of a booking: its photos one after the other, its rate, and what it is like.
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { trimmedRupees } from '../../toolkit/rules/inr.ts'
import type { Photo, Room } from '../operations.ts'
import type { Desk } from './desk.ts'
import type { Stepped } from './guest-step.ts'
import type { PhotoViewer } from './photos.ts'

const PHOTO_MS = 4500

const rateText = (rate: number) => `${trimmedRupees(rate)} / day`

function photosOf(room: Room, photos: readonly Photo[]) {
  if (photos.length === 0) return html`<div class="no-photos"><i class="bi bi-image"></i><b>No photos yet</b><span>Add them in Room Master</span></div>`
  const several = photos.length > 1
  return html`<div class="room-photos"><img src="${photos[0]!.url}" alt="Room ${room.room_no}"><button type="button" tabindex="-1" data-turn="0" title="View photos" aria-label="View photos"><i class="bi bi-zoom-in"></i></button>${
    several &&
    html`<button type="button" tabindex="-1" data-turn="-1" aria-label="Previous photo"><i class="bi bi-chevron-left"></i></button><button type="button" tabindex="-1" data-turn="1" aria-label="Next photo"><i class="bi bi-chevron-right"></i></button>`
  }<span class="dots">${several && photos.map((_, at) => html`<i class="${at === 0 && 'on'}"></i>`)}</span></div>`
}
const aboutRoom = (room: Room, rate: number) => html`<div class="room-about"><b>Room ${room.room_no}</b><strong>${rateText(rate)}</strong>
          <span>${[`${room.room_type} Room`, room.floor_name, `up to ${room.max_adults} adults`].filter(Boolean).join(' · ')}</span>${room.descr && html`<small class="muted">${room.descr}</small>`}</div>`

/** Shows the booked room, with another photo every few seconds. Call `show` when the room has changed, and `stop` at the end. */
export function roomView(wizard: Stepped, desk: Desk, view: PhotoViewer) {
  const box = the('#roomBox')
  /** The place of the photo on show. */
  let photo = 0
  let turning: ReturnType<typeof setInterval> | undefined
  const photos = () => desk.photosOf(wizard.now.roomId)
  const stop = () => clearInterval(turning)

  function turn(by: number) {
    const all = photos()
    photo = (photo + by + all.length) % all.length
    the<HTMLImageElement>('img', box).src = all[photo]!.url
    for (const [at, dot] of the('.dots', box).childNodes.entries()) (dot as HTMLElement).classList.toggle('on', at === photo)
  }
  box.addEventListener('click', ({ target }) => {
    const way = (target as Element).closest<HTMLElement>('[data-turn]')?.dataset.turn
    if (way === '0') view(photos(), photo)
    else if (way) turn(Number(way))
  })

  return {
    show() {
      stop()
      photo = 0
      const { roomId, rate } = wizard.now
      const room = desk.room(roomId)
      box.innerHTML = (room ? html`${photosOf(room, photos())}${aboutRoom(room, rate)}` : html`<p class="muted">Select a room.</p>`).text
      if (room && photos().length > 1) turning = setInterval(() => wizard.isOpen && wizard.now.step === 0 && turn(1), PHOTO_MS)
    },
    showRate() {
      const shown = box.querySelector('strong') // there is none until a room is chosen
      if (shown) shown.textContent = rateText(wizard.now.rate)
    },
    stop,
  }
}
