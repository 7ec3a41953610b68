// Currency boxes, whose value is the grouped text itself ("1,20,000"): a screen fills them with `formatIndianCurrencyStr` and reads them with `parseCurrency`.
import { grouped } from '../rules/inr.ts'
import { bareAmount, parseCurrency } from '../rules/read-amount.ts'
import { publish } from './publish.ts'
import { caretIn, retype } from './retype.ts'

function group(event: Event) {
  const box = event.target as HTMLInputElement
  retype(event, grouped(bareAmount(box.value)), bareAmount(box.value.slice(0, caretIn(box))).length)
}

/** Shows the amounts in these boxes with commas ("1,20,000"), now and as somebody types. Call it again for boxes that are added later. */
export function attachCurrencyFormatter(selector = '.currency-input') {
  for (const box of document.querySelectorAll<HTMLInputElement>(selector)) {
    if (box.type === 'number') {
      box.type = 'text'
      box.inputMode = 'decimal'
    }
    if (box.value) box.value = grouped(box.value)
    box.addEventListener('input', group)
  }
}

/** Makes the functions for currency boxes global on the page, for add-ons. It changes no box. */
export const installCurrencyBoxes = () => publish({ formatIndianCurrencyStr: grouped, parseCurrency, attachCurrencyFormatter })
