// What every window and frame runs before the page's own scripts, also the pop-ups that a page writes itself.
import { keyName } from '../../toolkit/page/key-name.ts'

/** The browser's own keys: windows, tabs, history, bookmarks, menus. Those that edit text (Ctrl+A, C, V, X, Y, Z) are not among them. */
const browsers =
  /^(F([1-46-9]|1[02])|Alt\+(Shift\+)?([A-Z]|Home|ArrowLeft|ArrowRight)|Ctrl\+([BD-QS-UW1-9]|Tab|PageUp|PageDown)|Ctrl\+Shift\+([A-HJ-QS-UWXY1-9]|Tab|Delete))$/
const reload = /^((Ctrl\+|Alt\+|Shift\+)*F5|Ctrl\+(Shift\+)?R)$/
/** Left to the browser in the main window: full screen, zoom, developer tools. */
const mainWindows = /^(F11|Ctrl\+[-_=+0]|Ctrl\+Shift\+I)$/

/** Wherever the cursor is, and on any layout of keys. */
const isShopNetwork = ({ ctrlKey, altKey, shiftKey, metaKey, code, key }: KeyboardEvent) =>
  ctrlKey && altKey && !shiftKey && !metaKey && (code === 'KeyN' || key.toUpperCase() === 'N')

addEventListener(
  'keydown',
  event => {
    if (!event.key) return // filled in by the browser
    if (isShopNetwork(event)) {
      event.preventDefault()
      event.stopImmediatePropagation()
      const isNivras = origin.endsWith('nivra.localhost') // outside sites have windows, too
      if (isNivras && !event.repeat) void fetch(`${origin}/host/openWindow`, { method: 'POST', body: 'null' })
      return
    }
    const name = keyName(event)
    const inMainWindow = top!.opener === null
    if (reload.test(name)) {
      event.preventDefault()
      // What the page does with F5 itself, it says on the element that is on show then.
      if (name === 'F5' && document.querySelector('[data-own-f5]')?.checkVisibility()) return
      if (inMainWindow && !event.repeat) top!.location.reload() // held, it would ask the server for the same lists many times a second
    } else if (browsers.test(name) || (!inMainWindow && mainWindows.test(name))) event.preventDefault()
  },
  true,
)

/** The browser's menu is for texts: elsewhere it offers the page's source, and to save it. */
addEventListener('contextmenu', event => {
  const isText = (event.target as Element).closest('input, textarea, [contenteditable]') || !getSelection()?.isCollapsed
  if (!isText) event.preventDefault()
})
