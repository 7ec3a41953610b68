// The box in which a product is chosen. It always shows the chosen one: left with another text it gets the name back, and emptied it chooses nothing.

import { suggest } from '../../toolkit/page/suggest.ts'
import { html } from '../../toolkit/rules/html.ts'
import { nameSearch } from '../../toolkit/rules/names.ts'

interface Choosable {
  id: number
  prod_name: string
}

/**
 * Lets the user choose a product in `box`. `find` must return the products for a typed text, and `text` the words for a product in the list. `chose` is
 * called with the product that the user picks. `onEscape`: what Esc does besides closing the list. `first`: Enter takes the first product if none is marked,
 * and arrow up leads from it back to the text; otherwise the first one that fits a typed text is marked at once. `id`: the list's element id.
 */
export function productChoice<P extends Choosable>(
  box: HTMLInputElement,
  {
    find,
    text = ({ prod_name }) => prod_name,
    nothing = () => 'No match',
    chose,
    onEscape,
    first = false,
    id,
  }: {
    find: (typed: string) => readonly P[]
    text?: (product: P) => string
    nothing?: () => string
    chose: (product: P) => unknown
    onEscape?: () => unknown
    first?: boolean
    id?: string
  },
) {
  let chosen: P | undefined
  const list = suggest<P>(box, {
    id,
    rows: find,
    text: ({ prod_name }) => prod_name,
    line: product => html`${text(product)}`,
    key: ({ id }) => id,
    nothing,
    eager: true,
    ...(first ? { first, upLeaves: true } : { best: true }),
    escape: onEscape,
    pick(product) {
      chosen = product
      chose(product)
    },
  })
  /** Sets the box to a product or empties it, without calling `chose`. */
  const choose = (product?: P) => {
    chosen = product
    list.settle(product?.prod_name ?? '')
  }
  box.addEventListener('blur', () => choose(box.value.trim() === '' ? undefined : chosen))
  return {
    /** Returns the chosen product, if any. */
    chosen: () => (box.value.trim() === '' ? undefined : chosen),
    choose,
    /** Closes the list. */
    close: list.close,
  }
}

/** Returns the function that finds products by a typed name or its initials. */
export const byName = <P extends Choosable>(products: readonly P[]) => nameSearch<P>(products, ({ prod_name }) => prod_name)
