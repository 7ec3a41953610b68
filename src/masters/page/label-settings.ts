import type { Settings } from '../../core/rules/settings.ts'
import { publish } from '../../toolkit/page/publish.ts'

type LabelSettings = Pick<Settings, 'gstPriceMode' | 'barcode_labels_per_row' | 'barcode_simple_format_enabled'>

let published: Record<string, unknown> = {}

/** Tells add-ons that print labels of their own how the company's labels look. */
export function publishLabelSettings({ gstPriceMode, barcode_labels_per_row, barcode_simple_format_enabled }: LabelSettings) {
  published = {
    __gstPriceMode: gstPriceMode,
    __barcodeLabelsPerRow: Number(barcode_labels_per_row) || 1,
    __barcodeSimpleFormat: barcode_simple_format_enabled,
  }
  publish(published)
}

/** Returns the label settings that an add-on has changed on this page. There they replace the company's. */
export function changedLabelSettings(): Partial<LabelSettings> {
  const changed = (name: string) => {
    const value = (window as unknown as Record<string, unknown>)[name]
    return value === published[name] ? undefined : value
  }
  const [withGst, perRow, simple] = ['__gstPriceMode', '__barcodeLabelsPerRow', '__barcodeSimpleFormat'].map(changed)
  return {
    ...(withGst !== undefined && { gstPriceMode: Boolean(withGst) }),
    ...(perRow !== undefined && { barcode_labels_per_row: String(perRow) }),
    ...(simple !== undefined && { barcode_simple_format_enabled: Boolean(simple) }),
  }
}
