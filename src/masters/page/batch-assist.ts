// The offer of batches that a new product can start from, and the steps of product forms, under the names by which add-ons of other makers call them.
import { publish } from '../../toolkit/page/publish.ts'
import type { Batch, Product } from '../operations.ts'
import { findByName } from '../rules/product.ts'
import { askAddAsBatch } from './add-as-batch.ts'
import { clearBatchCache, offerBatches } from './batch-offer.ts'

interface Picker {
  /** The ids of the four boxes. */
  ids: Record<'brand' | 'category' | 'model' | 'variant', string>
  getProducts: () => readonly Product[]
  /** True while batches are offered; without it always. */
  isActive?: () => boolean
  onUse: (batch: Batch, product: Product) => unknown
}

/** What add-ons can do with a product form. */
interface OpenForm {
  showFirst: () => void
  /** Fills the form from a similar product's batch. `isFree`: the selling price becomes 0. */
  startFrom: (batch: Batch, product: Product, isFree?: boolean) => void
}
const quickForm = 'quickProductForm'
const forms = new Map<string, OpenForm>()
/** Lets add-ons use a product form that was put on the page. `id`: the id of its form element. */
export const showToAddOns = (id: string, form: OpenForm) => void forms.set(id, form)

const ProductBatchAssist = {
  findByName: (name: string, lists: readonly (readonly Product[])[]) =>
    findByName(
      name,
      lists.flatMap(list => (Array.isArray(list) ? list : [])),
    ),
  askAddAsBatch: (name: string, { existingLabel }: { existingLabel?: string } = {}) => askAddAsBatch(name, existingLabel),
  attachPicker(picker?: Picker) {
    if (!picker?.ids) return
    const { ids, getProducts, isActive = () => true, onUse } = picker
    const idOf = { brand_name: ids.brand, category: ids.category, model_name: ids.model, variant: ids.variant }
    offerBatches({ box: name => document.getElementById(idOf[name]) as HTMLInputElement | null, products: getProducts, isNew: isActive, take: onUse })
  },
  clearBatchCache: (product?: number | string | null) => clearBatchCache(product ? Number(product) : undefined),
  fillQuickFormFromBatch: (batch: Batch, product: Product, { zeroPrice = false } = {}) => forms.get(quickForm)?.startFrom(batch, product, zeroPrice),
}

const panels = (id: string) => [...document.querySelectorAll(`#${id} .q-step-panel`)]
/** Returns the place of the open step; -1 for a form without steps. */
const openStep = (id: string) => panels(id).findIndex(panel => !panel.matches('.q-step-hide'))
function goTo(id: string, step: number) {
  const heads = document.querySelectorAll<HTMLElement>(`#${id} .q-stepper-step`)
  heads[Math.max(0, Math.min(step, heads.length - 1))]?.click()
}

publish({
  ProductBatchAssist,
  qModalStepperNext: (id = quickForm) => goTo(id, openStep(id) + 1),
  qModalStepperBack: (id = quickForm) => goTo(id, openStep(id) - 1),
  qModalStepperIsFirstStep: (id = quickForm) => openStep(id) <= 0,
  qModalStepperIsLastStep: (id = quickForm) => openStep(id) === panels(id).length - 1,
  qModalStepperReset: (id = quickForm) => forms.get(id)?.showFirst(),
})
