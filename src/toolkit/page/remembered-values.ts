// The brand, category, model and variant boxes of a product form offer what the company's products already have there.
import type { Markup } from '../rules/html.ts'
import { html } from '../rules/html.ts'
import { type Described, identity, usedValues } from '../rules/used-values.ts'
import { write } from './dom.ts'
import { publish } from './publish.ts'
import { suggest } from './suggest.ts'

/** The boxes for `identity`, in the product master and in the quick-add pop-up. */
const forms = [
  ['brand_name', 'prod_category', 'model_name', 'variant'],
  ['q_brand_name', 'q_prod_category', 'q_model_name', 'q_variant'],
]
const boxOf = (id: string) => document.getElementById(id) as HTMLInputElement | null

let products: readonly Described[] = []
let length = 0
/** For each box its values, and what was filled in above it when they were looked up. */
const kept = new Map<string, { above: string; values: string[] }>()

export function getFieldSuggestions(id: string): string[] {
  const form = forms.find(ids => ids.includes(id))
  if (!form) return []
  const level = form.indexOf(id)
  const filled = Object.fromEntries(form.slice(0, level).map((other, i) => [identity[i], boxOf(other)?.value]))
  const above = JSON.stringify(filled)
  if (kept.get(id)?.above !== above) kept.set(id, { above, values: usedValues(products, identity[level]!, filled) })
  return kept.get(id)!.values
}

/** Whoever draws a list of their own for a box marks it so. */
const hasOwnList = (box: HTMLInputElement) => box.dataset.acCustom === '1'

/** A value that was taken, not typed, ends the box. The form knows what comes next. */
function moveOn(event: Event) {
  const box = event.target as HTMLInputElement
  const typed = ![undefined, '', 'insertReplacementText'].includes((event as InputEvent).inputType)
  if (typed || '__filled' in event || !getFieldSuggestions(box.id).includes(box.value)) return
  const { moveNext, moveQuickFormNext } = window as { moveNext?: (box: Element) => void; moveQuickFormNext?: (box: Element) => void }
  queueMicrotask(() => (moveNext ?? moveQuickFormNext)?.(box)) // before another key can come
}

/** A value, or one of the things that have it. */
export interface Remembered {
  value: string
  key?: number
  line?: () => Markup
  /** What follows when the row is taken, instead of going on to the next box. */
  take?: () => unknown
}
export interface Offer {
  rows: Remembered[]
  head?: Markup
  /** When it ends, there is more to offer. */
  more?: Promise<unknown>
}
const offers = new Map<string, (values: string[]) => Offer>()
/** Lets a form say what a box offers for the values that fit. */
export const offerFor = (id: string, offer: (values: string[]) => Offer) => void offers.set(id, offer)

const served = new WeakSet<HTMLInputElement>()

function serve(box: HTMLInputElement) {
  served.add(box)
  let offer: Offer = { rows: [] }
  function look(typed: string) {
    const values = getFieldSuggestions(box.id).filter(value => value.toLowerCase().includes(typed.trim().toLowerCase()))
    const now: Offer = offers.get(box.id)?.(values) ?? { rows: values.map(value => ({ value })) }
    offer = now
    void now.more?.then(() => offer === now && list.refresh())
    return now.rows
  }
  const list = suggest<Remembered>(box, {
    id: `__ac_${box.id}`,
    rows: typed => (hasOwnList(box) ? [] : look(typed)),
    text: ({ value }) => value,
    key: ({ key, value }) => key ?? value,
    line: ({ line, value }) => line?.() ?? html`${value}`,
    head: () => offer.head,
    note: () => offer.more && 'Loading batches…',
    pick({ value, take }) {
      if (take) return take()
      write(box, value)
      list.close()
    },
    wrap: true,
    free: true,
  })
  if (offers.has(box.id)) box.addEventListener('click', list.toggle)
  box.addEventListener('input', moveOn)
}

/** Takes the products as they are now. A list that was given before and has not grown is not looked through again. */
export function refreshFieldAutocomplete(list: unknown) {
  if (!Array.isArray(list)) return
  if (list !== products || list.length !== length) kept.clear()
  products = list
  length = list.length
  for (const box of forms.flat().map(boxOf)) if (box && !served.has(box)) serve(box)
}

export const installRememberedValues = () => publish({ refreshFieldAutocomplete, getFieldSuggestions })
