// Asks the host about the shop's network: its Shop Server, the PCs that work through it, and bills that this PC keeps while the Shop Server is away.
import type { ShopServer } from '../toolkit/rules/notices.ts'
import { type Accepted, type ApiReply, both, local, read, refused } from '../toolkit/rules/operations.ts'
import type { KeptBill, OfflineOrder } from './rules/offline-order.ts'
import type { OfflineCode, SetupProgress, Standing } from './rules/standing.ts'

type Done = { success: true; data: OfflineOrder } | { success: false; message: string }
const failed = (message: string) => ({ success: false as const, message })

export type ListedOrder = OfflineOrder & {
  /** The order's invoice is being saved, or that save got no answer. Its completion closes the order. */
  isBegun?: true
}
export interface OrderList {
  success: boolean
  data: ListedOrder[]
  message?: string
}

/** What the cloud answers about a company's Shop Server. `status` 0: not set up, 1: being set up, 2: live, 3: the cloud has taken over. */
export interface CloudWord {
  /** True when Nivra's support team allows the company a Shop Server. */
  allowed: boolean
  /** 0: the company has no Shop Server, 1: one is being set up, 2: it is live, 3: the cloud has taken over from it. */
  status: 0 | 1 | 2 | 3
  connected: boolean
  server_name: string
  last_seen: string | number | null
}
export interface FoundServer {
  nivra: 'shop'
  name: string
  secure_code: string
  ip: string
  api_port: number
  pair_port: number
}
export type Paired = Accepted & { server_name?: string; secure_code?: string }
/** A paired shop computer. */
export interface Device {
  id: string
  name: string
  ip: string
  at: string
}
export interface ShopInfo {
  success: boolean
  message?: string
  mode: Standing['mode']
  /** The Shop Server that this PC is connected to. */
  sub: { ip: string; name: string; secure_code: string; paired_at: string } | null
  /** This PC's own Shop Server, if it is or was one. */
  server: { secure_code: string; db_name?: string; live: boolean; live_at?: string; last_backup_at?: string; pack_version?: string } | null
  ip: string
  /** True when a Shop Server can run on this PC; otherwise `notWindowsMsg` says why not. */
  canBeServer: boolean
  notWindowsMsg: string
  hostname: string
  apiBase: string
  cloudBase: string
  secure_code: string | null
  /** The logged-in user. */
  user: { user_type: number } | null
  /** What the cloud says about the company's Shop Server; null without an answer. */
  cloud: CloudWord | null
}
type Told<Data> = Accepted & { data?: Data }

export const offlineOrders = {
  getOfflineSoList: local<OrderList>('read', message => ({ success: false, data: [], message })),
  /** True when a save of this bill has begun, so that the server may have part of it. The argument is the page's `draft`. */
  isBillBegun: local<boolean, string>('read', true),
  /** `user_id`: who has made the bill, when nobody is logged in. */
  saveOfflineSo: local<Done, { order?: Omit<KeptBill, 'items'> & { items?: unknown; user_id?: number }; draft: string }>('write', failed),
  updateOfflineSo: local<Done, { uuid: string; patch?: { status: 'cancelled' } | { status: 'converted'; invoice_id?: number; invoice_no?: string } }>(
    'aside',
    failed,
  ),
}

export const shopNetwork = {
  /** Asks the cloud itself about the Shop Server, never the Shop Server. */
  shopStatus: read<CloudWord | null>('shopStatus_desk', { direct: true, done: both, otherwise: null }),
  /**
   * Returns what the cloud last said about the company's Shop Server; pages get a notice of each change without asking. `data` is null when the company has
   * none, or this PC saves through it. `fresh`: asks the cloud at once if the company has one.
   */
  remoteState: local<Told<ShopServer | null>, { fresh?: boolean }>('read', refused),

  chip: local<Standing | null>('read', null),
  status: local<Told<Standing>>('read', refused),
  info: local<ShopInfo | Accepted>('read', refused),
  openWindow: local<Accepted>('read', refused),
  restart: local<Accepted>('aside', refused),

  setupServer: local<Accepted, { replace?: boolean }>('aside', refused),
  setupProgress: local<Told<SetupProgress>>('read', refused),
  takeover: local<ApiReply>('aside', message => ({ success: false, message })),

  pairCode: local<Told<{ code: string; expires_at: number }>, { refresh?: boolean }>('read', refused),
  devices: local<Told<Device[]>>('read', refused),
  removeDevice: local<Accepted, { id: string }>('aside', refused),
  /** One-time passwords that the Shop Server gave out without internet. Only its own window gets them, no other page and no other PC. */
  offlineCodes: local<OfflineCode[]>('read', []),
  backupNow: local<Accepted & { file?: string }>('aside', refused),
  syncNow: local<Accepted>('aside', refused),
  retire: local<Accepted & { lost?: number }>('aside', refused),
  getAutoHandover: local<Accepted & { on?: boolean }>('read', refused),
  setAutoHandover: local<Accepted & { on?: boolean }, { on: boolean }>('aside', refused),

  find: local<Told<FoundServer[]>>('read', refused),
  pair: local<Paired, { ip: string; code: string }>('aside', refused),
  leave: local<Accepted>('aside', refused),
  useCloudNow: local<Accepted & { until?: number }, { off?: boolean }>('aside', refused),
}
