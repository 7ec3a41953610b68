// Reads and saves a product's low stock limit: Nivra warns when less is left. The limit is a box of the product's form, but isn't saved with the product.
import { ask } from '../../toolkit/page/ask.ts'
import { hook } from '../../toolkit/page/hook.ts'
import { ui } from '../../toolkit/page/ui.ts'

/** Runs after a limit was saved. */
export const limitSaved = hook<void>()

/** Returns a product's low stock limit as a text, empty when there is none. Undefined when the limit can't be read. */
export async function readLimit(prod_id: number) {
  const { success, limits } = await ask('getLowStockStatus')
  return success ? String(limits[prod_id] ?? '') : undefined
}

/** Saves the low stock limit of a saved product, or tells the user why not. An empty text removes the limit. Returns whether it was saved. */
export async function saveLimit(prod_id: number, text: string) {
  const { success, message } = await ask('setLowStockLimit', { prod_id, min_qty: text === '' ? null : Number(text) })
  if (success) await limitSaved.run()
  else await ui.alert('Low Stock Limit not saved', `The product is saved, but its limit stays as it was.${message ? ` ${message}` : ''}`)
  return success
}
