// What is sold: one box for typing and for the scanner, the quantity, and the Add button.
import type { Product } from '../../masters/operations.ts'
import { the } from '../../toolkit/page/dom.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Catalogue } from '../operations.ts'
import { productFinder } from '../rules/find-product.ts'
import { isScan, noBurst, quietAfter, withCharacter } from '../rules/scan.ts'
import { type Bill, isService } from './bill.ts'
import type { ItemTable } from './item-table.ts'
import { addProduct } from './line-entry.ts'

export const productBox = html`<div class="product-entry">
  <div class="grow"><label for="productSearch">Product, barcode or initials</label><input class="form-control" id="productSearch" autocomplete="off" placeholder="Scan or type"></div>
  <div><label for="quantityInput">Qty</label><input class="form-control amount" id="quantityInput" inputmode="decimal" autocomplete="off" value="1"></div>
  <label class="tick"><input type="checkbox" class="form-check-input" id="skipStockCheck"> Skip stock check</label>
  <button type="button" class="btn btn-quiet" id="addItemBtn" disabled>Add</button></div>`

const whole = (amount: unknown) => (amount === null || amount === undefined || amount === '' ? '-' : String(Math.round(Number(amount))))

export function showProductBox(bill: Bill, table: ItemTable) {
  const box = the<HTMLInputElement>('#productSearch')
  const quantity = the<HTMLInputElement>('#quantityInput')
  const addButton = the<HTMLButtonElement>('#addItemBtn')
  const anyStock = the<HTMLInputElement>('#skipStockCheck')
  let chosen: { product: Product; batchId: number | null } | undefined
  let known: Catalogue | undefined
  let finder = productFinder(bill.catalogue)

  const find = () => {
    if (known !== bill.catalogue) finder = productFinder((known = bill.catalogue))
    return finder
  }
  const validate = () => void (addButton.disabled = !bill.now.party || !chosen || !(Number(quantity.value) > 0))

  async function add({ product, batchId }: NonNullable<typeof chosen>, qty: number) {
    const index = await addProduct(bill, { product, qty, batchId, anyStock: anyStock.checked })
    if (index === undefined) return
    chosen = undefined
    list.close()
    list.settle('')
    quantity.value = '1'
    validate()
    return index
  }

  const list = suggest<Product>(box, {
    id: 'productDropdown',
    rows: typed => find().search(typed),
    text: product => product.prod_name,
    key: product => product.id,
    most: 50,
    pause: 150,
    nothing: 'No match',
    wrap: true,
    head: () => html`<span class="product-row"><span>Product Name</span><b>QTY</b><b>SP</b><b>CP</b><b>RP</b><b>WP</b><b>DP</b></span>`,
    line: product =>
      html`<span class="product-row"><span>${product.prod_name}</span><b class="${Number(product.available_stock) > 0 ? 'good' : 'bad'}">${isService(product) ? '-' : (product.available_stock ?? 0)}</b
      >${[product.prod_price, product.cp, product.ret_sel_price, product.wh_sel_price, product.dis_sel_price].map(price => html`<b>${whole(price)}</b>`)}</span>`,
    pick: async product => {
      chosen = { product, batchId: null }
      validate()
      if (isService(product) && bill.now.party) return void (await add(chosen, 1))
      quantity.focus()
      quantity.select()
    },
  })

  async function addTyped() {
    if (addButton.disabled || !chosen) return
    const index = await add(chosen, Number(quantity.value))
    if (index === undefined) return
    const price = table.cell(index, bill.pricing().mrpPricing ? 'mrp' : 'prod_price')
    price?.focus()
    price?.select()
  }

  async function scanned(code: string) {
    list.close()
    list.settle('')
    if (!bill.now.party) return ui.alert('Select Customer', 'Please select a customer before scanning products.')
    const found = find().byCode(code)
    if (!found) return ui.alert('Product Not Found', `No product found for barcode: ${code}`, 'error')
    if (!bill.facts.manufacturer) await add(found, 1)
    else {
      chosen = { product: found.product, batchId: null }
      list.settle(found.product.prod_name)
      validate()
      return quantity.focus()
    }
    box.focus()
  }

  let burst = noBurst
  let quiet: ReturnType<typeof setTimeout> | undefined
  /** True when what was typed came from a scanner, and is taken care of. */
  function ended() {
    const wasScan = isScan(burst, performance.now())
    burst = noBurst
    if (wasScan) void scanned(box.value.trim())
    return wasScan
  }
  box.addEventListener('keydown', event => {
    if (event.ctrlKey || event.altKey || event.metaKey) return
    if (event.key.length === 1) {
      burst = withCharacter(burst, performance.now())
      clearTimeout(quiet)
      quiet = setTimeout(ended, quietAfter)
    } else if (event.key !== 'Shift') {
      clearTimeout(quiet)
      if (event.key === 'Enter' && ended()) event.preventDefault()
      burst = noBurst
    }
  })
  quantity.addEventListener('input', validate)
  quantity.addEventListener('keydown', event => event.key === 'Enter' && void addTyped())
  addButton.addEventListener('click', addTyped)
  bill.partyChanged.on(validate)
  // Typed before there was a catalogue to search.
  bill.whenChanged(() => known?.products.length === 0 && known !== bill.catalogue && list.refresh())
}
