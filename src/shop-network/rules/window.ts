// Words the texts of the Shop Network window.
import { lastSeenText } from '../../toolkit/rules/calendar.ts'
import type { CloudWord, ShopInfo } from '../operations.ts'
import { isManager, type ServerStatus, type Standing } from './standing.ts'

/**
 * Returns how long ago a moment was: "20s ago", "5min ago". From an hour on, returns the date. `value`: the moment in milliseconds. If the moment is a text,
 * always returns its date. Without a moment, returns "—".
 */
export function ageOf(value: string | number | null | undefined, now: number) {
  const seconds = typeof value === 'number' ? Math.max(0, Math.round((now - value) / 1000)) : Number.POSITIVE_INFINITY
  if (!value || seconds >= 3600) return lastSeenText(value)
  return seconds < 60 ? `${seconds}s ago` : `${Math.round(seconds / 60)}min ago`
}

/** Returns a number of changes as a text: "3 change(s)"; "—" while it isn't known. */
export const countOf = (changes: number | null | undefined) => (changes == null ? '—' : `${changes} change(s)`)

export interface Mark {
  tone: 'good' | 'warn' | 'bad'
  text: string
}

/** Returns a text and its colour: whether the Shop Server's program runs on this PC, or what it waits for. */
export function runningMark(running: boolean, status: ServerStatus | null): Mark {
  const phase = status?.phase
  if (running && phase === 'live') return { tone: 'good', text: 'Running' }
  const known: Record<string, string> = { resume: 'Waiting for internet (cloud has the latest changes)', handover: 'Handing over to the cloud…' }
  return { tone: 'bad', text: phase ? (known[phase] ?? `Not ready (${phase})`) : 'Stopped' }
}

/** Returns a text and its colour: whether this PC is connected to the Shop Server, can't reach it, or uses the cloud by choice. */
export function linkMark({ usingCloud, reachable, error }: Extract<Standing, { mode: 'sub' }>): Mark {
  if (usingCloud && reachable) return { tone: 'warn', text: 'Using the cloud (by choice)' }
  const why = error ? ` (${error})` : ''
  return reachable ? { tone: 'good', text: 'Connected' } : { tone: 'bad', text: `Not reachable${why}` }
}

type Known = Pick<ShopInfo, 'canBeServer' | 'notWindowsMsg' | 'cloud' | 'user'>

/** Returns whether this PC can become the Shop Server (`isPossible`), and in `note` why not, or what the user should know first. */
export function setupOffer({ canBeServer, notWindowsMsg, cloud, user }: Known): { note: string; isPossible: boolean } {
  const not = (note: string) => ({ note, isPossible: false })
  if (!canBeServer) return not(notWindowsMsg)
  if (!user) return not('Please log in first.')
  if (!cloud) return not('Could not reach the cloud. Internet is needed for this first setup.')
  if (!cloud.allowed) return not('Shop Server is not enabled for your company yet. Please ask Nivra Support to enable it.')
  if (!isManager(user)) return not('Only Super Admin, Admin or Owner can set up the Shop Server.')
  if (cloud.status !== 1 && cloud.status !== 2) return { note: '', isPossible: true }
  const note = `A Shop Server is already set up (${cloud.server_name || 'another PC'}). To use it, connect this PC instead.`
  return { note, isPossible: !cloud.connected }
}

/** True when the user may let the cloud take over, because the Shop Server is offline. */
export const canTakeOver = ({ cloud, user }: Pick<Known, 'cloud' | 'user'>) => isManager(user) && cloud?.status === 2 && !cloud.connected

export const takeoverText = ({ server_name, last_seen }: CloudWord) =>
  `The Shop Server (${server_name || '?'}) was last online ${lastSeenText(last_seen)}. Changes for this company are paused on the cloud until it is back. Only if that PC is really switched off or broken, let the cloud take over so everyone can keep working online.`
