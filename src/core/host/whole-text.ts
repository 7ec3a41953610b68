import { StringDecoder } from 'node:string_decoder'
import { setImmediate } from 'node:timers/promises'

const LONG = 500_000

/** The text of an answer, read piece by piece as it comes: a long one that is read at its end holds the host up. */
export async function wholeText(body: AsyncIterable<Uint8Array> | null) {
  const decoder = new StringDecoder()
  let text = ''
  let read = 0
  for await (const piece of body ?? []) {
    text += decoder.write(piece as Buffer)
    if (text.length < read + LONG) continue
    read = text.length
    await setImmediate() // others have their turn, also before all of it is parsed
  }
  return (text + decoder.end()).replace(/^\uFEFF/, '')
}
