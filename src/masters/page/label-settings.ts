import type { Settings } from '../../core/rules/settings.ts'
import { publish } from '../../toolkit/page/publish.ts'
import type { ProductFacts } from '../rules/product.ts'

/** Tells add-ons that print labels of their own how the company's labels look. */
export const publishLabelSettings = ({ gstPriceMode, barcode_labels_per_row, barcode_simple_format_enabled }: Settings) =>
  publish({
    __gstPriceMode: gstPriceMode,
    __barcodeLabelsPerRow: Number(barcode_labels_per_row) || 1,
    __barcodeSimpleFormat: barcode_simple_format_enabled,
  })

/** Tells add-ons what the forms for products ask in this company. */
export const publishProductFacts = (facts: ProductFacts) =>
  publish({
    __barcodeEnabled: facts.barcodes,
    __mrpEnabled: facts.mrpPricing,
    __hideSellingPriceForMrp: facts.noSellingPrice,
    __retailerPriceEntryEnabled: facts.priceTyped[0],
    __distributorPriceEntryEnabled: facts.priceTyped[1],
    __wholesalerPriceEntryEnabled: facts.priceTyped[2],
    __batchExpiryEnabled: facts.consignments,
    __defaultUomId: facts.usualUnit,
    __extraFieldsEnabled: facts.namedByIdentity,
    __openingStockEnabled: facts.openingStock,
    __multiBatchEnabled: facts.severalBatches,
    __purchaseQtyOnCreateEnabled: facts.boughtAtOnce,
    __orgHasGst: facts.gst,
  })
