// Amount boxes show Indian grouping ("1,20,000"), while page code, forms and requests get the plain number. A number box can't hold a comma, so it becomes a
// text box that still looks, steps and answers like a number box. `data-inr-num` marks such boxes, `data-inr-amt` text boxes that hold amounts, and
// `data-inr-skip` those that stay as they are. A page writes `data-inr-amt` itself for a text box that takes nothing but an amount: letters and further points
// vanish there. With `data-inr-amt="rupees"` it also takes no minus, no third decimal and no zeros in front. A box with `min="0"` takes no minus.
import { decimalBoxes } from '../rules/field-names.ts'
import { grouped, plainNumber } from '../rules/inr.ts'
import { bareAmount, bareRupees, isPlainAmount, withoutCommas } from '../rules/read-amount.ts'
import { screenAt } from '../rules/screens.ts'
import { boxText, caretIn, hasSelection, placeAfter, putCaret, retype, setBoxText, typeInto } from './retype.ts'
import { watch, watchAttribute } from './watch.ts'

const groupsItself = '#modal_cash, #modal_bank, #fs_amount, #item_amount, #withdraw_amt, #interest_amt, .currency-input, [oninput*="ormat"], [oninput*="ocale"]'
const describing = ['id', 'name', 'class', 'data-field', 'placeholder', 'title', 'aria-label']
const anyOf = (words: string) => new RegExp(words.trim().replace(/\s+/g, '|'), 'i')
const otherThings = anyOf(String.raw`
  search phone mobile \bmob contact pin_?code zip year hsn \bsac\b barcode code acc_?no account_?n ifsc otp imei serial invoice bill_?no
  _no\b \bno\b number aadha gstin gst_?no pan_?no email name date time remark note address narration \bref`)
const amounts = anyOf(`
  amount amt cash bank credit debit price mrp rate paid pay disc fee salary balance charge total advance receiv expense income opening cost
  qty quantity value`)

const managed = new WeakSet<EventTarget>()
/**
 * Text boxes that the page itself has marked as amounts. Any other has `data-inr-amt="found"`: it becomes an ordinary one as soon as it holds something else,
 * and so does its copy.
 */
const onlyAmounts = new WeakSet<EventTarget>()
const isAmountBox = (target: EventTarget | null): target is HTMLInputElement => target !== null && managed.has(target)
const wasNumber = (box: HTMLInputElement) => box.hasAttribute('data-inr-num')

/** The properties that page code gets on an amount box. `super` is the browser's own box. */
class AmountBox extends HTMLInputElement {
  override get value(): string {
    const text = boxText(this)
    if (wasNumber(this) && !/\d/.test(text)) return '' // a number box too has no value yet while "-" is typed
    return wasNumber(this) || isPlainAmount(text) ? bareAmount(text) : text
  }
  override set value(value: unknown) {
    const text = String(value ?? '')
    setBoxText(this, wasNumber(this) || isPlainAmount(text) ? grouped(bareAmount(text)) : text)
  }
  override get valueAsNumber(): number {
    return Number.parseFloat(this.value)
  }
  override set valueAsNumber(value: number) {
    this.value = Number.isFinite(value) ? plainNumber(value) : ''
  }
  override get type(): string {
    return wasNumber(this) ? 'number' : super.type
  }
  override set type(type: string) {
    if (/^(number|text)$/i.test(type)) return
    handBack(this)
    this.type = type
  }
  override get selectionStart(): number | null {
    return wasNumber(this) ? null : withoutCommas(boxText(this).slice(0, super.selectionStart ?? 0)).length
  }
  override set selectionStart(place: number) {
    if (!wasNumber(this)) super.selectionStart = placeAfter(place, boxText(this))
  }
  override get selectionEnd(): number | null {
    return wasNumber(this) ? null : withoutCommas(boxText(this).slice(0, super.selectionEnd ?? 0)).length
  }
  override set selectionEnd(place: number) {
    if (!wasNumber(this)) super.selectionEnd = placeAfter(place, boxText(this))
  }
  override setSelectionRange(from: number, to: number, direction?: 'forward' | 'backward' | 'none') {
    super.setSelectionRange(placeAfter(from, boxText(this)), placeAfter(to, boxText(this)), direction)
  }
  override cloneNode(deep?: boolean) {
    const copy = super.cloneNode(deep) as HTMLInputElement
    takeOver(copy)
    return copy
  }
}
const { constructor: _, ...face } = Object.getOwnPropertyDescriptors(AmountBox.prototype)

function holdsAmount(box: HTMLInputElement) {
  if (managed.has(box) || box.hasAttribute('data-inr-skip')) return false
  const type = (box.getAttribute('type') || 'text').toLowerCase()
  if (box.matches('[data-inr-num], [data-inr-amt]')) return type === 'text' // copied from an amount box
  if (type !== 'number' && type !== 'text') return false
  if (box.value.includes(',') || box.matches(groupsItself) || box.closest('[data-no-comma], .no-comma')) return false
  const words = describing.map(name => box.getAttribute(name) ?? '').join(' ')
  const isAmount = box.matches(decimalBoxes) || amounts.test(words)
  return !otherThings.test(words) && (type === 'number' || (isAmount && isPlainAmount(box.value)))
}

const keyboardAdded = new WeakSet<HTMLInputElement>()

function takeOver(box: HTMLInputElement) {
  if (!holdsAmount(box)) return
  if (box.type === 'number') {
    box.setAttribute('data-inr-num', '')
    box.setAttribute('type', 'text')
    const mode = box.hasAttribute('data-own-inputmode') ? 'data-own-inputmode' : 'inputmode' // after a touch the box may have the cursor already
    if (!box.getAttribute(mode)) {
      box.setAttribute(mode, 'decimal')
      keyboardAdded.add(box)
    }
  } else if (!wasNumber(box) && !box.hasAttribute('data-inr-amt')) box.setAttribute('data-inr-amt', 'found')
  else if (box.dataset.inrAmt !== 'found') onlyAmounts.add(box)
  managed.add(box)
  Object.defineProperties(box, face)
  showAgain(box)
}

const showAgain = (box: HTMLInputElement) => void (box.value = boxText(box))

/** Makes the box an ordinary one again, for good. */
function handBack(box: HTMLInputElement) {
  managed.delete(box)
  for (const name in face) delete (box as unknown as Record<string, unknown>)[name]
  const text = boxText(box)
  box.setAttribute('data-inr-skip', '')
  box.removeAttribute('data-inr-amt')
  if (wasNumber(box)) {
    box.removeAttribute('data-inr-num')
    if (keyboardAdded.has(box)) box.removeAttribute('inputmode')
    box.setAttribute('type', 'number')
  }
  if (text.includes(',')) box.value = withoutCommas(text)
}

/** The user's edit, while its text is being put right. The input event of that is for the page's handlers only, and tells them the kind of this edit. */
let edit: InputEvent | undefined
function typed(event: Event) {
  const box = event.target
  if (edit?.target === box) return void Object.defineProperty(event, 'inputType', { value: edit?.inputType ?? 'insertText' })
  if (!isAmountBox(box) || (event as InputEvent).isComposing) return
  const allowed = (text: string) => (box.min === '0' ? text.replaceAll('-', '') : text)
  const text = allowed(boxText(box))
  const before = allowed(boxText(box).slice(0, caretIn(box)))
  const bare: (text: string, before?: string) => string = box.dataset.inrAmt === 'rupees' ? bareRupees : bareAmount
  if (wasNumber(box) || onlyAmounts.has(box) || isPlainAmount(text)) {
    edit = event as InputEvent
    retype(event, grouped(bare(text, before)), bare(before).length)
    edit = undefined
    return
  }
  handBack(box)
  putCaret(box, withoutCommas(before).length)
}

/** Removes the zeros before an amount when its box is left: whoever types 500 behind a 0 sees 500, and not "0,500". */
function dropZeros({ target: box }: Event) {
  if (isAmountBox(box) && (wasNumber(box) || onlyAmounts.has(box)) && /^-?0\d/.test(box.value)) box.value = box.value.replace(/^(-?)0+(?=\d)/, '$1')
}

/** Lets Backspace behind a comma, and Delete in front of one, delete the digit beyond it, except on pages that stop at commas. */
function stepOverComma({ target: box, inputType }: InputEvent) {
  if (!isAmountBox(box) || hasSelection(box) || screenAt(document.body.dataset.screen ?? '')?.stopsAtCommas) return
  const caret = caretIn(box)
  if (inputType === 'deleteContentBackward' && boxText(box)[caret - 1] === ',') putCaret(box, caret - 1)
  if (inputType === 'deleteContentForward' && boxText(box)[caret] === ',') putCaret(box, caret + 1)
}

/** Lets ↑ and ↓ count up and down, as in a number box, when nobody else has used the key. */
function count(event: KeyboardEvent) {
  const { target: box, key, defaultPrevented, altKey, ctrlKey, metaKey } = event
  const way = { ArrowUp: 1, ArrowDown: -1 }[key]
  if (!way || defaultPrevented || altKey || ctrlKey || metaKey || !isAmountBox(box) || !wasNumber(box) || box.readOnly || box.disabled) return
  event.preventDefault()
  const step = Number(box.step) > 0 ? Number(box.step) : 1
  const [min, max] = [box.min, box.max].map(Number.parseFloat) as [number, number]
  let amount = (box.valueAsNumber || 0) + way * step
  if (amount < min) amount = min
  if (amount > max) amount = max
  const text = Number.isInteger(step) ? plainNumber(Number(amount.toFixed(6))) : amount.toFixed(box.step.split('.')[1]?.length)
  typeInto(box, grouped(text))
  box.dispatchEvent(new Event('change', { bubbles: true }))
}

const boxesOf = (form: HTMLFormElement) => [...form.elements].filter(isAmountBox)

/** Puts the plain numbers into what a form sends, instead of the grouped texts. */
function sendBare({ target, formData }: FormDataEvent) {
  const form = target as HTMLFormElement
  const names = new Set(boxesOf(form).map(box => box.name))
  names.delete('')
  for (const name of names) {
    const fields = [...form.elements].filter(field => (field as HTMLInputElement).name === name && !field.matches(':disabled')) as HTMLInputElement[]
    for (const [i, { value }] of fields.entries()) i === 0 ? formData.set(name, value) : formData.append(name, value)
  }
}

/** Makes the page's boxes for numbers and amounts show commas, also those that appear later. Their `value` is still the plain number. */
export function installAmountBoxes() {
  document.addEventListener('input', typed, true)
  document.addEventListener('focusout', dropZeros)
  document.addEventListener('compositionend', typed, true) // input methods: nothing is put right while they compose
  document.addEventListener('beforeinput', stepOverComma, true)
  document.addEventListener('formdata', sendBare, true)
  document.addEventListener('reset', ({ target }) => setTimeout(() => boxesOf(target as HTMLFormElement).forEach(showAgain)), true)
  window.addEventListener('keydown', count) // not in the key table: handlers on the box and around it go first
  watch('input', boxes => (boxes as HTMLInputElement[]).forEach(takeOver))
  watchAttribute('type', elements => elements.filter(element => element instanceof HTMLInputElement).forEach(takeOver))
}
