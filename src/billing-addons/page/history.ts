// Shows beside the bill what its customer has bought before. One press puts a product, the ticked products or a whole bill on the new bill. The panel opens by
// itself, but never takes the cursor then.
import type { Party } from '../../masters/operations.ts'
import { isWalkIn } from '../../masters/rules/party.ts'
import { isService } from '../../masters/rules/product.ts'
import { must, type Unanswered } from '../../toolkit/page/ask.ts'
import { use } from '../../toolkit/page/controls.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { opensUnasked } from '../../toolkit/page/double-tap.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { atEnd } from '../../toolkit/page/lifetime.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Bill } from '../../trade/page/bill.ts'
import { type Added, type BoughtProduct, type BuyHistory, type EarlierBill, resultText, subtitle } from '../rules/buy-history.ts'
import { failure, historyView } from './history-view.ts'
import './history.css'

/** A history is read again after so many milliseconds. */
const KEPT_MS = 60_000

const frame = html`<aside id="pbhDock" aria-label="Customer buying history" data-no-unsaved hidden><header><div><b></b><small class="muted"></small></div><button type="button" class="btn btn-row" data-does="dismiss" title="Close (ALT+7 / 🕘 icon shows it again)">✕ Close</button></header>
  <div class="pbh-tools"><button type="button" class="tab" data-tab="items">Items</button><button type="button" class="tab" data-tab="bills">Bills</button>
    <input type="search" class="form-control" id="pbhSearch" placeholder="Search…" autocomplete="off" data-no-unsaved></div>
  <div class="pbh-quick"><button type="button" data-does="tickDue" title="Tick the items whose usual gap has passed">Tick due</button>
    <button type="button" data-does="tickLast" title="Tick the items of the last bill">Tick last bill</button><button type="button" data-does="clear" title="Clear all ticks">Clear</button></div>
  <div class="pbh-body"></div>
  <footer><p></p><button type="button" class="btn btn-quiet" data-does="addLast" title="Add every item of the last bill with the same qty">Add last bill</button>
    <button type="button" class="btn btn-primary" data-does="addTicked"></button></footer></aside>`

/**
 * Adds a panel that shows what the customer has bought before. From there the user can put products, or all goods of an earlier bill, on the open bill. The
 * panel opens by Alt+7 or its button, and on a new bill by itself when the customer has bought something before.
 */
export function installHistory(bill: Bill) {
  const dock = addElement(frame)
  const search = the<HTMLInputElement>('#pbhSearch')
  const body = the('.pbh-body', dock)
  const button = (does: string) => the<HTMLButtonElement>(`[data-does=${does}]`, dock)

  let kept: { id: number; at: number; history: BuyHistory } | undefined
  let asked: { id: number; answer: Promise<BuyHistory | Unanswered> } | undefined
  /** The customer whose history is shown; undefined while the panel is closed. */
  let shown: Party | undefined
  let dismissed = 0
  let failed: Unanswered | undefined
  let isAdding = false
  let tab: 'items' | 'bills' = 'items'
  let ticked = new Set<number>()
  let typed = new Map<number, string>()

  const isEligible = (party: Party | null): party is Party => party !== null && party.id > 0 && !isWalkIn(party) && bill.now.salesType !== 1
  const history = () => (kept && kept.id === Number(shown?.id) ? kept.history : undefined)

  function read(id: number) {
    if (kept?.id === id && Date.now() - kept.at < KEPT_MS) return Promise.resolve(kept.history)
    if (asked?.id === id) return asked.answer
    kept = undefined
    const answer = must('getPartyBuyHistory', { cus_id: id, exclude_bill_id: bill.now.savedId ?? 0 }).then(
      history => {
        if (asked?.answer === answer) kept = { id, at: Date.now(), history }
        return history
      },
      (error: Unanswered) => error,
    )
    asked = { id, answer }
    void answer.finally(() => asked?.answer === answer && (asked = undefined))
    return answer
  }

  const view = historyView(bill, history)
  const { productOf, nameOf, inBill } = view
  const choices = () => ({ search: search.value, ticked, typed, isAdding })

  function draw(fromTop = false) {
    if (!shown) return
    const now = history()
    for (const link of dock.querySelectorAll<HTMLElement>('[data-tab]')) link.classList.toggle('active', link.dataset.tab === tab)
    the('header b', dock).textContent = shown.cus_name || 'Customer'
    the('header small', dock).textContent = now
      ? subtitle(now, id => productOf(id) !== undefined)
      : failed
        ? "Couldn't load buying history"
        : 'Loading buying history…'
    the('.pbh-quick', dock).hidden = button('addTicked').hidden = tab !== 'items'
    const { scrollTop } = body
    const cursor = document.activeElement
    const place = body.contains(cursor) ? idAt(cursor!) : undefined
    body.innerHTML = (now ? view[tab](now, choices()) : failed ? failure(failed) : html`<p class="muted">Loading…</p>`).text
    body.scrollTop = fromTop ? 0 : scrollTop
    if (place) body.querySelector<HTMLElement>(`[data-id="${place}"] .cell`)?.focus({ preventScroll: true })
    drawFoot()
  }
  function drawFoot() {
    button('addTicked').textContent = `Add ticked (${ticked.size})`
    button('addTicked').disabled = isAdding || ticked.size === 0
    button('addLast').disabled = isAdding || !history()?.bills[0]?.items.length
  }
  function say(text: string, look = '') {
    const line = the('footer p', dock)
    line.textContent = text
    line.className = look
  }

  // ---- opening and closing

  /** In a small window the panel opens only when the user asks for it. */
  const isWide = matchMedia('(min-width: 1101px)')
  const toBill = () => use(the(bill.view.product))
  function open(party: Party, byItself: boolean) {
    shown = party
    tab = 'items'
    ticked = new Set()
    typed = new Map()
    search.value = ''
    taken = product.value
    say('')
    dock.hidden = false
    dock.classList.toggle('blink', byItself)
    document.body.classList.add('pbh-docked')
    draw(true)
  }
  function close() {
    shown = undefined
    dock.hidden = true
    document.body.classList.remove('pbh-docked')
  }
  atEnd(close)
  function dismiss() {
    dismissed = shown?.id || 0
    close()
    toBill()
  }

  async function load(party: Party) {
    const read_ = await read(party.id)
    if (bill.now.party !== party) return false
    failed = read_ instanceof Error ? read_ : undefined
    return true
  }

  async function follow(party: Party) {
    if (shown && shown.id !== party.id) close()
    if (!isEligible(party)) return close()
    if (!(await load(party))) return
    if (shown) return draw()
    if (bill.now.savedId !== null || dismissed === party.id || !isWide.matches) return
    if (failed ? !failed.saysNo : kept?.history.products.length) opensUnasked(dock, () => open(party, true))
  }

  async function toggle() {
    if (shown) return dismiss()
    const { party, salesType } = bill.now
    if (!isEligible(party)) {
      const why = party && isWalkIn(party) ? 'Walk-in customer has no buying history — pick the customer first' : 'Select a customer first'
      return ui.toast(party && salesType === 1 && !isWalkIn(party) ? 'Buying history is for normal sales only' : why, 'warning', '', 3000)
    }
    if (dismissed === party.id) dismissed = 0
    open(party, false)
    search.focus()
    if ((await load(party)) && shown) draw()
  }

  // ---- putting things on the bill

  /** Puts products on the bill, one after the other. Stops when the page shows a message, so that the user can read it. */
  async function add(wanted: { prod_id: number; qty: number; name: string }[], doing: string) {
    if (isAdding || wanted.length === 0) return
    isAdding = true
    say(doing)
    drawFoot()
    const result: Added & { left: Set<number> } = {
      asked: wanted.length,
      done: 0,
      failures: [],
      isStopped: false,
      left: new Set(wanted.map(({ prod_id }) => prod_id)),
    }
    try {
      for (const [place, { prod_id, qty, name }] of wanted.entries()) {
        const product = productOf(prod_id)
        const amount = product && isService(product) ? 1 : qty
        const fail = (why: string) => result.failures.push({ name, why })
        if (!product) fail('not in product list now')
        else if (!(amount > 0)) fail('qty is 0')
        else {
          if (wanted.length > 1) say(`Adding ${place + 1}/${wanted.length}: ${name}…`)
          let why = ''
          const index = await bill.addLine({ product, qty: amount, refused: text => void (why = text) })
          if (index === undefined) fail(why || 'Not added')
          else {
            result.done++
            result.left.delete(prod_id)
          }
          if (why) {
            result.isStopped = true
            break
          }
        }
      }
    } finally {
      isAdding = false
      say(resultText(result), result.done === 0 && result.failures.length > 0 ? 'bad' : 'good')
      draw()
    }
    return result
  }

  const bought = (id: number) => history()?.products.find(({ prod_id }) => prod_id === id)
  async function addRow(id: number, byEnter = false) {
    const product = bought(id)
    if (!product) return
    const boxes = quantities()
    const place = boxes.indexOf(document.activeElement as HTMLInputElement)
    const result = await add([{ prod_id: id, qty: view.toAdd(product, { typed }), name: nameOf(id) }], `Adding ${nameOf(id)}…`)
    if (!result || result.isStopped) return
    ticked.delete(id)
    typed.delete(id)
    draw()
    const now = quantities()
    if (byEnter) use(now[Math.min(place + 1, now.length - 1)] ?? search)
    else toBill()
  }
  async function addTicked() {
    const wanted = history()?.products.filter(({ prod_id }) => ticked.has(prod_id)) ?? []
    const result = await add(
      wanted.map(product => ({ prod_id: product.prod_id, qty: view.toAdd(product, { typed }), name: nameOf(product.prod_id) })),
      `Adding ${counted(wanted.length, 'item')}…`,
    )
    if (!result) return
    ticked = result.left
    draw()
    if (!result.isStopped) toBill()
  }
  async function repeat(earlier: EarlierBill | undefined) {
    const wanted = earlier?.items.map(({ prod_id, qty, prod_name }) => ({ prod_id, qty, name: nameOf(prod_id, prod_name) })) ?? []
    const result = await add(wanted, `Adding bill ${earlier?.inv_num}…`)
    if (result && !result.isStopped) toBill()
  }

  function tick(which: (product: BoughtProduct) => boolean) {
    for (const product of history()?.products ?? []) {
      if (which(product) && productOf(product.prod_id) && inBill(product.prod_id) === 0) ticked.add(product.prod_id)
    }
    tab = 'items'
    draw()
  }

  // ---- the user

  const quantities = () => [...body.querySelectorAll<HTMLInputElement>('.cell:not(:disabled)')]
  const idAt = (element: Element) => Number(element.closest<HTMLElement>('[data-id]')?.dataset.id)
  const does: Record<string, (at: HTMLElement) => unknown> = {
    dismiss,
    tickDue: () => tick(({ due }) => due),
    tickLast: () => tick(({ last_bill_id }) => last_bill_id === history()?.bills[0]?.bill_id),
    clear() {
      ticked = new Set()
      draw()
    },
    addRow: at => addRow(idAt(at)),
    addTicked,
    addLast: () => repeat(history()?.bills[0]),
    addBill: at => repeat(history()?.bills.find(({ bill_id }) => bill_id === Number(at.closest<HTMLElement>('[data-bill]')!.dataset.bill))),
  }
  dock.addEventListener('click', ({ target }) => {
    const at = (target as Element).closest<HTMLElement>('[data-does], [data-tab]')
    if (at?.dataset.does) void does[at.dataset.does]!(at)
    else if (at) {
      tab = at.dataset.tab as typeof tab
      draw(true)
    }
  })
  dock.addEventListener('input', ({ target }) => {
    const box = target as HTMLInputElement
    if (box === search) return draw()
    if (box.type !== 'checkbox') return void typed.set(idAt(box), box.value)
    if (box.checked) ticked.add(idAt(box))
    else ticked.delete(idAt(box))
    drawFoot()
  })

  const product = the<HTMLInputElement>('#productSearch')
  let taken = ''
  let waiting: ReturnType<typeof setTimeout>
  /**
   * Draws the panel anew when the bill's lines change, and searches it for what is typed in the bill's product box. Waits a moment, so as not to slow a
   * scanner.
   */
  function followBill() {
    if (!shown) return
    clearTimeout(waiting)
    waiting = setTimeout(() => {
      if (isAdding || when()) return
      const isOther = product.value !== taken
      if (isOther) search.value = taken = product.value
      if (isOther && taken.trim()) tab = 'items'
      draw(isOther)
    }, 250)
  }
  for (const type of ['input', 'focus']) product.addEventListener(type, followBill)

  const step = (by: 1 | -1) => () => {
    const boxes: HTMLInputElement[] = [search, ...quantities()]
    const place = boxes.indexOf(document.activeElement as HTMLInputElement)
    if (place < 0 || boxes.length === 1) return false
    use(boxes[Math.max(0, Math.min(place + by, boxes.length - 1))]!)
  }
  const when = () => dock.contains(document.activeElement)
  addKeys([
    { key: 'Escape', when, act: toBill },
    { key: 'Ctrl+Enter', when, act: () => void addTicked() },
    { key: 'ArrowDown', when, act: step(1) },
    { key: 'ArrowUp', when, act: step(-1) },
    {
      key: 'Enter',
      when,
      act() {
        const at = document.activeElement as HTMLElement
        if (at === search) return void (quantities()[0] && use(quantities()[0]!))
        if (at.matches('.cell')) return void addRow(idAt(at), true)
        at.click()
      },
    },
    { key: 'Alt+7', label: 'Buying history', says: 'Customer buying history', group: 'This bill', act: () => void toggle() },
  ])

  the('.party-marks').insertAdjacentHTML(
    'afterbegin',
    html`<button type="button" class="icon-row" id="buyHistoryBtn" tabindex="-1" title="Customer buying history (ALT+7)"><i class="bi bi-clock-history"></i></button>`
      .text,
  )
  the('#buyHistoryBtn').addEventListener('click', () => void toggle())
  bill.partyChanged.on(party => void follow(party))
  bill.saved.on(() => void (kept = undefined))
  bill.whenChanged((now, before) => {
    if (shown && now.salesType === 1) close()
    else if (now.lines !== before.lines) followBill()
  })
  const leave = () => {
    if (!shown) return
    close()
    toBill()
  }
  publish({ PartyBuyHistory: { toggle, open: () => shown || toggle(), close: leave } })
}
