// Gives the server's photos and videos an address of Nivra's own. So pages may not only show them, but also draw and keep them.
import type { From } from './browser.ts'

export const mediaPath = '/media/'

/** Returns the server's address for a photo or video that a page requests by `path`; undefined when that would lead out of `base`. */
export function mediaAt(base: string, path: string): From | undefined {
  const address = base + path.slice(mediaPath.length)
  const from = URL.canParse(address) ? new URL(address).href : ''
  return path.startsWith(mediaPath) && base.endsWith('/') && from.startsWith(base) && from !== base ? { from } : undefined
}
