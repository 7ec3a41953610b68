// Adds to every page of HR: the search for employees, and notifications.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { circle } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { HrEmployee } from '../rules/boot.ts'
import { boot, can } from './harlo.ts'
import { showKeptMessage } from './next-page.ts'
import { installNotices } from './notices.ts'
import { installTips } from './tips.ts'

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
  nothing: () => (search.value.trim() ? 'No employee found' : ''),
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
