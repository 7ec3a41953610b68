// Orders keep their goods back in the main outlet, whoever takes them: what is in stock for them is what lies there. Only for users of a godown that differs
// from what they sell.
import { sale } from '../../billing/page/sale.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { known } from '../../toolkit/page/known.ts'
import type { Catalogue } from '../../trade/operations.ts'

const OUTLET = 0
/** Whether the last user of this PC belonged to a godown: only then the page waits for the outlet's stock. */
const ELSEWHERE = 'ordersFromGodown'

async function inOutlet(trans_date: string, goods: Promise<Catalogue>): Promise<Catalogue> {
  const [catalogue, mine] = await Promise.all([goods, ask('getMyStockLocation')])
  const isElsewhere = Boolean(mine?.loc_id)
  known.keep(ELSEWHERE, isElsewhere ? '1' : '')
  if (!isElsewhere) return catalogue
  const stock = new Map((await must('getStockTransferProducts', { godown_id: OUTLET, trans_date })).map(({ id, available_stock }) => [id, available_stock]))
  return { ...catalogue, products: catalogue.products.map(product => ({ ...product, available_stock: stock.get(product.id) ?? 0 })) }
}

const { first, fresh, again, ...usual } = sale.catalogue
export const outletStock: typeof sale.catalogue = {
  ...usual,
  async first(day, deliver, wanted) {
    const copy = await first(day, catalogue => void inOutlet(day, Promise.resolve(catalogue)).then(deliver, console.error), wanted)
    return known.read(ELSEWHERE) ? inOutlet(day, Promise.resolve(copy)).catch(() => copy) : copy
  },
  fresh: day => inOutlet(day, fresh(day)),
  again(now, before) {
    const ask = again?.(now, before)
    return ask && (() => inOutlet(now.date, ask()))
  },
}
