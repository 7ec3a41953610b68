// The form of the pop-up on top, for whoever fills it in the user's place. What it offers is what the user could do there himself.
import { choice } from '../rules/fields.ts'
import type { FormBox } from '../rules/record-fields.ts'
import { focusQuietly, usable } from './controls.ts'
import { the, write } from './dom.ts'
import { awaitsChoice } from './fields.ts'
import { lackOf, mark } from './incomplete.ts'
import { atEnd } from './lifetime.ts'
import { topModal } from './modals.ts'
import { closeModal } from './open-modal.ts'
import { isTyping } from './ui.ts'

interface Offered {
  /** Ends when its choices are there. */
  ready?: Promise<unknown>
  boxes: () => FormBox[]
  /** Opens the step that holds a box. */
  reveal?: (box: HTMLElement) => void
  /** Answers the name of what is saved; nothing when it isn't. The user is told why. */
  save: () => Promise<string | undefined>
}

const forms = new Map<HTMLElement, Offered>()
export function offerForm(modal: HTMLElement, form: Offered) {
  forms.set(modal, form)
  atEnd(() => forms.delete(modal))
}

type Box = HTMLInputElement | HTMLSelectElement
const boxOf = ({ id }: Pick<FormBox, 'id'>) => the<Box>(`#${CSS.escape(id)}`)

export type OpenForm = NonNullable<ReturnType<typeof formOnTop>>

/** Nothing when no such form is open, or when something else lies on it. */
export function formOnTop() {
  const modal = topModal()
  const form = modal && forms.get(modal)
  if (!form) return
  /** Not under the hands of somebody who types in another box. */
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
    ready: form.ready,
    /** Fills a box as if it was typed. `shows`: the form turns to it. */
    put(to: Pick<FormBox, 'id'>, value: string | boolean, shows = true) {
      const box = boxOf(to)
      if (shows) show(box)
      if (typeof value === 'string') {
        const chosen = box instanceof HTMLSelectElement ? [...box.options].find(({ text }) => text === value)?.value : value
        write(box, chosen ?? '', { __filled: true })
      } else if ((box as HTMLInputElement).checked !== value) box.click()
    },
    /** Says at a box what is wrong with what was meant for it, and leaves it as it was. */
    refuse(to: Pick<FormBox, 'id'>, why: string) {
      const box = boxOf(to)
      mark(box, why, !isTyping())
      show(box)
    },
    /** To the next step, or the one before; false when there is none. */
    step(by: 1 | -1) {
      const button = modal.querySelector<HTMLElement>(by > 0 ? '[data-step-next]' : '[data-step-back]')
      if (!button || !usable(button)) return false
      button.click()
      return true
    },
    /** As its own button. What it lacks stands at the box, and is the answer. */
    async save(): Promise<{ saved?: string; lacks?: string }> {
      if (awaitsChoice(modal)) return { lacks: choice.message }
      const element = the<HTMLFormElement>('form', modal)
      const lacks = lackOf(element)
      if (lacks === undefined) return { saved: await form.save() }
      element.requestSubmit() // leads there
      return { lacks }
    },
    close: () => closeModal(modal),
  }
}
