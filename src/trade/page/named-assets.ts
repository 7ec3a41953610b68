import { must } from '../../toolkit/page/ask.ts'
import type { AssetItem, SavedBill } from '../operations.ts'
import { withAssets } from '../rules/assets.ts'

/**
 * Returns a saved document with the names, blocks and GST of its fixed assets, which some servers leave out. A document of goods comes back unchanged. Throws
 * when the server doesn't answer, unless `read` gives a list in its place.
 */
export async function withNamedAssets<Saved extends Pick<SavedBill, 'salesType' | 'items'>>(
  saved: Saved,
  read: () => Promise<readonly AssetItem[]> = () => must('getActiveBlockSubs'), // also those that can't be sold any more
) {
  if (saved.salesType !== 1 || saved.items.every(({ block_id }) => block_id)) return saved
  return withAssets(saved, await read())
}
