// The counter by touch: joins its tiles, order, customer, held orders and keys to the bill of the Sales page.
import type { OpenedSale } from '../../billing/page/sales-page.ts'
import type { Product } from '../../masters/operations.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { focusQuietly, takeTyped } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { stopAtWrongBox } from '../../toolkit/page/fields.ts'
import { addKeys, type KeyRow } from '../../toolkit/page/keys.ts'
import { untilEnd } from '../../toolkit/page/lifetime.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { keysWaitFor } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { saveFirst } from '../../toolkit/page/unsaved.ts'
import { ownView, type View } from '../../trade/page/bill.ts'
import { isComplete } from '../../trade/rules/bill-state.ts'
import { allSent, forKitchen } from '../rules/kitchen.ts'
import { showCart, slideOut } from './cart.ts'
import { showCustomer } from './customer.ts'
import { dining } from './dining.ts'
import { floor } from './floor.ts'
import { followGuests } from './guests.ts'
import { showHeld } from './held.ts'
import { buildCounter, mode, touchView } from './mode.ts'
import { offerPayLater } from './pay-later.ts'
import { choosePaymentButtons } from './payment-buttons.ts'
import { showTableBar } from './table-bar.ts'
import { seating, tables } from './tables.ts'
import { showProducts } from './tiles.ts'
import './pos.css'

/** A new bill waits so many milliseconds for its number. */
const NUMBER_MS = 5000

export type Counter = ReturnType<typeof openCounter>

/** Builds the counter for touch screens around the bill on the page. `show(true)` switches to the counter, `show(false)` back. */
export function openCounter({ bill, payment, newParty, newProduct, editProduct }: OpenedSale) {
  buildCounter()
  const search = the<HTMLInputElement>('#posSearch')
  /** Puts the cursor into the search box, where codes are typed and scanned. What is left there of the last search is selected. */
  const toSearch = () => mode.isOn && !floor.isOpen && document.activeElement !== search && search.select()
  const isFree = () => mode.isOn && !floor.isOpen && !topModal()

  const customer = showCustomer(bill, { toSearch })
  async function add(product: Product, qty: number, batchId: number | null = null) {
    if (document.activeElement?.matches('.order input')) takeTyped() // one more is added to the quantity that was just typed
    if (!(await customer.need())) {
      await ui.alert('Select Customer', 'Please select a customer first.', 'info')
      return customer.open()
    }
    await bill.addLine({ product, qty, batchId })
  }
  const products = showProducts(bill, { add, editProduct })
  const cart = showCart(bill, { toSearch })
  const held = showHeld(bill, cart, { toSearch, findPlace: seating.findPlace })
  const later = offerPayLater({ bill, payment })
  const { hold, keepOnly, discardBill: drop } = held
  followGuests(bill, { pending: () => forKitchen(bill.now.lines, held.cooking).fresh.length, hold, drop, keepOnly })
  const drawBar = showTableBar(bill)

  // ---- switching between the two views

  const view: View = Object.create(touchView, { scanned: { value: (code: string) => (floor.isOpen ? tables.scanned(code) : products.enter(code)) } })
  function show(on: boolean) {
    bill.view = on ? view : ownView
    bill.change({})
    if (!on) {
      floor.close()
      customer.close()
      held.closePopup()
      closeButtonList()
      return focusQuietly(the(bill.now.party ? ownView.product : ownView.party))
    }
    void products.count()
    requestIdleCallback(() => {
      void held.refresh()
      void ask('docStamp:me') // the user's name for kitchen tickets, read before it is needed
    })
    if (bill.now.savedId === null && !bill.opening) void customer.need()
    tables.follow({ bill, counter })
    toSearch()
  }
  dining.whenTold(drawBar)
  saveFirst(() => held.isChanged() && 'ask')

  // ---- buttons and keys

  /**
   * Takes all lines off the bill after asking; its customer, note and table stay. A bill that was made of something else, such as the order of guests, is given up:
   * their order stays as it was.
   */
  async function clear() {
    const { lines, savedId, seat, origins } = bill.now
    if (lines.length === 0) return
    if (held.key() && savedId === null && !seat?.soSync) {
      if ((await held.askToCancel({ fromClear: true })) === 'clear-only') bill.change({ lines: [] })
      return
    }
    if (!(await ui.ask({ title: 'Clear all items?', text: 'All products will be removed from this bill.', yes: 'Clear All', loses: true }))) return
    if (savedId === null && Object.values(origins).some(Boolean)) {
      bill.close() // what is scanned from now on is for the next order
      await slideOut(cart.rows())
      return held.discardBill()
    }
    toSearch()
    const cleared = bill.now.lines
    const takeOff = () => {
      const places = cleared.map(bill.placeOf) // a dish can have been added meanwhile, and a price can have changed
      bill.change({ lines: bill.now.lines.filter((_line, place) => !places.includes(place)) })
    }
    await keysWaitFor(cart.leave(cart.rows(), takeOff))
    held.forget()
  }

  /** Waits for the bill's number, which is asked for again and again after the line was cut. */
  const numbered = () =>
    new Promise<void>(done => {
      setTimeout(done, NUMBER_MS)
      bill.whenChanged(({ number }) => number && done())
    })

  /** Generates the bill, or tells the user what it lacks. */
  async function generate(): Promise<unknown> {
    await bill.added()
    const { party, lines, date, number } = bill.now
    if (party && lines.length > 0 && date && !number) await ui.busy('Waiting for the bill’s number…', numbered)
    if (isComplete(bill.now)) return bill.generate()
    if (!party) await ui.alert('Select Customer', 'Please select a customer first.', 'info')
    else if (lines.length === 0) await ui.alert('No Items', 'Add at least one product to the bill.', 'info')
    else await ui.alert('Generate Invoice', `Invoice number / date is missing.${date && ' The server is being asked for the number again.'}`, 'info')
  }

  // Buttons don't take the cursor, so that the next typed or scanned text is a product.
  for (const pane of ['.catalogue', '.order'])
    the(pane).addEventListener('mousedown', event => (event.target as Element).closest('button') && event.preventDefault())
  const press = (selector: string, act: () => unknown) => the(selector).addEventListener('click', () => void act())
  press('#posClearAll', clear)
  press('#posHoldBtn', held.hold)
  press('#posGenerateBtn', generate)
  press('#posNewProduct', newProduct)
  press('#posNewCustomer', () => {
    customer.close()
    toSearch() // else the next typed text would search for a customer
    return newParty()
  })
  press('#posScan', () => search.select())

  const group = 'This bill'
  const here = () => document.activeElement
  /** A wrong phone number stops these keys, as it stops their buttons. */
  const unlessWrong = (act: () => unknown) => () => void (stopAtWrongBox(the('.order')) || act())
  const own: KeyRow[] = [
    {
      key: 'F2',
      label: 'Products',
      says: 'Search products, or scan',
      act() {
        customer.close()
        search.select()
      },
    },
    { key: 'F3', label: 'Tables', says: 'Back to the tables', act: () => void seating.toFloor() },
    {
      key: 'F4',
      label: 'Customer',
      says: 'Change the customer',
      act() {
        held.closePopup() // it would lie over the customers
        customer.open()
      },
    },
    { key: 'F6', label: 'KOT', says: 'Print a KOT and put the order aside', act: unlessWrong(held.hold) },
    { key: 'F8', label: 'Generate', says: 'Generate Invoice', makes: 'the invoice', act: unlessWrong(generate) },
    { key: 'Ctrl+D', label: 'Discount', says: 'Discount of the bill', act: () => the<HTMLInputElement>('#posDiscount').select() },
  ]
  addKeys([
    ...own.map(row => ({ ...row, group, when: () => isFree() && (row.key !== 'F3' || dining.isAvailable) })),
    { key: 'F3', when: () => isFree() && !dining.isAvailable, act() {}, keeps: /^F3$/ }, // who looks for the tables doesn't want a new customer
    { key: 'Enter', when: () => isFree() && here() === search, act: () => void products.enter(search.value) },
    { key: 'Escape', when: () => isFree() && here() === search && search.value !== '', act: products.clear },
    // Enter in a box of the order takes over its value and leads back to the search.
    { key: 'Enter', when: () => isFree() && here()?.matches('.order input') === true, act: toSearch },
    {
      key: 'Escape',
      when: () => isFree() && (customer.isOpen || !the('#posHeldPop').hidden),
      act() {
        customer.close()
        held.closePopup()
        toSearch()
      },
    },
  ])
  document.addEventListener(
    'click',
    ({ target }) => {
      const element = target as Element
      if (element.closest('.swal2-container, .suggest')) return
      if (!element.closest('.order-for')) customer.close()
      if (!element.closest('.held')) held.closePopup()
    },
    { signal: untilEnd(), capture: true }, // before the pressed tile is drawn anew, and no longer in its place
  )

  const closeButtonList = choosePaymentButtons()

  const counter = {
    show,
    held,
    clear,
    generate,
    /** For bills that are paid later. */
    later,
    enter: products.enter,
    /** The dishes of this order that were sent to the kitchen, with the numbers of their tickets. */
    sentDishes() {
      const { numbers } = held.cooking
      const names = Object.fromEntries(bill.now.lines.map(({ id, prod_name }) => [id, prod_name]))
      const dishes = allSent({ ...held.cooking, names })
      return { items: dishes.map(({ name, qty }) => ({ name, qty })), kotNos: [...numbers] }
    },
  }
  return counter
}
