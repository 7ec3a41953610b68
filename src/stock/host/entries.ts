// Saves what one request enters: goods that come in, are moved, packed or made. Own use isn't here: it sets a day's quantity, and can simply be sent again.

import type { Page } from '../../shell/windows.ts'
import { savedOnce } from '../../toolkit/host/saved-once.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { few } from '../../toolkit/rules/counted.ts'
import { Refusal, trueWhenDone, write } from '../../toolkit/rules/operations.ts'
import { type BagToSave, type ProductionToSave, type StockToEnter, stock, type TransferToSave } from '../operations.ts'
import { onlyEntered } from '../rules/entries.ts'

function content(day: string, places: unknown[], items: readonly { prod_id: number; prod_qty: number }[]) {
  const moved = new Map<number, number>()
  for (const { prod_id, prod_qty } of items) moved.set(prod_id, (moved.get(prod_id) ?? 0) + Number(prod_qty))
  return JSON.stringify([day.slice(0, 10), ...places.map(Number), ...[...moved].sort(([one], [other]) => one - other)])
}

const transfer = (unfinished: Unfinished) =>
  savedOnce<TransferToSave, unknown>(
    unfinished,
    'stockTransfer',
    {
      word: 'stock transfer',
      idIn: ({ stk_trans_id }) => Number(stk_trans_id),
      screen: 'stocktransfer',
      amount: () => 0,
      contentOf: ({ stk_trans_date, from_stk, to_stk, items }) => content(stk_trans_date, [from_stk, to_stk], items),
      async like(cloud, asked) {
        const listed = await cloud.must(stock.getStockTransfers, undefined)
        const isAlike = ({ stk_trans_date, from_stk, to_stk, item_count }: (typeof listed)[number]) =>
          content(stk_trans_date, [from_stk, to_stk, item_count], []) === content(asked.stk_trans_date, [asked.from_stk, asked.to_stk, asked.items.length], [])
        return listed.filter(isAlike).map(({ id }) => ({ id }))
      },
      async read(cloud, id, { from_stk, to_stk }) {
        const saved = await cloud.must(stock.getStockTransferById, id)
        return saved ? content(saved.stk_trans_date, [from_stk, to_stk], saved.items) : ''
      },
      async stays(cloud, _sent, _asked, id) {
        const { items } = (await cloud.must(stock.getStockTransferById, id))!
        const moved = few(items.map(({ prod_name, prod_qty }) => `${prod_qty} × ${prod_name}`))
        return `${moved} moved with it already, and a transfer can’t be changed. Enter only what is still to be moved, or move back what was too much.`
      },
    },
    stock.addStockTransfer,
    undefined,
    async (_cloud, id) => ({ success: true, stk_trans_id: id }),
  )

const row = write<boolean, StockToEnter>('saveStockRow_desk', { send: data => ({ data }), ...trueWhenDone })
const entry = (unfinished: Unfinished) =>
  savedOnce<StockToEnter, boolean>(
    unfinished,
    'stockEntry',
    {
      word: 'stock entry',
      form: ({ prod_id, date }) => `${date} ${prod_id}`,
      screen: 'stock',
      id: ({ id }) => id,
      amount: ({ qty, amt }) => qty * amt,
      contentOf: ({ date, prod_id, qty, amt }) => JSON.stringify([date, ...[prod_id, qty, amt].map(Number)]),
      like: async (cloud, { date }) =>
        onlyEntered(await cloud.must(stock.getStockEntriesByDate, date)).map(({ id, prod_id, qty, stock_amt }) => ({
          id,
          holds: JSON.stringify([date, ...[prod_id, qty, stock_amt].map(Number)]),
        })),
    },
    row,
    { row, with: (asked, id) => ({ ...asked, id }) },
  )

const bags = (unfinished: Unfinished) =>
  savedOnce<BagToSave, unknown>(
    unfinished,
    'bagEntry',
    {
      word: 'bag entry',
      screen: 'bagentry',
      id: ({ id }) => id,
      party: ({ b_name }) => b_name,
      amount: () => 0,
      contentOf: ({ b_name, b_date, t_plate, n_bag }) => JSON.stringify([b_name, b_date.slice(0, 10), Number(t_plate), Number(n_bag)]),
      like: async (cloud, { prod_id }) =>
        (await cloud.must(stock.getBagDetailsByProduct, prod_id)).map(({ id, b_name, b_date, t_plate, n_bag }) => ({
          id,
          holds: JSON.stringify([b_name, b_date, t_plate, n_bag]),
        })),
    },
    stock.insertBagEntry,
    { row: stock.updateBagEntry, with: (asked, id) => ({ ...asked, id }) },
  )

const production = (unfinished: Unfinished) =>
  savedOnce<ProductionToSave, unknown>(
    unfinished,
    'production',
    {
      word: 'production entry',
      form: ({ prod_id }) => prod_id,
      screen: 'productionentry',
      amount: () => 0,
      contentOf: ({ p_date, tot_prd }) => JSON.stringify([p_date.slice(0, 10), tot_prd]),
      like: async (cloud, { prod_id }) =>
        (await cloud.must(stock.getProductionEntriesByProduct, prod_id)).map(({ id, p_date, tot_prd }) => ({
          id,
          holds: JSON.stringify([p_date, tot_prd]),
        })),
      takeBack: (cloud, id, { prod_id, plate_count }) => cloud.send(stock.deleteProductionEntryWithBagAdjust, { id, prod_id, plate_count }),
    },
    stock.insertProductionEntry,
  )

/** Throws a `Refusal` for an entry without a quantity, because the server would save it with 0. */
function needQuantity({ qty }: { qty: number }) {
  if (!(qty > 0)) throw new Refusal('Enter the quantity')
}

/** Returns the operations that save stock, transfers, bags and production. If an answer was lost, a second try doesn't enter the same twice. */
export function stockEntries(unfinished: Unfinished) {
  const saveBags = bags(unfinished)
  const saveEntry = entry(unfinished)
  const saveProduction = production(unfinished)
  return {
    async saveStockRow(asked: StockToEnter, from: Page) {
      needQuantity(asked)
      return saveEntry(asked, from)
    },
    addStockTransfer: transfer(unfinished),
    insertBagEntry: saveBags,
    updateBagEntry: saveBags,
    async insertProductionEntry(asked: ProductionToSave, from: Page) {
      if (!asked.prod_id || !(Number(asked.plate_count) > 0)) throw new Refusal('Invalid input')
      return saveProduction(asked, from)
    },
  }
}
