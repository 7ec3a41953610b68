// Gives the server's photos and videos an address of Nivra's own. So pages may not only show them, but also draw and keep them.
import type { From } from './browser.ts'

export const mediaPath = '/media/'

/**
 * Returns the server's address of a photo or video. `path`: the path that a page requests, such as "/media/tea.jpg". `base`: the server's address. Undefined
 * when the path doesn't begin with "/media/", or leads out of `base`.
 */
export function mediaAt(base: string, path: string): From | undefined {
  const address = base + path.slice(mediaPath.length)
  const from = URL.canParse(address) ? new URL(address).href : ''
  return path.startsWith(mediaPath) && base.endsWith('/') && from.startsWith(base) && from !== base ? { from } : undefined
}
