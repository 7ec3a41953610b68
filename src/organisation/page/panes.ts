// The tabs of the organisation's form. Beside its details each keeps something of its own, and saves it by itself.
import { the } from '../../toolkit/page/dom.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'

export interface Pane {
  id: string
  label: string
  markup: Markup
  /** The user types that see it; everybody when left out. */
  only?: readonly number[]
  /** Schools do without it. */
  notInEducation?: true
  /** The screen is open; the user may see the pane. */
  begin?: (user_type: number) => void
  /** A saved organisation is being edited, or a new one. */
  show?: (org_id: number | undefined) => void
  /** Its tab was chosen. */
  opened?: () => void
}

const added: Pane[] = []
/** What a later folder keeps with the organisation. */
export const addPane = (pane: Pane) => void added.push(pane)

/** Puts the panes beside the form, and tabs above them. */
export function openPanes(form: HTMLElement, panes: readonly Pane[], user_type: number) {
  const seen = [...panes, ...added].filter(({ only }) => only?.includes(user_type) ?? true)
  form.insertAdjacentHTML(
    'beforebegin',
    html`<div class="subtabs" role="tablist">${[{ id: form.id, label: 'Details' }, ...seen].map(
      ({ id, label }) => html`<button type="button" role="tab" data-part="${id}">${label}<span class="badge-soft" id="${id}Count" hidden></span></button>`,
    )}</div>`.text,
  )
  form.insertAdjacentHTML(
    'afterend',
    html`${seen.map(({ id, markup }) => html`<div class="sheet inner-sheet" id="${id}" data-own-save hidden>${markup}</div>`)}`.text,
  )
  const tabs = [...form.parentElement!.querySelectorAll<HTMLButtonElement>('.subtabs button')]
  let education = false

  function open(id = form.id) {
    for (const tab of tabs) {
      const on = tab.dataset.part === id
      tab.ariaSelected = String(on)
      tab.tabIndex = on ? 0 : -1
      the(`#${tab.dataset.part}`).hidden = !on
    }
  }
  const shown = () => tabs.filter(({ hidden }) => !hidden)
  for (const tab of tabs) {
    tab.addEventListener('click', () => {
      open(tab.dataset.part)
      seen.find(({ id }) => id === tab.dataset.part)?.opened?.()
    })
    tab.addEventListener('keydown', event => {
      const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
      if (!by) return
      const next = shown()[(shown().indexOf(tab) + by) % shown().length] ?? shown().at(-1)!
      next.click()
      next.focus()
      event.preventDefault()
      event.stopPropagation()
    })
  }
  open()
  for (const { begin } of seen) begin?.(user_type)

  return {
    open,
    show(org_id: number | undefined) {
      for (const { show } of seen) show?.(org_id)
    },
    /** Shops have godowns, schools don't. */
    setEducation(on: boolean) {
      if (on === education) return
      education = on
      for (const { id, notInEducation } of seen) {
        if (!notInEducation) continue
        const tab = tabs.find(({ dataset }) => dataset.part === id)!
        tab.hidden = on
        if (on && tab.ariaSelected === 'true') open()
      }
    },
  }
}
