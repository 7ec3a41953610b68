// The choice of buttons in the payment popup on this PC. The keys of hidden buttons go on working.
import { the } from '../../toolkit/page/dom.ts'
import { keepText } from '../../toolkit/page/known.ts'
import { untilEnd } from '../../toolkit/page/lifetime.ts'
import { html } from '../../toolkit/rules/html.ts'

const KEY = 'nivra_pos_acc_hide'
const buttons = {
  share: { id: 'saveShareInvoiceBtn', label: 'Save & Share' },
  print: { id: 'printInvoiceBtn2', label: 'Save & Print Invoice' },
  eway: { id: 'saveEwayInvoiceBtn', label: 'Save & E-Way' },
}
type Name = keyof typeof buttons

function hidden(): Partial<Record<Name, boolean>> {
  try {
    return JSON.parse(localStorage.getItem(KEY) ?? '{}') ?? {}
  } catch {
    return {}
  }
}

/** Lets the user choose which buttons the payment popup shows on this PC. Call the returned function to close the list of them. */
export function choosePaymentButtons() {
  const modal = the('#accountingModal')
  the('.pay-head', modal).insertAdjacentHTML(
    'beforeend',
    html`<div class="pay-choice" data-no-unsaved><button type="button" class="btn btn-row" title="Choose which buttons show here in POS (this PC)" aria-expanded="false"><i class="bi bi-gear"></i> Buttons</button>
      <div class="pos-pop" hidden></div></div>`.text,
  )
  const choice = the('.pay-choice', modal)
  const [button, panel] = [the('button', choice), the('.pos-pop', choice)]
  const elementOf = (name: Name) => document.getElementById(buttons[name].id)

  function apply() {
    const now = hidden()
    for (const name of Object.keys(buttons) as Name[]) elementOf(name)?.classList.toggle('not-at-counter', now[name] === true)
  }
  function close() {
    panel.hidden = true
    button.ariaExpanded = 'false'
  }
  function open() {
    const now = hidden()
    const shown = (Object.keys(buttons) as Name[]).filter(name => elementOf(name)?.hidden === false)
    panel.innerHTML = html`<b>Show in POS</b>${shown.map(
      name =>
        html`<label class="form-switch"><span>${buttons[name].label}</span><input type="checkbox" role="switch" class="form-check-input" value="${name}"${!now[name] && html` checked`}></label>`,
    )}<small class="muted">Saved on this PC only</small>`.text
    panel.hidden = false
    button.ariaExpanded = 'true'
  }
  button.addEventListener('click', () => (panel.hidden ? open() : close()))
  panel.addEventListener('change', ({ target }) => {
    const { value, checked } = target as HTMLInputElement
    keepText(KEY, JSON.stringify({ ...hidden(), [value]: !checked }))
    apply()
  })
  modal.addEventListener('show.bs.modal', apply)
  modal.addEventListener('hide.bs.modal', close)
  document.addEventListener('click', ({ target }) => !choice.contains(target as Node) && close(), { signal: untilEnd() })
  apply()
  return close
}
