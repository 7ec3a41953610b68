// Describes the Shop Server on this PC, as the rest of the shop network uses it.
import type { LoggedIn } from '../../core/host/session.ts'
import type { CloudSettings } from '../rules/database.ts'
import type { ServerStatus, SetupProgress } from '../rules/standing.ts'
import type { PairServer } from './pair-server.ts'

/** `server.json`, the Shop Server's own settings. Its secrets are sealed. */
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
  /** True while this PC is the company's Shop Server. */
  live: boolean
  live_at?: string
  last_backup_at?: string
  retired_at?: string
}
export interface ShopServer {
  /** Returns the settings; null when this PC never was a Shop Server. */
  record(): ServerRecord | null
  /** True when database and program are both running. */
  isRunning(): boolean
  /** Returns the program's status; null when it doesn't answer. */
  localStatus(): Promise<ServerStatus | null>
  /** Starts the setup in the background, or fails with words for the user. `replace`: in place of another PC. */
  setup(asked: { user: LoggedIn; secureCode: string; replace: boolean }): void
  progress(): SetupProgress
  /** Makes a backup and returns the path of its file. */
  backup(): Promise<string>
  /** Sends everything to the cloud and ends the Shop Server. `lost` counts the changes that could not be sent. */
  retire(): Promise<{ lost: number }>
  syncNow(): Promise<void>
  /** Stops program, database, and what lets other PCs find it. */
  stopAll(): Promise<void>
  /** Pairs other PCs while the server is live. */
  pairing: PairServer
}
