// The bill without a mouse: what the keys do, and the way of the cursor by Enter, arrows and Tab.
import { myPages } from '../../frame/page/my-pages.ts'
import { rendered, takeTyped } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { above, along, below, focusFlow, inRow, tabRound } from '../../toolkit/page/focus-flow.ts'
import { go, isBuilt } from '../../toolkit/page/go.ts'
import { addKeys, type KeyRow } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { isComplete } from '../rules/bill-state.ts'
import type { Bill } from './bill.ts'
import type { ItemTable } from './item-table.ts'
import { saverOf } from './missing.ts'
import type { ProductBox } from './product-box.ts'
import { editSerial } from './serial-numbers.ts'

const product = '#productSearch'
const generate = '#generateInvoiceBtn'
const cells = ['qty', 'free_qty', 'prod_price', 'mrp', 'discPercentage', 'productDiscount']

/** Adds the bill's keys, such as Alt+S to save, and leads the cursor by Enter, arrows and Tab. Call this again for each new bill. */
export function installBillKeys(bill: Bill, table: ItemTable, productBox: ProductBox) {
  const { words, screen, list, payments } = bill.side
  const kind = words.document.toLowerCase()
  let leadsToList = list !== undefined && isBuilt(list)
  if (list)
    void myPages().then(open => {
      leadsToList &&= open.has(list)
      addKeys([]) // the list of keys follows
    })
  const toParty = () => bill.view.party
  const toProduct = () => bill.view.product
  /** To the button that saves, or to what it waits for. */
  const onward = () => {
    const { party, number } = bill.now
    return isComplete(bill.now) ? '.bill-actions > .btn-primary' : !party ? toParty() : number.trim() ? toProduct() : '#invoiceNo'
  }
  focusFlow('#page', [
    { at: '#invoiceNo, #invoiceDate', Enter: toParty },
    // No more lines. On an order the price has no step: whoever presses Enter for it as on bills is still here, and types the next product.
    { at: `${product}:placeholder-shown`, Enter: payments ? () => ['#overallDiscountInput', onward()] : product },
    { at: '#overallDiscountInput', Enter: () => (bill.now.overallDiscount > 0 ? '#overallDiscountReason' : onward()) },
    { at: '#overallDiscountReason', Enter: () => ['#specialNote', onward()] },
    { at: '#specialNote', Enter: onward },
    { at: '[data-field=prod_price], [data-field=mrp], [data-field=displayPrice]', Enter: product },
    { at: '[data-field]', Enter: inRow(cells, product), ArrowUp: above(product), ArrowDown: below },
    { at: 'input, select', Enter: along(`input:not([type=checkbox]), #addItemBtn, ${generate}`) },
  ])
  tabRound(() => the('#page'))

  async function removeHere() {
    const index = table.here!
    takeTyped() // otherwise the line that moves up would get it
    const line = bill.now.lines[index]!
    const isSure = !payments || (await ui.ask({ title: 'Remove item?', text: line.prod_name, yes: 'Remove', no: 'Cancel', icon: 'warning' }))
    const place = bill.placeOf(line)
    if (!isSure || place < 0) return
    bill.removeLine(place)
    the(toProduct()).focus()
  }

  const save = saverOf(bill, productBox)
  const inLine = () => table.here !== undefined
  const thisBill: KeyRow[] = [
    ...['Alt+S', 'Alt+G'].map(key => ({
      key,
      ...(key === 'Alt+S' && { label: 'Generate' }), // the rail names the key that stands on the button
      says: `Save the ${kind}${payments ? ' and take the payment' : ''}`,
      when: () => !topModal() && rendered(the(generate)),
      act: save,
      makes: 'the invoice',
    })),
    { key: 'Alt+C', label: words.party, act: { seek: toParty } },
    { key: 'Alt+I', label: words.product ?? 'Product', act: { seek: toProduct } },
    { key: 'Alt+A', label: 'Add line', act: '#addItemBtn' },
    { key: 'Alt+P', label: 'Print', act: '#printInvoiceBtn' },
    { key: 'Alt+1', label: 'Date', act: '#invoiceDate' },
    { key: 'Alt+R', label: 'Remove line', says: 'Remove the line that has the cursor', when: inLine, act: removeHere },
    ...(bill.hasLineAids
      ? [
          {
            key: 'Alt+E',
            label: 'Serial no.',
            says: 'Serial numbers and details of the line that has the cursor',
            when: inLine,
            act: () => editSerial(bill, table.here!),
          },
        ]
      : []),
  ]
  const goTo: KeyRow[] = [
    { key: 'Alt+N', label: `New ${kind}`, act: () => go(screen) },
    ...(list ? [{ key: 'Alt+L', label: words.documents, when: () => leadsToList, act: () => go(list) }] : []),
  ]
  addKeys([
    ...thisBill.map(row => ({ group: `This ${kind}`, ...row })),
    ...goTo.map(row => ({ group: 'Go to', ...row })),
    { key: 'Enter', when: () => document.activeElement?.id === 'quantityInput' || productBox.waits(), act: () => void productBox.addTyped() },
    // Back over the small controls between the two boxes.
    { key: 'Shift+Tab', when: () => document.activeElement?.id === 'productSearch', act: ['#walkinAddr', '#customerSearch'] },
  ])
}
