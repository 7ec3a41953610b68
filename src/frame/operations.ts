// What the title bar and Home ask for.
import type { Day } from '../toolkit/rules/calendar.ts'
import type { Notices, Tones } from '../toolkit/rules/notices.ts'
import { type ApiReply, aside, both, cached, local, read, whyUnsaved, write } from '../toolkit/rules/operations.ts'

/** A widget may have several rows; one with `stat` 1 is enough to show it. */
export interface WidgetAccessRow {
  widg_id: number
  stat: number
}
/** Home's figures: amounts in rupees, and counts. */
type Figures = Record<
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
/** A missing one counts as 0. */
export type DashboardStats = Partial<Figures & Record<'suppliers' | 'invest' | 'withdrawal', number>>
export interface MonthTotal {
  /** "2026-08" */
  ym: string
  total: number
}
export interface MonthlyTrend {
  sales: MonthTotal[]
  purchase: MonthTotal[]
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

/** Task statuses: 0 pending, 1 in progress, 2 completed. */
export interface StickyNote {
  id: number
  stick_date: Day | null
  notes: string
  /** The logged-in user wrote it. */
  is_owner: boolean
  created_by_name: string
  my_task_status: number | null
  assignees: { user_id: number; name: string; task_status: number }[]
}
export interface StickyUser {
  id: number
  f_name: string | null
  l_name: string | null
  username: string | null
}
export interface NoteRecord {
  stick_date: Day
  notes: string
  assign_user_ids: number[]
}
export interface NoteSaved {
  success: boolean
  sticky_id?: number
  error?: string
}
const note = {
  answer: (): NoteSaved => ({ success: true }),
  otherwise: (error: string, reply: ApiReply): NoteSaved => ({ success: false, error: whyUnsaved(error, reply) }),
}

/** What a day brought: how many entries, their amount, and money in and out. */
export interface DayRow {
  d: Day
  cnt: number
  amt: number
  in: number
  out: number
}
export interface Flows {
  /** By the keys that Home's tiles have in the reports. */
  widgets: Record<string, DayRow[]>
}
export type PeriodReport = { success: boolean; message?: string } & Partial<Flows>
export type View = 'day' | 'month'
/** `k` is a day or a month: "2026-12". */
export interface Balances {
  to: Day
  /** What is in a till or a bank; `opening` is null when nobody knows it. */
  cash: { opening: number | null; closing: number; rows: DayRow[] }
  bank: { opening: number | null; closing: number; rows: DayRow[] }
  /** A loss is below 0. The total is the whole period's; the rows may be its last 31 days or 12 months only. */
  pl: { total: number; rows: { k: string; amt: number }[]; monthsCut: boolean; daysCut: boolean }
  stock: { opening: number | null; closing: number; rows: { k: string; amt: number }[] }
}
export type PeriodBalances = { success: boolean; message?: string } & Partial<Balances>
const unloaded = (message: string, { status }: ApiReply) => ({ success: false, message: (status !== undefined && message) || 'Unable to load' })
const dates = ({ from, to }: { from: Day; to: Day }) => ({ from_date: from, to_date: to })

/** The pictures behind Home that this PC keeps, and the one that is shown. */
export interface HomeThemes {
  selected: string
  selectedUrl: string
  selectedTone: Tones | null
  /** Behind every screen, not Home alone. */
  applyAll: boolean
  themes: { id: string; name: string; url: string }[]
}
type ThemesChanged = HomeThemes & { success: boolean; error?: string }
const noThemes: HomeThemes = { selected: 'default', selectedUrl: '', selectedTone: null, applyAll: false, themes: [] }
const unchanged = (error: string): ThemesChanged => ({ ...noThemes, success: false, error })

/** They belong to this PC: no company hears of them. */
export const themes = {
  'home-theme:get': local<HomeThemes>('read', noThemes),
  /** A JPEG as a data URL, small enough for a background. It isn't shown before it is selected. */
  'home-theme:add': local<ThemesChanged, { picture: string; tones: Tones | null }>('aside', unchanged),
  'home-theme:select': local<ThemesChanged, string>('aside', unchanged),
  'home-theme:delete': local<ThemesChanged, string>('aside', unchanged),
  'home-theme:set-apply-all': local<ThemesChanged, boolean>('aside', unchanged),
}

/** What the user, or the page, says to the update: "Update Now", "Skip this version" or "Later", the icon, Nivra in front again, the word of success read. */
export const updates = {
  update: local<null, 'now' | 'later' | 'open' | 'focus' | 'seen'>('read', null),
}

export const frame = {
  /** The notices of the host, for `toolkit/page/notices.ts`. */
  getTold: local<Partial<Notices>>('read', {}),
  /** Was this the installation's Settings password? The host compares; a PC without one refuses every word. */
  checkSettingsPassword: local<boolean, string>('read', false),
  /** Can the internet be reached? */
  probeNetwork: local<boolean>('read', false),

  getDashboardStats: read<DashboardStats, void, { data: Figures }>('getDashboardStats_desk', { otherwise: {} }),
  getDailyCashBank: read<{ dailyCash: number; dailyBank: number }>('getDailyCashBank_desk', { otherwise: { dailyCash: 0, dailyBank: 0 } }),
  /** No rows is not the same as rights that could not be read: ask for them by `must`. */
  getDashboardWidgets: read<WidgetAccessRow[]>('getDashboardWidgets', { done: both, otherwise: [] }),
  getClosingStock: read<{ stock: number }, void, { data: { stock: number } | null }>('getClosingStock_desk', {
    answer: ({ data }) => ({ stock: data?.stock ?? 0 }),
    otherwise: { stock: 0 },
  }),
  /** Empty dates are all dates. */
  getDashboardPeriodReport: read<PeriodReport, { from: Day; to: Day }, { data: Flows }>('getDashboardPeriodReport_desk', {
    send: dates,
    answer: ({ data }) => ({ ...data, success: true }),
    otherwise: unloaded,
  }),
  getDashboardPeriodBalances: read<PeriodBalances, { from: Day; to: Day; view: View }, { data: Balances }>('getDashboardPeriodBalances_desk', {
    send: ({ view, ...period }) => ({ ...dates(period), view }),
    answer: ({ data }) => ({ ...data, success: true }),
    otherwise: unloaded,
  }),
  getReserveFundTotal: read<{ total: number }>('getReserveFundTotal_desk', { otherwise: { total: 0 } }),
  getDashboardMonthlyTrend: read<Partial<MonthlyTrend>, void, { data: MonthlyTrend }>('getDashboardMonthlyTrend_desk', { otherwise: {} }),
  /** Home asks for them at the same moment as the title bar. */
  getReleaseNotes: cached<ReleaseNote[]>('getReleaseNotes_desk', { otherwise: [] }),

  getStickyNotes: cached<StickyNote[]>('getStickyNotes_desk', { otherwise: [] }),
  /** Everybody whom a note can be given to; the day book offers them too. */
  getStickyAssignableUsers: cached<StickyUser[]>('getStickyAssignableUsers_desk', { otherwise: [] }),
  addStickyNote: write<NoteSaved, NoteRecord, { sticky_id: number }>('addStickyNote_desk', {
    ...note,
    send: data => ({ data }),
    answer: ({ sticky_id }) => ({ success: true, sticky_id }),
  }),
  updateStickyNote: write<NoteSaved, NoteRecord & { id: number }>('updateStickyNote_desk', { ...note, send: data => ({ data }) }),
  /** Ticked off in the middle of a bill, which isn't saved by it. */
  updateStickyTaskStatus: aside<NoteSaved, { sticky_id: number; task_status: number }>('updateStickyTaskStatus_desk', {
    ...note,
    invalidates: ['getStickyNotes'],
  }),
  deleteStickyNote: write<NoteSaved, number>('deleteStickyNote_desk', { ...note, send: id => ({ id }) }),

  'delete-data-for-demo': write<ApiReply>('deleteDemoData', { answer: reply => reply, otherwise: (message, reply) => ({ ...reply, success: false, message }) }),
}
