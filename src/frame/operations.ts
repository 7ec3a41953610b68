// What the title bar and Home ask for.
import { type ApiReply, both, local, read, write } from '../toolkit/rules/operations.ts'

/** A widget may have several rows; one with `stat` 1 is enough to show it. */
export interface WidgetAccessRow {
  widg_id: number
  stat: number
}
/** Home's figures: amounts in rupees, and counts. A missing one counts as 0. */
export type DashboardStats = Partial<
  Record<
    | 'total_sales'
    | 'daily_sales'
    | 'expenses'
    | 'daily_expense'
    | 'total_purchase_amt'
    | 'total_daily_purchase_amt'
    | 'adv_received_rem'
    | 'adv_paid_rem'
    | 'outstandingamt'
    | 'credamt'
    | 'debtamt'
    | 'cashRows'
    | 'bankRows'
    | 'daily_fees'
    | 'total_fees'
    | 'daily_otherincome'
    | 'total_otherincome'
    | 'products'
    | 'customers'
    | 'stud'
    | 'susp'
    | 'empCnt',
    number
  >
>
export interface MonthTotal {
  /** "2026-08" */
  ym: string
  total: number
}
export interface MonthlyTrend {
  sales?: MonthTotal[]
  purchase?: MonthTotal[]
}
/** A note of the maker; the first of a list is the latest. */
export interface ReleaseNote {
  id: number
  /** Formatted text. */
  release_mas: string
  release_active: number
  active: number
  ridrect_url: string | null
}

export const frame = {
  /** Was this the installation's Settings password? The host compares; a PC without one refuses every word. */
  checkSettingsPassword: local<boolean, string>('read', false),
  /** Can the internet be reached? */
  probeNetwork: local<boolean>('read', false),

  getDashboardStats: read<DashboardStats>('getDashboardStats_desk', { otherwise: {} }),
  getDailyCashBank: read<{ dailyCash: number; dailyBank: number }>('getDailyCashBank_desk', { otherwise: { dailyCash: 0, dailyBank: 0 } }),
  /** No rows is not the same as rights that could not be read: ask for them by `must`. */
  getDashboardWidgets: read<WidgetAccessRow[]>('getDashboardWidgets', { done: both, otherwise: [] }),
  getClosingStock: read<{ stock: number }>('getClosingStock_desk', {
    answer: ({ data }) => ({ stock: (data as { stock?: number } | null)?.stock ?? 0 }),
    otherwise: { stock: 0 },
  }),
  getReserveFundTotal: read<{ total: number }>('getReserveFundTotal_desk', { otherwise: { total: 0 } }),
  getDashboardMonthlyTrend: read<MonthlyTrend>('getDashboardMonthlyTrend_desk', { otherwise: {} }),
  getReleaseNotes: read<ReleaseNote[]>('getReleaseNotes_desk', { otherwise: [] }),
  'delete-data-for-demo': write<ApiReply>('deleteDemoData', { answer: reply => reply, otherwise: (message, reply) => ({ ...reply, success: false, message }) }),
}
