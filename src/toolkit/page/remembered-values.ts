// The brand, category, model and variant boxes of a product form offer what the company's products already have there.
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
  if (typed || !getFieldSuggestions(box.id).includes(box.value)) return
  const { moveNext, moveQuickFormNext } = window as { moveNext?: (box: Element) => void; moveQuickFormNext?: (box: Element) => void }
  setTimeout(() => (moveNext ?? moveQuickFormNext)?.(box))
}

const served = new WeakSet<HTMLInputElement>()

function serve(box: HTMLInputElement) {
  served.add(box)
  const list = suggest(box, {
    id: `__ac_${box.id}`,
    rows: typed => (hasOwnList(box) ? [] : getFieldSuggestions(box.id).filter(value => value.toLowerCase().includes(typed.trim().toLowerCase()))),
    text: value => value,
    pick(value) {
      write(box, value)
      list.close()
    },
    free: true,
  })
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
