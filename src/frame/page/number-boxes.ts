// Number boxes that are quick to type into: a lone 0 makes room for what is typed, and an emptied money box reads 0 again.
import { addKeys } from '../../toolkit/page/keys.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { isZero, namesMoney } from '../rules/money-box.ts'

const isOpen = (target: EventTarget | null): target is HTMLInputElement => target instanceof HTMLInputElement && !target.readOnly && !target.disabled

/** The box that was emptied as it took the cursor, and its zero. */
let emptied: { box: HTMLInputElement; zero: string } | undefined

function giveBack() {
  if (emptied?.box.value === '') emptied.box.value = emptied.zero
  emptied = undefined
}

const holdsZero = (box: HTMLInputElement) =>
  /^(|text|number|tel|decimal)$/i.test(box.getAttribute('type') ?? '') && !('keepZero' in box.dataset) && isZero(box.value)

function entered({ target }: Event) {
  if (emptied?.box !== target) giveBack()
  if (!isOpen(target) || !holdsZero(target)) return
  emptied = { box: target, zero: target.value }
  target.value = ''
}

const modifiers = ['Control', 'Alt', 'Meta', 'AltGraph']
const editing = ['Backspace', 'Delete', 'Shift', 'CapsLock', 'ArrowLeft', 'ArrowRight', 'Home', 'End']

function isTyping({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) {
  if (modifiers.includes(key)) return true
  if (altKey) return false
  return ctrlKey || metaKey ? 'vxzyac'.includes(key.toLowerCase()) : key.length === 1 || editing.includes(key)
}

const isMoney = (box: HTMLInputElement) =>
  (box.type === 'number' || 'inrNum' in box.dataset || 'inrAmt' in box.dataset) &&
  !('allowBlank' in box.dataset) &&
  namesMoney([box.id, box.name, box.className, box.dataset.field, box.placeholder, box.title, box.ariaLabel].join(' '))

/** The box that the user last typed into and hasn't left since. */
let edited: EventTarget | null = null

function fillBlank(target: EventTarget | null) {
  if (!isOpen(target) || !isMoney(target) || target.value.trim() !== '') return false
  target.value = '0'
  setTimeout(() => target.dispatchEvent(new Event('input', { bubbles: true })))
  return true
}

function typed({ target, isTrusted }: Event) {
  if (emptied?.box === target) emptied = undefined
  if (isTrusted) edited = target
}

function changed({ target, isTrusted }: Event) {
  if (isTrusted && fillBlank(target) && edited === target) edited = null
}

function left({ target }: Event) {
  if (emptied?.box === target) giveBack()
  if (edited !== target) return
  edited = null
  if (fillBlank(target)) target!.dispatchEvent(new Event('change', { bubbles: true }))
}

let warned = Number.NEGATIVE_INFINITY

/** Tells that a discount was held at the price; typing on doesn't repeat it. */
export function warnCap(message = '') {
  if (performance.now() - warned < 1500) return
  warned = performance.now()
  ui.toast(message || 'Discount / concession cannot be more than the price', 'warning')
}

/** The box that the mouse is bringing the cursor to. */
let pressed: EventTarget | null = null

function press({ target }: Event) {
  pressed = target === document.activeElement ? null : target
}

/** A first press selects the figure, so that "5" typed into "12" makes 5, and not 512. */
function released({ target }: Event) {
  if (pressed !== target || !isOpen(target) || !target.matches('[inputmode=decimal], [data-inr-num]')) return
  if (target.selectionStart === target.selectionEnd) target.select()
}

export function installNumberBoxes() {
  const listeners = { focus: entered, blur: left, input: typed, change: changed, mousedown: press, click: released }
  for (const [name, told] of Object.entries(listeners)) document.addEventListener(name, told, true)
  addKeys([
    {
      key: '*',
      layer: 'first',
      act(event: KeyboardEvent) {
        if (emptied?.box === event.target && !isTyping(event)) giveBack()
        return false
      },
    },
  ])
  publish({ NivraWarnCap: warnCap })
}
