// What runs on the PC that serves the shop, as the rest of the shop network sees it.
import type { LoggedIn } from '../../core/host/session.ts'
import type { CloudSettings } from '../rules/database.ts'
import type { ServerStatus, SetupProgress } from '../rules/standing.ts'
import type { PairServer } from './pair-server.ts'

/** `server.json`: what a Shop Server keeps of itself. Its secrets are sealed. */
export interface ServerRecord {
  secure_code: string
  db_name?: string
  cloud_api: string
  token: string
  rootPw: string
  apiPw: string
  settings: CloudSettings
  pack_version?: string
  created_at?: string
  /** It is the company's Shop Server now. */
  live: boolean
  live_at?: string
  last_backup_at?: string
  retired_at?: string
}
export interface ShopServer {
  /** Null: this PC never was one. */
  record(): ServerRecord | null
  /** Database and program are both there. */
  isRunning(): boolean
  /** What its program says of itself; null when it doesn't answer. */
  localStatus(): Promise<ServerStatus | null>
  /** Begins in the background, or fails with words for the user. `replace`: in place of another PC. */
  setup(asked: { user: LoggedIn; secureCode: string; replace: boolean }): void
  progress(): SetupProgress
  /** The file that it wrote. */
  backup(): Promise<string>
  /** Sends everything to the cloud, and ends; `lost`: changes that did not get there. */
  retire(): Promise<{ lost: number }>
  syncNow(): Promise<void>
  /** Program, database, and what other PCs find it by. */
  stopAll(): Promise<void>
  /** `openPairServer`: it starts when the server is live, and stops with it. */
  pairing: PairServer
}
