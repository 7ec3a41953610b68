// What the title bar and Home ask for.
import type { Day } from '../toolkit/rules/calendar.ts'
import type { Notices, Tones } from '../toolkit/rules/notices.ts'
import { type ApiReply, aside, both, cached, listIn, local, read, unloaded, whyUnsaved, write } from '../toolkit/rules/operations.ts'

/** The right of a user type to see a tile. A tile may have several rows; one with `stat` 1 is enough to show it. */
export interface WidgetAccessRow {
  /** The tile's `widget` in `rules/tiles.ts`. */
  widg_id: number
  /** 1: the user type may see the tile. */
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
/** A figure that is missing counts as 0. */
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
  /** 1: a new release, otherwise a notice. */
  release_active: number
  /** 1: the note runs over Home. */
  active: number
  /** The page with the details. */
  ridrect_url: string | null
}

/** `refresh`: the server is asked also when an answer from a moment ago is kept. */
type Anew = { refresh?: boolean } | void

/** A note pinned to a day. Task statuses are 0 pending, 1 in progress, 2 completed. */
export interface StickyNote {
  id: number
  stick_date: Day | null
  notes: string
  /** True when the logged-in user wrote the note. */
  is_owner: boolean
  created_by_name: string
  /** 0 pending, 1 in progress, 2 completed; null when the note isn't assigned to this user. */
  my_task_status: number | null
  assignees: { user_id: number; name: string; task_status: number }[]
}
export interface StickyUser {
  id: number
  f_name: string | null
  l_name: string | null
  username: string | null
  /** Notes are no longer assigned to this user. */
  has_left?: boolean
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

/** The entries of a day: how many, their amount, and the money that came in and went out. */
export interface DayRow {
  d: Day
  /** How many entries. */
  cnt: number
  amt: number
  /** What came in, and went `out`: only cash and bank have these. */
  in: number
  out: number
}
export interface Flows {
  /** The days of each tile of Home, by the tile's key in the reports (`sums` in `rules/tiles.ts`). */
  widgets: Record<string, DayRow[]>
}
export type PeriodReport = { success: boolean; message?: string } & Partial<Flows>
export type View = 'day' | 'month'
/** Cash, bank, result and stock of a period. `k` is a day or a month: "2026-12". */
export interface Balances {
  to: Day
  /** The money in all tills and in all banks; `opening` is null when it isn't known. */
  cash: { opening: number | null; closing: number; rows: DayRow[] }
  bank: { opening: number | null; closing: number; rows: DayRow[] }
  /** The result: a loss is below 0. `total` covers the whole period, `rows` may cover only its last 31 days or 12 months. */
  pl: { total: number; rows: { k: string; amt: number }[]; monthsCut: boolean; daysCut: boolean }
  stock: { opening: number | null; closing: number; rows: { k: string; amt: number }[] }
}
export type PeriodBalances = { success: boolean; message?: string } & Partial<Balances>
const dates = ({ from, to }: { from: Day; to: Day }) => ({ from_date: from || '', to_date: to || '' })

/** The pictures for the background of Home that are kept on this PC, and the one that is shown. */
export interface HomeThemes {
  selected: string
  selectedUrl: string
  selectedTone: Tones | null
  /** The picture is shown behind every screen, not only behind Home. */
  applyAll: boolean
  themes: { id: string; name: string; url: string }[]
}
type ThemesChanged = HomeThemes & { success: boolean; error?: string }
/** `added`: how many pictures are new. `skipped`: the names of refused files, which the page itself sorts out. `canceled`: no picture was chosen. */
type ThemesAdded = ThemesChanged & { added: number; skipped: string[]; canceled?: true }
const noThemes: HomeThemes = { selected: 'default', selectedUrl: '', selectedTone: null, applyAll: false, themes: [] }
const unchanged = (error: string): ThemesChanged => ({ ...noThemes, success: false, error })

/** Backgrounds are kept on this PC and never sent to a server. */
export const themes = {
  'home-theme:get': local<HomeThemes>('read', noThemes),
  /** The same, for add-ons that wait for it in the page's head. */
  'home-theme:get-sync': local<HomeThemes>('read', noThemes),
  /** Keeps a picture, given as a data URL with the extension of its file. It is shown only after it is selected. */
  'home-theme:add': local<ThemesAdded, { picture: string; extension: string; tones: Tones | null }>('aside', (error: string) => ({
    ...unchanged(error),
    added: 0,
    skipped: [],
  })),
  'home-theme:select': local<ThemesChanged, string>('aside', unchanged),
  'home-theme:delete': local<ThemesChanged, string>('aside', unchanged),
  /** Only true, 1 and "1" switch it on. As a boolean, any other text would, too. */
  'home-theme:set-apply-all': local<ThemesChanged, unknown>('aside', unchanged),
}

/**
 * Tells the updater what the user did: "Update Now", "Later" or "Skip this version", a press on the icon (`open`), a return to Nivra's window (`focus`), or
 * that the news of a finished update was read (`seen`).
 */
export const updates = {
  update: local<null, 'now' | 'later' | 'open' | 'focus' | 'seen'>('read', null),
}

/** What came in today, less what went out. */
export interface DailyMoney {
  dailyCash: number
  dailyBank: number
}

export const frame = {
  /** Returns every notice that the host has for pages so far, for `toolkit/page/notices.ts`. */
  getTold: local<Partial<Notices>>('read', {}),
  /** True for the password that opens Settings on this installation. Without one no password is right. */
  checkSettingsPassword: local<boolean, string>('read', false),
  /** True when the internet can be reached. */
  probeNetwork: local<boolean>('read', false),

  /** After a failure a company's own database sends the figures that programs get `instead`. */
  getDashboardStats: read<DashboardStats, void, { data: Figures | null }>('getDashboardStats_desk', {
    answer: ({ data }) => data ?? {},
    otherwise: (_failed: string, { instead }: ApiReply & { instead?: DashboardStats }) => instead ?? {},
  }),
  getDailyCashBank: read<DailyMoney>('getDailyCashBank_desk', { otherwise: { dailyCash: 0, dailyBank: 0 } }),
  /** Returns the user type's rights to tiles, and null when they can't be read: an empty list allows all tiles. */
  getDashboardWidgets: read<WidgetAccessRow[] | null, void, { data: WidgetAccessRow[] }>('getDashboardWidgets', {
    done: both,
    answer: ({ data }) => listIn(data),
    otherwise: null,
  }),
  getClosingStock: read<{ stock: number }, void, { data: { stock: number } | null }>('getClosingStock_desk', {
    answer: ({ data }) => ({ stock: data?.stock ?? 0 }),
    otherwise: { stock: 0 },
  }),
  /** Returns the entries of each tile, day by day. Empty dates mean all dates. */
  getDashboardPeriodReport: read<PeriodReport, { from: Day; to: Day }, { data: { widgets: Flows['widgets'] | null } | null }>('getDashboardPeriodReport_desk', {
    send: dates,
    answer: ({ data }) => ({ success: true, widgets: data?.widgets ?? undefined }),
    otherwise: unloaded,
  }),
  getDashboardPeriodBalances: read<PeriodBalances, { from: Day; to: Day; view: View }, { data: Balances }>('getDashboardPeriodBalances_desk', {
    send: ({ view, ...period }) => ({ ...dates(period), view }),
    answer: ({ data }) => ({ ...data, success: true }),
    otherwise: unloaded,
  }),
  /** Some servers send the total with another status than 200. */
  getReserveFundTotal: read<{ total: number }>('getReserveFundTotal_desk', { done: ({ data }) => data != null, otherwise: { total: 0 } }),
  getDashboardMonthlyTrend: read<Partial<MonthlyTrend>, void, { data: MonthlyTrend }>('getDashboardMonthlyTrend_desk', { otherwise: {} }),
  /** Cached, because Home and the title bar ask at the same moment. */
  getReleaseNotes: cached<ReleaseNote[], Anew>('getReleaseNotes_desk', { send: () => ({}), otherwise: [] }),

  getStickyNotes: cached<StickyNote[], Anew>('getStickyNotes_desk', { send: () => ({}), otherwise: [] }),
  /** Returns everybody whom a note can be assigned to; the day book offers them too. */
  getStickyAssignableUsers: cached<StickyUser[]>('getStickyAssignableUsers_desk', { otherwise: [] }),
  addStickyNote: write<NoteSaved, NoteRecord, { sticky_id: number }>('addStickyNote_desk', {
    ...note,
    send: data => ({ data }),
    answer: ({ sticky_id }) => ({ success: true, sticky_id }),
  }),
  updateStickyNote: write<NoteSaved, NoteRecord & { id: number }>('updateStickyNote_desk', { ...note, send: data => ({ data }) }),
  /** Marks a task as done, or not. `aside`, because the user may do so in the middle of a bill, which stays unsaved. */
  updateStickyTaskStatus: aside<NoteSaved, { sticky_id: number; task_status: number }>('updateStickyTaskStatus_desk', {
    ...note,
    invalidates: ['getStickyNotes'],
  }),
  deleteStickyNote: write<NoteSaved, number>('deleteStickyNote_desk', { ...note, send: id => ({ id }) }),

  /** Some servers reply only by `success`, without a status. */
  'delete-data-for-demo': write<ApiReply>('deleteDemoData', {
    done: ({ success }) => success === true,
    answer: reply => reply,
    otherwise: (message, reply) => ({ ...reply, success: false, message }),
  }),
}
