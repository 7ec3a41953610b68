import { StringDecoder } from 'node:string_decoder'

/** The text of an answer, read piece by piece as it comes: a long one that is read at its end holds the host up. */
export async function wholeText(body: AsyncIterable<Uint8Array> | null) {
  const decoder = new StringDecoder()
  let text = ''
  for await (const piece of body ?? []) text += decoder.write(piece as Buffer)
  return (text + decoder.end()).replace(/^\uFEFF/, '')
}
