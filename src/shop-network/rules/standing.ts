// What users read of the Shop Server.
import type { ShopServer } from '../../toolkit/rules/told.ts'

export interface StandingView {
  tone: 'good' | 'warn' | 'bad'
  text: string
}

/** Nothing: the company has none, or it is there. */
export function standingView(server: ShopServer | null | undefined): StandingView | undefined {
  if (server?.status === 3) return { tone: 'good', text: 'Shop Server off · working on the cloud' }
  if (server && !server.connected) return { tone: 'warn', text: 'Shop Server offline · view only — saving is paused until it is back' }
}
