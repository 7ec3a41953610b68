// The edit log: a record's saved versions, newest first, and two of them side by side.
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { leaveBox } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { EditLogVersion } from '../operations.ts'
import { changeText, madeAt } from '../rules/audit.ts'
import { movedPair, type Pair, sideBySide, type VersionPair } from '../rules/versions.ts'

export const editLogMarkup = html`
  <section id="logView" hidden><div class="page-head"><button type="button" class="btn btn-quiet" data-back title="Back (Alt+B)">Back <span class="key">ALT+B</span></button>
    <h1>Edit Log</h1><span class="muted" data-title></span><div class="head-tools"></div></div><div class="report-list" id="editLog"></div>
    <p class="muted hint"><b>Enter</b> Differences with previous version · <b>Space</b> Select two versions · <b>Alt+D</b> Compare selected · <b>Alt+B</b> Back</p></section>
  <section id="diffView" hidden><div class="page-head"><button type="button" class="btn btn-quiet" data-back title="Back (Alt+B)">Back <span class="key">ALT+B</span></button>
    <h1>Differences Between Edit Log Versions</h1><span class="muted" data-title></span>
    <div class="head-tools"><label class="form-check"><input type="checkbox" class="form-check-input" id="onlyChanges"> Only changes</label>
    <button type="button" class="btn btn-quiet" id="olderBtn" title="Older pair (←)">Older</button><button type="button" class="btn btn-quiet" id="newerBtn" title="Newer pair (→)">Newer</button></div></div>
    <div class="versions" id="versionHeads"></div><div class="report-list" id="differences"></div>
    <p class="muted hint"><b>← / →</b> Older / newer versions · <b>Alt+B</b> Back to Edit Log</p></section>`

type View = 'trail' | 'log' | 'diff'

/**
 * Makes the edit log work. Returns `open`, which shows a record's versions, and `isOpen`. `left` is called when the user goes back: with true when that leads
 * to the audit trail, with false when it leads to the screen before.
 */
export function editLog(left: (fromTrail: boolean) => unknown) {
  let view: View = 'trail'
  let versions: EditLogVersion[] = []
  /** The marked versions, at most two, in the order in which they were marked. */
  let marked: number[] = []
  let pair: VersionPair = [-1, 0]
  let isFromTrail = true

  function turn(to: View) {
    view = to
    for (const name of ['trail', 'log', 'diff']) the(`#${name}View`).hidden = name !== to
    leaveBox(document.activeElement)
  }
  const place = (version: EditLogVersion) => versions.indexOf(version)
  const keyOf = ({ v }: EditLogVersion) => `version:${v}`

  const about = () => the('[data-title]').textContent!
  const log = listTable<EditLogVersion>({
    title: 'Edit Log',
    into: the('#editLog'),
    tools: the('#logView .head-tools'),
    about,
    ownCreated: true,
    number: false,
    columns: [
      { name: 'mark', head: '', value: version => (marked.includes(place(version)) ? '✓' : '') },
      { name: 'v', head: 'Version', show: ({ v }) => html`<b>${v}</b>` },
      { name: 'act', head: 'Activity' },
      { name: 'd', head: 'Date & Time', wide: true, value: madeAt },
      { name: 'user', head: 'Username' },
      { name: 'src', head: 'Source' },
      { name: 'changed', head: 'What changed', rest: true, value: version => changeText(version, versions[place(version) - 1]) },
    ],
    record: keyOf,
    grows: true,
    empty: 'No versions recorded for this record yet. Changes are recorded from now on.',
    notRead: 'Failed to load edit log',
  })
  document.querySelector('#logView [data-file=pdf] .key')?.remove() // here the key compares versions
  const compare = (older: number, newer: number) => {
    if (!versions[newer]) return
    pair = [older, newer]
    turn('diff')
    drawPair()
  }
  const withPrevious = (version: EditLogVersion) => compare(place(version) - 1, place(version))
  const cursor = listCursor(log, { active: () => view === 'log', open: { label: 'Differences', act: withPrevious } })
  const current = () => log.rowOf(log.body.querySelector<HTMLElement>('tr.current'))

  function mark(version: EditLogVersion | undefined) {
    if (!version) return
    const at = place(version)
    marked = marked.includes(at) ? marked.filter(other => other !== at) : [...marked, at].slice(-2)
    log.draw()
    cursor.start(keyOf(version))
  }
  log.body.addEventListener('click', ({ target, ctrlKey, shiftKey }) => {
    const version = log.rowOf((target as Element).closest<HTMLElement>('tr[data-place]'))
    if (version) ctrlKey || shiftKey ? mark(version) : withPrevious(version)
  })

  // ---- two versions

  const only = the<HTMLInputElement>('#onlyChanges')
  const isChanged = ({ was, is }: Pair) => was !== is
  const value = (text: string | undefined) => (text === undefined ? html`<span class="muted">—</span>` : text)
  const hasOlder = () => pair[0] >= 0
  const differences = listTable<Pair>({
    title: 'Differences',
    into: the('#differences'),
    tools: the('#diffView .head-tools'),
    ownCreated: true,
    about: () => `${about()}, versions ${pair.flatMap(at => versions[at]?.v ?? []).join(' and ')}`,
    number: false,
    columns: [
      { name: 'left', head: 'Particulars', wide: true, value: ({ label }) => (hasOlder() ? label : '') },
      { name: 'was', head: 'Value', wide: true, show: ({ was }) => (hasOlder() ? value(was) : '') },
      { name: 'label', head: 'Particulars', wide: true },
      { name: 'is', head: 'Value', wide: true, show: ({ is }) => value(is) },
    ],
    record: ({ label }) => `particular:${label}`,
    look: row => hasOlder() && isChanged(row) && 'changed',
    grows: true,
    empty: 'No differences',
  })
  function drawPair() {
    const [older, newer] = [versions[pair[0]], versions[pair[1]]!]
    const facts = (version: EditLogVersion) =>
      html`<b>Version : ${version.v}</b><span>Activity : ${version.act}</span><span>Username : ${version.user || '—'}</span><span>Date & Time : ${madeAt(version)}</span>`
    the('#versionHeads').innerHTML =
      html`<div>${older ? facts(older) : html`<b>Version : —</b><span>No earlier version — this is the first one.</span>`}</div><div>${facts(newer)}</div>`.text
    the<HTMLButtonElement>('#olderBtn').disabled = !movedPair(pair, -1, versions.length)
    the<HTMLButtonElement>('#newerBtn').disabled = !movedPair(pair, 1, versions.length)
    const rows = sideBySide(older?.f ?? [], newer.f)
    differences.show(only.checked && older ? rows.filter(isChanged) : rows, { anew: true })
  }
  function move(by: number) {
    const moved = movedPair(pair, by, versions.length)
    if (!moved) return
    pair = moved
    drawPair()
  }
  only.addEventListener('change', drawPair)
  the('#olderBtn').addEventListener('click', () => move(-1))
  the('#newerBtn').addEventListener('click', () => move(1))

  // ---- in and out

  const read = latest(
    (rk: string) =>
      must('getAuditEditLog', { rk }).catch((error: unknown) => {
        if (error instanceof Unanswered) return error
        throw error
      }),
    answer => {
      if (answer instanceof Unanswered) return log.unread(answer.message)
      versions = answer.versions ?? []
      for (const title of document.querySelectorAll('[data-title]')) title.textContent = answer.title ?? ''
      log.show(versions.toReversed(), { anew: true })
    },
  )
  async function open(rk: string, v = 0, fromTrail = true) {
    isFromTrail = fromTrail
    ;[versions, marked] = [[], []]
    for (const title of document.querySelectorAll('[data-title]')) title.textContent = ''
    log.show([], { anew: true })
    turn('log')
    await read(rk)
    const asked = versions.find(version => version.v === v) ?? versions.at(-1)
    if (asked && view === 'log') cursor.start(keyOf(asked))
  }
  function back() {
    if (view === 'trail') return left(false)
    const at = versions[pair[1]]
    if (view === 'diff') {
      turn('log')
      log.draw()
      if (at) cursor.start(keyOf(at))
      return
    }
    turn('trail')
    return left(isFromTrail)
  }
  for (const button of document.querySelectorAll('[data-back]')) button.addEventListener('click', back)
  const inDiff = () => view === 'diff'
  addKeys([
    { key: 'Alt+B', label: 'Back', group: 'Go to', act: () => back() },
    { key: 'Escape', when: inDiff, act: () => back() },
    { key: 'ArrowLeft', label: 'Older', when: inDiff, act: () => move(-1) },
    { key: 'ArrowRight', label: 'Newer', when: inDiff, act: () => move(1) },
    { key: 'Space', label: 'Select Version', when: () => view === 'log' && current() !== undefined, act: () => mark(current()) },
    {
      key: 'Alt+D',
      label: 'Compare selected versions',
      when: () => view === 'log' && versions.length > 0,
      act() {
        const [one, other] = marked.toSorted((a, b) => a - b)
        const version = current()
        if (other !== undefined) compare(one!, other)
        else if (version) withPrevious(version)
      },
    },
  ])
  return { open, isOpen: () => view !== 'trail' }
}
