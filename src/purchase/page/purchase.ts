// What a purchase answers about itself.
import { ask, must } from '../../toolkit/page/ask.ts'
import { cachedFirst, freshCopy } from '../../toolkit/page/cached-first.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { freshBill } from '../../trade/page/fresh-bill.ts'
import { columnsOf } from '../../trade/page/line-columns.ts'
import type { Side } from '../../trade/page/side.ts'
import type { PurchaseToSave } from '../operations.ts'
import { purchaseMoney } from '../rules/purchase-money.ts'
import { purchaseRecord } from '../rules/purchase-record.ts'
import { asBill, purchaseFromSaved } from '../rules/saved-purchase.ts'
import { stockRows } from '../rules/stock-rows.ts'

export const purchase: Side<object, PurchaseToSave['bill'], ReturnType<typeof asBill>> = {
  words: {
    title: 'Purchase',
    document: 'Purchase',
    documents: 'Purchases',
    party: 'Supplier',
    save: 'Generate',
    update: '📝 Update Purchase Entry',
    saved: (_number, wasSaved) => `Purchase Order ${wasSaved ? 'updated' : 'generated'} successfully`,
  },
  buys: true,
  screen: 'purchaseorder',
  list: 'purchasereport',

  own: {},
  withParty: () => ({}),

  catalogue: {
    first: (_day, fresh) => cachedFirst('getBillingpurchaseDataother', {}, fresh),
    fresh: () => freshCopy('getBillingpurchaseDataother', {}),
    hasStock: false,
  },
  async card({ id }) {
    const card = await must('getpurchaseCustomerDetails', { customerId: id })
    return card && { cus_phone: '', ...card }
  },

  pricing: ({ inclusive, party }) => ({
    inclusive,
    mrpPricing: false,
    customerType: 0,
    taxFree: false,
    untaxed: party !== null && !hasGst(party.gst_num),
    rates: inclusive ? ['cp', 'prod_price'] : ['cp'],
    discountOn: 'line',
  }),
  columns(bill) {
    const { place, product, qty, unit, free, price, percent, discount, tax, amount } = columnsOf(bill)
    return [place, product, qty, unit, free, { ...price, head: 'Rate', says: 'Rate' }, percent, discount, tax, amount]
  },
  joins: 'batch',
  order: 'rate',
  showsLineDiscounts: false,
  latestDay: 'today',
  number: 'typed',
  checksStock: false,

  record: ({ now, pricing, totals }) => ({ ...purchaseRecord(now, pricing(), totals()), stock: stockRows(now.lines, now.inclusive, now.date) }),
  save: asked => must('savePurchase', asked),
  read: async invoiceId => {
    const saved = await must('getpurchaseInvoiceById', { invoiceId })
    return saved && asBill(saved)
  },
  fromSaved: (saved, { catalogue }) => purchaseFromSaved(saved, catalogue),

  payments: {
    money: purchaseMoney,
    settled: id => must('getOldpurchaseInvoiceDetails', id),
    advances: ({ party, id }) => ask('getCustomerpurchaseAdvancesForBilling', { cus_id: party.id, exclude_invoice_adv_id: id }),
    owed: async () => 0,
    save: payment => ask('savePurchaseAccounts', payment),
    finish: { id: 'printInvoiceBtn', label: 'Save To Account', key: 'Ctrl+S', next: () => freshBill.reload() },
  },
}
