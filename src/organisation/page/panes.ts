// The tabs beside the organisation's form. Each has records of its own and saves them itself.
import { the } from '../../toolkit/page/dom.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'

export interface Pane {
  id: string
  label: string
  markup: Markup
  /** The user types that see the tab; all when left out. */
  only?: readonly number[]
  /** Hidden in schools. */
  notInEducation?: true
  /** Runs once when the screen opens, if the user may see the tab. */
  begin?: (user_type: number) => void
  /** Runs when an organisation is opened in the form. Without an id it is a new one. */
  show?: (org_id: number | undefined) => void
  /** Runs when the user chooses the tab. */
  opened?: () => void
}

const added: Pane[] = []
/** Adds a tab from another folder. */
export const addPane = (pane: Pane) => void added.push(pane)

/**
 * Puts tabs above the organisation's form: the form itself, then those `panes` that this type of user may see. Call `show` with the id of the organisation in
 * the form, or without an id for a new organisation.
 */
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

  /** Opens the tab with this id; without one the form. */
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
    /** Tells all tabs which organisation is in the form. Without an id it is a new one. */
    show(org_id: number | undefined) {
      for (const { show } of seen) show?.(org_id)
    },
    /** Hides the tabs that schools don't need, or shows them. */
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
