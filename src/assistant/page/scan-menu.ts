// Makes products of the files of a printed menu: they are read, checked by the user, and created together.
import type { ProductMaster } from '../../masters/page/product-master.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { atMost } from '../../toolkit/page/at-most.ts'
import { disabledUntil, focusQuietly } from '../../toolkit/page/controls.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { grouped } from '../../toolkit/rules/inr.ts'
import type { ScanAnswer } from '../operations.ts'
import { dishKey, type MenuRow, madeWords, menuRows, toCreate, typedPrice } from '../rules/menu-rows.ts'
import { isNamedSection } from '../rules/photo-rows.ts'
import type { ScannedMenu } from '../rules/scans.ts'
import { bytesOf, photographOf } from './paper.ts'
import { photoCredits } from './photo-credits.ts'
import { rowKeys } from './row-keys.ts'
import { keepsAlt } from './scanning.ts'
import './scan.css'

/**
 * A photograph of 4000 × 3000 is reduced until its longer side is at most 2400. A JPEG, PNG or
 * WebP already within that limit is sent unchanged.
 */
const LONGEST_SIDE = 2400
/** How many files are read at the same time. */
const PARALLEL = 3

/** How long "Create All" waits for the words to search photos by. */
const TERMS_MS = 1500

/**
 * Has the shape of a refusal by the service, so both are shown in the same way.
 */
const failed = (message: string) => ({ success: false as const, message })

/**
 * Turns each failure into an answer instead of throwing. One bad file therefore becomes a note
 * above the table and doesn't end the reading of the others.
 */
async function read(file: File): Promise<ScanAnswer<ScannedMenu>> {
  const isPdf = /\.pdf$/i.test(file.name) || file.type === 'application/pdf'
  // Name or type is enough, since a browser may leave the type empty.
  if (!isPdf && !/\.(jpe?g|png|webp)$/i.test(file.name) && !/^image\/(jpeg|png|webp)$/.test(file.type)) return failed('Not a PDF or image')
  try {
    // The `await` is needed: without it, a rejected request would get past the `catch` below.
    if (!isPdf) return await ask('scanMenuFile', await photographOf(file, LONGEST_SIDE, true))
    const paper = { type: 'application/pdf', filename: file.name }
    const answer = await ask('scanMenuFile', paper) // the host reads the file from the disk
    // `unseen` means that the request without bytes wasn't enough, so the PDF is sent again with
    // its content.
    return answer.success || !answer.unseen ? answer : await ask('scanMenuFile', { ...paper, bytes: await bytesOf(file) })
  } catch {
    return failed(`Could not read ${file.name}`)
  }
}

/**
 * `data-field` names the property of the row that a box changes; the `input` listener goes by it.
 * A price of 0 is shown as an empty box.
 */
const rowMarkup = ({ name, category, price, include }: MenuRow, place: number) => html`<tr data-row="${place}" data-rk="row:${place}">
  <td><input type="checkbox" class="form-check-input" data-beside data-field="include" aria-label="Create ${name}" ${include && 'checked'}></td>
  <td><input class="form-control" data-field="name" maxlength="200" aria-label="Product name" value="${name}"><small class="bad">Already exists — will be skipped</small></td>
  <td><input class="form-control" data-field="category" maxlength="150" list="menuSections" aria-label="Category of ${name}" value="${category}"></td>
  <td><input class="form-control" data-field="price" inputmode="decimal" data-inr-skip aria-label="Price of ${name}" value="${grouped(price || '')}"></td>
  <td><button type="button" class="btn btn-quiet" data-remove title="Remove" aria-label="Remove ${name}" tabindex="-1">✖</button></td></tr>`

/**
 * Has the files of a menu read, lets the user check the items, and creates products of the ticked ones. `watch` is called when the server then searches photos
 * for these products.
 */
export async function scanMenu(files: readonly File[], master: ProductMaster, watch?: () => unknown) {
  const modal =
    addElement(html`<div class="modal scan-review menu-review" id="menuReview" tabindex="-1" aria-label="Create Products from Menu" data-no-unsaved><div class="modal-dialog modal-xl modal-dialog-scrollable"><form class="modal-content" autocomplete="off" novalidate>
    <div class="modal-header"><div><h2 class="modal-title">Create Products from Menu</h2></div><button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)"></button></div>
    <div class="modal-body"><div class="menu-reading"><p><span class="spinner-border spinner-border-sm"></span> <span role="status"></span></p><div class="scan-progress"><i></i></div><p class="muted">The AI is reading names, prices and categories.</p></div></div>
    <div class="form-foot"><p class="muted">Cost price 1 · HSN 0 · UOM NOS · Tax 0% · No barcode — edit later in Product Master if needed. ${watch && photoCredits}</p>
      <button type="button" class="btn btn-quiet" data-bs-dismiss="modal">Cancel</button><button class="btn btn-primary" disabled>Create All</button></div></form></div></div>`)
  const body = the('.modal-body', modal)
  const button = the<HTMLButtonElement>('.btn-primary', modal)
  let rows: MenuRow[] = []
  // Set as soon as the pop-up closes, and tested after waits, so that no further file is read and
  // nothing is created for a user who has left.
  let isClosed = false

  const removeKeys = keepsAlt(modal, { saves: true })
  // Not awaited here, since the files are read while the pop-up is already open. `create` and the
  // end of `scanMenu` wait for this same promise.
  const closed = openModal(modal, { stays: 'beside' }).then(() => {
    isClosed = true
    removeKeys()
    modal.remove()
  })

  // Filled by the file's place, not in the order in which the answers come, so the rows follow the
  // order of the files.
  const answers: ScanAnswer<ScannedMenu>[] = []
  let done = 0
  const tell = () => (the('[role=status]', body).textContent = `Reading menu… ${done} / ${files.length}`)
  // One queue for all readers. `shift` takes a file at once, so none is read twice: of 5 files,
  // places 0, 1 and 2 start together, and the reader that ends first takes 3.
  const waiting = [...files.entries()]
  async function readNext() {
    for (let next = waiting.shift(); next && !isClosed; next = waiting.shift()) {
      answers[next[0]] = await read(next[1])
      done++
      if (!isClosed) tell()
    }
  }
  tell()
  // Must come before the reading starts, because the first request for a PDF carries only its name
  // and type.
  publish({ nivraDropped: files })
  // With fewer files than readers, the surplus ones find the queue empty and end at once.
  await Promise.all(Array.from({ length: PARALLEL }, readNext))
  if (isClosed) return

  // Kept for as long as the pop-up is open: names that the user edits are compared with it, too.
  const known = new Set(master.products().map(({ prod_name }) => dishKey(prod_name)))
  rows = menuRows(
    answers.map(answer => (answer.success ? answer.data.items : [])),
    known,
  )
  const sections = [...new Set(rows.map(({ category }) => category))].sort()
  // Asked for now and not awaited, so that the words can arrive while the user checks the rows.
  const terms = watch ? ask('menuCategoryTerms', { categories: sections.filter(isNamedSection) }) : {}
  const there = rows.filter(({ exists }) => exists).length
  body.innerHTML = html`${answers.map((answer, place) => !answer.success && html`<p class="scan-note bad">${files[place]!.name}: ${answer.message}</p>`)}${
    rows.length === 0
      ? html`<p class="scan-note">No items found in the menu.</p>`
      : html`<p class="scan-note"><b>${counted(rows.length, 'item')} found in ${counted(sections.length, 'category', 'categories')}</b>${there > 0 && ` · ${there} already exist (not ticked)`}
        <span class="muted">Untick or ✖ what you don't want. Fix any name / price, then Create All.</span></p>
      <datalist id="menuSections">${sections.map(section => html`<option value="${section}">`)}</datalist>
      <table class="list"><thead><tr><th><input type="checkbox" class="form-check-input" data-beside id="menuAll" aria-label="All" checked></th><th>Product Name</th><th>Category</th><th class="amount">Price (₹)</th><th><span class="visually-hidden">Remove</span></th></tr></thead>
        <tbody>${rows.map(rowMarkup)}</tbody></table>`
  }`.text

  function showCount() {
    // The same `toCreate` decides what is sent, so the number on the button is the number of items
    // in the request.
    const count = toCreate(rows).length
    button.textContent = `Create All (${count})`
    button.disabled = count === 0
  }
  // Taken once and never shortened. A removed row keeps its place here and in `rows`, so the
  // indexes of the others stay right.
  const lines = [...body.querySelectorAll<HTMLElement>('[data-row]')]
  const mark = (place: number) => lines[place]!.classList.toggle('is-there', rows[place]!.exists)
  const tick = (place: number) => (the<HTMLInputElement>('[data-field=include]', lines[place]!).checked = rows[place]!.include)
  const placeOf = (target: EventTarget | null) => Number((target as Element).closest<HTMLElement>('[data-row]')?.dataset.row ?? -1)
  for (const place of rows.keys()) mark(place)
  showCount()

  body.addEventListener('input', ({ target }) => {
    const box = target as HTMLInputElement
    // This box stands in the table's head and belongs to no row, so it must be handled before
    // `placeOf`, which would give -1.
    if (box.id === 'menuAll') {
      for (const [place, row] of rows.entries()) {
        // Without the second test, ticking "All" would tick removed rows again and create products
        // that the user no longer sees.
        if (row.exists || !lines[place]!.isConnected) continue
        row.include = box.checked
        tick(place)
      }
      return showCount()
    }
    const place = placeOf(box)
    const row = rows[place]!
    const { field } = box.dataset
    if (field === 'include') row.include = box.checked
    else if (field === 'price') row.price = typedPrice(box.value)
    else if (field === 'category') row.category = box.value
    else {
      row.name = box.value
      // Compared anew at each keystroke, so the mark comes and goes as the name is typed. The tick
      // stays as the user left it.
      row.exists = known.has(dishKey(row.name))
      mark(place)
    }
    showCount()
  })
  body.addEventListener('change', ({ target }) => {
    const box = target as HTMLInputElement
    // Done on `change` and not while typing, so that the text isn't rewritten under the cursor.
    if (box.dataset.field === 'price') box.value = grouped(rows[placeOf(box)]!.price || '') // what was typed may be no price
  })
  body.addEventListener('click', ({ target }) => {
    if (!(target as Element).closest('[data-remove]')) return
    const place = placeOf(target)
    // The row stays in `rows`, and being unticked is what keeps it from being created.
    rows[place]!.include = false
    const line = lines[place]!
    // Must be read before the removal, as a removed row has no neighbours. If this was the last
    // row, the focus goes to Cancel.
    const near = line.nextElementSibling ?? line.previousElementSibling
    line.remove()
    showCount()
    focusQuietly(the(near ? '[data-field=name]' : '.btn-quiet[data-bs-dismiss]', near ?? modal))
  })
  // Leaves out the category box: there, ↑ and ↓ move through the browser's list of suggestions.
  const removeRowKeys = rowKeys(body, 'input:not([list])')
  // Starts at the first dish that is new. If there is none, Cancel gets the focus.
  const first = body.querySelector<HTMLInputElement>('tr:not(.is-there) [data-field=name]')
  focusQuietly(first ?? the('.btn-quiet[data-bs-dismiss]', modal))
  first?.scrollIntoView({ block: 'center', behavior: 'instant' }) // typing replaces this name, so it must be seen
  first?.select()

  const create = once(async () => {
    const items = toCreate(rows)
    if (items.length === 0) return
    button.innerHTML = '<span class="spinner-border spinner-border-sm"></span> Creating…'
    // Waits for the search words no longer than `TERMS_MS`, and creates the products without them
    // if need be. `isClosed` is tested after this wait, so Cancel still works until the request
    // leaves.
    const sent = atMost(terms, TERMS_MS).then(found => (isClosed ? undefined : ask('bulkCreateMenuProducts', { items, category_terms: found ?? {} })))
    const answer = await disabledUntil(button, sent)
    if (!answer) return // the user has pressed Cancel while nothing was sent yet
    if (!answer.success) {
      // Restores the label. The pop-up stays open with all edits, so the user can press the button
      // again.
      showCount()
      return ui.alert('Could not create', answer.message || 'Something went wrong', 'error')
    }
    closeModal(modal)
    // Lets the pop-up be removed before the result is shown. A user who closed it after the
    // request was sent still gets the message and the new products.
    await closed
    const { created, skipped, images } = answer.data
    const { title, text } = madeWords(created.length, skipped.length, images)
    ui.toast(title, 'success', text, 3500)
    await master.reload()
    // Comes after the reload, and only if products were created and the answer reports photos to
    // search for.
    if (images && created.length > 0) void watch?.()
  })
  the('form', modal).addEventListener('submit', event => {
    event.preventDefault()
    void create()
  })
  await closed
  // These keys exist only once the table is shown, so the early return after reading has none to
  // remove.
  removeRowKeys()
}
