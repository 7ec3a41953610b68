// Asks the server inside the program, for a company that keeps its books in a database of its own, without any cloud.

import type { LedgerEntry, LedgerTransactions } from '../ledgers/operations.ts'
import type { Day } from '../toolkit/rules/calendar.ts'
import { type Accepted, accepted, local, read, refused, write } from '../toolkit/rules/operations.ts'

export interface Series {
  labels: string[]
  values: number[]
}
const none: Series = { labels: [], values: [] }
export type Account = Pick<LedgerTransactions, 'debitRows' | 'creditRows' | 'debitTotal' | 'creditTotal' | 'maxTotal'>
const unsold = { grossProfit: 0, netSales: 0, ratio: 0 }
export type GrossProfit = typeof unsold
const nothing = { debitRows: [], creditRows: [], debitTotal: 0, creditTotal: 0, maxTotal: 0 }

export const direct = {
  /** Why the database can't be used; null when it can, and wherever there is a cloud. Each request tries again. */
  databaseFault: local<string | null>('read', message => message),
  /** The folder in which mails are kept as files, where there is no mail server; null when they are sent. */
  lettersIn: local<string | null>('read', null),
  login: local<Accepted, { username: string; password: string }>('write', refused),

  /** The latest days with sales or expenses, and what is sold most. Only own databases answer this and what follows. */
  getChartData: read<{ salesTrend: Series; topProducts: Series; expenseTrend: Series }>('getChartData', {
    otherwise: { salesTrend: none, topProducts: none, expenseTrend: none },
  }),
  /** All that was paid of a customer's bills, and what they still owe. */
  getCustomerLedger: read<Account, { cus_id: number; from?: Day; to?: Day }>('getCustomerLedger', { otherwise: nothing }),
  /** Reads the gross profit of the active year, and its share of the net sales in per cent. */
  getGrossProfitRatio: read<GrossProfit>('getGrossProfitRatio', { otherwise: unsold }),
  getStockTurnoverRatio: read<{ ratio: number; cogs?: number; openingStock?: number; closingStock?: number; avgInventory?: number }>('getStockTurnoverRatio', {
    otherwise: { ratio: 0 },
  }),
  updateProductionEntry: write<Accepted, { id: number; prod_id: number; plate_count: number; p_date: Day }>('updateProductionEntry', {
    answer: accepted,
    otherwise: refused,
  }),
  getAllProductionEntries: read<{ id: number; prod_name: string; plate_count: number; p_date: Day; rem_amt: number; prod_id: number }[]>(
    'getAllProductionEntries',
    { otherwise: [] },
  ),
  /** The entries of an account, without the time of each. */
  getParticularTransactions: read<{ debitRows: LedgerEntry[]; creditRows: LedgerEntry[] }, { per_id: number; from?: Day; to?: Day }>(
    'getParticularTransactions',
    { otherwise: { debitRows: [], creditRows: [] } },
  ),
}
