// The list of what the bills have, where the user types how much of each product comes back.
import { enterValue, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { listBoxes } from '../../toolkit/page/list-boxes.ts'
import { type ListTable, listTable } from '../../toolkit/page/list-table.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { few } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { plainNumber } from '../../toolkit/rules/inr.ts'
import { parseCurrency } from '../../toolkit/rules/read-amount.ts'
import type { ReturnLine } from '../rules/return-lines.ts'
import type { OpenReturn } from './open-return.ts'
import type { ReturnPart, ReturnProfile } from './profile.ts'
import { keyOf } from './return-columns.ts'

/** Names the bills that have their only possible return already: choosing such a bill opens that return. */
const partly = (bills: readonly string[]) => (bills.length > 0 ? `${few(bills, 3)}: returned in part. A bill’s number under Invoice opens its return.` : '')

/**
 * Makes the list in which quantities are typed, and returns what controls it. `show` fills the list with a return. `putRight` corrects impossible quantities.
 * `changed`: is called after each change of a quantity.
 */
export function quantityList({ columns: columnsOf, take }: ReturnPart, words: ReturnProfile['words'], changed: () => void) {
  const takeButton = `#${take.id}`
  let open: OpenReturn
  /** The text below the list: which bills have a return already, and how to open it. */
  let elsewhere = ''
  let typing: ReturnType<typeof setTimeout>

  /** Puts impossible quantities right, and tells the user the most that can come back. This also removes a barcode that was scanned into a quantity. */
  function putRight() {
    clearTimeout(typing)
    for (const [line, { qty }] of boxes.typed()) {
      const typed = parseCurrency(qty, true)
      const box = typed !== line.return_qty && list.body.querySelector<HTMLInputElement>(`tr[data-rk="${keyOf(line)}"] input`)
      if (!box) continue
      enterValue(box, plainNumber(line.return_qty))
      if (typed > line.most) return ui.alert(...words.most(plainNumber(line.most)))
    }
  }

  const boxes = listBoxes<ReturnLine, 'qty'>({
    record: keyOf,
    columns: { qty: { says: 'Return quantity', start: ({ saved_qty }) => (saved_qty ? plainNumber(saved_qty) : ''), hint: () => '0' } },
    last: takeButton,
    // From the last quantity the cursor goes on to the button, from the first one to the date.
    ways: cursor => ({
      Enter: () => {},
      ArrowDown: () => cursor.moveRows(1) || the(takeButton).focus(),
      ArrowUp: () => cursor.moveRows(-1) || the('#returnDate').focus(),
      PageDown: () => cursor.moveRows(5),
      PageUp: () => cursor.moveRows(-5),
    }),
    changed(line): undefined {
      clearTimeout(typing)
      typing = setTimeout(putRight, 150)
      open.setQuantity(line, Math.min(Math.max(parseCurrency(boxes.textsOf(line).qty, true), 0), line.most))
      changed()
    },
  })
  const columns = columnsOf(words.had, { name: 'qty', head: 'Return Qty', ...boxes.column('qty') })
  const list: ListTable<ReturnLine> = listTable({
    into: the('.report-list'),
    bodyId: 'returnTableBody',
    number: false,
    columns,
    record: keyOf,
    empty: words.unlisted,
    unfound: 'No matching products',
    belowSums: () => (list.rows().length > 0 && elsewhere ? html`${elsewhere}` : undefined),
    grows: true,
    built(rows) {
      for (const row of rows) {
        const box = row.querySelector<HTMLElement>('input.cell')
        if (!box) continue
        const [prodId, invoiceId] = row.dataset.rk!.split('_')
        box.classList.add('return-input') // add-ons of other makers find it by this, and its line by the ids
        Object.assign(box.dataset, { prodId, invoiceId })
      }
    },
  })
  const cursor = boxes.attachTo(list)

  const first = () => list.body.querySelector<HTMLElement>('input.cell') ?? the(takeButton)
  const toLast = () => cursor.toListEnd(true) || first().focus()
  const isFree = () => !document.activeElement?.matches('input, textarea, select')
  addKeys([
    { key: 'ArrowUp', when: () => document.activeElement === the(takeButton), act: () => void toLast() },
    { key: 'Home', when: isFree, act: () => first().focus() },
    { key: 'End', when: isFree, act: () => void toLast() },
  ])

  return {
    list,
    /** Returns the box of the first quantity, or the button when there is none. */
    first,
    putRight,
    /** Forgets what was typed, so that the page no longer counts as unsaved. */
    forget: () => boxes.clear(),
    /** Shows or hides the columns of a tax. */
    showTax(isTaxed: boolean) {
      const shown = columns.filter(({ name }) => isTaxed || !['tax', 'hsn'].includes(name))
      if (shown.length !== list.columns().length) list.setColumns(shown)
    },
    /** Fills the list with a return. When new goods join a saved one, its lines are first: the user looks at both, and would search forty bills for them. */
    show(shown: OpenReturn) {
      open = shown
      elsewhere = partly(open.returned)
      const rows = open.joined ? [...open.chosen(), ...open.lines.filter(({ return_qty }) => return_qty === 0)] : open.lines
      boxes.clear()
      list.show(rows, { anew: true, empty: open.customer && (elsewhere || 'No items') })
    },
  }
}
