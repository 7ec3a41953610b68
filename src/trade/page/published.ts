// The bill as other makers' add-ons know it: variables and functions on the page's window, over the one state. Nivra's own code uses the bill.
import { isWalkIn } from '../../masters/rules/party.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { amountWords } from '../../toolkit/rules/amount-words.ts'
import type { Catalogue } from '../operations.ts'
import type { BillState } from '../rules/bill-state.ts'
import { type BillingItem, withFigures } from '../rules/line.ts'
import { inclusiveFigure } from '../rules/trade-math.ts'
import type { Bill } from './bill.ts'
import type { ProductBox } from './product-box.ts'

export function publishBill(bill: Bill, { entry, validate, scanned }: ProductBox) {
  const ofBill = (name: keyof BillState): PropertyDescriptor => ({ get: () => bill.now[name], set: value => bill.change({ [name]: value }) })
  const ofCatalogue = (name: keyof Catalogue): PropertyDescriptor => ({
    get: () => bill.catalogue[name],
    set: list => bill.setCatalogue({ ...bill.catalogue, [name]: list }),
  })
  const ofEntry = (name: keyof typeof entry): PropertyDescriptor => ({ get: () => entry[name], set: value => void Object.assign(entry, { [name]: value }) })

  Object.defineProperties(window, {
    billingItems: ofBill('lines'),
    selectedCustomer: ofBill('party'),
    billTempCusPrType: ofBill('customerType'),
    existingInvoiceId: ofBill('savedId'),
    salesType: ofBill('salesType'),
    __estimateMode: ofBill('estimate'),
    productList: ofCatalogue('products'),
    batchIndex: ofCatalogue('batches'),
    customers: ofCatalogue('customers'),
    selectedProduct: ofEntry('product'),
    scanResolvedBatchId: ofEntry('batchId'),
    skipPriceFocusAfterAdd: ofEntry('staysAfterAdd'),
    currentTaxType: { get: () => Number(bill.now.party?.tax_type) || 0 },
    isGSTEnabled: { get: () => bill.facts.taxed },
    isManufactureOrg: { get: () => bill.facts.manufacturer },
    user_id: { get: () => bill.facts.userId },
  })

  /** An add-on has written into lines: everything that shows them looks again. */
  const lookAgain = () => bill.change({ lines: bill.now.lines.map(line => ({ ...line })) })
  publish({
    selectCustomer: bill.setParty,
    isWalkInCustomerSelected: () => isWalkIn(bill.now.party),
    getEffectiveCusPrType: bill.customerType,
    isMrpPricing: () => bill.pricing().mrpPricing,
    isGstInclusive: () => bill.now.inclusive,
    validateAddButton: validate,
    checkFormValidity: () => bill.change({}),
    processBarcodeScan: scanned,
    removeItem: bill.removeLine,
    updateRowCalculations: (index: number) => bill.putLine(index, withFigures(bill.now.lines[index]!, bill.pricing())),
    renderBillingTable: lookAgain,
    updateTotals: lookAgain,
    getInclusiveLineDisplay: (line: BillingItem) => inclusiveFigure(line, bill.now.inclusive, bill.facts.taxed).toFixed(2),
    convertToWords: amountWords,
  })
}
