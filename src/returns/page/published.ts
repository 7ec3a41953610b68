// Shows the return on the page to other makers' add-ons. Where money is refunded, they also read the lists that the user chooses from.
import { settingsOf } from '../../core/rules/settings.ts'
import { askPatiently } from '../../toolkit/page/ask.ts'
import { publish, publishLive } from '../../toolkit/page/publish.ts'
import { rupeesInWords } from '../../toolkit/rules/amount-words.ts'
import { readAmount } from '../../toolkit/rules/read-amount.ts'
import { lineRecord } from '../rules/return-lines.ts'
import type { billChoice } from './bill-choice.ts'
import type { lineSearch } from './line-search.ts'
import type { OpenReturn } from './open-return.ts'
import type { ReturnProfile } from './profile.ts'

/** Puts the return on the window. `now` returns it as it is; `offered`: the parties and bills to choose from; `search`: finds lines by barcode. */
export function publishReturn(
  { kind, side }: ReturnProfile,
  now: () => OpenReturn,
  offered: ReturnType<typeof billChoice>['known'],
  search: ReturnType<typeof lineSearch>,
) {
  const ofSupplier = side === 1
  if (kind !== 'warrantyReturn')
    publish({ [ofSupplier ? 'convertToWordsPR' : 'convertToWordsSR']: (amount: unknown) => rupeesInWords(readAmount(amount) ?? 0) })
  publishLive({
    [ofSupplier ? 'currentReturnSupplier' : 'currentReturnCustomer']: () => now().customer ?? null,
    currentTaxType: () => now().customer?.tax_type ?? 0,
    salesReturnId: () => now().id ?? null,
    [ofSupplier ? 'purchaseReturnInvNum' : 'salesReturnInvNum']: () => now().number || null,
  })
  if (kind === 'warrantyReturn') return

  publishLive({
    invoices: () => offered.bills,
    customers: { get: () => offered.parties ?? [], set() {} }, // the catalogue's customers are published under this name, too, but not needed here
    customersLoaded: () => offered.parties !== undefined,
    selectedCustomer: () => now().customer ?? null,
    selectedInvoice() {
      const { customer, lines } = now()
      return customer && { id: lines[0]?.of.bill_id ?? 0, inv_date: customer.inv_date }
    },
    returnItems: () => now().lines.map(lineRecord),
    oldCGST: () => now().taxBefore?.old_cgst ?? 0,
    oldSGST: () => now().taxBefore?.old_sgst ?? 0,
    [ofSupplier ? 'prProductList' : 'srProductList']: () => search.known().products,
    [ofSupplier ? 'prBatchIndex' : 'srBatchIndex']: () => search.known().batches.filter(({ barcode }) => barcode),
  })
  if (ofSupplier) publish({ resolveScannedBarcode: async (code: unknown) => (code ? search.find(String(code).trim()) : undefined) })
  const priceMode = ofSupplier ? 'purchaseReturnGstPriceMode' : 'salesReturnGstPriceMode'
  publish({ [priceMode]: '0' })
  void askPatiently('getSettings').then(saved => publish({ [priceMode]: settingsOf(saved).gstPriceMode ? '1' : '0' }))
}
