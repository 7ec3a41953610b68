// The panel with a customer's history, from which the user puts products, or a whole bill, on the open bill.
import type { Party } from '../../masters/operations.ts'
import { useControl } from '../../toolkit/page/controls.ts'
import { addElement, enterValue, the } from '../../toolkit/page/dom.ts'
import { opensUnasked } from '../../toolkit/page/double-tap.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { atEnd } from '../../toolkit/page/lifetime.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import type { Bill } from '../../trade/page/bill.ts'
import type { BoughtProduct, EarlierBill } from '../rules/buy-history.ts'
import { addBought, type Wanted } from './add-bought.ts'
import { type Choices, type HistoryAnswer, historyView, idAt, panelFrame } from './history-view.ts'

/** What the user has chosen, apart from the text of the search. It begins anew each time the panel opens. */
const nothingChosen = () => ({ tab: 'items' as Choices['tab'], ticked: new Set<number>(), typed: new Map<number, string>() })

/** Returns the boxes for quantities in which the user can type. */
const quantitiesIn = (dock: HTMLElement) => [...dock.querySelectorAll<HTMLInputElement>('.cell:not(:disabled)')]

/**
 * Calls `changed` when the bill's lines or the text in its product box have changed, as long as `isActive` returns true. Waits a moment, so as not to slow a
 * scanner. `typed` is the text, if it is another one than before. Returns the function that takes the present text as known.
 */
function followBill(bill: Bill, isActive: () => boolean, changed: (typed: string | undefined) => void) {
  const product = the<HTMLInputElement>('#productSearch')
  let known = ''
  let waiting: ReturnType<typeof setTimeout> | undefined
  function look() {
    waiting = undefined
    if (!isActive()) return
    const typed = product.value === known ? undefined : product.value
    known = product.value
    changed(typed)
  }
  function follow() {
    clearTimeout(waiting)
    waiting = setTimeout(look, 250)
  }
  for (const type of ['input', 'focus', 'blur']) product.addEventListener(type, follow) // who has picked a product goes on to its quantity
  bill.whenChanged((now, before) => now.lines !== before.lines && follow())
  const looks = setInterval(() => waiting === undefined && product.value !== known && look(), 250) // that box is also filled and emptied without an event
  atEnd(() => clearInterval(looks))
  return () => void (known = product.value)
}

interface PanelActions {
  toBill: () => unknown
  addTicked: () => unknown
  addRow: (id: number, byEnter: boolean) => unknown
}

/** Adds the keys that count while the cursor is in the panel. The arrow keys go through the search box and the quantities. */
function addPanelKeys(dock: HTMLElement, { toBill, addTicked, addRow }: PanelActions) {
  const search = the<HTMLInputElement>('#pbhSearch')
  const step = (by: 1 | -1) => () => {
    const boxes = [search, ...quantitiesIn(dock)]
    const place = boxes.indexOf(document.activeElement as HTMLInputElement)
    if (place < 0 || boxes.length === 1) return false
    useControl(boxes[Math.max(0, Math.min(place + by, boxes.length - 1))]!)
  }
  function enter() {
    const at = document.activeElement as HTMLElement
    const [first] = quantitiesIn(dock)
    if (at === search) return void (first && useControl(first))
    if (at.matches('.cell')) return void addRow(idAt(at), true)
    at.click()
  }
  const when = () => dock.contains(document.activeElement)
  addKeys([
    { key: 'Escape', when, act: toBill },
    { key: 'Ctrl+Enter', when, act: () => void addTicked() },
    { key: 'ArrowDown', when, act: step(1) },
    { key: 'ArrowUp', when, act: step(-1) },
    { key: 'Enter', when, act: enter },
  ])
}

/**
 * Adds the panel with a customer's history, hidden at first. Returns functions that open, draw and close the panel. `answerOf` returns what is known of a
 * customer's history. `dismiss` is called when the user presses "Close", and must close the panel.
 */
export function historyPanel(bill: Bill, answerOf: (party: Party) => HistoryAnswer, dismiss: () => void) {
  const dock = addElement(panelFrame)
  const search = the<HTMLInputElement>('#pbhSearch')
  /** The customer whose history is shown; undefined while the panel is closed. */
  let shown: Party | undefined
  let chosen = nothingChosen()
  let isAdding = false

  const view = historyView(bill, dock, () => shown && answerOf(shown))
  const { history, productOf, nameOf } = view
  const choices = (): Choices => ({ ...chosen, search: search.value, isAdding })
  const draw = (fromTop = false) => shown && view.draw(bill.now.party ?? shown, choices(), fromTop) // his name may have been corrected

  function say(text: string, look = '') {
    const line = the('footer p', dock)
    line.textContent = text
    line.className = look
  }
  function show(party: Party) {
    shown = party
    chosen = nothingChosen()
    search.value = ''
    noteTyped()
    say('')
    dock.hidden = false
    document.body.classList.add('pbh-docked')
    draw(true)
  }
  function close() {
    shown = undefined
    dock.hidden = true
    document.body.classList.remove('pbh-docked')
  }
  atEnd(close)
  const toBill = () => useControl(the(bill.view.product))

  // ---- putting products on the bill

  /**
   * Returns what became of the products; undefined when there are none, or others are still being added. When a message has stopped them, the cursor goes back to
   * where it was.
   */
  async function add(wanted: readonly Wanted[], doing: string) {
    if (isAdding || wanted.length === 0) return
    const from = document.activeElement as HTMLElement
    const row = idAt(from)
    isAdding = true
    const product = the<HTMLInputElement>('#productSearch')
    if (product.value) search.value = '' // it follows that box
    enterValue(product, '', { __filled: true })
    noteTyped()
    say(doing)
    view.drawFoot(choices())
    try {
      const added = addBought(bill, wanted, productOf, say)
      void bill.arrive(added.then(({ notAdded }) => notAdded.size === 0))
      return await added
    } finally {
      isAdding = false
      draw()
      if (document.activeElement === document.body) (from.isConnected ? from : (dock.querySelector<HTMLElement>(`[data-id="${row}"] .cell`) ?? search)).focus()
    }
  }
  const wantedOf = (product: BoughtProduct): Wanted => ({ prod_id: product.prod_id, qty: view.toAdd(product, chosen), name: nameOf(product.prod_id) })

  async function addRow(id: number, byEnter = false) {
    const product = history()?.products.find(({ prod_id }) => prod_id === id)
    if (!product) return
    const result = await add([wantedOf(product)], `Adding ${nameOf(id)}…`)
    if (!result || result.isStopped) return
    chosen.ticked.delete(id)
    chosen.typed.delete(id)
    draw()
    const boxes = quantitiesIn(dock)
    const place = boxes.indexOf(document.activeElement as HTMLInputElement)
    if (byEnter) useControl(boxes[place + 1] ?? boxes[place] ?? search)
    else toBill()
  }
  async function addTicked() {
    const wanted = history()?.products.filter(({ prod_id }) => chosen.ticked.has(prod_id)) ?? []
    const result = await add(wanted.map(wantedOf), `Adding ${counted(wanted.length, 'item')}…`)
    if (!result) return
    chosen.ticked = result.notAdded
    draw()
    if (!result.isStopped) toBill()
  }
  async function repeat(earlier: EarlierBill | undefined) {
    const wanted = earlier?.items.map(({ prod_id, qty, prod_name }) => ({ prod_id, qty, name: nameOf(prod_id, prod_name) })) ?? []
    const result = await add(wanted, `Adding bill ${earlier?.inv_num}…`)
    if (result && !result.isStopped) toBill()
  }

  /** Ticks the products for which `which` returns true, unless they are on the bill already or aren't sold any more. */
  function tick(which: (product: BoughtProduct) => boolean) {
    for (const product of history()?.products ?? []) {
      if (which(product) && productOf(product.prod_id) && view.inBill(product.prod_id) === 0) chosen.ticked.add(product.prod_id)
    }
    chosen.tab = 'items'
    draw()
  }

  // ---- the user

  const does: Record<string, (at: HTMLElement) => unknown> = {
    dismiss,
    tickDue: () => tick(({ due }) => due),
    tickLast: () => tick(({ last_bill_id }) => last_bill_id === history()?.bills[0]?.bill_id),
    clear() {
      chosen.ticked = new Set()
      draw()
    },
    addRow: at => addRow(idAt(at)),
    addTicked,
    addLast: () => repeat(history()?.bills[0]),
    addBill: at => repeat(history()?.bills.find(({ bill_id }) => bill_id === Number(at.closest<HTMLElement>('[data-bill]')!.dataset.bill))),
  }
  dock.addEventListener('click', ({ target, detail }) => {
    if (detail > 1) return // who clicks twice wants the goods once
    const at = (target as Element).closest<HTMLElement>('[data-does], [data-tab]')
    if (at?.dataset.does) void does[at.dataset.does]!(at)
    else if (at) {
      chosen.tab = at.dataset.tab as Choices['tab']
      draw(true)
    }
  })
  dock.addEventListener('input', ({ target }) => {
    const box = target as HTMLInputElement
    if (box === search) return void draw()
    if (box.type !== 'checkbox') return void chosen.typed.set(idAt(box), box.value)
    if (box.checked) chosen.ticked.add(idAt(box))
    else chosen.ticked.delete(idAt(box))
    view.drawFoot(choices())
  })

  const noteTyped = followBill(
    bill,
    () => shown !== undefined && !isAdding && !dock.contains(document.activeElement),
    typed => {
      if (typed !== undefined) search.value = typed
      if (typed?.trim()) chosen.tab = 'items'
      draw(typed !== undefined)
    },
  )
  addPanelKeys(dock, { toBill, addTicked, addRow })

  return {
    /** The customer whose history is shown; undefined while the panel is closed. */
    shown: () => shown,
    /** Opens the panel for a customer. When it opens by itself, the cursor stays on the bill. */
    open(party: Party, byItself: boolean) {
      dock.classList.toggle('blink', byItself)
      if (byItself) return opensUnasked(dock, () => show(party))
      show(party)
      search.focus()
    },
    draw: () => void draw(),
    close,
    toBill,
  }
}
