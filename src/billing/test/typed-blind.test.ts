import { expect, test } from 'vitest'
import { typedBlind } from './typed-blind.ts'

/** `BLIND=100 SEED=7` types more bills, and others. */
const { BLIND = '10', SEED = '1' } = process.env

test(
  `bills that are typed and scanned without a look at the screen are as they were meant (seed ${SEED})`,
  async () => {
    const { till, found, meant } = await typedBlind({
      seed: Number(SEED),
      bills: Number(BLIND),
      trouble: ({ setting }, bill) => (bill === 4 ? setting('show_mrp_in_search_enabled', '1') : undefined),
    })
    expect(found).toEqual(meant)
    expect(await till.wrong()).toEqual([])
  },
  Number(BLIND) * 15_000,
)
