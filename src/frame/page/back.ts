// Makes Ctrl+Left go back to the page that was left through the menu, and shows pages afresh to whoever comes back.
import { addKeys } from '../../toolkit/page/keys.ts'

/**
 * Fields of the window's session storage. `lastPage…` is the page on which a menu entry was last clicked, `prev…` the page that Ctrl+Left opens: its address
 * and its key.
 */
const kept = sessionStorage as Storage & Partial<Record<'lastPageHref' | 'lastPageKey' | 'prevPage' | 'prevKey', string>>

/** The page's address as it was opened, without the key that `goBack` adds at its end. */
const here = () => location.pathname + location.search.replace(/[?&]backKey=[^&]*$/, '')

function goBack() {
  const { prevPage, prevKey = '' } = kept
  if (!prevPage) return history.back()
  location.assign(`${prevPage}${prevPage.includes('?') ? '&' : '?'}backKey=${encodeURIComponent(prevKey)}`)
}

/** Makes Ctrl+Left open the page that the user has left through the menu. Without such a page, the key works as the browser's Back button. */
export function installBack() {
  /** The page's key in this window. An address with a key says that the user came back to the page. */
  const key = (kept[`pagekey_${location.pathname}`] ??= btoa(`${Date.now()}${Math.random()}`).slice(0, 8))
  if (new URLSearchParams(location.search).get('backKey')) {
    // The way back is used up only now: a user who was asked about unsaved entries may have stayed.
    delete kept.prevPage
    delete kept.prevKey
  } else if (kept.lastPageHref) {
    kept.prevPage = kept.lastPageHref
    kept.prevKey = kept.lastPageKey ?? ''
  }
  document.addEventListener('click', event => {
    if ((event.target as Element).closest('.frame a, .side-menu a')) Object.assign(kept, { lastPageHref: here(), lastPageKey: key })
  })
  addKeys(['Ctrl+ArrowLeft', 'Ctrl+Shift+ArrowLeft'].map(key => ({ key, layer: 'frame', act: goBack })))
}

/** Keeps the browser from filling in the boxes of a page to which the user comes back: its lists are read for the dates and choices with which it opens. */
export const installFreshBoxes = () =>
  addEventListener('pagehide', () => {
    for (const box of document.querySelectorAll('input, select, textarea')) box.setAttribute('autocomplete', 'off')
  })
