import { completing } from '../../trade/host/complete.ts'
import { billing, type SaleToSave, type SavedInvoice } from '../operations.ts'
import { takenOf } from '../rules/stock-plan.ts'
import { contentOfSaved, tellBill } from './made-bill.ts'
import type { SaleKept, SaleSaves } from './save-sale.ts'
import { returnStock } from './sold-stock.ts'

export const completeSale = (saves: SaleSaves) =>
  completing<SaleToSave, SaleKept, SavedInvoice>({
    ...saves,
    word: 'bill',
    read: billing.getInvoiceById,
    settled: billing.getOldInvoiceDetails,
    contentOf: contentOfSaved,
    tell: tellBill,
    async leave(cloud, record, saved) {
      await returnStock(cloud, record)
      const { own } = record.now
      if (!own.after) return
      // What is still to be written with the bill's id follows its lines and its day of now.
      const taken = saved?.stock_skip === 1 ? [] : saved?.items
      const moves = taken ? own.after.moves.map(move => ({ ...move, lines: takenOf(taken, move.prod_id) })) : []
      record.change({ own: { after: { ...own.after, moves, leaves: false, left: false, day: saved?.inv_date.slice(0, 10) } } })
    },
  })
