// The page of a document: everything that bills, purchases and orders show alike. What is its own, its side answers.
import { settingsOf } from '../../core/rules/settings.ts'
import { productFacts } from '../../masters/rules/product.ts'
import { must } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { needed } from '../../toolkit/page/needed.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { orgTypes } from '../../toolkit/rules/screens.ts'
import { type Bill, openBill } from './bill.ts'
import { billActions, showActions } from './bill-actions.ts'
import { billHead, openShelves, showHead } from './bill-head.ts'
import { installBillKeys } from './bill-keys.ts'
import { installFreshBill } from './fresh-bill.ts'
import { itemTable, showItemTable } from './item-table.ts'
import { askedToOpen } from './open-saved.ts'
import { partyBox, showPartyBox } from './party-box.ts'
import { showPriceMode } from './price-mode.ts'
import { productBox, showProductBox } from './product-box.ts'
import { publishBill } from './published.ts'
import { showQuantityCalculator } from './quantity-calculator.ts'
import { showQuickParty } from './quick-party.ts'
import { showQuickProduct } from './quick-product.ts'
import type { Side } from './side.ts'
import { takePayments } from './take-payments.ts'
import { showTotals, totalsBlock } from './totals-block.ts'
import { tradePage } from './trade-page.ts'
import { typeEarly } from './type-early.ts'
import './trade.css'

interface OwnParts<Own extends object, Sent> {
  /** Beside the party's card. */
  besideParty?: Markup
  /** Buttons before the one that saves. */
  actions?: Markup
  /** Brings them to life, before other subsystems add theirs. */
  start?(bill: Bill<Own, Sent>): void
}

export async function openTradePage<Own extends object, Sent>(side: Side<Own, Sent>, { besideParty, actions, start }: OwnParts<Own, Sent> = {}) {
  show(html`${billHead(side)}<div class="sheet bill-head">${partyBox(side.words, besideParty)}</div>
  <div class="sheet bill-lines">${productBox}${itemTable}${totalsBlock}</div>
  ${billActions(actions)}`)
  the('#page').classList.add('with-lines') // a :has in the style sheet would be worked out again at each line
  const endEarly = typeEarly()

  const address = new URLSearchParams(location.search)
  const date = today(new Date())
  let isOpen = () => {}
  const opened = new Promise<void>(done => void (isOpen = done))
  const stock = openShelves(side, date, address.has('edit') ? opened : undefined)
  // Taken for "no GSTIN" and "no stock check", an unanswered question would make wrong bills.
  const [org, settings, user] = await needed(Promise.all([must('getOrganisation'), must('getSettings').then(settingsOf), must('getLocalUser')]))
  const manufacturer = Number(org.org_type) === orgTypes.manufacturer
  const own = openBill(
    side,
    { date, inclusive: address.has('gpm') ? address.get('gpm') === '1' : !manufacturer && settings.gstPriceMode },
    {
      taxed: hasGst(org.org_gst),
      mrpEnabled: settings.mrp_enabled,
      stockChecked: settings.stock_check_enabled,
      manufacturer,
      education: Number(org.org_type) === orgTypes.education,
      freeQuantity: settings.free_qty_enabled,
      showMrp: settings.show_mrp_in_search_enabled,
      userId: user?.user_id ?? 0,
    },
  )
  const bill = own as unknown as Bill

  showHead(bill)
  const table = showItemTable(bill)
  showQuantityCalculator(bill)
  showTotals(bill)
  const productEntry = showProductBox(bill, table)
  showQuickProduct(bill, productEntry, productFacts(org, settings))
  const party = showPartyBox(bill, { picked: productEntry.next })
  const enterParty = showQuickParty(bill, productEntry.next)
  showActions(bill)
  const payment = side.payments && takePayments(bill, { autoAdvance: settings.advance_auto_apply }, side.payments)
  installBillKeys(bill, table, productEntry)
  showPriceMode(bill)
  publishBill(bill, productEntry)
  installFreshBill()
  start?.(own)
  await tradePage.run({ bill, payment, enterParty })
  const asked = askedToOpen(address)
  void bill.lookUp(() => endEarly() && !asked && party.takeTyped() && productEntry.takeTyped())
  if (asked) bill.opening = opened
  if (asked?.previews !== false) side.previewNumber?.(own)
  try {
    await stock(bill)
    await asked?.open(bill)
    isOpen()
    if (address.has('pay')) await payment?.openSaved(Number(address.get('edit')))
  } catch (error) {
    isOpen()
    await ui.alert('The products could not be loaded', (error as Error).message)
  }
}
