// Puts products that a customer has bought before on the open bill.
import type { Product } from '../../masters/operations.ts'
import { isService } from '../../masters/rules/product.ts'
import type { Bill } from '../../trade/page/bill.ts'
import { type Added, resultText } from '../rules/buy-history.ts'

export interface Wanted {
  prod_id: number
  qty: number
  name: string
}

/**
 * Puts products on the bill, one after the other. `notAdded` in the answer is a set with the ids of the products that aren't on the bill. `isStopped`: a
 * message on the page has stopped the rest. `productOf` returns a product, or undefined when it is no longer sold. `say` gets the progress, then the result.
 */
export async function addBought(
  bill: Bill,
  wanted: readonly Wanted[],
  productOf: (id: number) => Product | undefined,
  say: (text: string, look?: 'good' | 'bad') => void,
) {
  const notAdded = new Set(wanted.map(({ prod_id }) => prod_id))
  const result: Added = { asked: wanted.length, done: 0, failures: [], isStopped: false }
  const tell = () => say(resultText(result), result.done === 0 && result.failures.length > 0 ? 'bad' : 'good')
  const add = async ({ prod_id, qty, name }: Wanted) => {
    const product = productOf(prod_id)
    const amount = product && isService(product) ? 1 : qty
    const fail = (why: string) => void result.failures.push({ name, why })
    if (!product) return fail('not in product list now')
    if (!(amount > 0)) return fail('qty is 0')
    const index = await bill.addLine({
      product,
      qty: amount,
      refused(why) {
        fail(why)
        result.isStopped = true
        tell() // now, beside the open message
      },
    })
    if (index !== undefined) {
      result.done++
      notAdded.delete(prod_id)
    } else if (!result.isStopped) fail('Not added')
  }
  try {
    for (const [place, product] of wanted.entries()) {
      if (wanted.length > 1) say(`Adding ${place + 1}/${wanted.length}: ${product.name}…`)
      await add(product)
      if (result.isStopped) break
    }
  } finally {
    tell()
  }
  return { isStopped: result.isStopped, notAdded }
}
