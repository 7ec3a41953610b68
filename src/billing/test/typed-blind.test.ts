/*
 * Has a simulated cashier type random bills at full speed, and compares what the books hold with
 * what was meant.
 */
import { expect, test } from 'vitest'
import { bookStock } from '../../books/stock.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { typedBlind } from './typed-blind.ts'

/** `BLIND=100` types more bills, and another `SEED` other ones. */
const { BLIND = '10', SEED = '1' } = process.env

test(
  `bills that are typed and scanned without a look at the screen are as they were meant (seed ${SEED})`,
  async () => {
    const { till, found, meant } = await typedBlind({
      seed: Number(SEED),
      bills: Number(BLIND),
      async trouble({ setting, db }, bill) {
        // Bills count from 0, so this comes before the fifth, while the page is open with the old
        // value. With `BLIND` at 4 or less it never happens.
        if (bill === 4) await setting('show_mrp_in_search_enabled', '1')
        if (bill > 0) return
        const day = today(new Date())
        for (const { id } of await db.find('prod_mas', {})) await bookStock(db, 'entry', { prod_id: id, qty: 5000, cost: 1, day })
        await setting('stock_check_enabled', '1') // each line waits for its answer
      },
    })
    expect(found).toEqual(meant)
    expect(await till.wrong()).toEqual([])
  },
  Number(BLIND) * 15_000,
)
