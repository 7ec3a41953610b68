// For lines of a partner's bill that match no product of this company. The user chooses an own product for each, or makes a new one; until then the entry can't
// be saved.
import type { Product } from '../../masters/operations.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { keptRows } from '../../toolkit/page/kept-rows.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import { nameSearch } from '../../toolkit/rules/names.ts'
import type { Opened } from '../../trade/page/trade-page.ts'
import { nameKey } from '../../trade/rules/match-names.ts'
import { entryName, type SharedBillLine } from '../rules/shared-bill.ts'

export interface OpenLine {
  /** The line as it is entered here. `own`: as the partner sent it. */
  line: SharedBillLine
  own: SharedBillLine
  /** False when the partner hasn't told the GST rate. */
  tellsTax: boolean
  /** The product that the line may mean. */
  guess?: Product
}

const MOST_SHOWN = 30
const NEW = 'new'

/** Enters a line with the product that the user has chosen for it, or has just made (`isNew`). Resolves to false when the stock is too short. */
type Book = (line: OpenLine, product: Product, isNew: boolean) => Promise<boolean>

/** Asks the user which product each line in `open` means, and enters it by `book`. Resolves when no line is left. */
export async function settleMismatches({ bill, enterProduct }: Opened, open: OpenLine[], book: Book) {
  const entry = entryName(bill.side).toLowerCase()
  const modal = addElement(
    html`<div class="modal mismatch" id="mismatchModal" tabindex="-1" aria-labelledby="mismatchTitle"><div class="modal-dialog modal-dialog-scrollable"><div class="modal-content"></div></div></div>`,
  )
  const content = the('.modal-content', modal)

  /** Closes the pop-up, as "Continue" does, and returns true. While lines are left, shows their list instead, and returns false. */
  function maySave() {
    if (open.length === 0) closeModal(modal)
    else {
      void ui.toast(`${open.length} item(s) from your supplier still need to be matched or created first.`, 'error')
      if (!modal.isConnected) document.body.append(modal) // an add-on has taken it off the page
      showList()
    }
    return open.length === 0
  }
  const save = the('#generateInvoiceBtn')
  const ended = new AbortController()
  save.addEventListener('click', event => maySave() || event.stopImmediatePropagation(), { capture: true, signal: ended.signal })
  const shows = (what: string) => topModal() === modal && content.querySelector(what) !== null
  const withoutKeys = addKeys([
    { key: 'Alt+S', layer: 'popup', when: () => shows('[data-continue]'), act: () => void (maySave() && save.click()) },
    { key: 'Escape', layer: 'popup', when: () => shows('[data-cancel]'), act: showList },
  ])

  /** The index in `open` of the line that was shown last. */
  let lastShown = 0
  function showList() {
    const says =
      open.length > 0
        ? `${open.length} product(s) in this invoice don't match your inventory items. Please resolve the mismatches to create the ${entry}.`
        : "All products matched — you're good to save."
    content.innerHTML =
      html`<div class="modal-header"><i class="bi bi-exclamation-triangle warn"></i><div><h2 class="modal-title" id="mismatchTitle">Product Mismatch Found</h2><p class="muted">${says}</p></div></div>
      <div class="modal-body"><ul class="mismatch-lines">${
        open.length === 0
          ? html`<li class="good">✅ All items resolved.</li>`
          : open.map(
              ({ own, guess }, place) => html`<li><div><b title="${own.name}">${own.name || '-'}</b><small>${own.qty} × ₹${money(own.rate)}</small></div>
              <span class="badge-soft ${guess ? 'warn' : 'bad'}">${guess ? 'Possible match found' : 'No match found'}</span>
              <button type="button" class="btn btn-quiet" data-resolve="${place}">Resolve</button></li>`,
            )
      }</ul></div>
      <div class="modal-footer"><button type="button" class="btn btn-primary" data-continue ${open.length > 0 && html`disabled`}>${open.length > 0 ? 'Resolve all items to continue' : 'Continue'}</button></div>`.text
    the(open.length > 0 ? `[data-resolve="${Math.min(lastShown, open.length - 1)}"]` : '[data-continue]', content).focus()
  }

  function showLine(asked: OpenLine) {
    const { own, guess } = asked
    const products = () => bill.catalogue.products
    content.innerHTML =
      html`<form class="mismatch-line" autocomplete="off" data-enter-saves><div class="modal-header"><div><h2 class="modal-title" id="mismatchTitle" title="${own.name}">${own.name || '-'}</h2>
        <p class="muted">Qty ${own.qty} | ₹${money(own.rate)}</p></div></div>
      <div class="modal-body"><small class="muted">Seller's Product Name</small><p class="theirs">${own.name || '-'}</p>
        <label for="ownProduct">Match with your inventory</label>
        <input class="form-control" id="ownProduct" type="search" placeholder="Search your products...">
        <div class="own-products" role="radiogroup" aria-label="Your products"></div></div>
      <label class="own-new"><input type="radio" name="own" value="${NEW}"> ＋ Create as New Product</label>
      <div class="modal-footer"><button type="button" class="btn btn-quiet gives-up" data-cancel>Cancel</button><button class="btn btn-primary">Confirm Selection</button></div></form>`.text
    const box = the<HTMLInputElement>('#ownProduct', content)
    const rows = keptRows(the('.own-products', content))
    const search = nameSearch(
      products(),
      ({ prod_name }) => prod_name,
      ({ prod_name }) => nameKey(prod_name),
    )
    const chosen = () => content.querySelector<HTMLInputElement>('[name=own]:checked')?.value
    /** The value of the last choice, which a search may have hidden since. */
    let picked: string | undefined
    function draw() {
      picked = chosen() ?? picked
      const typed = nameKey(box.value)
      const found = typed
        ? search(typed)
        : guess
          ? [
              guess,
              ...products()
                .slice(0, MOST_SHOWN)
                .filter(({ id }) => id !== guess.id),
            ]
          : products()
      const shown = found.slice(0, MOST_SHOWN)
      rows.show(
        shown.length === 0
          ? [['none', html`<p class="muted">No matches — search again, or create it as new below.</p>`]]
          : shown.map(({ id, prod_name }) => [String(id), html`<label><input type="radio" name="own" value="${id}"> <span>${prod_name}</span></label>`]),
      )
      for (const choice of content.querySelectorAll<HTMLInputElement>('[name=own]')) choice.checked = choice.value === picked
    }
    draw()
    box.addEventListener('input', draw)
    /** Arrow down leads to the first product, arrow up to the new one, which is last. Where nothing is found both lead there. */
    box.addEventListener('keydown', event => {
      const place = { ArrowDown: 0, ArrowUp: -1 }[event.key]
      if (place === undefined) return
      const next = [...content.querySelectorAll<HTMLInputElement>('[name=own]')].at(place)!
      event.preventDefault()
      next.focus()
      next.checked = true
    })
    box.focus()
    the('form', content).addEventListener('submit', event => {
      event.preventDefault()
      // Enter in the search box means what is seen there; the button also takes a product that the search has hidden since.
      void confirm(asked, chosen() ?? (document.activeElement === box ? undefined : picked))
    })
  }

  const confirm = once(async (asked: OpenLine, chosen: string | undefined) => {
    const { own } = asked
    if (!chosen) return ui.toast('Pick a product, or choose Create as New Product', 'error')
    const isNew = chosen === NEW
    const product = isNew ? await create(asked) : bill.catalogue.products.find(({ id }) => String(id) === chosen)
    if (!product && !isNew) return ui.toast("That product couldn't be found", 'error')
    if (product && (!isNew || nameKey(product.prod_name) === nameKey(own.name))) {
      // Other lines of the same goods, such as what came free with them, mean this product, too.
      for (const line of open.filter(line => line === asked || (own.name && line.own.name === own.name)))
        if (await book(line, product, isNew)) open.splice(open.indexOf(line), 1)
      if (open.includes(asked)) void ui.toast("Couldn't add that item", 'error', `There isn’t enough ${product.prod_name} in stock.`)
      else void ui.toast(`${isNew ? 'Added' : 'Matched'} ${own.name || (isNew ? 'new product' : 'item')}`, 'success')
    } else {
      asked.guess = product ?? asked.guess // the user has given the new product another name, and finds it first among his products
      void ui.toast("Couldn't confirm the new product automatically — search for it once it's ready.", 'info')
    }
    showList()
  })

  /** Opens the form for a new product, in the place of this pop-up. The seller's price is its cost here. */
  async function create({ own: { name, hsn, rate, tax_percent }, tellsTax }: OpenLine) {
    modal.hidden = true
    try {
      return await enterProduct({ prod_name: name, hsn_code: hsn, cp: rate, ...(tellsTax && { tax: tax_percent }) })
    } finally {
      modal.hidden = false
    }
  }

  content.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>('button')
    if (!button) return
    const { resolve } = button.dataset
    if (resolve !== undefined) showLine(open[(lastShown = Number(resolve))]!)
    else if (button.matches('[data-cancel]')) showList()
    else if (button.matches('[data-continue]')) closeModal(modal)
  })

  do {
    const closed = openModal(modal, { stays: true })
    showList()
    await closed
  } while (open.length > 0) // voice and add-ons can close any pop-up
  ended.abort()
  withoutKeys()
  modal.remove()
  void ui.toast('All set — save this entry with the normal button.', 'success')
}
