// Offers values that the company's products already have, in the brand, category, model and variant boxes of a product form.
import type { Markup } from '../rules/html.ts'
import { html } from '../rules/html.ts'
import { type Described, identity, usedValues } from '../rules/used-values.ts'
import { enterValue } from './dom.ts'
import { publish } from './publish.ts'
import { suggest } from './suggest.ts'

/** The ids of these boxes in the order of `identity`: in the product master, and in the quick-add pop-up. */
const forms = [
  ['brand_name', 'prod_category', 'model_name', 'variant'],
  ['q_brand_name', 'q_prod_category', 'q_model_name', 'q_variant'],
]
const boxOf = (id: string) => document.getElementById(id) as HTMLInputElement | null

let products: readonly Described[] = []
let length = 0
/** The values of each box, and what the boxes above it held when they were looked up. */
const kept = new Map<string, { above: string; values: string[] }>()

/**
 * Returns the values that products already have for a box, such as brands. `id`: the id of the box. Only products that match the boxes above it count, or all
 * products if that leaves no value. Empty for boxes of other fields.
 */
export function getFieldSuggestions(id: string): string[] {
  const form = forms.find(ids => ids.includes(id))
  if (!form) return []
  const level = form.indexOf(id)
  const filled = Object.fromEntries(form.slice(0, level).map((other, i) => [identity[i], boxOf(other)?.value]))
  const above = JSON.stringify(filled)
  if (kept.get(id)?.above !== above) kept.set(id, { above, values: usedValues(products, identity[level]!, filled) })
  return kept.get(id)!.values
}

/** True for boxes with a list of their own. */
const hasOwnList = (box: HTMLInputElement) => box.dataset.acCustom === '1'

/** Goes on to the next box when a value was taken from the list instead of typed. The form knows which box that is. */
function moveOn(event: Event) {
  const box = event.target as HTMLInputElement
  const typed = ![undefined, '', 'insertReplacementText'].includes((event as InputEvent).inputType)
  if (typed || '__filled' in event || !getFieldSuggestions(box.id).includes(box.value)) return
  const { moveNext, moveQuickFormNext } = window as { moveNext?: (box: Element) => void; moveQuickFormNext?: (box: Element) => void }
  queueMicrotask(() => (moveNext ?? moveQuickFormNext)?.(box)) // before another key can come
}

/** A row of the list: a value, or one of the records that have it. */
export interface Remembered {
  value: string
  key?: number
  line?: () => Markup
  /** What happens when the row is taken, instead of going on to the next box. */
  take?: () => unknown
}
export interface Offer {
  rows: Remembered[]
  head?: Markup
  /** Resolves when there is more to offer: then the box asks again. */
  more?: Promise<unknown>
}
const offers = new Map<string, (values: string[]) => Offer>()
/** Sets what the list under the box with this id offers, instead of plain values: `offer` gets the values that fit the typed text, and returns the rows. */
export const offerFor = (id: string, offer: (values: string[]) => Offer) => void offers.set(id, offer)

const served = new WeakSet<HTMLInputElement>()

function serve(box: HTMLInputElement) {
  served.add(box)
  let offer: Offer = { rows: [] }
  function look() {
    const values = getFieldSuggestions(box.id).filter(value => value.toLowerCase().includes(box.value.trim().toLowerCase()))
    const now: Offer = offers.get(box.id)?.(values) ?? { rows: values.map(value => ({ value })) }
    offer = now
    void now.more?.then(() => offer === now && list.refresh())
    return now.rows
  }
  const list = suggest<Remembered>(box, {
    id: `__ac_${box.id}`,
    rows: () => (hasOwnList(box) ? [] : look()), // a text that was there before also counts
    text: ({ value }) => value,
    key: ({ key, value }) => key ?? value,
    line: ({ line, value }) => line?.() ?? html`${value}`,
    head: () => offer.head,
    note: () => offer.more && 'Loading batches…',
    pick({ value, take }) {
      if (take) return take()
      enterValue(box, value)
      list.close()
    },
    follows: true,
    wrap: true,
    free: true,
  })
  box.addEventListener('click', list.toggle)
  box.addEventListener('input', moveOn)
}

/**
 * Makes the boxes for brand, category, model and variant offer the values of these products. Call it again after each change of the products, with a new array.
 */
export function refreshFieldAutocomplete(list: unknown) {
  if (!Array.isArray(list)) return
  if (list !== products || list.length !== length) kept.clear()
  products = list
  length = list.length
  for (const box of forms.flat().map(boxOf)) if (box && !served.has(box)) serve(box)
}

/** Makes the functions for remembered values global on the page, for add-ons. Boxes offer nothing before `refreshFieldAutocomplete` is called. */
export const installRememberedValues = () => publish({ refreshFieldAutocomplete, getFieldSuggestions })
