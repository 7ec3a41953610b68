// Finds the position of this PC. The search never holds the user up: each caller says how long he waits, and goes on without a position.

import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { indiaTime } from '../../toolkit/rules/calendar.ts'

export interface Found {
  lat: number
  lng: number
  /** How exact the position is, in whole metres; null when the system doesn't say. */
  acc: number | null
}

/** Why there is no position, with the numbers that browsers use. */
export const noPosition = { unsupported: 0, refused: 1, unavailable: 2, late: 3 } as const
type Why = number

/** Added to the time limit, for the browser keeps to its own limit a moment late. */
const GRACE_MS = 500
/** A position that was found up to a minute ago is good enough. */
const KNOWN_MS = 60_000

/** Returns this PC's position in `at`. If none is found, `why` has the reason, as a code of `noPosition`. `limit`: the longest wait in milliseconds. */
export function findPosition(limit = 6000): Promise<{ at?: Found; why?: Why }> {
  const { geolocation } = navigator
  if (!geolocation) return Promise.resolve({ why: noPosition.unsupported })
  return new Promise<{ at?: Found; why?: Why }>(done => {
    const reasons: Why[] = []
    /** If one of the two was refused, that is the reason given, for the user can change it. */
    const why = (otherwise: Why) => (reasons.includes(noPosition.refused) ? noPosition.refused : (reasons[0] ?? otherwise))
    setTimeout(() => done({ why: why(noPosition.late) }), limit + GRACE_MS) // only the first answer counts
    const look = (enableHighAccuracy: boolean) =>
      geolocation.getCurrentPosition(
        ({ coords: { latitude: lat, longitude: lng, accuracy } }) => done({ at: { lat, lng, acc: Number.isFinite(accuracy) ? Math.round(accuracy) : null } }),
        ({ code }) => reasons.push(code) === 2 && done({ why: why(code) }),
        { enableHighAccuracy, timeout: limit, maximumAge: KNOWN_MS },
      )
    look(true)
    look(false)
  }).catch(() => ({ why: noPosition.unsupported })) // the browser threw: without a position the visit goes on all the same
}

/** Returns the position of this PC, or undefined when it isn't found within `limit` milliseconds. If that takes long, the user is told what he waits for. */
export async function positionNow(limit: number) {
  const note = setTimeout(() => void ui.toast('Finding your location…', 'info'), 600)
  const { at } = await findPosition(limit)
  clearTimeout(note)
  return at
}

/** Returns the time now, as the server stores it. */
export const clockNow = () => indiaTime(new Date())

/** The run or visit to which a late position belongs. */
type RunOrVisit = { plan_id: number } | { visit_id: number }

/** After two minutes the search ends: a position would show where the salesman has gone since. */
const PATIENCE_MS = 120_000
const AGAIN_MS = 10_000
let round = 0

/** Ends all late searches, because the next visit starts. */
export const stopLooking = () => void round++

/**
 * Looks for this PC's position for up to two more minutes. Sends that position to the server, as the place where the run or visit started or ended (`moment`).
 * Call `stopLooking` when the next visit starts.
 */
export async function sendPositionLater(runOrVisit: RunOrVisit, moment: 'start' | 'end') {
  const own = round
  const until = Date.now() + PATIENCE_MS
  const goesOn = () => own === round && Date.now() < until
  while (goesOn()) {
    const { at: found } = await findPosition(AGAIN_MS)
    if (!goesOn()) return
    if (found) return void (await ask('beatTrack', { ...runOrVisit, ...found, moment, at: clockNow() }))
    await new Promise(done => setTimeout(done, AGAIN_MS))
  }
}
