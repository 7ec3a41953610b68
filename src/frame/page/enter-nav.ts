// Forms in which Enter leads to the next field, and from the last one to the button that saves. Add-ons of other makers ask for it by `data-enter-nav`, or by
// `FormEnterNav`. Between the fields Enter leads as in every form.
import { shownFor, usable } from '../../toolkit/page/controls.ts'
import { along, formStops } from '../../toolkit/page/focus-flow.ts'
import { lackOf } from '../../toolkit/page/incomplete.ts'
import { keyName } from '../../toolkit/page/key-name.ts'
import { ui } from '../../toolkit/page/ui.ts'

export const FormEnterNav = {
  attach(form?: HTMLElement | null) {
    form?.removeAttribute('data-enter-saves')
    form?.setAttribute('data-enter-nav', '')
  },
}

/** Returns the button that saves a form. In a pop-up it may be below the form. */
const saverOf = (form: HTMLFormElement) =>
  [
    ...form.querySelectorAll<HTMLElement>('[type=submit], button:not([type])'),
    ...(form.closest('.modal')?.querySelectorAll<HTMLElement>('.modal-footer :is(.btn-primary, [type=submit])') ?? []),
  ].find(usable)

/** Returns what a box without a label of its own is called: as the nearest label says, or the first choice of a select. */
function nameFor(box: HTMLInputElement | HTMLSelectElement) {
  const around = [box.parentElement, box.parentElement?.parentElement, box.parentElement?.parentElement?.parentElement]
  const near = around.map(part => part?.querySelector('label')?.textContent?.trim()).find(Boolean)
  const said = box instanceof HTMLSelectElement ? box.options[0]?.text.replace(/^\W*select\s+/i, '') : box.placeholder
  return near || said || box.title || box.name || 'This field'
}

/** Call it before `installForms`, which leads on from all fields but the last. */
export function installEnterNav() {
  addEventListener('keydown', event => {
    const box = event.target as HTMLInputElement
    if (keyName(event) !== 'Enter' || event.defaultPrevented || !box.matches('form[data-enter-nav] :is(input, select)')) return
    if (/^(checkbox|radio|submit)$/.test(box.type)) return event.stopImmediatePropagation() // Enter is theirs
    const next = along(formStops)(box, box.form!) as HTMLElement | undefined
    const isLast = !next?.matches('input:not([type=submit]), select, textarea') || next.compareDocumentPosition(box) & Node.DOCUMENT_POSITION_FOLLOWING
    if (!isLast) return
    event.preventDefault()
    saverOf(box.form!)?.focus()
  })
  // The message about an empty box names it, once all boxes have been looked at. Beside a box that the page has hidden nobody would see it.
  let isTold = false
  document.addEventListener(
    'invalid',
    ({ target }) => {
      const box = target as HTMLInputElement
      if (!box.matches('form[data-enter-nav] *')) return
      if (!box.labels?.length && !box.ariaLabel) box.ariaLabel = nameFor(box)
      if (!isTold)
        setTimeout(() => {
          isTold = false
          if (!shownFor(box).checkVisibility()) void ui.alert('Required', lackOf(box.form!))
        })
      isTold = true
    },
    true,
  )
}
