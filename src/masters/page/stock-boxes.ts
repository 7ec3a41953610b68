// The boxes for a product's opening quantity and its low stock limit. Both are read apart from the product.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import type { RecordForm } from '../../toolkit/page/record-form.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Product } from '../operations.ts'
import type { ProductFacts } from '../rules/product.ts'
import type { ProductBoxes } from '../rules/product-record.ts'
import { readLimit, saveLimit } from './low-stock-limit.ts'

export type StockPart = ReturnType<typeof stockPart>

/**
 * Returns the part of a product's form for its opening quantity and low stock limit. Put `note` into the form's markup. Call `begin` for a new product, or
 * `read` for a saved one. After the product was saved, call `save`, which saves the limit. `isOpen` returns true while the form shows the product with this id.
 */
export function stockPart(
  form: Pick<RecordForm<ProductBoxes>, 'box'>,
  { openingStock }: Pick<ProductFacts, 'openingStock'>,
  prefix: string,
  isOpen: (id: number) => boolean,
) {
  /** The saved low stock limit; undefined while it isn't known. */
  let limit: string | undefined = ''
  let openingQty: number | undefined

  async function fillOpeningStock(id: number) {
    const opening = await ask('getOpeningStock', id)
    if (!isOpen(id) || !opening) return
    openingQty = opening.qty
    if (opening.locked) form.box('opening_qty').value = ''
    form.box('opening_qty').value ||= String(opening.qty)
    lockOpening(opening.locked)
  }
  /** Locks the opening quantity and says why, when it belongs to a closed year. Without `why` the box is open. */
  function lockOpening(why = '') {
    form.box('opening_qty').disabled = why !== ''
    the(`#${prefix}openingNote`).textContent = why && `${why}: the opening quantity stays.`
    the(`#${prefix}openingNote`).hidden = why === ''
  }

  async function fillLimit(id: number) {
    limit = undefined
    const saved = await readLimit(id)
    if (!isOpen(id)) return
    limit = saved
    form.box('low_stock_qty').value ||= saved ?? ''
  }

  /** Prepares the boxes for a new product. */
  function begin() {
    limit = ''
    openingQty = undefined
    lockOpening()
  }
  return {
    /** The place where the form says why the opening quantity is locked. */
    note: html`<p class="part-note" id="${prefix}openingNote" hidden></p>`,
    begin,
    /** Reads a saved product's opening quantity and limit, and fills them into empty boxes. */
    read({ id }: Product) {
      begin()
      void fillLimit(id)
      if (openingStock) void fillOpeningStock(id)
    },
    /** Returns the saved opening quantity; undefined for a new product, or while it isn't known. */
    openingBefore: () => openingQty,
    /** Saves the typed low stock limit of a product that was just saved, if it has changed. `opening`: the opening quantity that was sent, null for none. */
    async save(id: number, opening: number | null) {
      const typed = form.box('low_stock_qty').value
      const isSaved = typed === (limit ?? '') || (await saveLimit(id, typed))
      if (!isOpen(id)) return // a new product: the next one begins without either
      if (isSaved) limit = typed
      openingQty = opening ?? openingQty
    },
  }
}
