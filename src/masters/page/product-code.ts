// The box for a batch's short code, by which the product is found as by a barcode. A code is proposed from the product's name, until the user types one. The
// box is hidden when the server doesn't keep such codes.
import { ask, must, type Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import type { RecordForm } from '../../toolkit/page/record-form.ts'
import { html } from '../../toolkit/rules/html.ts'
import './product-code.css'

export interface Coded {
  prod_code?: string
}

/** The field for the code, which all forms of products and services share. */
export const codeField = {
  name: 'prod_code',
  label: 'Product Code',
  hint: 'e.g. AI01',
  longest: 100,
  help: 'Type this code in Sales / Purchase / Returns / Stock to find the product, like a barcode',
} as const

/** So many milliseconds after the last key a code is proposed for the name, or the typed code is checked. */
const nameRests = 350
const codeRests = 500

let kept: Promise<boolean> | undefined
/** Returns whether the server keeps such codes. It is asked once, and again only after it has given no answer. */
const areKept = () =>
  (kept ??= must('suggestProdCode', { prod_name: '' }).then(
    ({ enabled }) => enabled,
    ({ isUnknown, saysNo }: Unanswered) => {
      if (!isUnknown && !saysNo) kept = undefined
      return false
    },
  ))

/**
 * Proposes a code in a form's box `prod_code`, made from the product's `name`. Warns when a typed code is taken. Call `begin` when the box is on the page, and
 * `nameChanged` after each change of the name. Save what `toSave` returns.
 */
export function productCode(form: Pick<RecordForm<Coded>, 'box' | 'showField'>, name: () => string) {
  const box = () => form.box('prod_code') as HTMLInputElement
  const hint = () => document.getElementById(`${box().id}_hint`)!
  let isOn = false
  /** True while a new code is proposed when the name changes. */
  let follows = true
  let touched = false
  let batch = 0
  /** Counts the changes: an answer is dropped when something has changed since the question. */
  let turn = 0
  let waiting: ReturnType<typeof setTimeout>

  function say(text = '', isBad = false) {
    hint().textContent = text
    hint().classList.toggle('bad', isBad)
  }

  async function suggest() {
    const asked = ++turn
    const { prod_code } = name().trim() ? await ask('suggestProdCode', { prod_name: name().trim() }) : { prod_code: '' }
    if (turn !== asked || !follows) return
    box().value = prod_code
    if (box() === document.activeElement) box().select() // what the user types replaces it
    say(prod_code && 'Suggested — keep it or type your own.')
  }
  const later = (work: () => unknown, rest: number) => {
    clearTimeout(waiting)
    waiting = setTimeout(work, rest)
  }

  async function lookUp() {
    if (!follows) clearTimeout(waiting) // otherwise a proposal is due
    const code = box().value.trim()
    if (!code) return
    const isTaken = await ask('checkProdCodeExists', { prod_code: code, exclude_batch_id: batch })
    if (box().value.trim() !== code) return
    if (isTaken) say(`"${code}" is already used by another product/batch — choose another code.`, true)
    else if (!follows) say()
  }

  /** Shows the box if the server keeps codes. */
  async function open() {
    isOn = await areKept()
    form.showField('prod_code', isOn)
    if (isOn && follows) void suggest()
  }

  function start(state: { follows: boolean; batch?: number }) {
    turn++
    clearTimeout(waiting)
    touched = false
    ;({ follows, batch = 0 } = state)
    say()
    if (!isOn) void open()
    else if (follows) void suggest()
  }

  return {
    /** Adds the button "Suggest", and shows the box if the server keeps codes. */
    begin() {
      box().insertAdjacentHTML(
        'afterend',
        html`<button type="button" class="suggest-code" tabindex="-1" title="Suggest a code from the product name">Suggest</button><div class="said-below" id="${box().id}_hint"></div>`
          .text,
      )
      form.showField('prod_code', false)
      box().title = codeField.help
      if (/^(nb_)?prod_code$/.test(box().id)) box().placeholder = 'Product Code (e.g. AI01)' // in place of the label, which is hidden there
      if (box().id === 'prod_code') the('#prod_name').closest('[class*=col-]')!.append(box().closest('[class*=col-]')!) // right below the name
      box().addEventListener('input', () => {
        turn++
        follows = false
        touched = true
        say()
        later(lookUp, codeRests)
      })
      box().addEventListener('blur', lookUp) // also for a proposed code: another counter may have saved it meanwhile
      box().nextElementSibling!.addEventListener('click', () => {
        follows = touched = true
        void suggest()
        box().focus()
      })
      void open()
    },
    /** Begins a new batch: a code is proposed. */
    startNew() {
      start({ follows: true })
    },
    /** Shows the code of the saved batch with this id. */
    show({ prod_code }: Coded, id: number) {
      start({ follows: false, batch: id })
      box().value = prod_code ?? ''
      if (prod_code === '') say('No code yet — type one or press Suggest.')
    },
    /** Proposes a code for the changed name, unless the user has typed one. */
    nameChanged: () => isOn && follows && later(suggest, nameRests),
    /** Returns the code to save; undefined when the user hasn't changed it. Sent again, it would replace the code of a batch that was added meanwhile. */
    toSave: () => (isOn && (follows || touched) ? box().value.trim() : undefined),
  }
}
