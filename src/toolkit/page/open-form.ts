// Lets other code fill in the form of the pop-up on top, in the user's place. It can do only what the user could do there himself.
import { choice } from '../rules/fields.ts'
import type { FormBox } from '../rules/record-fields.ts'
import { focusQuietly, usable } from './controls.ts'
import { enterValue, the } from './dom.ts'
import { stopAtNoChoice } from './fields.ts'
import { lackOf, showFault } from './incomplete.ts'
import { atEnd } from './lifetime.ts'
import { topModal } from './modals.ts'
import { closeModal } from './open-modal.ts'
import { isTyping } from './ui.ts'

/** What a form offers to be filled in. */
interface Offered {
  /** Resolves when the choices of its selects are there. */
  ready?: Promise<unknown>
  boxes: () => FormBox[]
  /** False: the form changes a saved record. */
  isNew: () => boolean
  /** Opens the step that holds a box. */
  reveal?: (box: HTMLElement) => void
  /** Saves the form, and returns the name of the saved record; undefined when it isn't saved, and the user was told why. */
  save: () => Promise<string | undefined>
}

const forms = new Map<HTMLElement, Offered>()
/** Lets other code, such as voice entry, fill in and save the form of a pop-up. While the pop-up is on top, `formOnTop` returns its form. */
export function offerForm(modal: HTMLElement, form: Offered) {
  forms.set(modal, form)
  atEnd(() => forms.delete(modal))
}

type Box = HTMLInputElement | HTMLSelectElement
const boxOf = ({ id }: Pick<FormBox, 'id'>) => the<Box>(`#${CSS.escape(id)}`)

export type OpenForm = NonNullable<ReturnType<typeof formOnTop>>

/**
 * Returns functions that fill in and save the form of the pop-up on top, in the user's place. Undefined when there is no pop-up, or it offers no form
 * (`offerForm`).
 */
export function formOnTop() {
  const modal = topModal()
  const form = modal && forms.get(modal)
  if (!form) return
  /** Moves the view and the cursor to a box, unless the user is typing. */
  function show(box: Box) {
    if (isTyping()) return
    form!.reveal?.(box)
    box.scrollIntoView({ block: 'nearest', behavior: 'instant' })
    focusQuietly(box)
  }
  return {
    id: modal.id,
    title: modal.querySelector('.modal-title')?.textContent ?? '',
    boxes: form.boxes,
    isNew: form.isNew(),
    ready: form.ready,
    /** Fills a box as if the user had typed there. `shows`: the form also turns to the box. */
    put(to: Pick<FormBox, 'id'>, value: string | boolean, shows = true) {
      const box = boxOf(to)
      if (shows) show(box)
      if (typeof value === 'string') {
        const chosen = box instanceof HTMLSelectElement ? [...box.options].find(({ text }) => text === value)?.value : value
        enterValue(box, chosen ?? '', { __filled: true })
      } else if ((box as HTMLInputElement).checked !== value) box.click()
    },
    /** Shows beside a box why a value was not entered, and leaves the box as it was. */
    refuse(to: Pick<FormBox, 'id'>, why: string) {
      const box = boxOf(to)
      showFault(box, why, !isTyping())
      show(box)
    },
    /** Goes to the next step or the one before; false when there is none. */
    step(by: 1 | -1) {
      const button = modal.querySelector<HTMLElement>(by > 0 ? '[data-step-next]' : '[data-step-back]')
      if (!button || !usable(button)) return false
      button.click()
      return true
    },
    /** Saves the form as its own button does. Returns the name of the saved record, or what is missing, which is then also shown at the box. */
    async save(): Promise<{ saved?: string; lacks?: string }> {
      if (stopAtNoChoice(modal)) return { lacks: choice.message }
      const element = the<HTMLFormElement>('form', modal)
      const lacks = lackOf(element)
      if (lacks === undefined) return { saved: await form.save() }
      element.requestSubmit() // leads there
      return { lacks }
    },
    close: () => closeModal(modal),
  }
}
