// Stock: what is there, where it lies, and how it moves.
import { stockOf } from '../src/books/stock.ts'
import { today } from '../src/toolkit/rules/calendar.ts'
import { done, type Subsystem } from './answers.ts'
import { columns } from './tables.ts'

export const stock: Subsystem = {
  tables: {
    stock_mas: columns({ entered: true, whole: 'doc_id pur_id prod_id batch_id created_usr', money: 'qty stock_amt', text: 'kind stock_date' }),
    stock_use_mas: columns({
      entered: true,
      keeps: { prod_id: 'stock entries', created_godown_id: 'stock entries' },
      whole: 'doc_id batch_id created_usr',
      money: 'qty',
      text: 'kind use_date',
    }),
    stk_transfer_mas: columns({ entered: true, whole: 'from_stk to_stk created_usr', text: 'stk_trans_date created_at' }),
    stk_transfer_det: columns({ entered: true, keeps: { prod_id: 'stock transfers' }, whole: 'stk_trans_id batch_id', money: 'prod_qty stock_amt' }),
    stock_worth: columns({ entered: true, money: 'value', text: 'day' }),
  },
  indexes: { stock_mas: ['prod_id'], stock_use_mas: ['prod_id', 'doc_id'], stk_transfer_det: ['prod_id'] },
  async seed() {},

  answers: {
    getTotalPlateByProduct_desk: async ({ prod_id, inv_date, godown_id, exclude_so_id }, { db }) =>
      done(undefined, {
        total_plate: await stockOf(db, Number(prod_id), inv_date || today(new Date()), {
          place: godown_id === undefined ? undefined : Number(godown_id) || 0,
          heldBy: Number(exclude_so_id) || 0,
        }),
      }),
  },
}
