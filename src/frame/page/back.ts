// Makes Ctrl+Left go back to the page that was left through the menu.
import { addKeys } from '../../toolkit/page/keys.ts'

/** Fields of the window's session storage: `left` is the page on which a menu entry was last clicked, `back` the page that Ctrl+Left opens. */
const left = 'lastPageHref'
const back = 'prevPage'

function here() {
  const query = new URLSearchParams(location.search)
  query.delete('backKey')
  return `${location.pathname}${query.size > 0 ? `?${query}` : ''}`
}

function goBack() {
  const address = sessionStorage.getItem(back)
  if (!address) return history.back()
  location.assign(`${address}${address.includes('?') ? '&' : '?'}backKey=1`)
}

/** Makes Ctrl+Left open the page that the user has left through the menu. Without such a page, the key works as the browser's Back button. */
export function installBack() {
  const cameBack = new URLSearchParams(location.search).get('backKey')
  const from = sessionStorage.getItem(left)
  // The way back is used up only now: a user who was asked about unsaved entries may have stayed.
  if (cameBack) sessionStorage.removeItem(back)
  else if (from) sessionStorage.setItem(back, from)
  document.addEventListener('click', event => {
    if ((event.target as Element).closest('.frame a, .side-menu a')) sessionStorage.setItem(left, here())
  })
  addKeys(['Ctrl+ArrowLeft', 'Ctrl+Shift+ArrowLeft'].map(key => ({ key, layer: 'frame', act: goBack })))
}
