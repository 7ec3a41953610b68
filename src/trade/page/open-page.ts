// The page of a document: everything that bills, purchases and orders show alike. What is its own, its side answers.
import { settingsOf } from '../../core/rules/settings.ts'
import { productFacts } from '../../masters/rules/product.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { lifetime, renewed } from '../../toolkit/page/lifetime.ts'
import { needed } from '../../toolkit/page/needed.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { orgTypes } from '../../toolkit/rules/screens.ts'
import type { Catalogue } from '../operations.ts'
import { type Bill, openBill } from './bill.ts'
import { billActions, showActions } from './bill-actions.ts'
import { billHead, openShelves, showHead } from './bill-head.ts'
import { installBillKeys } from './bill-keys.ts'
import { itemTable, showItemTable } from './item-table.ts'
import { emptyPage, publishRefresh, type TypedAhead } from './next-bill.ts'
import { askedToOpen } from './open-saved.ts'
import { partyBox, showPartyBox } from './party-box.ts'
import { showPriceMode } from './price-mode.ts'
import { type ProductBox, productBox, showProductBox } from './product-box.ts'
import { publishBill } from './published.ts'
import { showQuantityCalculator } from './quantity-calculator.ts'
import { showQuickParty } from './quick-party.ts'
import { showQuickProduct } from './quick-product.ts'
import { whenScanned } from './scanner.ts'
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

/** Taken for "no GSTIN" and "no stock check", an unanswered question would make wrong bills. */
const readCompany = () => Promise.all([must('getOrganisation'), must('getSettings').then(settingsOf), must('getLocalUser')])
type Company = Awaited<ReturnType<typeof readCompany>>

/** What the next bill has of the last one: what was typed for it, the company as it is now, and the catalogue, which is as good as this PC's copy. */
interface Before {
  ahead: TypedAhead
  company: Promise<Company>
  catalogue?: Catalogue
}

/** Ends when the first bill can be used; others follow on the same page. */
export async function openTradePage<Own extends object, Sent>(side: Side<Own, Sent>, parts: OwnParts<Own, Sent> = {}, before?: Before) {
  const { besideParty, actions, start } = parts
  show(html`${billHead(side)}<div class="sheet bill-head">${partyBox(side.words, besideParty)}</div>
  <div class="sheet bill-lines">${productBox}${itemTable}${totalsBlock}</div>
  ${billActions(actions)}`)
  the('#page').classList.add('with-lines') // a :has in the style sheet would be worked out again at each line
  const endEarly = typeEarly()

  const address = new URLSearchParams(location.search)
  const date = today(new Date())
  let isOpen = () => {}
  const opened = new Promise<void>(done => void (isOpen = done))
  const shelves = openShelves(side, date, address.has('edit') ? opened : undefined, before?.catalogue)
  const [org, settings, user] = await (before?.company ?? needed(readCompany()))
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
    next,
  )
  const bill = own as unknown as Bill

  let productEntry!: ProductBox
  let party!: ReturnType<typeof showPartyBox>
  let payment: ReturnType<typeof takePayments> | undefined
  const end = lifetime(() => {
    showHead(bill)
    const table = showItemTable(bill)
    showQuantityCalculator(bill)
    showTotals(bill)
    productEntry = showProductBox(bill, table)
    showQuickProduct(bill, productEntry, productFacts(org, settings))
    party = showPartyBox(bill, { picked: productEntry.next })
    whenScanned(the('#productSearch'), productEntry.scanned, party.forCodes(productEntry.takeCodes))
    const enterParty = showQuickParty(bill, productEntry.next)
    showActions(bill)
    payment = side.payments && takePayments(bill, { autoAdvance: settings.advance_auto_apply }, side.payments)
    installBillKeys(bill, table, productEntry)
    showPriceMode(bill)
    publishBill(bill, productEntry)
    publishRefresh(bill.renew)
    start?.(own)
    tradePage.begins({ bill, payment, enterParty })
  })

  function next(ahead: TypedAhead) {
    ahead.opens()
    ;(document.activeElement as HTMLElement | null)?.blur() // a list that is open under a box closes
    end()
    const address = emptyPage()
    address.searchParams.delete('from')
    history.replaceState(history.state, '', address)
    void ask('documentEnds').then(() => renewed.run())
    void openTradePage(side, parts, { ahead, company: readCompany().catch(() => [org, settings, user]), catalogue: shelves.usual() })
  }

  const asked = askedToOpen(address)
  void bill.lookUp(() => endEarly() && !asked && party.takeTyped() && productEntry.takeTyped())
  if (asked) bill.opening = opened
  if (asked?.previews !== false) side.previewNumber?.(own)
  try {
    await shelves.stock(bill)
    await asked?.open(bill)
    isOpen()
    await before?.ahead.typeOn(bill, productEntry)
    if (address.has('pay')) await payment?.openSaved(Number(address.get('edit')))
  } catch (error) {
    isOpen()
    await ui.alert('The products could not be loaded', (error as Error).message)
  }
}
