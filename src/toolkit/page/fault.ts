// Tells the user what is wrong in a form, and leads the cursor to the box that the message is about.
import type { Markup } from '../rules/html.ts'
import { firstUsable } from './controls.ts'
import { ui } from './ui.ts'

/** What is wrong, in words for the user. `at`: the box that the message is about, or its selector. */
export interface Fault {
  title: string
  text?: string | Markup
  /** The sign of the message, a warning where nothing is said. Null: none. */
  icon?: 'warning' | 'info' | 'error' | null
  at?: HTMLElement | string
}

/** Shows the message. Once it is closed, the cursor is in the box `at`; an amount there is selected. Resolves to false, so that a check can end with it. */
export async function tellFault({ title, text, icon, at }: Fault): Promise<false> {
  await ui.alert(title, text, icon)
  const box = typeof at === 'string' ? firstUsable(at) : at
  box?.focus()
  if (box instanceof HTMLInputElement && box.matches('.amount')) box.select()
  return false
}

/** Tells the user that `goods` are still in their box, and not yet on the document. */
export const tellNotAdded = (goods: string, document: string) => ui.toast(`“${goods}” is not on the ${document}`, 'warning', 'Add it, or empty the box.', 4000)
