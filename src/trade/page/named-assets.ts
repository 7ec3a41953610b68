import { must } from '../../toolkit/page/ask.ts'
import type { SavedBill } from '../operations.ts'
import { withAssets } from '../rules/assets.ts'

/**
 * Returns a saved document with the names, blocks and GST of its fixed assets, where the server has sent only their ids. Throws when the server doesn't answer.
 * A document of goods stays as it is.
 */
export async function withNamedAssets<Saved extends Pick<SavedBill, 'salesType' | 'items'>>(saved: Saved) {
  if (saved.salesType !== 1 || saved.items.every(({ block_id }) => block_id)) return saved
  return withAssets(saved, await must('getActiveBlockSubs')) // also those that can't be sold any more
}
