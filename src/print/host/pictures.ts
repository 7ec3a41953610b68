// Documents can't reach the network: pictures that the company keeps at a web address are put into them before.
const stored = /\bsrc="(https?:\/\/[^"]+)"/g
/** What stands for a picture that can't be had. */
export const nothing = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='
const LIMIT_MS = 3000
/** The next bill has the same logo, and doesn't wait for it; one that is missing is soon looked for again. */
const [KEPT_MS, MISSING_MS] = [10 * 60_000, 60_000]
const known = new Map<string, Promise<string>>()

export async function withPictures(document: string) {
  if (!document.includes('src="http')) return document // which is known at once, even of a long list
  const addresses = [...new Set([...document.matchAll(stored)].map(([, address]) => address!))]
  const pictures = new Map(await Promise.all(addresses.map(async address => [address, await pictureAt(address)] as const)))
  return document.replace(stored, (_, address: string) => `src="${pictures.get(address)}"`)
}

/** What isn't kept at a web address is the picture itself. */
export function pictureAt(address: string) {
  if (!/^https?:/.test(address)) return Promise.resolve(address)
  const picture = known.get(address) ?? fetched(address)
  if (!known.has(address)) {
    known.set(address, picture)
    void picture.then(found => setTimeout(() => known.delete(address), found === nothing ? MISSING_MS : KEPT_MS).unref())
  }
  return picture
}

/** A document without its picture is better than none. */
async function fetched(address: string) {
  try {
    const response = await fetch(address.replaceAll('&amp;', '&'), { signal: AbortSignal.timeout(LIMIT_MS) })
    const type = /^image\/[\w.+-]+/.exec(response.headers.get('content-type') ?? '')?.[0]
    if (!response.ok || !type) throw new Error(`answered ${response.status}, ${type}`)
    return `data:${type};base64,${Buffer.from(await response.arrayBuffer()).toString('base64')}`
  } catch (error) {
    console.error(address, error)
    return nothing
  }
}
