// The tab with a background picture for each category of the menu.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { chosenDataUrl } from '../../toolkit/page/data-url.ts'
import { the } from '../../toolkit/page/dom.ts'
import { keptRows } from '../../toolkit/page/kept-rows.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { explained } from '../../toolkit/rules/operations.ts'
import { imageFault, type MenuCategory } from '../rules/menu.ts'

/**
 * One hidden file input serves the cards of all categories. Its accept attribute only narrows what
 * the file dialog offers, so upload() still checks the chosen file with imageFault().
 */
export const imagesPane = html`<div class="menu-line"><input type="search" class="form-control" id="categorySearch" placeholder="Search category" autocomplete="off"><span class="muted" id="categoryCount"></span></div>
  <div class="categories" id="categories"></div><input type="file" id="categoryFile" accept=".webp,image/webp" hidden>`

/** Connects the tab for the categories' pictures. Returns the function that reads the categories and shows them. */
export function menuImages() {
  const search = the<HTMLInputElement>('#categorySearch')
  const file = the<HTMLInputElement>('#categoryFile')
  const rows = keptRows(the('#categories'))
  // The list from the last successful read. A failed read leaves it as it was, so the count can
  // still be shown beside the message.
  let categories: readonly MenuCategory[] = []
  let failed = ''
  /** The category for which the user is choosing a file. */
  let wanted = ''

  // The category stands on the article and the action on the button. The click listener below
  // reads both, so a new button needs only a data-does value and a branch there.
  const card = ({ category, products, image_url }: MenuCategory) =>
    html`<article class="category" data-category="${category}"><div class="category-picture">${
      image_url ? html`<img src="${image_url}" alt="" loading="lazy">` : html`<span>No image</span>`
    }<b>${category}</b></div><footer><span class="muted">${counted(products, 'product')}</span>
    <button type="button" class="btn btn-row" data-does="choose">${image_url ? 'Change' : 'Upload'}</button>${
      image_url && html`<button type="button" class="icon-row remove given" data-does="remove" title="Remove image"><i class="bi bi-trash"></i></button>`
    }</footer></article>`

  function draw() {
    // Counts all categories, not the matches: with 12 categories and a search that finds 3, the
    // number stays 12.
    the('#categoryCount').textContent = failed && categories.length === 0 ? '' : counted(categories.length, 'category', 'categories')
    const text = search.value.trim().toLowerCase()
    const shown = categories.filter(({ category }) => category.toLowerCase().includes(text))
    const none = categories.length > 0 ? 'No category matches.' : 'No categories yet — set a Category on your products in Product Master first.'
    // A failure takes the place of the cards even when older categories are still in memory.
    if (failed || shown.length === 0) return rows.show([['', html`<p class="muted nothing-here">${failed || none}</p>`]])
    rows.show(shown.map(category => [category.category, card(category)]))
  }

  async function read() {
    try {
      categories = await must('listMenuCategories')
      failed = ''
    } catch (error) {
      // Only a missing answer becomes a message in the tab. Any other error is passed on, so that
      // a mistake in the code isn't shown as a loading problem.
      if (!(error instanceof Unanswered)) throw error
      failed = explained(error.message) || 'Could not load categories'
    }
    draw()
  }

  // Checks the file, turns it into a data URL and sends it. The categories are read again only
  // after a success, which brings the new picture's address into the card.
  const upload = once(async (category: string, chosen: File) => {
    const fault = imageFault(chosen)
    if (fault) return ui.alert(fault.title, fault.text)
    // The new Blob sets the type to image/webp itself, because the type that the browser gives a
    // file can be empty.
    const image = await chosenDataUrl(new Blob([chosen], { type: 'image/webp' }))
    if (image === undefined) return
    const { success, message } = await ui.busy('Uploading image…', () => ask('saveMenuCategoryImage', { category, image }))
    if (!success) return ui.alert('Could not save image', message, 'error')
    ui.toast('Category image saved', 'success', '', 1800)
    await read()
  })
  // Uses the same operation as upload(), with remove in place of an image.
  const remove = once(async (category: string) => {
    const text = `Remove the background image of "${category}"?`
    if (!(await ui.ask({ title: 'Remove image?', text, yes: 'Yes, remove', no: 'No', loses: true }))) return
    const { success, message } = await ui.busy('Removing…', () => ask('saveMenuCategoryImage', { category, remove: true }))
    if (success) ui.toast('Image removed', 'success', '', 1800)
    else await ui.alert('Could not remove', message, 'error')
    await read() // without an answer it may be removed all the same
  })

  // One listener on the container keeps working when the cards are redrawn. closest() also finds
  // the button when its icon was clicked.
  the('#categories').addEventListener('click', ({ target }) => {
    const does = (target as Element).closest<HTMLElement>('[data-does]')?.dataset.does
    const { category = '' } = (target as Element).closest<HTMLElement>('.category')?.dataset ?? {}
    if (does === 'remove') void remove(category)
    if (does !== 'choose') return
    // The change event tells only the file, so the category is noted before the dialog opens.
    wanted = category
    // Without this, choosing the same file a second time would fire no change event.
    file.value = ''
    file.click()
  })
  file.addEventListener('change', () => file.files?.[0] && void upload(wanted, file.files[0]))
  search.addEventListener('input', draw)
  return read
}
