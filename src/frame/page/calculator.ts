import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { afterKey, empty, shown } from '../rules/calculator.ts'
import { toolPopup } from './tool-popup.ts'

const order = ['clear', 'backspace', 'percent', '/', ...'789*456-123+0.=']
const faces: Record<string, string> = { clear: 'C', backspace: '⌫', percent: '%', '/': '÷', '*': '×', '-': '−' }

let sum = empty
function use(key: string) {
  sum = afterKey(sum, key)
  const display = the('#calcDisplay')
  const text = shown(sum)
  display.textContent = text
  // A result is never cut: without its first digits it would be another number. Of a long sum the end is enough.
  display.style.fontSize = `${Math.min(26, Math.max(350 / text.length, sum.isResult ? 0 : 16))}px`
}

const typed = { ...Object.fromEntries([...'0123456789+-*/.='].map(key => [key, key])), Enter: '=', Backspace: 'backspace', '%': 'percent' }

const { popup, open, close } = toolPopup({
  id: 'calculatorModal',
  name: 'calculator',
  title: 'Calculator',
  list: html`<output id="calcDisplay" data-no-comma></output><div class="calc-keys">${order.map(key => html`<button type="button" data-calc="${key}">${faces[key] ?? key}</button>`)}</div>`,
  keys: {
    ...Object.fromEntries(Object.entries(typed).map(([key, pressed]) => [key, () => use(pressed)])),
    Escape: () => (shown(sum) === '0' ? close() : use('clear')),
  },
})
popup.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest<HTMLElement>('[data-calc]')
  if (button) use(button.dataset.calc!)
})

/** Opens the calculator with an empty display. Resolves when it has closed. */
export function openCalculator() {
  use('clear')
  return open()
}
