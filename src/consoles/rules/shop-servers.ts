// The clients' Shop Servers, as Nivra's support team sees them.
export interface ShopRow {
  secure_code: string
  allowed: boolean
  /** 0 not set up, 1 being set up, 2 live, 3 the cloud has taken over. */
  status: number
  takeover_by?: string
  connected: boolean
  server_name?: string
  server_ip?: string
  app_version?: string
  last_seen?: string | number | null
}
export interface ShopEvent {
  at: string | number
  kind: string
  msg: string
}

const [LIVE, TAKEN_OVER] = [2, 3]
export const statusName = (status: number) => ['Not set up', 'Setting up', 'Live', 'Cloud takeover'][status] ?? String(status)

export const onlineText = ({ status, connected }: Pick<ShopRow, 'status' | 'connected'>) =>
  status !== LIVE && status !== TAKEN_OVER ? '—' : connected ? '🟢 Online' : '🔴 Offline'

/** True when the cloud may take over from a Shop Server: it is live, but not connected. */
export const mayTakeOver = ({ status, connected }: Pick<ShopRow, 'status' | 'connected'>) => status === LIVE && !connected
export const mayReset = ({ status }: Pick<ShopRow, 'status'>) => status !== 0

/** Returns the typed code in capitals. Undefined when it can't be a client's code, which has six letters or digits. */
export function clientCode(typed: string) {
  const code = typed.trim().toUpperCase()
  return /^[A-Z\d]{6}$/.test(code) ? code : undefined
}
