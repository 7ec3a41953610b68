// Shows the company's assets, and the employee who has each.
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { popupForm } from '../../toolkit/page/record-popup.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type Allocation, type Asset, conditions, joined } from '../rules/assets.ts'
import { pill } from '../rules/tones.ts'
import { dayText } from '../rules/words.ts'
import { figuresOf } from './cards.ts'
import { entityList, entityRows } from './entity-list.ts'
import { employeeOptions } from './harlo.ts'
import { openingList } from './rows.ts'
import { type At, hrScreen } from './screen.ts'
import './requests.css'

const choice = (...keys: (keyof typeof conditions)[]) => keys.map(value => ({ value, text: conditions[value] }))

const issue = ({ id, asset_name, cond }: Asset) =>
  popupForm<{ emp_id: number; issued_on: string; issue_cond: string; remarks: string }>({
    title: `Issue — ${asset_name}`,
    icon: 'bi-box-arrow-right',
    fields: [
      {
        name: 'emp_id',
        label: 'Issue to',
        kind: 'choice',
        start: 0,
        required: true,
        wide: 12,
        options: [{ value: '', text: 'Select employee' }, ...employeeOptions()],
      },
      { name: 'issued_on', label: 'Issued on', kind: 'date', wide: 6 },
      { name: 'issue_cond', label: 'Condition', kind: 'choice', options: choice('new', 'good', 'fair'), wide: 6 },
      { name: 'remarks', label: 'Remarks', wide: 12, longest: 200 },
    ],
    values: { issued_on: today(new Date()), issue_cond: cond === 'damaged' ? 'fair' : cond },
    agree: 'Issue',
    save: given => ask('harloAssetIssue', { asset_id: id, ...given }),
    saved: 'Asset issued',
  })

const takeBack = ({ id, asset_name, emp_name }: Allocation) =>
  popupForm<{ returned_on: string; return_cond: string }>({
    title: `Return — ${asset_name} from ${emp_name}`,
    icon: 'bi-box-arrow-in-left',
    fields: [
      { name: 'returned_on', label: 'Returned on', kind: 'date', wide: 6 },
      { name: 'return_cond', label: 'Condition', kind: 'choice', options: choice('good', 'fair', 'damaged'), wide: 6 },
    ],
    values: { returned_on: today(new Date()) },
    agree: 'Return',
    save: given => ask('harloAssetReturn', { alloc_id: id, ...given }),
    saved: 'Asset returned',
  })

function drawRegister({ into, tools }: At) {
  into.innerHTML = html`<section class="sheet figures" style="--of: 4"></section><div id="register" class="fills asked"></div>`.text
  tools.innerHTML =
    '<input type="search" class="form-control list-search" id="find" placeholder="Filter…" aria-label="Filter" autocomplete="off" data-kbd-autofocus><span class="files head-tools"></span>'
  let open: Allocation[] = []
  const list = entityList('asset', {
    into: the('#register', into),
    tools,
    addText: 'Add asset',
    search: the<HTMLInputElement>('#find', tools),
    startValues: { status: 'available', cond: 'new', asset_type: 'laptop' },
    async read() {
      const [assets, allocations] = await Promise.all([entityRows('asset'), must('harloAssetAllocList', { open: 1 })])
      open = allocations
      const count = (...states: string[]) => assets.filter(({ status }) => states.includes(status)).length
      the('.figures', into).innerHTML = figuresOf([
        ['Total assets', assets.length],
        ['Allocated', count('allocated')],
        ['Available', count('available')],
        ['In repair / retired', count('repair', 'retired')],
      ]).text
      return assets.map(asset => ({ ...asset, emp_name: open.find(({ asset_id }) => asset_id === asset.id)?.emp_name ?? '' }))
    },
    actions: [
      {
        name: 'issue',
        label: 'Issue',
        look: 'main',
        when: ({ status }) => status === 'available',
        act: async asset => void ((await issue(asset)) && (await list.show())),
      },
      {
        name: 'return',
        label: 'Return',
        when: ({ status }) => status === 'allocated',
        async act({ id }) {
          const held = open.find(({ asset_id }) => asset_id === id)
          if (held && (await takeBack(held))) await list.show()
        },
      },
    ],
  })
}

const columns: Column<Allocation>[] = [
  { name: 'emp_name', head: 'Employee', party: true },
  {
    name: 'asset_name',
    head: 'Asset',
    rest: true,
    show: ({ asset_name }) => html`<b>${asset_name}</b>`,
    second: ({ asset_code, serial_no }) => joined(asset_code, serial_no),
  },
  { name: 'issued_on', head: 'Issued', kind: 'date', show: ({ issued_on }) => dayText(issued_on) },
  { name: 'issue_cond', head: 'Condition' },
  {
    name: 'returned_on',
    head: 'Returned',
    words: ({ returned_on, return_cond }) => (returned_on ? joined(dayText(returned_on), return_cond) : 'With employee'),
    show: ({ returned_on, return_cond }) =>
      returned_on ? html`${dayText(returned_on)} <span class="muted">${return_cond}</span>` : pill('With employee', 'warn'),
  },
]

async function drawAllocations({ into, tools }: At) {
  into.innerHTML = '<div id="allocations" class="fills asked"></div>'
  const read = (): Promise<boolean> => list.read(must('harloAssetAllocList', {}))
  const list = openingList<Allocation>({
    into: the('#allocations', into),
    tools,
    title: 'Allocations',
    record: ({ id }) => `allocation:${id}`,
    number: false,
    grows: true,
    ownCreated: true,
    columns,
    actions: [{ name: 'return', label: 'Return', when: ({ returned_on }) => !returned_on, act: async held => void ((await takeBack(held)) && (await read())) }],
    empty: 'No allocations',
  })
  await read()
}

hrScreen({
  tabs: {
    reg: { label: 'Asset register', icon: 'bi-laptop', draw: drawRegister },
    alloc: { label: 'Allocations', icon: 'bi-arrow-left-right', draw: drawAllocations },
  },
})
