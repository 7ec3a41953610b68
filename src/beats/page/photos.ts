// Photos of a visit, such as a shelf or a damaged box. They are made smaller on this PC before they are sent.
import { ask, must } from '../../toolkit/page/ask.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { drawnAt, readPicture } from '../../toolkit/page/picture-box.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { fitted } from '../../toolkit/rules/pictures.ts'
import type { Call, DayState } from './day.ts'
import { notDone } from './not-done.ts'

const LARGEST = 25 * 1024 * 1024
const LONGEST_SIDE = 1600
const QUALITY = 0.82

async function smallPhoto(file: File) {
  if (file.size > LARGEST) throw new Error('Photo is too large (max 25 MB).')
  const picture = await readPicture(file).catch(() => Promise.reject(new Error('That file is not a photo.')))
  return drawnAt(picture, fitted(picture.width, picture.height, LONGEST_SIDE), '#fff').toDataURL('image/jpeg', QUALITY)
}

/**
 * Returns two functions. `take(call)` lets the user choose a photo, and adds it to that visit. `view(id, mayDelete)` shows a saved photo, and can offer to
 * delete it.
 */
export function photosOf(day: DayState) {
  let call: Call
  const picker = addElement(html`<input type="file" accept="image/jpeg,image/png,image/webp" hidden>`) as HTMLInputElement
  picker.addEventListener('change', async () => {
    const file = picker.files?.[0]
    picker.value = '' // so that the same file can be chosen again
    const at = call
    if (!file) return
    const image = await ui.busy('Reading the photo…', () => smallPhoto(file)).catch(({ message }: Error) => void ui.alert(message, '', 'error'))
    if (!image) return
    const chosen = await ui.form({
      title: 'Photo caption',
      content: html`<img class="photo-preview" src="${image}" alt=""><input class="form-control" id="photoCaption" aria-label="Caption" placeholder="e.g. Shelf display / Damaged goods" maxlength="150" data-no-unsaved>`,
      read: popup => ({ caption: the<HTMLInputElement>('#photoCaption', popup).value.trim() }),
      yes: 'Upload',
      no: 'Cancel',
    })
    if (!chosen) return
    const answer = await ui.busy('Uploading photo...', () => ask('beatPhotoAdd', { visit_id: at.shop.visit!.id, cus_name: at.shop.cus_name, image, ...chosen }))
    if (!answer.success) return notDone(answer.message)
    ui.toast('Photo saved')
    await day.load()
  })

  return {
    take(at: Call) {
      call = at
      picker.click()
    },
    /** Shows a photo. `mayDelete` adds a button to delete it, while the visit is open. */
    async view(id: number, mayDelete: boolean) {
      const photo = await ui.busy('Loading photo...', () => must('beatPhotoGet', { id })).catch((error: Error) => error)
      if (!photo || photo instanceof Error) return notDone(photo?.message)
      const isUnwanted = await ui.form({
        title: photo.caption || 'Photo',
        content: html`<img class="photo-whole" src="${photo.image}" alt="${photo.caption || 'Photo'}">`,
        read: () => true,
        ...(mayDelete && { yes: 'Delete', loses: true }),
        no: 'Close',
        opened: popup => the('.swal2-cancel', popup).focus(), // Enter closes it, and deletes nothing
      })
      if (!isUnwanted) return
      const answer = await ui.busy('Deleting...', () => ask('beatPhotoDelete', { id }))
      if (!answer.success) await notDone(answer.message)
      await day.load() // without an answer it may be deleted all the same
    },
  }
}
