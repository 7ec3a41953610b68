// Gives new lines the price that the customer last paid, if the company wants that. What the user types afterwards stays.
import { isWalkIn } from '../../masters/rules/party.ts'
import { must } from '../../toolkit/page/ask.ts'
import { atMost } from '../../toolkit/page/at-most.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Bill } from '../../trade/page/bill.ts'
import { showWritten, withNumbers } from '../../trade/page/published.ts'
import { atOwnPrice } from '../../trade/rules/area-price.ts'
import { type BillingItem, unitPriceOf } from '../../trade/rules/line.ts'
import { lineRate } from '../../trade/rules/trade-math.ts'
import { atLastPrice, awaitingLastPrice, hasGivenPrice, type LastPrice, notAwaiting } from '../rules/last-price.ts'
import './addons.css'

type Prices = Record<string, LastPrice>

/** A bill that is being saved waits so many milliseconds for these prices. */
const PATIENCE_MS = 4000

/**
 * Gives lines the price that the customer last paid for the product. When the bill gets another customer, the lines get that customer's prices. A price that
 * the user has typed stays. Does nothing when `isOn` is false.
 */
export function installLastPrices(bill: Bill, isOn: boolean) {
  const forAddOns = {
    ready: Promise.resolve(),
    isPriced: (line?: BillingItem | null) => line?.customerPrice?.own !== undefined,
    /** Gives a line that an add-on has put on the bill the customer's last price. */
    afterAdd(_index: number) {},
    /** Looks again for the last prices of the bill's customer. Returns how many lines have their usual price again until then. */
    onCustomer: () => 0,
  }
  publish({ PartyLastPrice: forAddOns })
  if (!isOn) return
  /** The last prices of one customer: the latest who was asked about. */
  let known: { id: number; prices: Prices } | undefined
  let asked: { id: number; answer: Promise<Prices> } | undefined

  /** Reads a customer's last prices once. After a failure he counts as having none, until he is chosen anew after somebody else. */
  async function pricesOf(id: number) {
    if (known?.id === id) return known.prices
    if (asked?.id !== id) {
      const read = must('getPartyLastPrices', { cus_id: id, exclude_bill_id: bill.now.savedId ?? 0 })
      const failed = (error: unknown): Prices => {
        console.error(error)
        return {}
      }
      asked = { id, answer: read.then(({ prices }) => prices, failed) }
    }
    const { answer } = asked
    const prices = await answer
    if (asked?.answer === answer) {
      known = { id, prices }
      asked = undefined
    }
    return prices
  }

  /** The GST rate of the line's product. In an estimate the line itself has none. */
  const rateOf = (line: BillingItem) => (bill.pricing().untaxed ? 0 : lineRate(bill.catalogue.products.find(({ id }) => id === line.id) ?? line))
  const atOwn = (line: BillingItem, change: (own: BillingItem) => BillingItem) => atOwnPrice(line, bill.pricing(), change)
  const priced = (line: BillingItem, prices: Prices) => atLastPrice(line, prices[line.id], rateOf(line), bill.pricing())

  /** Only the newest message is shown: those of a whole bill would cover the page. */
  let note: HTMLElement | undefined
  function say(text: string) {
    note?.remove()
    note = ui.toast(text, 'success', '', 2600)
    note.id = 'partyLastPriceToast'
  }

  function tell(lines: BillingItem[], prices: Prices) {
    const [line] = lines
    if (!line) return
    const name = bill.now.party?.cus_name
    if (lines.length > 1) return say(`${lines.length} items priced at ${name || 'customer'}'s last price`)
    const { inv_num, inv_date } = prices[line.id]!
    const from = [inv_num, inv_date].filter(Boolean).join(', ')
    say(`${line.prod_name || 'item'}: ${name || 'this customer'}'s last price ₹${line.prod_price.toFixed(2)}${from && ` (${from})`}`)
  }

  /** Reads the customer's last prices and gives them to the lines that wait for them. */
  async function settle() {
    const { party } = bill.now
    if (!party || isWalkIn(party)) {
      known = asked = undefined
      return
    }
    const prices = await pricesOf(party.id)
    await new Promise(done => setTimeout(done)) // the lines take the prices of the customer's type first
    if (bill.now.party !== party) return
    const lines = bill.now.lines.map(line => atOwn(line, own => (own.customerPrice?.awaits && hasGivenPrice(own) ? priced(own, prices) : own)))
    if (lines.every((line, place) => line === bill.now.lines[place])) return
    const before = bill.now.lines
    bill.change({ lines })
    tell(
      lines.filter((line, place) => line !== before[place] && line.customerPrice?.own),
      prices,
    )
  }
  let settling: Promise<void> | undefined
  function begin() {
    const run = settle().finally(() => {
      if (settling === run) settling = undefined
    })
    settling = run
  }

  /** Returns a new line at the customer's last price. Until that is known, the line waits for it. */
  function added(line: BillingItem): BillingItem {
    if (line.block_id || line.part === 1) return line
    const marked = { ...line, customerPrice: { usual: unitPriceOf(line), awaits: true as const } }
    if (known?.id !== Number(bill.now.party?.id)) {
      begin()
      return marked
    }
    const own = priced(marked, known.prices)
    if (own.customerPrice?.own) tell([own], known.prices)
    return own
  }
  /** Gives the lines their usual prices, until the last prices of the bill's customer are known. Returns how many lines had another price. */
  function startAnew() {
    const before = bill.now.lines
    const lines = before.map(line => atOwn(line, own => (hasGivenPrice(own) ? awaitingLastPrice(own, bill.pricing()) : own)))
    bill.change({ lines })
    begin()
    return lines.filter((line, place) => before[place]!.customerPrice?.own && !line.customerPrice?.own).length
  }
  bill.lineAdded.on(({ index, line }) => ({ index, line: added(line) }))
  bill.partyChanged.on(() => void startAnew())
  forAddOns.onCustomer = startAnew
  forAddOns.afterAdd = index => {
    const line = bill.now.lines[index]
    if (line && !line.customerPrice) showWritten(bill, bill.now.lines.with(index, added(withNumbers(line))))
  }
  // A bill that is saved at once still gets the last prices, if they arrive in time. Later ones change nothing.
  bill.late.on(async () => {
    const { lines } = bill.now
    if (!lines.some(line => line.customerPrice?.awaits)) return
    if (settling) await ui.busy('Saving…', () => atMost(settling, PATIENCE_MS))
    bill.change({ lines: bill.now.lines.map(notAwaiting) })
  })
}
