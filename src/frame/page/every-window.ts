// Runs in every window and frame before the page's own scripts, also in the pop-ups that a page writes itself. Keeps the browser's own keys, menu and
// windows away. Writes times in India's way.
import { keyName } from '../../toolkit/page/key-name.ts'
import { isMac } from '../../toolkit/page/mac.ts'
import { installTimes } from '../../toolkit/rules/times.ts'

/** Keys of the browser that Nivra blocks: windows, tabs, history, bookmarks, menus. Those that edit text (Ctrl+A, C, V, X, Y, Z) or print (Ctrl+P) stay. */
const browsers =
  /^(F([1-46-9]|1[02])|Alt\+(Shift\+)?([A-Z]|Home|ArrowLeft|ArrowRight)|Ctrl\+([BD-OQS-UW1-9]|Tab|PageUp|PageDown)|Ctrl\+Shift\+([A-HJ-QS-UWXY1-9]|Tab|Delete))$/
/** With Ctrl+Shift+R the page gets all its files anew, also those that the browser has kept. */
const reload = /^((Ctrl\+|Alt\+|Shift\+)*F5|Ctrl\+(Shift\+)?R)$/
/** Keys that only the main window leaves to the browser: full screen, zoom, developer tools. */
const mainWindows = /^(F11|Ctrl\+[-_=+0]|Ctrl\+Shift\+I)$/

/** False in windows of outside sites, which run this too. */
const isNivras = origin.endsWith('nivra.localhost')
if (isNivras) installTimes(Date)
const tellHost = (what: 'openWindow' | 'reloadAnew' | 'fullScreen' | 'developerTools') => void fetch(`${origin}/host/${what}`, { method: 'POST', body: 'null' })

/** True for Ctrl+Alt+N, which opens the shop network's window from any page, on any layout of keys. */
const isShopNetwork = ({ ctrlKey, altKey, shiftKey, metaKey, code, key }: KeyboardEvent) =>
  ctrlKey && altKey && !shiftKey && !metaKey && (code === 'KeyN' || key.toUpperCase() === 'N')

/** True for é or ü, which Option and a letter write on a Mac. No browser uses these keys there. */
const writesOnMac = ({ key, altKey, ctrlKey, metaKey }: KeyboardEvent) => isMac && altKey && !ctrlKey && !metaKey && key.length === 1

addEventListener(
  'keydown',
  event => {
    if (!event.key) return // the browser has filled in a box
    if (isShopNetwork(event)) {
      event.preventDefault()
      event.stopImmediatePropagation()
      if (isNivras && !event.repeat) tellHost('openWindow')
      return
    }
    const name = keyName(event)
    const inMainWindow = top!.opener === null
    if (reload.test(name)) {
      event.preventDefault()
      // An element with `data-own-f5` says that the page itself uses F5 while the element is visible.
      if (name === 'F5' && document.querySelector('[data-own-f5]')?.checkVisibility()) return
      if (!inMainWindow || event.repeat) return // a key that is held down would ask the server for the same lists many times a second
      if (name === 'Ctrl+Shift+R' && isNivras) tellHost('reloadAnew')
      else top!.location.reload()
    } else if (name.endsWith('+F11')) {
      event.preventDefault() // the browser only knows F11 alone
      if (inMainWindow && isNivras && !event.repeat) tellHost('fullScreen')
    } else if (writesOnMac(event)) return
    else if (browsers.test(name) || (!inMainWindow && mainWindows.test(name))) event.preventDefault()
    else if (name === 'Ctrl+Shift+I' && isNivras && !event.repeat) tellHost('developerTools') // the browser only opens them
  },
  true,
)

/** The browser's menu opens only for texts. Elsewhere it would offer to save the page or to show its source. */
addEventListener('contextmenu', event => {
  const isText = (event.target as Element).closest('input, textarea, [contenteditable]') || !getSelection()?.isCollapsed
  if (!isText) event.preventDefault()
})

/** With Ctrl, Shift or the mouse wheel the browser would open a link in a window of its own, where Nivra's pages don't work. The link opens as usual instead. */
function openAsUsual(event: MouseEvent) {
  const link = (event.target as Element).closest<HTMLElement>('a[href]')
  const isUsual = event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey && !event.altKey
  if (!link || isUsual || event.button > 1) return
  event.preventDefault()
  event.stopImmediatePropagation()
  link.click()
}
addEventListener('click', openAsUsual, true)
addEventListener('auxclick', openAsUsual, true)
