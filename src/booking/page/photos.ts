// The photos of rooms: the part of the room's form where they are added, ordered and deleted, and the viewer that shows them in full size.
import { ask } from '../../toolkit/page/ask.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { dataUrl } from '../../toolkit/page/data-url.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { openModal } from '../../toolkit/page/open-modal.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { inTurn } from '../../toolkit/rules/in-turn.ts'
import type { Photo, PhotoAnswer } from '../operations.ts'
import { isPhoto, photoBytes, photoTypes } from '../rules/rooms.ts'
import type { Desk } from './desk.ts'

// ---- the viewer

/** Returns the function that shows photos in full size. `at`: the index of the photo to begin with. Without photos nothing opens. */
export function photoViewer() {
  const modal =
    addElement(html`<div class="modal photo-view" id="photoView" tabindex="-1" aria-label="Photos"><div class="modal-dialog modal-fullscreen"><div class="modal-content">
    <button type="button" class="btn-close btn-close-white" data-bs-dismiss="modal" title="Close (Esc)" aria-label="Close"></button>
    <button type="button" data-way="-1" aria-label="Previous photo"><i class="bi bi-chevron-left"></i></button><img alt="">
    <button type="button" data-way="1" aria-label="Next photo"><i class="bi bi-chevron-right"></i></button><output></output></div></div></div>`)
  let photos: readonly Photo[] = []
  let place = 0
  function move(by: number) {
    place = (place + by + photos.length) % photos.length
    Object.assign(the<HTMLImageElement>('img', modal), { src: photos[place]!.url, alt: `Photo ${place + 1}` })
    the('output', modal).textContent = photos.length > 1 ? `${place + 1} / ${photos.length}` : ''
    for (const button of modal.querySelectorAll<HTMLElement>('[data-way]')) button.hidden = photos.length < 2
  }
  modal.addEventListener('click', ({ target }) => {
    const way = (target as Element).closest<HTMLElement>('[data-way]')?.dataset.way
    if (way) move(Number(way))
  })
  const when = () => isOpen(modal.id)
  addKeys([
    { key: 'ArrowLeft', layer: 'popup', when, act: () => move(-1) },
    { key: 'ArrowRight', layer: 'popup', when, act: () => move(1) },
  ])
  return (shown: readonly Photo[], at = 0) => {
    if (shown.length === 0) return
    photos = shown
    place = Math.max(at, 0)
    move(0)
    void openModal(modal)
    focusQuietly(modal) // the form of a room may be open below
  }
}
export type PhotoViewer = ReturnType<typeof photoViewer>

// ---- the pane of a room

export const photosMarkup = html`<fieldset class="photos" id="roomPhotos"><legend>Photos</legend><div class="photo-row"></div>
  <p><span></span> <button type="button" class="btn btn-quiet" id="addPhotosBtn">Add photos</button><input type="file" id="photoFiles" accept="${photoTypes.join(',')}" multiple hidden data-no-unsaved aria-label="Photos"></p></fieldset>`

/**
 * Connects the photos in the form of a room. Call `show` with the room's id, or 0 for a room that isn't saved yet. `changed` is called after each
 * change of photos.
 */
export function photoPane(desk: () => Desk, view: PhotoViewer, changed: () => void) {
  const pane = the('#roomPhotos')
  const files = the<HTMLInputElement>('#photoFiles')
  const adding = inTurn()
  /** The id of the room; 0 until it is saved. */
  let room = 0

  function draw() {
    const photos = room ? desk().photosOf(room) : []
    the('p span', pane).textContent = room ? 'Drag & drop photos here or' : 'Save the room first, then add photos'
    the<HTMLButtonElement>('#addPhotosBtn').disabled = room === 0
    the('.photo-row', pane).innerHTML = html`${photos.map(
      ({ name, small }, at) =>
        html`<figure data-photo="${name}"><button type="button" class="photo-open" title="View photos"><img src="${small}" alt="Photo ${at + 1}" loading="lazy"></button>${
          at === 0
            ? html`<figcaption>Cover</figcaption>`
            : html`<button type="button" class="icon-row" data-does="cover" title="Make cover" aria-label="Make cover"><i class="bi bi-star"></i></button>`
        }<button type="button" class="icon-row remove" data-does="delete" title="Delete" aria-label="Delete photo"><i class="bi bi-trash"></i></button></figure>`,
    )}`.text
  }
  /** Shows the room's photos after a change. Undefined when the change has failed. */
  function take(of: number, answer: PhotoAnswer) {
    if (!answer.success) return void ui.toast('The photos could not be changed', 'error', answer.error)
    desk().setPhotos(of, answer.images)
    if (of === room) draw()
    changed()
    return answer
  }

  /** Adds photos one after the other, so that the host never holds more than one in memory. */
  const add = (chosen: readonly File[]) =>
    adding(async () => {
      const of = room
      if (!of || chosen.length === 0) return
      const skipped: string[] = []
      let added = 0
      await ui.busy('Adding photos…', async () => {
        for (const file of chosen) {
          if (!isPhoto(file.name) || file.size > photoBytes) {
            skipped.push(file.name)
            continue
          }
          const bytes = (await dataUrl(file).catch(() => '')).replace(/^[^,]*,?/, '')
          const answer = take(of, await ask('addRoomPhoto', { roomId: of, name: file.name, bytes }))
          if (!answer) return
          skipped.push(...answer.skipped)
          added += 1 - answer.skipped.length
        }
      })
      if (skipped.length > 0) ui.toast(`Skipped (not an image or over 15 MB): ${skipped.join(', ')}`, 'error')
      else if (added > 0) ui.toast('Photos added')
    })

  the('#addPhotosBtn').addEventListener('click', () => files.click())
  files.addEventListener('change', () => {
    void add([...(files.files ?? [])])
    files.value = ''
  })
  pane.addEventListener('dragover', event => event.preventDefault())
  pane.addEventListener('drop', event => {
    event.preventDefault()
    void add([...(event.dataTransfer?.files ?? [])])
  })
  pane.addEventListener('click', async ({ target }) => {
    const pressed = (target as Element).closest<HTMLElement>('button')
    const name = pressed?.closest<HTMLElement>('[data-photo]')?.dataset.photo
    if (!pressed || name === undefined) return
    const photos = desk().photosOf(room)
    if (!pressed.dataset.does) return view(photos, photos.findIndex(photo => photo.name === name)) // biome-ignore format: one call
    const of = room
    const isCover = pressed.dataset.does === 'cover'
    const answer = take(of, await ask(isCover ? 'coverRoomPhoto' : 'deleteRoomPhoto', { roomId: of, name }))
    if (!isCover && answer?.images.some(photo => photo.name === name)) ui.toast('The photo could not be deleted', 'error', 'Another program may have it open.')
    if (document.activeElement === document.body) the('button', pane).focus() // the pressed button went with the old photos
  })
  return {
    show(id: number) {
      room = id
      draw()
    },
  }
}
