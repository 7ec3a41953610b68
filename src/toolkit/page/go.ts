// Opens another page in the same window. From a panel it opens in the whole window; a framed page can't leave its frame, and only begins again.
import type { ScreenName } from '../rules/screens.ts'
import { framedIn } from './framed.ts'

/** True when this screen exists. Screens that aren't built yet are not offered. */
export const isBuilt = (name: ScreenName) => document.body.dataset.built!.split(' ').includes(name)

/**
 * Opens a screen in this window. `query`: the fields of its address. `mark`: what stands behind them after a #. A page in a frame can open only itself: for any other screen, the frame loads its first
 * page again.
 */
export function go(name: ScreenName, query: Record<string, string | number> = {}, mark = '') {
  const fields = new URLSearchParams(Object.entries(query).map(([field, value]) => [field, String(value)])).toString()
  const address = `/${name}${fields && `?${fields}`}${mark && `#${mark}`}`
  const start = framedIn()?.dataset.framed
  if (start) location.assign(name === document.body.dataset.screen ? address : start)
  else window.top!.location.assign(address)
}
