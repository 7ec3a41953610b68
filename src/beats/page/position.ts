// Where this PC is. Looking for it never holds anybody up: whoever needs it says how long he waits, and goes on without it.

import { ask } from '../../toolkit/page/ask.ts'
import { indiaTime } from '../../toolkit/rules/calendar.ts'

export interface Found {
  lat: number
  lng: number
  /** In whole metres; null when the system doesn't say. */
  acc: number | null
}

/** Why there is none, as browsers count it. */
export const noPosition = { unsupported: 0, refused: 1, unavailable: 2, late: 3 } as const
type Why = number

/** The browser's own limit is a moment late. */
const GRACE_MS = 500
/** A position of so long ago will do. */
const KNOWN_MS = 60_000

/** A laptop has no satellites and answers only the rough question, by its Wi-Fi: both are asked, and the first answer counts. */
export function findPosition(limit = 6000): Promise<{ at?: Found; why?: Why }> {
  const { geolocation } = navigator
  if (!geolocation) return Promise.resolve({ why: noPosition.unsupported })
  return new Promise(done => {
    const reasons: Why[] = []
    /** A refusal is the one that the user can put right. */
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
  })
}

/** As the server keeps moments. */
export const clockNow = () => indiaTime(new Date())

/** What a position that was found late belongs to. */
type Begun = { plan_id: number } | { visit_id: number }

/** Later it would tell where the salesman has gone. */
const PATIENCE_MS = 120_000
const AGAIN_MS = 10_000
let round = 0

/** The next visit starts: what hasn't been found by now isn't looked for any more. */
export const leavePlace = () => void round++

/** Looks on while the salesman works, and sends what it finds with its moment. */
export async function findLater(begun: Begun, moment: 'start' | 'end') {
  const own = round
  const until = Date.now() + PATIENCE_MS
  const goesOn = () => own === round && Date.now() < until
  while (goesOn()) {
    const { at: found } = await findPosition(AGAIN_MS)
    if (!goesOn()) return
    if (found) return void (await ask('beatTrack', { ...begun, ...found, moment, at: clockNow() }))
    await new Promise(done => setTimeout(done, AGAIN_MS))
  }
}
