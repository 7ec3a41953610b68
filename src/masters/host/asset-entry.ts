// Saves a new fixed asset, from its own page or from a purchase. After a lost answer the next try doesn't add it twice.
import { savedOnce } from '../../toolkit/host/saved-once.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { type AssetRecord, masters } from '../operations.ts'

const content = (name: string, figures: unknown[]) => JSON.stringify([name, ...figures.map(figure => Number(figure) || 0)])

/** Returns the operation `insertBlockSub`, which saves a new fixed asset. A repeated save doesn't add the asset twice. */
export const assetEntry = (unfinished: Unfinished) => ({
  insertBlockSub: savedOnce<AssetRecord, { success: boolean; insertId?: number }>(
    unfinished,
    'fixedAsset',
    {
      word: 'fixed asset',
      screen: 'block_assets',
      party: ({ item_name }) => item_name,
      amount: ({ item_amount }) => Number(item_amount) || 0,
      contentOf: ({ item_name, block_id, block_sub_mas_id, dep_rate, item_amount }) => content(item_name, [block_id, block_sub_mas_id, dep_rate, item_amount]),
      like: async cloud =>
        (await cloud.must(masters.getBlockSubList, undefined)).map(({ id, item_name, block_id, black_sub_mas_id, dep_rate, prod_price }) => ({
          id,
          holds: content(item_name, [block_id, black_sub_mas_id, dep_rate, prod_price]),
        })),
      // Users who enter purchases may add assets, but not correct them.
      stays: (_cloud, { item_name }) => `${item_name} stays as it was entered first. It can be corrected under Fixed Assets.`,
    },
    masters.insertBlockSub,
    undefined,
    async (_cloud, insertId) => ({ success: true, insertId }),
  ),
})
