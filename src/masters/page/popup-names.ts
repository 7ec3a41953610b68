// What the forms for products do, under the names by which add-ons of other makers call it.
import { ask } from '../../toolkit/page/ask.ts'
import { usable } from '../../toolkit/page/controls.ts'
import { formStops } from '../../toolkit/page/focus-flow.ts'
import { publish } from '../../toolkit/page/publish.ts'
import type { productPopup } from './product-popup.ts'

/** Returns the functions by which add-ons go through the boxes of a product form. `form` returns its element. */
export const boxNames = (form: () => HTMLElement) => ({
  getQuickFormNavigableElements: () => [...form().querySelectorAll<HTMLElement>(formStops)].filter(usable),
  focusQuickNavEl(stop: HTMLElement) {
    stop.focus()
    if (stop instanceof HTMLInputElement) stop.select()
  },
})

/** Lets add-ons use the pop-up. `popup` returns it, and builds it when it is first needed. */
export const publishPopup = (popup: () => ReturnType<typeof productPopup>) =>
  publish({
    loadQuickProductMasters: () => popup().form.begin(),
    calcQuickMrpPreviews: () => popup().form.showPrices(),
    calcQuickDiscFromPrice: (_discountId: string, priceId: string) => popup().form.followPriceIn(priceId),
    updateQuickAutoProdName: () => popup().form.composeName(),
    toggleQuickLooseSale: (byUser?: boolean) => popup().form.looseToggled(byUser),
    applyQuickUomLock: () => popup().form.lockLooseUnit(),
    enterQuickBatchMode: (id: number) => popup().toBatch(id),
    enterQuickBatchModeKeepForm: (id: number) => popup().toBatch(id, true),
    resetQuickBatchMode: () => popup().endBatch(),
    afterQuickCreateKeepForm: () => popup().endBatch(true),
    ...boxNames(() => popup().element),
    moveQuickFormPrev: (stop: HTMLElement) => popup().form.goBack(stop),
    getQuickSaveOrg: () => ask('getOrganisation'),
  })
