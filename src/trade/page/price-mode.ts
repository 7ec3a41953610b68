// Shows whether the prices typed on this bill contain GST, and switches that: in the page's head, and by Alt+3.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Bill } from './bill.ts'

const labels = ['Excl. GST', 'Incl. GST']

function showBadge(bill: Bill, id: string, mount: HTMLElement) {
  const draw = () => {
    const { inclusive } = bill.now
    mount.innerHTML = html`<span class="badge-soft" id="${id}" title="Prices ${inclusive ? 'include' : 'exclude'} GST">${labels[Number(inclusive)]}</span>`.text
  }
  bill.whenChanged((now, before) => now.inclusive !== before.inclusive && draw())
  draw()
}

/** Shows the switch for prices with or without GST, unless the bill has no GST. Orders always have a badge in its place. */
export function showPriceMode(bill: Bill) {
  const get = () => (bill.now.inclusive ? 1 : 0)
  /** What an add-on does when the user has switched. */
  let follows: unknown
  /** Sets whether prices contain GST; `mode`, 1: they do. `silent`: the add-on that follows the switch isn't told. */
  function set(mode: unknown, options?: { silent?: unknown } | null) {
    const inclusive = Number(mode) === 1
    if (inclusive === bill.now.inclusive) return
    bill.setInclusive(inclusive)
    if (options?.silent === true) return
    try {
      if (typeof follows === 'function') follows(get())
    } catch (error) {
      console.error('GstPriceMode onChange:', error)
    }
  }
  function init(given?: { mode?: unknown; onChange?: unknown } | null) {
    follows = given?.onChange
    set(given?.mode, { silent: true })
  }
  if (!bill.side.priceBadge) publish({ GstPriceMode: { init, get, set, isInclusive: () => get() === 1 } })
  const mount = the('#gstPriceModeMount')
  if (bill.side.priceBadge) return showBadge(bill, bill.side.priceBadge, mount)
  if (!bill.mayBeTaxed || bill.side.fees) return

  mount.innerHTML =
    html`<span class="price-mode" title="How the rates on THIS bill are read (ALT+3)">Price<span role="group" aria-label="Price includes GST">${labels.map(
      (label, mode) => html`<button type="button" tabindex="-1" data-mode="${mode}"><i class="bi bi-check-lg"></i>${label}</button>`,
    )}</span></span>`.text

  const draw = () => {
    for (const button of mount.querySelectorAll('button')) button.ariaPressed = String(Number(button.dataset.mode) === get())
  }
  /** Switches the bill for the user. A saved bill then has something to save. */
  function choose(mode: number) {
    if (mode !== get()) bill.markUnsaved()
    set(mode)
  }
  mount.addEventListener('click', ({ target }) => {
    const mode = (target as Element).closest('button')?.dataset.mode
    if (mode) choose(Number(mode))
  })
  addKeys([
    // A bill behind a pop-up never changes.
    {
      key: 'Alt+3',
      label: 'Price mode',
      says: 'Price Incl. / Excl. GST',
      group: `This ${bill.side.words.document.toLowerCase()}`,
      when: () => !topModal(),
      act() {
        const box = document.activeElement
        if (box instanceof HTMLInputElement && box.dataset.field && box.value !== box.defaultValue) box.dispatchEvent(new Event('change', { bubbles: true }))
        choose(1 - get())
      },
    },
  ])
  bill.whenChanged((now, before) => now.inclusive !== before.inclusive && draw())
  draw()
}
