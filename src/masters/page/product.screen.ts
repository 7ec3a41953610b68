// The master of products, with their batches, prices and barcodes.
import { settingsOf } from '../../core/rules/settings.ts'
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { atMost } from '../../toolkit/page/at-most.ts'
import { enterValue, the } from '../../toolkit/page/dom.ts'
import { go } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { lastKnown } from '../../toolkit/page/needed.ts'
import { publish, publishLive } from '../../toolkit/page/publish.ts'
import { type RecordPage, recordPage } from '../../toolkit/page/record-page.ts'
import type { ListPane } from '../../toolkit/page/record-tabs.ts'
import { refreshFieldAutocomplete } from '../../toolkit/page/remembered-values.ts'
import { keysWaitFor } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { recordsOf } from '../../toolkit/rules/list-lines.ts'
import type { Batch, Product, ProductToSave, SavedProduct } from '../operations.ts'
import { isBought, isHsn, isService, isSold, productColumns, productFacts, productFile } from '../rules/product.ts'
import { labelPrinting } from './barcode-boxes.ts'
import { drawBarcodes } from './barcodes.ts'
import { type BatchHistory, batchHistory, batchHistoryMarkup } from './batch-history.ts'
import { importNames } from './import-names.ts'
import { allProducts, firstProducts, freshProducts } from './known-products.ts'
import { publishLabelSettings } from './label-settings.ts'
import { boxNames, pictureTaker, publishProductFacts, stopsIn } from './popup-names.ts'
import { productForm } from './product-form.ts'
import { productMaster } from './product-master.ts'
import { productSheets } from './product-sheets.ts'

// `must`: if a missing answer counted as "no GSTIN", products would be saved without their tax.
const company = Promise.all([must('getOrganisation'), must('getSettings').then(settingsOf)])
const { facts, holds } = await lastKnown(
  'productFacts',
  company.then(([org, settings]) => productFacts(org, settings)),
)

let products: readonly Product[] = []
let saved: SavedProduct & { asBatch?: string } = { success: false }
/** The batches below the form. Built when the first saved product is opened. */
let history: BatchHistory | undefined
const form = productForm(facts, () => products)

const sheet = (tab: string) => productSheets(tab, () => page.imported())
const kinds: ListPane<Product>[] = [
  {
    tab: 'SALES PRODUCT',
    pane: 'salesProducts',
    search: 'searchSalesProducts',
    body: 'salesProductTableBody',
    shows: isSold,
    sheet: sheet('SALES PRODUCT'),
    file: () => productFile(facts, 'Sales'),
  },
  {
    tab: 'PURCHASE PRODUCT',
    pane: 'purchaseProducts',
    search: 'searchPurchaseProducts',
    body: 'purchaseProductTableBody',
    shows: isBought,
    sheet: sheet('PURCHASE PRODUCT'),
    file: () => productFile(facts, 'Purchase'),
  },
]
const all: ListPane<Product>[] = [
  {
    tab: 'All products',
    pane: 'allProducts',
    search: 'searchAllProducts',
    body: 'allProductTableBody',
    sheet: sheet('All products'),
    file: () => productFile(facts),
  },
]

const shownLists = facts.manufacturer ? kinds : all

const page: RecordPage<Product> = recordPage<Product, ProductToSave>({
  title: 'Product Master',
  ids: { form: 'productForm', create: 'createProduct', save: 'saveBtn', cancel: 'cancelProductEditBtn' },
  texts: {
    create: 'New product',
    record: 'Product',
    clear: 'Clear',
    empty: 'No products yet',
    notSaved: 'Could not save the product. Please try again.',
    deleting: 'Deleting product...',
    delete: "You won't be able to revert this!",
    deleted: 'Product has been deleted successfully.',
    lasts: 0,
    titles: { deleted: 'Deleted!', notSaved: 'Failed' },
  },
  form,
  more: batchHistoryMarkup,
  lists: shownLists,
  list: {
    columns: productColumns(facts),
    record: ({ id }) => `product:${id}`,
    words: ({ prod_name, barcode, prod_code, hsn_code }) => [prod_name, barcode, prod_code, hsn_code].join('\n'),
    name: ({ prod_name }) => prod_name,
    grows: 100,
    built: rows => void drawBarcodes(rows),
  },
  gate: async action => ((await holds) ? guardEditDelete(action) : location.reload()), // when the company's settings have changed, the screen begins anew
  load: async () => keep(await freshProducts()),
  // With the names that these switches are sent by, another PC's change of them is seen.
  whole: async product => Object.assign({ manufacture: product.manufacture_stat, is_ecommerce: product.ecom_stat }, product),
  async save(product) {
    if (!(await holds)) return 'The company’s settings have changed. Please open this screen again.'
    saved = await form.save(product)
    return saved.success || (saved.message ?? '')
  },
  saved(_, isNew) {
    if (!isNew) {
      if (!history?.isOpen()) return false
      ui.toast('Product Updated', 'success', 'The batch below is not saved yet.')
      return page.reload()
    }
    const { id, asBatch, barcode } = saved
    if (asBatch) {
      ui.toast('Batch Added', 'success', `New batch saved under "${asBatch}".`, 1800)
      return guardEditDelete(() => page.edit({ id: id! }).then(() => true)).then(opened => void (opened ?? page.reload()))
    }
    ui.toast('Product Added', 'success', barcode && `Barcode ${barcode}`)
    form.next()
    void page.reload() // nobody waits for the list before the next product
  },
  async keep({ id }, doing) {
    if (doing === 'edit') return
    const isUsed = await must('checkProductfordel', { prod_id: id })
    return isUsed ? { title: 'Cannot Delete', text: 'Product is already used. Kindly contact the administrator.' } : undefined
  },
  loses: async ({ id }) =>
    (await must('checkOpeningStockExist', id))
      ? html`Opening stock is allotted to this product.<br>If you delete this product, its opening stock will also be deleted.<br>You won't be able to revert this!`
      : undefined,
  async remove({ id }) {
    const { success, message = '' } = await ask('deleteProduct', id)
    return success || message
  },
  filled(product) {
    if (product) history ??= batchHistory(facts, form, batchChanged)
    history?.show(product)
  },
})

function batchChanged(current: Batch) {
  form.showBatch(current)
  void page.reload()
}

/** The ids of services, which have a screen of their own. */
const services = new Set<number>()
let everything: readonly Product[] = []
/** Remembers the products that were read, and returns them without the services. */
function keep(list: readonly Product[]) {
  everything = list
  for (const product of list) if (isService(product)) services.add(product.id)
  products = list.filter(product => !isService(product))
  refreshFieldAutocomplete(products)
  return products
}

/** Opens a saved product by `open`. A service opens in its own master. */
async function openSaved(id: number, open: () => unknown) {
  if (!everything.some(product => product.id === id)) await page.reload() // this PC's copy may be older than the product
  if (services.has(id)) go('services', { edit: id })
  else await open()
}

/** Returns Template and Import of the open list, or of the first list while the form is open. A manufacturer imports sold and bought products separately. */
const sheetOnShow = () => (shownLists.find(({ pane }) => !the(`#${pane}`).hidden) ?? shownLists[0]!).sheet!
const sheets = importNames(file => sheetOnShow().bringIn(file))
const isStop = stopsIn(() => the('#productForm'))
publishProductFacts(facts)
publish({
  loadProducts: () => page.reload(),
  debouncedFilter: page.forAddOns.search,
  saveProduct: page.forAddOns.save,
  editProduct: (id: number | string) => openSaved(Number(id), () => page.edit({ id })),
  deleteProduct: page.forAddOns.remove,
  cancelEdit: page.forAddOns.cancel,
  loadUoms: form.begin,
  loadTaxes: form.begin,
  checkProductGSTConfiguration: form.showBoxes,
  applyBatchExpiryVisibility: form.showBoxes,
  applyDiscountPriceMode: form.showBoxes,
  isValidHSN: (code: unknown) => isHsn(String(code)),
  downloadProductTemplate: () => sheetOnShow().template(),
  handleProductExcelUpload: sheets.upload,
  confirmExcelImport: sheets.confirm,
  // These do nothing until a saved product has been opened, which shows its batches.
  loadBatchHistory: () => history?.actions.load(),
  toggleAddBatchForm: (isOpen?: boolean, batch?: Batch) => history?.actions.toggle(isOpen, batch),
  editBatchRow: (id: number) => history?.actions.edit(id),
  saveNewBatch: () => history?.actions.save(),
  calcNbMrpPreviews: () => history?.actions.showPrices(),
  toggleNewBatchBarcodeMode: (byUser?: boolean) => history?.actions.barcode.follow(byUser),
  generateNewBatchBarcode: () => history?.actions.barcode.generate(),
  async printBatchBarcode(id: number | string) {
    if (history) return history.actions.print(id)
    await (await labelPrinting()).printBarcodeBatch(null, 1) // tells the user that there is no barcode
  },
  confirmPrintBarcode: () => document.querySelector<HTMLElement>('.say:has(#labelCopies) .swal2-confirm')?.click(),
  moveNext: (stop: HTMLElement | null) => void (isStop(stop) && form.goOn(stop)), // also runs after a remembered value was chosen
  movePrev: (stop: HTMLElement | null) => void (isStop(stop) && form.goBack(stop)),
  focusFirstCreateField: form.focus,
  ...boxNames(() => the('#productForm')),
  afterCreateKeepForm() {
    const putBack = form.keep()
    page.forAddOns.cancel() // a saved product leaves the page, with its batches
    putBack()
    form.next()
  },
  fillCreateFormFromBatch: (batch: Batch, product: Product) => form.startFrom(batch, product),
  setPriceFieldsLocked: form.lock,
  handleProductImageChange: pictureTaker(),
  updateAutoProdName: form.composeName,
  calcMrpPreviews: () => form.showPrices(),
  calcDiscFromPrice(_discount: string | HTMLElement, price: string | HTMLElement) {
    form.followPriceIn(price)
    history?.actions.followPriceIn(price)
  },
  toggleLooseSale: form.looseToggled,
  applyUomLock: form.lockLooseUnit,
  toggleBarcodeMode(byUser = false) {
    // An add-on that fills the form writes the saved barcode next.
    if (!byUser && the<HTMLInputElement>('#modeAuto').checked) the<HTMLInputElement>('#barcode_input').value = ''
    form.barcodeActions.follow(byUser)
  },
  generateBarcode: form.barcodeActions.generate,
  buildMainBarcodePreviewBatch: form.barcodeActions.label,
  updateManualBarcodePreview: form.barcodeActions.showLabel,
})
publishLive({
  __pmAllProducts: () => everything,
  /** By the id of each list's table body: its products, and those that the search leaves. */
  productTableState: () =>
    Object.fromEntries(
      page.lists.map(list => [
        list.body.id,
        { all: list.rows(), filtered: recordsOf(list.found()), shown: list.body.querySelectorAll('[data-rk]').length, query: list.searched() },
      ]),
    ),
})
const ofCompany = { hasGST: facts.gst, barcodeEnabled: facts.barcodes }
void company.then(
  ([org, settings]) => {
    publish({ productTableCtx: { org, ...ofCompany }, __orgType: org.org_type })
    publishLabelSettings(settings)
  },
  () => {}, // the screen tells the user
)
productMaster.begins({ products: () => everything, reload: page.reload, addTool: page.addTool })
const ready = form.begin()
const first = keep(await firstProducts())
if (first.length > 0) {
  page.showRecords(first)
  await ready
  try {
    page.showRecords(keep(await allProducts(fresh => page.showRecords(keep(fresh)))))
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    await page.reload()
  }
} else {
  // An empty copy doesn't mean that there are no products. The user waits for them, but a silent server doesn't keep him from all else.
  await keysWaitFor(ui.busy('Please wait...', () => atMost(Promise.all([ready, page.reload()]), 10_000)))
}
addKeys([
  {
    key: 'Alt+S', // also from a list
    label: 'Save',
    when: () => !topModal(),
    act() {
      const element = the<HTMLFormElement>('#productForm')
      if (!element.checkVisibility()) page.openForm() // the user must see what is missing
      element.requestSubmit()
    },
  },
  {
    key: 'Escape', // empties the box or the choice that has the cursor
    act() {
      const box = document.activeElement as HTMLInputElement
      if (!box.matches('#page input:not([type=checkbox], [type=radio], [readonly])') || !box.value) return false
      enterValue(box.dataset.for ? the(`#${box.dataset.for}`) : box, '')
    },
  },
])

const named = Number(new URLSearchParams(location.search).get('edit'))
if (named) await openSaved(named, page.openNamed)
