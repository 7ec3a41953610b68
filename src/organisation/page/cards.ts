// Shows records that belong to the organisation, bank accounts and godowns, with a card for each.
import { the } from '../../toolkit/page/dom.ts'
import { type Field, type RecordForm, recordForm } from '../../toolkit/page/record-form.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { SaveAnswer } from '../operations.ts'

export interface Card<R> {
  /** Null until the record is saved. */
  id: number | null
  element: HTMLElement
  form: RecordForm<R>
}

export interface CardOptions<R, Removed extends SaveAnswer> {
  /** What a record is called, as in "godown". It begins the ids of the boxes, and is in the questions. */
  name: string
  into: HTMLElement
  fields: readonly Field<R>[]
  /** Further buttons beside the one that removes the card. */
  buttons?: Markup
  /** Runs when the number of cards has changed. */
  counted: (cards: number) => void
  remove: (id: number) => Promise<Removed>
  /** Runs when the server refuses a deletion. */
  refused: (reply: Removed) => unknown
  removed?: () => unknown
}

const capital = (name: string) => name[0]!.toUpperCase() + name.slice(1)
let numbered = 0

/**
 * Shows records as cards, each with a button that deletes its record. Call `add` with each saved record, or without a record for an empty card. `list` returns
 * the cards.
 */
export function cards<R extends { id?: number | null }, Removed extends SaveAnswer>(options: CardOptions<R, Removed>) {
  const { name, into, fields, buttons, counted, refused } = options
  let shown: Card<R>[] = []

  function drop(card: Card<R>) {
    card.element.remove()
    shown = shown.filter(other => other !== card)
    counted(shown.length)
  }

  async function remove(card: Card<R>) {
    if (card.id === null) return drop(card)
    if (!(await ui.ask({ title: `Delete this ${name}?`, text: 'This cannot be undone.', yes: 'Yes, delete it', no: 'Cancel', loses: true }))) return
    const reply = await ui.busy('Deleting…', () => options.remove(card.id!))
    if (!reply.success) return refused(reply)
    drop(card)
    ui.toast(`${capital(name)} deleted`, 'success', '', 1200)
    options.removed?.()
  }

  return {
    list: () => shown,
    /** Adds the card of a saved record, or an empty card for a new one. */
    add(record?: R) {
      const form = recordForm<R>(fields, { prefix: `${name}${++numbered}_` })
      const element = document.createElement('div')
      element.className = 'record-card'
      element.innerHTML =
        html`${form.markup}<div class="card-buttons">${buttons}<button type="button" class="btn btn-row btn-danger-quiet" data-remove-card data-own-save title="Remove this ${name}"><i class="bi bi-trash"></i></button></div>`.text
      into.append(element)
      const card: Card<R> = { id: record?.id ?? null, element, form }
      if (record) form.put(record)
      the('[data-remove-card]', element).addEventListener('click', () => void remove(card))
      shown.push(card)
      counted(shown.length)
      return card
    },
    /** Takes all cards off the page. No record is deleted. */
    clear() {
      into.replaceChildren()
      shown = []
      counted(0)
    },
  }
}
