import type { Settings } from '../../core/rules/settings.ts'
import { publish } from '../../toolkit/page/publish.ts'

/** Tells add-ons that print labels of their own how the company's labels look. */
export const publishLabelSettings = ({ gstPriceMode, barcode_labels_per_row, barcode_simple_format_enabled }: Settings) =>
  publish({
    __gstPriceMode: gstPriceMode,
    __barcodeLabelsPerRow: Number(barcode_labels_per_row) || 1,
    __barcodeSimpleFormat: barcode_simple_format_enabled,
  })
