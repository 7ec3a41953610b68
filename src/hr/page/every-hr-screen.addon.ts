// Runs the frame around every page of HR: navigation, keys, the search for employees, and notifications.
import { showKeys } from '../../frame/page/key-list.ts'
import { remembered, roomy } from '../../frame/rules/hr-frame.ts'
import { the } from '../../toolkit/page/dom.ts'
import { go } from '../../toolkit/page/go.ts'
import { addKeys, type KeyRow } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { circle } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type ScreenName, screens } from '../../toolkit/rules/screens.ts'
import type { HrEmployee } from '../rules/boot.ts'
import { boot, can } from './harlo.ts'
import { showKeptMessage } from './next-page.ts'
import { installNotices } from './notices.ts'
import { installTips } from './tips.ts'

// ---- navigation

const noPopup = () => topModal() === undefined
const entries = [...document.querySelectorAll<HTMLAnchorElement>('.hr-nav a')]
const hrKeys: KeyRow[] = [
  ...entries.flatMap(entry => {
    const name = entry.pathname.slice(1) as ScreenName
    const { title, hr } = screens[name]
    const isThere = () => noPopup() && entry.checkVisibility()
    return hr!.letter ? [{ key: `Alt+${hr!.letter}`, layer: 'frame' as const, says: title, when: isThere, act: () => go(name) }] : []
  }),
  { key: 'Ctrl+K', layer: 'frame', says: 'Search employees', when: () => noPopup() && can('view'), act: () => the('#gSearch').focus() },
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

// ---- the search for employees

const words = ({ emp_name, emp_code, phone, dept_name, desig_name }: HrEmployee) => [emp_name, emp_code, phone, dept_name, desig_name].join(' ').toLowerCase()
/** The searchable texts of all employees, worked out once for each list. */
let known: { of: readonly HrEmployee[]; words: string[] } = { of: [], words: [] }
function found(typed: string) {
  const text = typed.trim().toLowerCase()
  if (!text) return []
  if (known.of !== boot.employees) known = { of: boot.employees, words: boot.employees.map(words) }
  const hits: HrEmployee[] = []
  for (let place = 0; hits.length < 12 && place < known.of.length; place++) if (known.words[place]!.includes(text)) hits.push(known.of[place]!)
  return hits
}
const search = the<HTMLInputElement>('#gSearch')
const hits = suggest(search, {
  id: 'gSearchRes',
  rows: found,
  text: ({ emp_name }) => emp_name,
  key: ({ emp_id }) => emp_id,
  line: ({ emp_name, emp_code, desig_name, dept_name }) =>
    html`${circle(emp_name)} <b>${emp_name}</b> <span class="muted">${[emp_code, desig_name, dept_name].filter(Boolean).join(' · ')}</span>`,
  nothing: 'No employee found',
  best: true,
  wrap: true,
  async pick({ emp_id }) {
    search.value = ''
    search.blur()
    if (can('view') || boot.me?.emp_id === emp_id) await (await import('./profile.ts')).openEmployee(emp_id)
  },
})
addKeys([
  {
    key: 'Escape',
    layer: 'popup', // before the list's own Escape, which would only close it
    when: () => document.activeElement === search,
    act() {
      hits.close()
      search.value = ''
      search.blur()
    },
  },
])

installNotices()
installTips()
showKeptMessage()
