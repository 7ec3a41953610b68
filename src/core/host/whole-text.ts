import { isAscii } from 'node:buffer'
import { setImmediate } from 'node:timers/promises'

const LONG = 500_000

/** Returns the text of a reply. The host's other work goes on while a long reply arrives. */
export async function wholeText(body: AsyncIterable<Uint8Array> | null) {
  const pieces: Uint8Array[] = []
  let unpaused = 0
  for await (const piece of body ?? []) {
    pieces.push(piece)
    unpaused += piece.length
    if (unpaused < LONG) continue
    unpaused = 0
    await setImmediate() // others have their turn, also before all of it is parsed
  }
  const whole = Buffer.concat(pieces)
  return whole.toString(isAscii(whole) ? 'latin1' : 'utf8').replace(/^\uFEFF/, '')
}
