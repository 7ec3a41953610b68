// The counter by touch: what sells most, orders that are put aside, and the numbers of the kitchen's tickets.
import type { KotRequest } from '../print/rules/ticket.ts'
import { type Accepted, type ApiReply, accepted, aside, both, cached, local, read, refused, write } from '../toolkit/rules/operations.ts'
import type { HeldOrder } from './rules/held-order.ts'
import type { BulkRun, DineInSettings, DiningArea, DiningTable } from './rules/tables.ts'

/** An order as the server lists it, for every counter. */
export interface HeldRow {
  hold_key: string
  cus_name: string
  total: number | string
  item_count: number | string
  created_at: string
  updated_at: string | null
  /** Parted by commas. */
  kot_nos: string | null
  created_by_name: string | null
  entry: HeldOrder
  /** 1: a counter has it open. */
  status: number
  mine_claim: boolean
  claimed_by_name: string | null
}

/** Whether an order is at this counter now; else `status` says why not: 2 it is billed, 1 another one has it open, 0 it is gone. */
export interface Claim {
  claimed: boolean
  entry: HeldOrder | null
  status: number
  claimed_by_name?: string | null
}

/** What this PC has and the server hasn't. */
export interface WaitingOrder {
  entry: HeldOrder
  /** It is on a bill of this PC. */
  isOpen?: boolean
  /** The server has said no. */
  refused?: string
}

export interface HeldOrders {
  here: WaitingOrder[]
  shared: HeldRow[]
  /** The server has answered. */
  online: boolean
}

export interface OrderToHold {
  entry: HeldOrder
  /** The entry that it was opened from, by its id: the server refuses when it has another one by now. */
  from: number | null
  /** Leaves for the kitchen once the order is kept. */
  ticket?: KotRequest
  /** Milliseconds that the server has; then the order waits on this PC. */
  patience: number
}
export interface HoldAnswer extends Accepted {
  /** 409: its table has an order already. */
  status?: number
  /** The server has not taken it yet. */
  waits?: boolean
}

export interface TileMarks {
  /** Ids of products. */
  favourites: number[]
  /** By product, on how many lines of bills it stood. */
  counts: [id: number, lines: number][]
}

type Key = { hold_key: string }
const page = 'billing'
const ofOrder = <Fields extends object = object>(effect: typeof aside, endpoint: string) =>
  effect<Accepted, Key & Fields>(endpoint, { send: fields => ({ page, ...fields }), patience: 8000, done: both, answer: accepted, otherwise: refused })

/** What the server does with orders that are put aside; the host's own work asks for most of it. */
export const heldOrderAction = {
  posHoldSave: ofOrder<{ entry: HeldOrder; strict_table?: 0 | 1; from: number | null }>(write, 'posHoldSave_desk'),
  posHoldList: read<HeldRow[]>('posHoldList_desk', { send: () => ({ page }), patience: 8000, otherwise: [] }),
  posHoldClaim: aside<Claim | null, Key & { force: boolean }>('posHoldClaim_desk', {
    send: fields => ({ page, ...fields }),
    patience: 8000,
    done: both,
    otherwise: null,
  }),
  posHoldRelease: ofOrder(aside, 'posHoldRelease_desk'),
  posHoldDiscard: ofOrder(aside, 'posHoldDiscard_desk'),
  posHoldBilled: ofOrder<{ bill_id: number }>(aside, 'posHoldBilled_desk'),
  /** The company's next number of the day; 0 when the server doesn't give one in time. */
  posHoldKotNext: aside<number, { date: string }>('posHoldKotNext_desk', {
    send: fields => ({ page, ...fields }),
    patience: 2500,
    answer: ({ data }) => Number((data as { kotNo?: unknown } | null)?.kotNo) || 0,
    otherwise: 0,
  }),
}

type Seats = Pick<DiningTable, 'area' | 'seats' | 'kind'>
export interface Listed<Data> extends Accepted {
  data?: Data
}
/** A save that answers the whole list as it is then. */
const listed = <Data, Args>(endpoint: string) =>
  write<Listed<Data>, Args>(endpoint, {
    done: both,
    answer: ({ data }: ApiReply) => ({ success: true, data: data as Data }),
    otherwise: refused,
  })
const stored = <Args>(endpoint: string) => write<Accepted, Args>(endpoint, { done: both, answer: accepted, otherwise: refused })

/** Where guests sit. Managers change it, everybody sees it. */
const tables = {
  listDiningTables: read<DiningTable[]>('listDiningTables_desk', { done: both, otherwise: [] }),
  listDiningAreas: read<DiningArea[]>('listDiningAreas_desk', { done: both, otherwise: [] }),
  readDineInSettings: read<DineInSettings>('readDineInSettings_desk', {
    done: both,
    otherwise: { dine_in_enabled: true, multi_party: false, role: { manager: false } },
  }),
  /** `sort_order` 0: the server finds it a place. */
  storeDiningTable: stored<Omit<DiningTable, 'id'> & { id?: number }>('storeDiningTable_desk'),
  removeDiningTable: stored<{ id: number }>('removeDiningTable_desk'),
  /** `skipped`: names that the area had already. */
  createDiningTablesBulk: listed<{ added: number; skipped: string[]; tables: DiningTable[] }, BulkRun & Seats>('createDiningTablesBulk_desk'),
  /** All tables of one area. */
  storeDiningTableOrder: stored<{ ids: number[] }>('storeDiningTableOrder_desk'),
  storeDiningArea: listed<DiningArea[], { id?: number; area_name: string; price_amt: number }>('storeDiningArea_desk'),
  removeDiningArea: listed<DiningArea[], { id: number }>('removeDiningArea_desk'),
  storeDineInSettings: stored<Partial<Pick<DineInSettings, 'dine_in_enabled' | 'multi_party'>>>('storeDineInSettings_desk'),
}

export const pos = {
  ...heldOrderAction,
  ...tables,
  /** By product, on how many lines of bills it stood in 90 days. */
  getPosProductRank: cached<{ prod_id: number; total_count: number | string | null }[]>('getPosProductRank', { keeps: 600_000, otherwise: [] }),
  getTileMarks: local<TileMarks>('read', { favourites: [], counts: [] }),
  keepTileMarks: local<boolean, Partial<TileMarks>>('aside', false),

  /** Keeps an order here, sends it, and then its ticket. */
  holdOrder: local<HoldAnswer, OrderToHold>('write', refused),
  /** Sends what waits here, and lists what every counter has put aside. */
  getHeldOrders: local<HeldOrders>('read', { here: [], shared: [], online: false }),
  /** Puts an order on this counter's bill; null when the server doesn't answer. */
  openHeldOrder: local<Claim | null, { key: string; force: boolean }>('aside', null),
  /** It was left as it was saved. */
  closeHeldOrder: local<boolean, string>('aside', false),
  /** Then its ticket tells the kitchen. */
  discardHeldOrder: local<Accepted, { key: string; ticket?: KotRequest }>('aside', refused),
}
