// A box for a picture that the user chooses. It shows the picture, can remove it, and holds it as a data URL: made small enough to be stored with its
// record, or as it was.
import { html } from '../rules/html.ts'
import { fitted } from '../rules/pictures.ts'
import { dataUrl } from './data-url.ts'
import { the } from './dom.ts'
import { ui } from './ui.ts'

const LONGEST_SIDE = 512
const QUALITY = 0.7

/** Reads a picture from a file. Throws when the file holds none, with a message for the user. */
export async function readPicture(file: Blob): Promise<ImageBitmap> {
  const read = await file.arrayBuffer().catch(() => Promise.reject(new Error('Failed to read file')))
  return createImageBitmap(new Blob([read], { type: file.type })).catch(() => Promise.reject(new Error('Invalid image file')))
}

/**
 * Returns a new canvas with the picture in this size, in pixels. `ground`: the colour behind the picture. Set it for a JPEG, in which transparent parts turn
 * black.
 */
export function drawnAt(picture: ImageBitmap, size: { width: number; height: number }, ground = '') {
  const canvas = Object.assign(document.createElement('canvas'), size)
  const brush = canvas.getContext('2d')!
  brush.imageSmoothingQuality = 'high' // small print of a large photograph stays legible
  brush.fillStyle = ground || 'transparent'
  brush.fillRect(0, 0, canvas.width, canvas.height)
  brush.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas
}

/** Makes a picture smaller, and returns it as a data URL: of the file's own type, or else a JPEG. Undefined when it is no picture; the user was told. */
function reducedPicture(file: File, asJpeg: boolean): Promise<string | undefined> {
  return ui
    .busy('Reading the picture…', async () => {
      const picture = await readPicture(file)
      const type = !asJpeg && ['image/png', 'image/webp'].includes(file.type) ? file.type : 'image/jpeg'
      return drawnAt(picture, fitted(picture.width, picture.height, LONGEST_SIDE), type === 'image/jpeg' ? '#fff' : '').toDataURL(type, QUALITY)
    })
    .catch(async (error: Error) => {
      await ui.alert('Error', error.message, 'error')
      return undefined
    })
}

/** The unchanged JPG as a data URL; undefined for other files, which the user was told. */
async function wholeJpg(file: File) {
  if (!/\.jpe?g$/i.test(file.name) || !['', 'image/jpeg'].includes(file.type)) return void ui.alert('JPG Only', 'Please choose a .jpg/.jpeg image.', 'error')
  return dataUrl(new Blob([file], { type: 'image/jpeg' })).catch(() => void ui.alert('Read Failed', 'Could not read that image file.', 'error'))
}

const jpgOnly = '.jpg,.jpeg'

/**
 * The markup of a box in which the user chooses a picture, kept as a data URL and made small. `kept` 'whole': it takes only JPGs, and keeps them unchanged;
 * 'jpeg': it makes a JPEG of any picture.
 */
export function pictureBox(id: string, name: string, kept?: 'whole' | 'jpeg') {
  const own = id.replace(/_value$/, '')
  return html`<div class="picture-box"${kept === 'jpeg' && html` data-jpeg`}><input type="text" id="${id}" name="${name}" hidden><img id="${own}_preview" alt="" hidden>
<button type="button" class="btn btn-quiet" data-choose><i class="bi bi-image"></i> Choose picture</button>
<button type="button" class="btn btn-quiet" data-remove hidden>Remove</button>
<input type="file" id="${own}_file" accept="${kept === 'whole' ? jpgOnly : 'image/jpeg,image/png,image/webp'}" hidden><small class="muted" id="${own}_status"></small></div>`
}

const isPicture = (value: string) => /^(data:image\/|https?:\/\/)/i.test(value)

/**
 * Puts a picture into a `pictureBox`, and shows it. `box`: the input that has the id given to `pictureBox`. `value`: the picture's address or data URL; an
 * empty one removes the picture.
 */
export function showPicture(box: HTMLInputElement, value: string) {
  box.value = value
  const whole = box.parentElement!
  const picture = the<HTMLImageElement>('img', whole)
  picture.hidden = !isPicture(value)
  if (picture.hidden) picture.removeAttribute('src')
  else picture.src = value
  the('[data-remove]', whole).hidden = value === ''
  the('small', whole).textContent = ''
}

/** Shows a picture that the user has chosen: it counts as something entered. */
const enter = (box: HTMLInputElement, value: string) => {
  showPicture(box, value)
  box.dispatchEvent(Object.assign(new Event('change', { bubbles: true }), { __userPick: true }))
}

const boxAround = (element: Element) => element.closest<HTMLElement>('.picture-box')

document.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest('[data-choose], [data-remove]')
  const whole = button && boxAround(button)
  if (!whole) return
  if (button.matches('[data-choose]')) the('[type=file]', whole).click()
  else enter(the<HTMLInputElement>('input', whole), '')
})
document.addEventListener('change', async ({ target }) => {
  const picker = target as HTMLInputElement
  const whole = picker.type === 'file' && boxAround(picker)
  const file = whole && picker.files?.[0]
  if (!file) return
  the('small', whole).textContent = ''
  const asJpeg = 'jpeg' in whole.dataset
  if (asJpeg) showPicture(the<HTMLInputElement>('input', whole), '') // one that can't be read leaves none
  const picture = await (picker.accept === jpgOnly ? wholeJpg(file) : reducedPicture(file, asJpeg))
  picker.value = '' // so that the same file can be chosen again
  if (!picture) return
  enter(the<HTMLInputElement>('input', whole), picture)
  the('small', whole).textContent = '✅ Image ready'
})
