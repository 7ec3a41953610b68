// Whether this page is shown inside another one (`framed-page.ts`), and which pages are shown in this one.
import { addKeys } from './keys.ts'

/** Returns the frame when another page shows this one inside itself (`framedPage`); otherwise undefined. */
export function framedIn() {
  const frame = window.parent === window ? undefined : (window.frameElement as HTMLElement | null)
  return frame?.dataset.framed ? frame : undefined
}

/** Passes the keys that this page doesn't use to the page around it. */
export function passKeysOn() {
  const { framedKey } = window.parent as { framedKey?: (event: KeyboardEvent) => boolean }
  addKeys([{ key: '*', layer: 'last', act: (event: KeyboardEvent) => framedKey?.(event) ?? false }])
}

/** The windows of the pages that are shown in this one. */
export const framedWindows = () => [...document.querySelectorAll<HTMLIFrameElement>('iframe[data-framed]')].flatMap(({ contentWindow }) => contentWindow ?? [])
