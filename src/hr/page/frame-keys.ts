// Runs HR's navigation and its keys. They also work while the server can't be read.
import { showKeys } from '../../frame/page/key-list.ts'
import { remembered, roomy } from '../../frame/rules/hr-frame.ts'
import { the } from '../../toolkit/page/dom.ts'
import { go } from '../../toolkit/page/go.ts'
import { addKeys, type KeyRow } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { type ScreenName, screens } from '../../toolkit/rules/screens.ts'

const noPopup = () => topModal() === undefined
const entries = [...document.querySelectorAll<HTMLAnchorElement>('.hr-nav a')]
const hrKeys: KeyRow[] = [
  ...entries.flatMap(entry => {
    const name = entry.pathname.slice(1) as ScreenName
    const { title, hr } = screens[name]
    const isThere = () => noPopup() && entry.checkVisibility()
    return hr!.letter ? [{ key: `Alt+${hr!.letter}`, layer: 'frame' as const, says: title, when: isThere, act: () => go(name) }] : []
  }),
  { key: 'Ctrl+K', layer: 'frame', says: 'Search employees', when: () => noPopup() && the('#gSearch').checkVisibility(), act: () => the('#gSearch').focus() },
  { key: 'Ctrl+Enter', layer: 'frame', says: 'Save the open form', act: () => false }, // each form has its own; this row is for the list of keys
  { key: 'Escape', layer: 'frame', says: 'Close popup', act: () => false }, // and so has each pop-up
  { key: 'Alt+Q', layer: 'frame', says: 'Back to NIVRA', act: () => go('home') },
  { key: 'F1', layer: 'frame', says: 'This help', act: () => showKeys(hrKeys) },
]
addKeys(hrKeys)
the('#btnHelp').addEventListener('click', () => showKeys(hrKeys))
document.querySelector('.hr-nav .active')?.scrollIntoView({ block: 'nearest' })

function fold(folded: boolean) {
  document.documentElement.classList.toggle('hr-folded', folded)
  sessionStorage.setItem(remembered.folded, folded ? '1' : '0')
}
the('#burger').addEventListener('click', () => fold(!document.documentElement.classList.contains('hr-folded')))
/** When the window becomes small or large, the navigation is folded or unfolded: the user's choice was for the other size. */
matchMedia(`(max-width: ${roomy - 1}px)`).addEventListener('change', ({ matches }) => {
  fold(matches)
  sessionStorage.removeItem(remembered.folded)
})
