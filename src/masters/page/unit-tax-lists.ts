// The lists of a product's form from which its units and its tax are chosen.
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import type { Option, RecordForm } from '../../toolkit/page/record-form.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { withOwn } from '../../toolkit/rules/record-fields.ts'
import type { Product } from '../operations.ts'
import type { Rate } from '../rules/prices.ts'
import type { ProductFacts } from '../rules/product.ts'
import type { ProductBoxes } from '../rules/product-record.ts'

/** Returns the company's tax that is nearest to `wanted`, in %; undefined when it is more than half a percent off. */
function nearestRate(rates: readonly Option<number>[], wanted: number) {
  const off = ({ data }: Option<number>) => Math.abs(Number(data?.tax) - wanted)
  const nearest = rates.reduce<Option<number> | undefined>((best, rate) => (best && off(best) <= off(rate) ? best : rate), undefined)
  return nearest && off(nearest) <= 0.5 ? nearest : undefined
}

/**
 * Returns the lists from which a product's units and tax are chosen. Call `read` first, and `offer` whenever the form shows another product. `isPopup`: the
 * boxes are narrower, and have no room for an example.
 */
export function unitAndTaxLists(
  form: Pick<RecordForm<ProductBoxes>, 'box' | 'setOptions'>,
  { gst, usualUnit }: Pick<ProductFacts, 'gst' | 'usualUnit'>,
  isPopup: boolean,
) {
  let units: Option<number>[] = []
  let taxes: Option<number>[] = []
  /** The saved product in the form. */
  let product: Product | undefined
  let isUnread = false
  const taxBox = () => form.box('tax_id') as HTMLSelectElement

  function fill() {
    const { uom_id = 0, uom = '', sales_uom_id = 0, sales_uom_name = '', tax_id = 0, tax_name = '', cgst = 0, sgst = 0 } = product ?? {}
    const usual = product ? undefined : usualUnit
    form.setOptions('uom_id', [{ value: '', text: 'Select UOM' }, ...withOwn(units, { value: uom_id, text: uom })], usual)
    form.setOptions(
      'sales_uom_id',
      [{ value: '', text: isPopup ? 'Select Sales UOM' : 'Select Sales UOM (e.g. Pcs)' }, ...withOwn(units, { value: sales_uom_id, text: sales_uom_name })],
      usual,
    )
    form.setOptions('tax_id', [{ value: '', text: 'Select Tax %' }, ...withOwn(taxes, { value: tax_id, text: tax_name, data: { tax: cgst + sgst } })])
  }
  async function read() {
    isUnread = false
    try {
      const [uoms, rates] = await Promise.all([must('getUoms'), must('getTaxes')])
      units = uoms.map(({ id, uom_name }) => ({ value: id, text: uom_name }))
      taxes = rates.map(({ id, tax_name, tax_val }) => ({ value: id, text: tax_name, data: { tax: tax_val } }))
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      isUnread = true
      ui.toast('Units and taxes could not be read', 'error', error.message)
    }
    fill()
  }

  return {
    /** Reads the company's units and taxes, and fills the lists. If that fails, the user is told, and the next `offer` reads them again. */
    read,
    /** Fills the lists for a saved product, whose own unit and tax may be missing among the company's; without one for a new product. */
    offer(saved?: Product) {
      product = saved
      fill()
      if (isUnread) void read()
    },
    /** Returns the rate of the chosen tax; undefined when none is chosen, and 0 for a company without GST. */
    rate(): Rate {
      if (!gst) return 0
      const { tax } = taxBox().selectedOptions[0]?.dataset ?? {}
      return tax === undefined ? undefined : Number(tax)
    },
    /** Chooses the company's tax that is nearest to a rate in %. False when none is near. */
    choose(wanted: number) {
      const nearest = nearestRate(taxes, wanted)
      if (nearest) taxBox().value = String(nearest.value)
      return nearest !== undefined
    },
  }
}
