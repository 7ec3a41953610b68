// The offer of batches that a new product can start from, and the steps of product forms, under the names by which add-ons of other makers call them.
import { usable } from '../../toolkit/page/controls.ts'
import { stepPanels } from '../../toolkit/page/form-steps.ts'
import { publish } from '../../toolkit/page/publish.ts'
import type { Batch, Product } from '../operations.ts'
import { findByName } from '../rules/product.ts'
import { askAddAsBatch } from './add-as-batch.ts'
import { clearBatchCache, offerBatches } from './batch-offer.ts'
import { tidyForm } from './tidy-form.ts'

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
  /** Fills the form from a similar product's batch. `isFree`: the selling price becomes 0. Only Nivra's own forms can do it. */
  startFrom?: (batch: Batch, product: Product, isFree?: boolean) => void
}
const quickForm = 'quickProductForm'
const forms = new Map<string, OpenForm>()
/** Lets add-ons use a product form that was put on the page. `id`: the id of its form element. */
export const showToAddOns = (id: string, form: OpenForm) => void forms.set(id, form)

/** True for the id of one of Nivra's own product forms. */
const isOwn = (id: string) => forms.get(id)?.startFrom !== undefined

const ProductBatchAssist = {
  findByName: (name: string, lists?: readonly (readonly Product[])[] | null) =>
    findByName(
      name,
      (lists ?? []).flatMap(list => (Array.isArray(list) ? list : [])),
    ),
  askAddAsBatch: (name: string, options?: { existingLabel?: string } | null) => askAddAsBatch(name, options?.existingLabel),
  attachPicker(picker?: Picker) {
    if (!picker?.ids) return
    const { ids, getProducts, isActive = () => true, onUse } = picker
    const idOf = { brand_name: ids.brand, category: ids.category, model_name: ids.model, variant: ids.variant }
    offerBatches({ box: name => document.getElementById(idOf[name]) as HTMLInputElement | null, products: getProducts, isNew: isActive, take: onUse })
  },
  clearBatchCache: (product?: number | string | null) => clearBatchCache(product ? Number(product) : undefined),
  fillQuickFormFromBatch: (batch: Batch, product: Product, options?: { zeroPrice?: boolean } | null) =>
    forms.get(quickForm)?.startFrom?.(batch, product, options?.zeroPrice),
}

const panels = (id: string) => [...document.querySelectorAll(`#${id} .q-step-panel`)]
/** Returns the place of the open step; -1 for a form without steps. */
const openStep = (id: string) => panels(id).findIndex(panel => !panel.matches('.q-step-hide'))
function goTo(id: string, step: number) {
  const heads = document.querySelectorAll<HTMLElement>(`#${id} .q-stepper-step`)
  heads[Math.max(0, Math.min(step, heads.length - 1))]?.click()
}

const stepped = new WeakSet<Element>()
/** Makes the steps of a form that an add-on has put on the page work. Nivra's own forms do so already. */
function initQuickModalStepper(id = quickForm) {
  const form = document.getElementById(id)
  if (!form || isOwn(id) || stepped.has(form) || panels(id).length === 0) return
  stepped.add(form)
  const steps = stepPanels(form)
  function show(step: number) {
    steps.show(step)
    const isLast = steps.now === steps.panels.length - 1
    const hidden = { back: steps.now === 0, next: isLast, 'final-actions': !isLast }
    for (const [part, isHidden] of Object.entries(hidden))
      for (const element of form!.querySelectorAll(`[data-step-${part}]`)) element.classList.toggle('q-step-hide', isHidden)
  }
  form.addEventListener('click', ({ target }) => {
    const pressed = (target as Element).closest('.q-stepper-step, [data-step-back], [data-step-next]')
    if (!pressed) return
    const head = steps.heads.indexOf(pressed as HTMLElement)
    show(head >= 0 ? head : steps.now + (pressed.matches('[data-step-next]') ? 1 : -1))
    ;[...steps.panels[steps.now]!.querySelectorAll<HTMLElement>('input, select, textarea')].find(usable)?.focus()
  })
  // Enter in a box leads on, but doesn't save: boxes of other steps may still be empty.
  addEventListener('keydown', event => {
    const at = event.target as Element
    if (event.key === 'Enter' && form.contains(at) && at.matches('input, select')) event.preventDefault()
  })
  forms.set(id, { showFirst: () => show(0) })
  show(0)
}

publish({
  ProductBatchAssist,
  initQuickModalStepper,
  initProductFormModern(root: HTMLElement | string = quickForm) {
    const form = typeof root === 'string' ? document.getElementById(root) : root
    if (form && !isOwn(form.getAttribute('id') ?? '')) tidyForm(form) // Nivra's own are tidy
  },
  qModalStepperNext: (id = quickForm) => goTo(id, openStep(id) + 1),
  qModalStepperBack: (id = quickForm) => goTo(id, openStep(id) - 1),
  qModalStepperIsFirstStep: (id = quickForm) => openStep(id) <= 0,
  qModalStepperIsLastStep: (id = quickForm) => openStep(id) === panels(id).length - 1,
  qModalStepperReset: (id = quickForm) => forms.get(id)?.showFirst(),
})
