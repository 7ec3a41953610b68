// Whether this page stands inside another one (`framed-page.ts`), and which ones stand in it.
import { addKeys } from './keys.ts'

/** The frame that this page stands in; nothing on a page of its own, and in a panel over another page. */
export function framedIn() {
  const frame = window.parent === window ? undefined : (window.frameElement as HTMLElement | null)
  return frame?.dataset.framed ? frame : undefined
}

/** A key that this page has no use for is the window's. */
export function passKeysOn() {
  const { framedKey } = window.parent as { framedKey?: (event: KeyboardEvent) => boolean }
  addKeys([{ key: '*', layer: 'last', act: (event: KeyboardEvent) => framedKey?.(event) ?? false }])
}

/** The pages that this one frames. */
export const framedWindows = () => [...document.querySelectorAll<HTMLIFrameElement>('iframe[data-framed]')].flatMap(({ contentWindow }) => contentWindow ?? [])
