// Everything that waits for one's own word, on one page.
import { must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type RequestName, type RequestOf, requests } from '../rules/requests.ts'
import { pill } from '../rules/tones.ts'
import { columnsOf, decisions, personColumn } from './requests.ts'
import { openingList } from './rows.ts'
import { type At, hrScreen } from './screen.ts'

const said = { approved: 'Approved', rejected: 'Rejected', reject: 'Reject' }
const names = Object.keys(requests) as RequestName[]

async function draw({ into, isOver }: At) {
  const waiting = (await must('harloApprovals'))!
  if (isOver()) return
  into.innerHTML = html`${!waiting.count && html`<section class="void"><b>Inbox zero 🎉</b><p>Nothing is waiting for your approval.</p></section>`}${names.map(
    name => {
      const { title, icon, waiting: field } = requests[name]
      const { length } = waiting[field]
      return html`<section class="sheet asked"><div class="card-head"><h2><i class="bi ${icon}"></i> ${title}</h2>${pill(String(length), length > 0 ? 'warn' : 'good')}</div><div id="${name}"></div></section>`
    },
  )}`.text
  for (const name of names) section(name, the(`#${name}`, into), waiting[requests[name].waiting] as never)
}

function section<Name extends RequestName>(name: Name, into: HTMLElement, rows: readonly RequestOf<Name>[]) {
  openingList<RequestOf<Name>>({
    into,
    record: ({ id }) => `${name}:${id}`,
    number: false,
    columns: [personColumn, ...columnsOf(name)],
    actions: decisions(name, () => screen.reload(), said),
    empty: requests[name].empty,
  }).show(rows)
}

const screen = hrScreen({ tabs: { all: { label: 'Approvals', draw } } })
