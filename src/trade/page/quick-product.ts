// Lets the user enter and correct products without leaving the document: by New beside the product box, and by the pencil of a line.
import type { Product } from '../../masters/operations.ts'
import { assetPopup } from '../../masters/page/asset-popup.ts'
import type { ProductStart } from '../../masters/page/product-form.ts'
import { productPopup, type Task } from '../../masters/page/product-popup.ts'
import { servicePopup } from '../../masters/page/service-popup.ts'
import { isService, type ProductFacts } from '../../masters/rules/product.ts'
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { usable, use } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { onDemand } from '../../toolkit/page/lifetime.ts'
import { closeModal } from '../../toolkit/page/open-modal.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { atOwnPrice } from '../rules/area-price.ts'
import { type BillingItem, editLine as lineAfter, ofCorrected } from '../rules/line.ts'
import type { Bill } from './bill.ts'
import { buy, buyMore, labelsFollow, quantityBox, takeQuantity } from './bought-quantity.ts'
import type { ProductBox } from './product-box.ts'

/**
 * Lets the user enter and correct products in a pop-up. Returns `create` and `edit`, which do so for this bill; `enter`, which only returns a new product; and
 * `enterOrBuy`, which also puts the product onto the bill when the user has typed a quantity.
 */
export function showQuickProduct(bill: Bill, productBox: ProductBox, facts: ProductFacts) {
  const buysAtOnce = bill.side.buysAtOnce && facts.boughtAtOnce
  /** The line of a product that existed already. */
  let bought: number | undefined
  /** The caller of `enter` puts the product onto a line; this module doesn't. */
  let isForOther = false
  /** But a quantity that is typed with it puts it onto the document at once (`enterOrBuy`). */
  let mayBuy = false
  async function existing(product: Product) {
    if (isForOther) {
      entered = product
      return closeModal(the('#productQuickModal'))
    }
    bought = await buyMore(bill, product)
    if (bought !== undefined) closeModal(the('#productQuickModal'))
  }
  const opened = onDemand(() => {
    const manufacturer = facts.manufacturer && bill.side.buys === true // what is entered on a sale is sold
    const popup = productPopup({
      facts: { ...facts, manufacturer },
      products: () => bill.catalogue.products,
      saved,
      unsaved: () => void bill.renewCatalogue(),
      ...(buysAtOnce && { more: quantityBox, existing }),
    })
    if (buysAtOnce) labelsFollow()
    return popup
  })
  const assets = onDemand(assetPopup)
  /** The product that was entered while the pop-up was open. */
  let entered: Product | undefined
  let isBought = false

  /** Offers a product at once, as it was saved; the whole catalogue follows. */
  async function offer(product: Product) {
    const { products, batches, customers } = await bill.lookUp(() => bill.catalogue)
    if (bill.now.salesType === 1) return // fixed assets are on offer
    const { id: prod_id, batch_id } = product
    bill.setCatalogue({
      customers,
      products: [product, ...products.filter(({ id }) => id !== prod_id)],
      batches: batch_id ? [{ ...product, prod_id, batch_id }, ...batches.filter(batch => batch.batch_id !== batch_id)] : batches,
    })
    void bill.renewCatalogue()
  }

  /** Takes over a saved product. True when it is on the document already. */
  function saved(product: Product, how: Task) {
    const qty = buysAtOnce && how !== 'edit' && (!isForOther || mayBuy) ? takeQuantity() : 0
    isBought = qty > 0
    if (how !== 'edit') entered = qty > 0 && !isForOther ? undefined : product
    else
      bill.change({
        lines: bill.now.lines.map(line =>
          line.id === product.id && !line.block_id ? atOwnPrice(line, bill.pricing(), own => ofCorrected(own, product, bill.pricing())) : line,
        ),
      })
    void offer(product)
    if (qty > 0) void buy(bill, product, qty)
    return qty > 0
  }

  /** Returns a name that was looked for in vain; empty for digits, which are a code. */
  function wantedName() {
    const typed = productBox.entry.product ? '' : productBox.typed()
    return /\D/.test(typed) ? typed : ''
  }
  async function create() {
    if (bill.now.salesType === 1) return createAsset()
    if (bill.side.fees) return createFee()
    entered = bought = undefined
    await opened().create({ prod_name: wantedName() })
    if (entered) productBox.take(entered)
    use(the(bought === undefined ? bill.view.product : `[data-field=prod_price][data-index="${bought}"]`))
  }
  /** Enters a fixed asset into its block. On a sale it is offered as long as its block has value. */
  async function createAsset() {
    const id = await assets().create()
    if (id === undefined) return
    await bill.renewCatalogue()
    const made = bill.catalogue.products.find(product => product.id === id)
    if (made && bill.now.salesType === 1) productBox.take(made)
    use(the(bill.view.product))
  }
  async function enter(start: ProductStart): Promise<Product | undefined> {
    entered = undefined
    isBought = false
    isForOther = true
    const popup = opened()
    if (buysAtOnce) the('#q_purchaseQtyContainer').hidden = !mayBuy
    await popup.create(start, true)
    if (buysAtOnce) the('#q_purchaseQtyContainer').hidden = false
    isForOther = false
    return entered
  }
  async function enterOrBuy(start: ProductStart): Promise<{ product?: Product; isBought: boolean }> {
    mayBuy = true
    const product = await enter(start)
    mayBuy = false
    return { product, isBought }
  }
  async function edit(id: number) {
    await opened().edit(id)
    use(the(bill.view.product))
  }
  // ---- what a school bills: mostly services
  const services = onDemand(servicePopup)
  async function createFee() {
    const id = await services().create(wantedName())
    if (id) await bill.renewCatalogue()
    const made = id && bill.catalogue.products.find(product => product.id === id)
    if (made) productBox.take(made)
    use(the(bill.view.product))
  }
  /** Corrects a service. Lines that have it take its new price, and keep their concession. */
  async function editFee(id: number) {
    if (await services().edit(id)) {
      await bill.renewCatalogue()
      const now = bill.catalogue.products.find(product => product.id === id)
      const corrected = (line: BillingItem, { prod_name, hsn_code, cgst, sgst, prod_price }: Product) =>
        lineAfter({ ...line, prod_name, hsn_code, cgst: cgst || 0, sgst: sgst || 0 }, 'prod_price', prod_price || 0, bill.pricing()).line
      if (now) bill.change({ lines: bill.now.lines.map(line => (line.id === id && !line.block_id ? corrected(line, now) : line)) })
    }
    use(the(bill.view.product))
  }
  if (bill.side.fees)
    bill.lineTools.unshift({
      name: 'edit-service',
      icon: 'bi-pencil',
      says: () => 'Edit Service',
      fits: line => isService(line) && !line.block_id,
      act: (_bill, index) => guardEditDelete(() => editFee(bill.now.lines[index]!.id)),
    })

  const editLine = async (index: number) => bill.now.lines[index] && edit(bill.now.lines[index].id)

  bill.lineTools.unshift({
    name: 'edit',
    icon: 'bi-pencil',
    says: () => 'Edit this product',
    fits: line => !isService(line) && !line.block_id && line.part !== 1,
    act: (_bill, index) => guardEditDelete(() => editLine(index)),
  })
  const button = the('#addQuickItemBtn')
  button.addEventListener('click', () => void create())
  addKeys([
    {
      key: 'F4',
      label: `New ${(bill.side.words.product ?? 'Product').toLowerCase()}`,
      group: `This ${bill.side.words.document.toLowerCase()}`,
      when: () => usable(button),
      act: () => void create(),
    },
  ])
  publish({ editBillingItem: editLine })
  return {
    create,
    edit,
    /** Opens the pop-up for others who need a new product, and returns it. The document stays as it is. */
    enter,
    /** As `enter`, but a quantity that is typed with the product puts it onto the document: then `isBought` is true. */
    enterOrBuy,
  }
}
