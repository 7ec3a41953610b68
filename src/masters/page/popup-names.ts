// What the forms for products do, under the names by which add-ons of other makers call it.
import { ask } from '../../toolkit/page/ask.ts'
import { shownFor, usable } from '../../toolkit/page/controls.ts'
import { enterValue, the } from '../../toolkit/page/dom.ts'
import { formStops } from '../../toolkit/page/focus-flow.ts'
import { publish } from '../../toolkit/page/publish.ts'
import type { ProductFacts } from '../rules/product.ts'
import type { productPopup } from './product-popup.ts'

/** Tells add-ons what the forms for products ask in this company. */
export const publishProductFacts = (facts: ProductFacts) =>
  publish({
    __barcodeEnabled: facts.barcodes,
    __mrpEnabled: facts.mrpPricing,
    __hideSellingPriceForMrp: facts.noSellingPrice,
    __retailerPriceEntryEnabled: facts.priceTyped[0],
    __distributorPriceEntryEnabled: facts.priceTyped[1],
    __wholesalerPriceEntryEnabled: facts.priceTyped[2],
    __batchExpiryEnabled: facts.consignments,
    __defaultUomId: facts.usualUnit,
    __extraFieldsEnabled: facts.namedByIdentity,
    __openingStockEnabled: facts.openingStock,
    __multiBatchEnabled: facts.severalBatches,
    __purchaseQtyOnCreateEnabled: facts.boughtAtOnce,
    __orgHasGst: facts.gst,
  })

/** Returns the functions by which add-ons go through the boxes of a product form. `form` returns its element. */
export const boxNames = (form: () => HTMLElement) => ({
  getQuickFormNavigableElements: () => [...form().querySelectorAll<HTMLElement>(formStops)].filter(stop => usable(shownFor(stop)) && !stop.dataset.for),
  focusQuickNavEl(stop: HTMLElement) {
    stop.focus()
    if (stop instanceof HTMLInputElement) stop.select()
  },
})

/** Returns a test: is this a box or button that the user sees in the form? From elsewhere `moveNext` and the like don't move the cursor. */
export const stopsIn =
  (form: () => HTMLElement) =>
  (stop: HTMLElement | null): stop is HTMLElement =>
    form().contains(stop) && usable(shownFor(stop!))

/** Returns the function by which add-ons put a chosen picture into a product form. `prefix`: the start of the form's ids. */
export const pictureTaker =
  (prefix = '') =>
  ({ target }: { target: { files?: Iterable<File> | null } }) => {
    const picker = the<HTMLInputElement>(`#${prefix}prod_img_file`)
    if (target === picker) return // the form takes its own by itself
    const chosen = new DataTransfer()
    for (const file of target.files ?? []) chosen.items.add(file)
    picker.files = chosen.files
    picker.dispatchEvent(new Event('change', { bubbles: true }))
  }

/** Lets add-ons use the pop-up. `popup` returns it, and builds it when it is first needed. */
export function publishPopup(popup: () => ReturnType<typeof productPopup>) {
  const isStop = stopsIn(() => popup().element)
  /** Empties the box for the quantity bought, which only purchases have. */
  function emptyQuantity() {
    const box = popup().element.querySelector<HTMLInputElement>('#q_purchase_qty')
    if (box) enterValue(box, '')
  }
  publish({
    loadQuickProductMasters: () => popup().form.begin(),
    calcQuickMrpPreviews: () => popup().form.showPrices(),
    calcQuickDiscFromPrice: (_discount: string | HTMLElement, price: string | HTMLElement) => popup().form.followPriceIn(price),
    updateQuickAutoProdName: () => popup().form.composeName(),
    toggleQuickLooseSale: (byUser?: boolean) => popup().form.looseToggled(byUser),
    applyQuickUomLock: () => popup().form.lockLooseUnit(),
    toggleQuickBarcodeMode: (byUser?: boolean) => popup().form.barcodeActions.follow(byUser),
    generateQuickBarcode: () => popup().form.barcodeActions.generate(),
    updateQuickManualBarcodePreview: () => popup().form.barcodeActions.showLabel(),
    buildQuickBarcodePreviewBatch: (code?: string) => popup().form.barcodeActions.label(code),
    printQuickBarcode: () => popup().form.barcodeActions.printLabels(),
    handleQuickProductImageChange(event: Parameters<ReturnType<typeof pictureTaker>>[0]) {
      popup()
      pictureTaker('q_')(event)
    },
    enterQuickBatchMode(id: number) {
      popup().toBatch(id)
      emptyQuantity()
    },
    enterQuickBatchModeKeepForm: (id: number) => popup().toBatch(id, true),
    resetQuickBatchMode: () => popup().endBatch(),
    resetProductQuickFormToAddState: () => popup().renew(),
    afterQuickCreateKeepForm() {
      popup().endBatch(true)
      emptyQuantity()
    },
    ...boxNames(() => popup().element),
    moveQuickFormNext: (stop: HTMLElement | null) => void (isStop(stop) && popup().form.goOn(stop)), // also runs after a remembered value was chosen
    moveQuickFormPrev: (stop: HTMLElement | null) => void (isStop(stop) && popup().form.goBack(stop)),
    getQuickSaveOrg: () => ask('getOrganisation'),
  })
}
