// Packs what the host answers for its way to a page. The browser's pipe is slow for large texts, and breaks at some 100 MB: those are compressed, and the
// page unpacks them.
import { promisify } from 'node:util'
import { gunzip, gzip, type ZlibOptions } from 'node:zlib'
import type { Outcome } from '../rules/operations.ts'
import { packed, unpacked } from '../rules/travel.ts'

const LARGE = 20_000
const squeeze = promisify<string, ZlibOptions, Buffer>(gzip)
/** Compressed in large pieces, for each piece waits for its turn at the host. */
const squeezed = (text: string) => squeeze(text, { level: 1, chunkSize: 131_072 })

/** An answer that is packed already, to be sent or kept as it is. */
export class Parcel {
  constructor(readonly bytes: Buffer) {}
}

/** Packs and compresses an answer, to be sent to a page or kept on this PC as it is. */
export const parcelOf = async (answer: unknown) => new Parcel(await squeezed(packed({ answer })))

/** Returns the answer that is packed in a parcel. Throws when its bytes are damaged. */
export const contentOf = async ({ bytes }: Parcel) => unpacked(String(await promisify(gunzip)(bytes))).answer

/** Packs an outcome for its way to the page: a small one as text, a large one compressed. */
export async function parcel(outcome: Outcome): Promise<string | Buffer> {
  if (outcome.answer instanceof Parcel) return outcome.answer.bytes
  const text = packed(outcome)
  return text.length < LARGE ? text : squeezed(text)
}
