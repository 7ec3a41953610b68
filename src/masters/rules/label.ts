// Decides what a barcode label says, in each of its styles. label-page.ts draws it for the preview, files and drivers, label-tspl.ts for label printers.
import type { Settings } from '../../core/rules/settings.ts'
import { today } from '../../toolkit/rules/calendar.ts'

/** A batch with the names of its product. */
export interface LabelBatch {
  barcode?: string | null
  batch_no?: string | null
  expire?: string | null
  mrp?: number | string | null
  prod_price?: number | string | null
  prod_name?: string | null
  model_name?: string | null
  category?: string | null
}

export interface LabelLook {
  style: 'detailed' | 'simple' | 'three'
  /** Labels side by side on the roll. */
  perRow: number
  /** Prices include GST, and the label says so. */
  withGst: boolean
}

/** Returns how a company's labels look: the style, the number of labels side by side (1 to 3), and whether prices include GST. */
export function labelLook({ barcode_labels_per_row, barcode_simple_format_enabled, gstPriceMode }: Settings): LabelLook {
  const count = Math.trunc(Number(barcode_labels_per_row))
  const perRow = count > 0 ? Math.min(count, 3) : 1
  return { perRow, style: perRow === 3 ? 'three' : barcode_simple_format_enabled ? 'simple' : 'detailed', withGst: gstPriceMode }
}

/** The size of one label, in millimetres. */
export const labelSize = ({ perRow }: Pick<LabelLook, 'perRow'>) => ({ width: perRow === 3 ? 33.8 : 50, height: 25 })

/** Texts that the user types for one print. They aren't saved. */
export interface PrintValues {
  packedOn?: string
  netWeight?: string
}

/** Returns today's date as labels show it: "23-12-26". */
export const packedToday = (now = new Date()) => {
  const [year, month, day] = today(now).split('-')
  return `${day}-${month}-${year!.slice(2)}`
}

export interface LabelLine {
  kind: 'info' | 'name' | 'price' | 'tax' | 'expiry'
  /** A word like "MRP", in a column of its own with a colon behind it. */
  key?: string
  text: string
}
/** The lines of a label above and below its barcode. */
export interface Label {
  above: LabelLine[]
  code: string
  below: LabelLine[]
}

const cleaned = (text: string | null | undefined) => `${text ?? ''}`.replace(/\s+/g, ' ').trim()
const amountOf = (value: LabelBatch['mrp']) => Number(value) || 0
const written = (amount: number) => amount.toFixed(2)

/**
 * Returns what the label of a batch says: the lines above and below the barcode, and the code. Only the detailed style shows `netWeight` and `packedOn`.
 * Without `packedOn`, that style shows today.
 */
export function labelOf(batch: LabelBatch, { style, withGst }: LabelLook, { packedOn, netWeight }: PrintValues = {}): Label {
  const code = String(batch.barcode ?? '') // add-ons may give a number
  const [mrp, price] = [amountOf(batch.mrp), amountOf(batch.prod_price)]
  const shown = written(mrp > 0 ? mrp : price)
  if (style === 'three')
    return {
      above: [
        { kind: 'name', text: cleaned(batch.prod_name) || '-' },
        { kind: 'name', key: 'Rate', text: `₹${written(price)}` },
        { kind: 'price', key: 'MRP', text: `₹${written(mrp)}` },
      ],
      code,
      below: [],
    }
  if (style === 'simple') {
    const model = cleaned(batch.model_name)
    return {
      above: [
        { kind: 'name', key: 'Product', text: cleaned(batch.category) || cleaned(batch.prod_name) || '-' },
        ...(model ? [{ kind: 'name' as const, key: 'Model', text: model }] : []),
        { kind: 'price', key: mrp > 0 ? 'MRP' : 'Price', text: `₹${shown}` },
      ],
      code,
      below: [],
    }
  }
  return {
    above: [
      ...(netWeight ? [{ kind: 'info' as const, text: `Net Weight : ${netWeight}` }] : []),
      { kind: 'info', text: `Packed On : ${packedOn || packedToday()}` },
      { kind: 'info', text: `Batch No : ${batch.batch_no || '-'}` },
    ],
    code,
    below: [
      { kind: 'price', text: `${mrp > 0 ? 'M.R.P' : 'Price'} : ${shown}` },
      ...(withGst ? [{ kind: 'tax' as const, text: '(Inclusive Of All Taxes)' }] : []),
      { kind: 'expiry', text: `Use Before : ${batch.expire || '-'}` },
    ],
  }
}

// ---- the bars

export const DOTS_PER_MM = 8
/** The print head's dead zone at each side. */
export const MARGIN = 32
export const dots = (millimetres: number) => Math.round(millimetres * DOTS_PER_MM)

/** Returns how wide a code's barcode usually is, counted in its thinnest bars: enough to centre it. Two digits share a sign. */
export const usualModules = (code: string) => (/^\d+$/.test(code) ? Math.ceil(code.length / 2) : code.length) * 11 + 35
/** Returns the greatest width of a code, counted in bars. Printers encode in ways of their own, and an odd digit may take two signs. */
const modulesOf = (code: string) => usualModules(code) + (/^\d(\d\d)*$/.test(code) ? 11 : 0)

/** Returns the width of a barcode's thinnest bars in dots: 2, or 1 where 2 would run into the next label; undefined when the code doesn't fit at all. */
export const barWidth = (code: string, look: Pick<LabelLook, 'perRow'>) =>
  [2, 1].find(narrow => MARGIN + modulesOf(code) * narrow <= dots(labelSize(look).width))

/** True when a barcode can hold the code: plain letters, digits and signs. */
const isWritable = (code: string) => /^[\0-\x7f]+$/.test(code)

/** Returns why a code can't be on a label; undefined when it can. */
export const codeFault = (code: string, look: Pick<LabelLook, 'perRow'>) =>
  !isWritable(code) ? 'no barcode can hold its letters' : barWidth(code, look) === undefined ? 'it is too long for the label' : undefined
