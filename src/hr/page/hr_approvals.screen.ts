// Shows all requests that wait for the user's decision, on one page. After each decision the cursor moves to the next request.
import { must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type RequestName, type RequestOf, requests, statePill, states, type Waiting } from '../rules/requests.ts'
import { pill } from '../rules/tones.ts'
import { columnsOf, decisions, personColumn } from './requests.ts'
import { type At, hrScreen } from './screen.ts'

const said = { approved: 'Approved', rejected: 'Rejected', reject: 'Reject' }
/** Leave may need several approvals, so its list has a column for the stage. */
const stage = {
  name: 'status',
  head: 'Stage',
  value: ({ status }: { status: number }) => states[status]?.[0] ?? String(status),
  show: ({ status }: { status: number }) => statePill(status),
}
const names = Object.keys(requests) as RequestName[]

interface Section {
  show: (waiting: Waiting) => void
  count: () => number
  start: (place: number) => void
}

async function draw({ into, isOver }: At) {
  const first = (await must('harloApprovals'))!
  if (isOver()) return
  into.innerHTML = html`<section class="void" id="none" hidden><b>Inbox zero 🎉</b><p>Nothing is waiting for your approval.</p></section>${names.map(
    name =>
      html`<section class="sheet asked"><div class="card-head"><h2><i class="bi ${requests[name].icon}"></i> ${requests[name].title}</h2><span class="how-many"></span></div><div id="${name}"></div></section>`,
  )}`.text
  /** The position of the section in which the keys move. */
  let now = 0
  const show = (waiting: Waiting) => {
    the('#none', into).hidden = waiting.count > 0
    for (const section of sections) section.show(waiting)
  }
  /** Moves the keys to the next section that has requests, or to the previous one, and round the ends. */
  const leave = (by: 1 | -1) => {
    const full = sections.flatMap(({ count }, place) => (count() > 0 ? place : []))
    now = (by > 0 ? full.find(place => place > now) : full.findLast(place => place < now)) ?? full.at(by > 0 ? 0 : -1) ?? now
    sections[now]!.start(by > 0 ? 0 : -1)
  }

  function section<Name extends RequestName>(name: Name, place: number): Section {
    const box = the(`#${name}`, into)
    const list = listTable<RequestOf<Name>>({
      into: box,
      title: requests[name].title,
      ownCreated: true,
      record: ({ id }) => `${name}:${id}`,
      number: false,
      grows: true,
      columns: [personColumn, ...columnsOf(name), ...(name === 'leave' ? [stage] : [])],
      // The server lists only what this user may decide, so every row has the buttons.
      actions: decisions(name, decided, requests[name].saidAlways ? requests[name] : said).map(action => ({ ...action, when: () => true })),
      empty: requests[name].empty,
      built(rows) {
        for (const row of rows) for (const button of row.querySelectorAll('button')) button.tabIndex = 0 // the page is there for them: Tab reaches them
      },
    })
    const cursor = listCursor(list, {
      active: () => into.isConnected && now === place,
      leave: () => leave(-1),
      past: () => leave(1),
    })
    list.body.addEventListener('focusin', () => void (now = place))
    list.body.addEventListener('pointerdown', () => void (now = place))
    const start = (row: number) => {
      const found = list.rows().at(row) ?? list.rows().at(-1)
      if (found) cursor.markRow(`${name}:${found.id}`)
    }
    async function decided({ id }: RequestOf<Name>) {
      const row = list.rows().findIndex(one => one.id === id)
      const waiting = await must('harloApprovals').catch(() => null)
      if (!waiting) return screen.reload() // this says why the requests can't be read
      show(waiting)
      ;(document.activeElement as HTMLElement | null)?.blur()
      if (waiting.count === 0) the('#none', into).scrollIntoView({ block: 'nearest' })
      else if (list.rows().length > 0) start(Math.min(row, list.rows().length - 1))
      else leave(1)
    }
    return {
      start,
      count: () => list.rows().length,
      show(waiting) {
        const rows = waiting[requests[name].waiting] as unknown as RequestOf<Name>[]
        list.show(rows)
        the('.how-many', box.parentElement!).innerHTML = pill(String(rows.length), rows.length > 0 ? 'warn' : 'good').text
      },
    }
  }
  const sections: Section[] = names.map((name, place) => section(name, place))
  show(first)
  now = Math.max(
    0,
    sections.findIndex(({ count }) => count() > 0),
  )
}

const screen = hrScreen({ tabs: { all: { label: 'Approvals', draw } } })
