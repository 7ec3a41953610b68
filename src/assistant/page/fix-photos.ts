// Lets the user replace missing or wrong photos of dishes and sections: by hand, or by a new search for all that are ticked.
import type { ProductMaster } from '../../masters/page/product-master.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { disabledUntil, focusQuietly } from '../../toolkit/page/controls.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type PhotoRow, photoRows } from '../rules/photo-rows.ts'
import { photoCredits } from './photo-credits.ts'
import { rowKeys } from './row-keys.ts'
import { keepsAlt } from './scanning.ts'
import './scan.css'

/** Not loaded lazily: a photo whose file is gone counts as missing, also in rows that the user hasn't scrolled to. */
const photo = ({ img }: PhotoRow) => (img ? html`<img src="${img}" alt="" decoding="async">` : html`<span class="badge-soft warn">No photo</span>`)
/**
 * `place` is the row's index in `rows`. It is written to `data-row`, by which the listeners find
 * the row again, and to `data-rk`, by which the arrow keys find rows to stop at.
 */
const rowMarkup = (row: PhotoRow, place: number) => html`<tr data-row="${place}" data-rk="row:${place}">
  <td><input type="checkbox" class="form-check-input" aria-label="New photo for ${row.name}" ${row.include && 'checked'}></td>
  <td class="photo">${photo(row)}</td><td>${row.kind === 'cat' ? html`<b>${row.name}</b>` : row.name}</td><td>${row.category}</td>
  <td><button type="button" class="btn btn-row" data-choose tabindex="-1">Choose</button></td></tr>`
/**
 * A heading has neither `data-row` nor `data-rk`, so the arrow keys pass over it and the search
 * never hides it.
 */
const heading = (text: string, note = '') => html`<tr class="heading"><th colspan="5">${text} <span class="muted">${note}</span></th></tr>`

/**
 * Opens the pop-up in which the user replaces missing or wrong photos of dishes. Resolves when the pop-up is closed. `watch` is called when a search for new
 * photos has begun.
 */
export async function fixPhotos(master: ProductMaster, watch: () => unknown) {
  // The products are read anew: this PC's copy may lack their photos, and then all would be replaced.
  const [categories, isRead] = await ui.busy('Opening…', () => Promise.all([ask('getHotelMenuCategories'), master.reload()]))
  if (!isRead) return ui.alert('Could not load photos', 'The products could not be read. Please try again.', 'error')
  // The state of the whole pop-up. The order must not change while it is open, since markup,
  // `lines` and listeners all refer to a row by its index here.
  const rows = photoRows(categories, master.products())
  // Also the index of the first dish, as sections come first. With 3 sections, "Products" stands
  // above row 3; with none, it stands above row 0 and "Categories" is left out.
  const sections = rows.filter(({ kind }) => kind === 'cat').length
  const modal =
    addElement(html`<div class="modal scan-review fix-photos" id="fixPhotos" tabindex="-1" aria-label="Fix Product Photos" data-no-unsaved><div class="modal-dialog modal-xl modal-dialog-scrollable"><form class="modal-content" autocomplete="off" novalidate>
    <div class="modal-header"><div><h2 class="modal-title">Fix Product Photos</h2><p class="muted" id="photoCount"></p></div>
      <input type="search" class="form-control" placeholder="Search…" aria-label="Search"><button type="button" class="btn btn-quiet" id="untickAll">Untick all</button>
      <button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)"></button></div>
    <div class="modal-body">${
      rows.length === 0
        ? html`<p class="scan-note">No products yet.</p>`
        : html`<table class="list"><thead><tr><th><span class="visually-hidden">New photo</span></th><th>Photo</th><th>Name</th><th>Category</th><th><span class="visually-hidden">Choose</span></th></tr></thead><tbody>${rows.map(
            (row, place) =>
              html`${place === 0 && sections > 0 && heading('Categories', '(photo shown for the menu section)')}${place === sections && heading('Products')}${rowMarkup(row, place)}`,
          )}</tbody></table>`
    }</div>
    <div class="form-foot"><p class="muted">Ticked products get a new photo (the old one is replaced). Products not ticked are not touched. ${photoCredits}</p>
      <button type="button" class="btn btn-quiet" data-bs-dismiss="modal">Cancel</button><button class="btn btn-primary"></button></div></form></div></div>`)
  // Nothing is awaited between adding the markup and attaching the listeners below, so no `error`
  // event of a photo can come too early to be caught.
  const body = the('.modal-body', modal)
  const button = the<HTMLButtonElement>('.btn-primary', modal)
  // Taken once, in the order of `rows`. A chooser row inserted later has no `data-row`, so it
  // can't shift these indexes.
  const lines = [...body.querySelectorAll<HTMLElement>('[data-row]')]
  const tickOf = (place: number) => the<HTMLInputElement>('input', lines[place]!)
  // Gives -1 for anything outside a row of `rows`, such as a heading or the chooser.
  const placeOf = (target: EventTarget | null) => Number((target as Element).closest<HTMLElement>('[data-row]')?.dataset.row ?? -1)
  let isPicked = false

  // Counts over all rows, including those that the search hides, because hidden rows that are
  // ticked are sent, too.
  function showCount() {
    const missing = rows.filter(({ img }) => !img).length
    the('#photoCount', modal).textContent =
      `${missing} without photo (ticked). Wrong photo? Click Choose and pick the right one, or tick it for an automatic new photo.`
    const ticked = rows.filter(({ include }) => include).length
    button.textContent = `Find Photos (${ticked})`
    button.disabled = ticked === 0
  }
  // Changes to a row go through here, so that its data, its tick box and the counts stay in step.
  // Setting `checked` by script fires no `change` event, so the listener below isn't called again.
  function set(place: number, changes: Partial<PhotoRow>) {
    Object.assign(rows[place]!, changes)
    tickOf(place).checked = rows[place]!.include
    showCount()
  }
  // The button has no label in the markup; this gives it one.
  showCount()

  body.addEventListener('change', ({ target }) => placeOf(target) >= 0 && set(placeOf(target), { include: (target as HTMLInputElement).checked }))
  // The photo's file is gone. An `error` event doesn't bubble, so it is caught on its way down.
  body.addEventListener(
    'error',
    ({ target }) => {
      // A broken thumbnail in the chooser ends here as well, but its row has no `data-row`, so it
      // is ignored.
      const place = placeOf(target)
      if (place < 0 || !(target as Element).closest('.photo')) return
      the('.photo', lines[place]!).innerHTML = '<span class="badge-soft bad">Missing</span>'
      // An empty `img` makes the row count as missing, and the tick includes it in the next
      // search.
      set(place, { img: '', include: true })
    },
    true,
  )
  const search = the<HTMLInputElement>('[type=search]', modal)
  search.addEventListener('keydown', event => {
    if (event.key !== 'Enter' && event.key !== 'ArrowDown') return
    // Enter would otherwise submit the form and start the search for photos. Both keys lead to the
    // first visible row instead.
    event.preventDefault()
    body.querySelector<HTMLElement>('[data-row]:not([hidden]) input')?.focus()
  })
  search.addEventListener('input', () => {
    // The chooser hangs below a row that may be hidden now, and would be left standing alone.
    chooser?.remove()
    const text = search.value.trim().toLowerCase()
    // Name and category are matched as one text: "tikka st" finds Paneer Tikka in Starters. An
    // empty search shows all rows again.
    for (const [place, { name, category }] of rows.entries()) lines[place]!.hidden = !`${name} ${category}`.toLowerCase().includes(text)
  })
  the('#untickAll', modal).addEventListener('click', () => {
    for (const place of rows.keys()) set(place, { include: false })
  })

  let chooser: HTMLElement | undefined
  // Shows photos to pick from in an extra table row below the dish. At most one such row is open;
  // choosing the same dish again closes it.
  async function choose(place: number) {
    const { kind, id, name, category } = rows[place]!
    const line = lines[place]!
    // Must be read before the removal, after which the row has no sibling any more.
    const wasOpen = chooser?.isConnected && chooser.previousElementSibling === line
    chooser?.remove()
    if (wasOpen) return
    const own = document.createElement('tr')
    own.className = 'chooser'
    own.innerHTML = html`<td colspan="5"><span class="spinner-border spinner-border-sm"></span> Finding photos for ${name}…</td>`.text
    chooser = own
    line.after(own)
    const answer = await ask('menuPhotoOptions', { kind, id, name, category: kind === 'cat' ? '' : category })
    // The user has meanwhile closed this chooser, opened another or left the pop-up, so the answer
    // is dropped.
    if (!own.isConnected) return
    const options = answer.success ? answer.data.options : []
    const cell = the('td', own)
    if (options.length === 0) {
      cell.textContent = `${answer.success ? 'No photos found for this name.' : answer.message} You can upload your own photo in the product form.`
      return
    }
    cell.innerHTML = html`Click the right photo for <b>${name}</b>:<div class="options">${options.map(
      ({ thumb }) => html`<button type="button" title="Use this photo"><img src="${thumb}" alt=""></button>`,
    )}</div>`.text
    const buttons = [...cell.querySelectorAll('button')]
    focusQuietly(buttons[0]!)
    const pick = once(async (at: number) => {
      // `place` is here the index of a photo button and hides the outer `place`, which is the
      // dish's row and is used again below.
      for (const [place, other] of buttons.entries()) other.classList.toggle('dimmed', place !== at)
      const saved = await ask('menuPhotoPick', { kind, id, category: kind === 'cat' ? name : '', token: options[at]!.token })
      if (!saved.success) {
        for (const other of buttons) other.classList.remove('dimmed')
        return ui.alert('Not saved', saved.message || 'Something went wrong', 'error')
      }
      isPicked = true
      // Unticked, so that "Find Photos" doesn't replace the photo just picked by hand.
      set(place, { img: saved.data?.image_url || options[at]!.thumb, include: false })
      the('.photo', line).innerHTML = html`<img class="picked" src="${options[at]!.thumb}" alt="">`.text
      own.remove()
      // The pressed button went away with the chooser, so the focus returns to the dish's row.
      focusQuietly(tickOf(place))
      // If the pop-up closed while the photo was being saved, the check at the end of `fixPhotos`
      // ran before `isPicked` was set, so the products are read again here.
      if (!modal.isConnected) await master.reload()
    })
    for (const [at, button] of buttons.entries()) button.addEventListener('click', () => void pick(at))
  }
  body.addEventListener('click', ({ target }) => (target as Element).closest('[data-choose]') && void choose(placeOf(target)))
  body.addEventListener('keydown', event => {
    if (event.key !== 'Enter' || !(event.target as Element).matches('[type=checkbox]')) return
    event.preventDefault() // Enter on a row chooses; it must not start the search
    void choose(placeOf(event.target))
  })

  const find = once(async () => {
    const ticked = rows.filter(({ include }) => include)
    if (ticked.length === 0) return
    button.innerHTML = '<span class="spinner-border spinner-border-sm"></span> Starting…'
    // Dishes are sent by id, sections by name alone. A row without an id adds nothing to `items`.
    const sent = {
      items: ticked.flatMap(({ id, name, category }) => (id === undefined ? [] : [{ id, name, category }])),
      categories: ticked.flatMap(({ kind, name }) => (kind === 'cat' ? [name] : [])),
    }
    const answer = await disabledUntil(button, ask('refreshMenuPhotos', sent))
    // Puts the label back in place of the spinner, also after a failure, so that the user can try
    // again.
    showCount()
    if (!answer.success) return ui.alert('Could not start', answer.message || 'Something went wrong', 'error')
    closeModal(modal)
    ui.toast('Finding photos', 'success', `Searching photos for ${answer.data.queued} item(s) in the background — you can keep working.`, 3000)
    // Not awaited: the progress is shown on after this pop-up is gone.
    void watch()
  })
  the('form', modal).addEventListener('submit', event => {
    event.preventDefault()
    void find()
  })
  const removeKeys = keepsAlt(modal, { saves: true })
  const removeRowKeys = rowKeys(body, '[type=checkbox]')
  // Resolves when the pop-up closes; the lines below then clean up, however it was closed.
  await openModal(modal)
  removeKeys()
  removeRowKeys()
  modal.remove()
  // One reading for all picks together, instead of one after each.
  if (isPicked) await master.reload()
}
