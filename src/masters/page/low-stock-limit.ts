// The quantity below which a product is to be bought again: a box of the product's form, kept apart from the product.
import { ask } from '../../toolkit/page/ask.ts'
import { hook } from '../../toolkit/page/hook.ts'
import { ui } from '../../toolkit/page/ui.ts'

export const limitSaved = hook<void>()

/** Nothing when it could not be read. */
export async function readLimit(prod_id: number) {
  const { success, limits } = await ask('getLowStockStatus')
  return success ? String(limits[prod_id] ?? '') : undefined
}

/** The product is saved by then; an empty text takes its limit away. */
export async function saveLimit(prod_id: number, text: string) {
  const { success, message } = await ask('setLowStockLimit', { prod_id, min_qty: text === '' ? null : Number(text) })
  if (success) await limitSaved.run()
  else await ui.alert('Low Stock Limit not saved', `The product is saved, but its limit stays as it was.${message ? ` ${message}` : ''}`)
}
