// The server's photos and videos, at an address of Nivra's own: pages may not only show them there, but also draw and keep them.
import type { From } from './browser.ts'

export const mediaPath = '/media/'

/** Where something asked for at this path comes from: below the server's address, and from nowhere else. */
export function mediaAt(base: string, path: string): From | undefined {
  const address = base + path.slice(mediaPath.length)
  const from = URL.canParse(address) ? new URL(address).href : ''
  return path.startsWith(mediaPath) && base.endsWith('/') && from.startsWith(base) && from !== base ? { from } : undefined
}
