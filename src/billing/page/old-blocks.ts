// Tells other makers' add-ons what a saved bill or purchase of fixed assets had put on each block before it is saved again.
import { ask } from '../../toolkit/page/ask.ts'
import { publish } from '../../toolkit/page/publish.ts'
import type { Bill } from '../../trade/page/bill.ts'

type ReadsBlocks = 'getOldBlockAmountsForAccounting' | 'getOldBlocksalesAmountsForAccounting'

/** Puts `oldBlocks` on the window, and reads them whenever a saved bill of assets is about to be saved again. `read`: the operation that returns them. */
export function publishOldBlocks<Own extends object>(bill: Bill<Own>, read: ReadsBlocks) {
  publish({ oldBlocks: [] })
  bill.beforeSave.on(() => {
    const { savedId, salesType } = bill.now
    if (savedId !== null && salesType === 1) void ask(read, savedId).then(oldBlocks => publish({ oldBlocks }))
  })
}
