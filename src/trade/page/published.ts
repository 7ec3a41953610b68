// Shows the bill to other makers' add-ons: as variables and functions on the page's window, all of the one state. Nivra's own code uses the bill itself.
import type { Party } from '../../masters/operations.ts'
import { publishProductFacts } from '../../masters/page/popup-names.ts'
import { isWalkIn } from '../../masters/rules/party.ts'
import { the } from '../../toolkit/page/dom.ts'
import { publish, publishLive } from '../../toolkit/page/publish.ts'
import { isAsking } from '../../toolkit/page/type-ahead.ts'
import { rupeesInWords } from '../../toolkit/rules/amount-words.ts'
import { readAmount } from '../../toolkit/rules/read-amount.ts'
import type { Catalogue, PartyCard } from '../operations.ts'
import type { BillState } from '../rules/bill-state.ts'
import { type BillingItem, soldBy, withFigures } from '../rules/line.ts'
import { inclusiveFigure, rateGroup } from '../rules/trade-math.ts'
import type { Bill } from './bill.ts'
import type { Company } from './company.ts'
import { showLineCard } from './line-columns.ts'
import { closeOptions, openOptions } from './option-list.ts'
import { cardMarkup, type PartyBox } from './party-box.ts'
import type { ProductBox } from './product-box.ts'
import { worded } from './totals-block.ts'

/**
 * Puts fields of the bill on the window, where other makers' add-ons read and set them. `names`: the field for each variable, such as `{ selectedCustomer:
 * 'party' }`.
 */
export function publishState<Own extends object>(bill: Bill<Own>, names: Record<string, keyof (BillState & Own)>) {
  const live = (field: keyof (BillState & Own)) => ({
    get: () => bill.now[field],
    set: (value: unknown) => bill.change({ [field]: value } as Partial<BillState & Own>),
  })
  publishLive(Object.fromEntries(Object.entries(names).map(([name, field]) => [name, live(field)])))
}

const numbers = [
  'id',
  'qty',
  'free_qty',
  'prod_price',
  'cp',
  'mrp',
  'productDiscount',
  'discPercentage',
  'groupDiscount',
  'cgst',
  'sgst',
  'exclusivePrice',
  'amount',
  'cgstAmount',
  'sgstAmount',
  'totalAmount',
] as const
/** What a line has when an add-on doesn't say otherwise. */
const undiscounted = { productDiscount: 0, discPercentage: 0 }

/** Returns a line or product with numbers where an add-on has written texts, such as "100.00". */
export function withNumbers<Goods extends Partial<BillingItem>>(goods: Goods): Goods {
  const texts = numbers.filter(field => typeof goods[field] === 'string')
  return texts.length ? { ...goods, ...Object.fromEntries(texts.map(field => [field, readAmount(goods[field]) ?? 0])) } : goods
}

/**
 * Changes the lines for an add-on, each into the one at its place in `lines`. The add-on may go on with the list and the lines that it holds, so these stay the
 * bill's own.
 */
export function showWritten(bill: Bill, lines: BillingItem[], changes: Partial<BillState> = {}) {
  const held = bill.now.lines
  bill.change({ ...changes, lines })
  if (bill.now.lines !== lines) return
  for (const [place, line] of lines.entries()) Object.assign(held[place]!, line)
  bill.change({ lines: held })
}

/** Puts the bill on the window for other makers' add-ons. */
export function publishBill(bill: Bill, products: ProductBox, parties: PartyBox, { product }: Pick<Company, 'product'>) {
  const { entry, validate, scanned } = products
  const ofCatalogue = (name: keyof Catalogue): PropertyDescriptor => ({
    get: () => bill.catalogue[name],
    set: list => bill.setCatalogue({ ...bill.catalogue, [name]: list }),
  })
  const ofEntry = (name: keyof typeof entry): PropertyDescriptor => ({ get: () => entry[name], set: value => void Object.assign(entry, { [name]: value }) })

  /** The goods on offer and their batches, also while fixed assets are in their place. */
  const ofGoods = (name: 'products' | 'batches'): PropertyDescriptor => ({
    get: () => (areAssets() ? bill.goods!.catalogue : bill.catalogue)[name],
    set(list) {
      if (areAssets()) bill.goods!.catalogue = { ...bill.goods!.catalogue, [name]: list }
      else bill.setCatalogue({ ...bill.catalogue, [name]: list })
    },
  })
  const areAssets = () => bill.goods !== undefined && (bill.now.salesType === 1 || Boolean(bill.catalogue.products[0]?.block_id))

  publishState(bill, { selectedCustomer: 'party', existingInvoiceId: 'savedId' })
  publishLive({
    billingItems: {
      get: () => bill.now.lines,
      set(lines: BillingItem[]) {
        for (const line of lines) Object.assign(line, withNumbers(line)) // the add-on may go on with the list that it has put there
        bill.change({ lines })
      },
    },
    productList: ofCatalogue('products'),
    normalProducts: ofGoods('products'),
    batchIndex: ofGoods('batches'),
    customers: ofCatalogue('customers'),
    selectedProduct: { ...ofEntry('product'), set: (product: BillingItem | null) => void (entry.product = product && withNumbers(product)) },
    scanResolvedBatchId: ofEntry('batchId'),
    skipPriceFocusAfterAdd: ofEntry('staysAfterAdd'),
    currentTaxType: {
      get: () => Number(bill.now.party?.tax_type) || 0,
      set(type: unknown) {
        const { party } = bill.now
        if (party && Number(party.tax_type) !== Number(type)) bill.change({ party: { ...party, tax_type: Number(type) } })
      },
    },
    activeGSTGroupKey: () => bill.now.lines.map(rateGroup).at(-1) ?? '',
    isGSTEnabled: () => !bill.pricing().untaxed,
    isManufactureOrg: () => bill.facts.manufacturer,
    user_id: () => bill.facts.userId,
    billingFromPage: () => new URLSearchParams(location.search).get('from') || 'home',
    __lockBillingEntry: () => bill.isSaving || bill.isClosed,
  })

  const scanCode = (code: unknown) => scanned(String(code ?? '').trim())
  /** Scans a code, and resolves once the goods are on the purchase or a message is open. It doesn't wait until the user has read the message. */
  async function scanPurchase(code: unknown) {
    let isOver = false
    void scanCode(code).finally(() => void (isOver = true))
    do await new Promise(done => setTimeout(done, 20))
    while (!isOver && !isAsking())
  }
  const written = (line: BillingItem) => {
    const numbered = { ...(bill.side.fees && { qty: 1 }), ...undiscounted, ...withNumbers(line) } // a fee is billed once, unless the line says otherwise
    return bill.side.written?.(numbered) ?? numbered
  }
  /** Returns a copy of the line. Its taxes and amounts are worked out on purchases, and for a line that an add-on has put there without an amount. */
  const asWritten = (line: BillingItem) => (bill.side.written || line.amount == null ? withFigures(written(line), bill.pricing()) : { ...withNumbers(line) })
  /** Puts the cursor into a box of a line. Both places begin with 0. */
  function focusCell(row: number, col: number) {
    const box = document.querySelectorAll<HTMLInputElement>(`#billingTableBody .nav-input[data-index="${row}"]`)[col]
    if (!box) return
    box.focus()
    box.select()
    publish({ currentCell: { row, col } })
  }
  /** Shows the lines anew after an add-on has written into them. */
  const lookAgain = () => showWritten(bill, bill.now.lines.map(asWritten))
  publishProductFacts(product)
  publish({
    __showMrpInSearch: bill.facts.showMrp,
    selectCustomer: (party: Party) => parties.select(Object.assign(party, { id: Number(party.id), tax_type: Number(party.tax_type) || 0 })), // some add-ons have them as texts
    renderCustomerDetailsHtml: (details: PartyCard) => cardMarkup(details, bill.side).text,
    populateCustomerDropdown: parties.offer,
    populateProductDropdown: products.offer,
    autoAddSpecialProduct: products.addService,
    isWalkInCustomerSelected: () => isWalkIn(bill.now.party),
    getEffectiveCusPrType: () => bill.pricing().customerType,
    isMrpPricing: () => bill.pricing().mrpPricing,
    isGstInclusive: () => bill.now.inclusive,
    validateAddButton: validate,
    currentCell: { row: 0, col: 0 },
    focusCell,
    __prodHoverShow(event: Event, index: number) {
      event.stopPropagation()
      showLineCard(bill, index)
    },
    openCustomDropdown: openOptions,
    closeCustomDropdown: closeOptions,
    checkFormValidity: () => bill.change({}),
    processBarcodeScan: scanCode,
    ...(bill.side.buysAtOnce && { processPurchaseBarcodeScan: scanPurchase }),
    removeItem: bill.removeLine,
    /** Resolves with true once the bill has more than `count` lines, or with false when `ms` milliseconds have passed. */
    async waitForBillingItemAdded(count: number, ms: number) {
      const end = performance.now() + ms
      while (bill.now.lines.length <= count && performance.now() < end) await new Promise(done => setTimeout(done, 50))
      return bill.now.lines.length > count
    },
    updateRowCalculations(index: number) {
      const line = bill.now.lines[index]
      if (!line) return
      showWritten(
        bill,
        bill.now.lines.map(other => (other === line ? withFigures(written(line), bill.pricing()) : withNumbers(other))),
      )
    },
    updateGroupSummary: () => {}, // called after each change of a line: the sums of the GST rates follow by themselves
    renderBillingTable: lookAgain,
    updateTotals() {
      const discount = readAmount(the<HTMLInputElement>('#overallDiscountInput').value) ?? 0 // an add-on may have written it there
      showWritten(bill, bill.now.lines.map(asWritten), { overallDiscount: Math.max(discount, 0) })
    },
    applyGSTUIRules: lookAgain,
    recalcAllRowsForGstMode: () => bill.setInclusive(bill.now.inclusive),
    recalculateItemsForCustomerType: () => bill.setCustomerType(bill.now.customerType),
    getProductDisplayName: ({ prod_name }: Pick<BillingItem, 'prod_name'>) => prod_name,
    getDisplayUom: (line: BillingItem) => soldBy(line).uom,
    getDisplayUomId: (line: BillingItem) => soldBy(line).uom_id,
    getInclusiveLineDisplay: (line: BillingItem) =>
      inclusiveFigure(written(line), bill.now.inclusive, !bill.pricing().untaxed, bill.pricing().round).toFixed(2),
    convertToWords: (amount: unknown) => rupeesInWords(worded(bill, readAmount(amount) ?? 0)), // also of a total as the page shows it
  })
}
