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
import { differencesMarkup, versionDifferences } from './version-differences.ts'

export const editLogMarkup = html`
  <section id="logView" hidden><div class="page-head"><button type="button" class="btn btn-quiet" data-back title="Back (Alt+B)">Back <span class="key">ALT+B</span></button>
    <h1>Edit Log</h1><span class="muted" data-title></span><div class="head-tools"></div></div><div class="report-list" id="editLog"></div>
    <p class="muted hint"><b>Enter</b> Differences with previous version · <b>Space</b> Select two versions · <b>Alt+D</b> Compare selected · <b>Alt+B</b> Back</p></section>
  ${differencesMarkup}`

type View = 'trail' | 'log' | 'diff'

/**
 * Returns functions for the edit log, which lists the versions of a record. `editLogMarkup` must be on the page already. `open('sales:12')` shows a record's
 * versions. `leave` runs when the user goes back to the audit trail, or to the screen that opened the log.
 */
export function editLog(leave: (to: 'trail' | 'screen') => unknown) {
  let view: View = 'trail'
  let versions: EditLogVersion[] = []
  /** The marked versions, at most two, in the order in which they were marked. */
  let marked: number[] = []
  let isFromTrail = true

  function turn(to: View) {
    view = to
    for (const name of ['trail', 'log', 'diff']) the(`#${name}View`).hidden = name !== to
    leaveBox(document.activeElement)
  }
  const inLog = () => view === 'log'
  const inDiff = () => view === 'diff'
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
    notRead: '', // the server's reason is enough
  })
  const differences = versionDifferences(about)
  for (const key of document.querySelectorAll(':is(#logView, #diffView) [data-file=pdf] .key')) key.remove() // Alt+D compares versions
  const compare = (older: number, newer: number) => {
    if (!versions[newer]) return
    turn('diff')
    differences.show(versions, [older, newer])
  }
  const withPrevious = (version: EditLogVersion) => compare(place(version) - 1, place(version))
  const cursor = listCursor(log, { active: inLog, open: { label: 'Differences', act: withPrevious } })
  const current = () => log.rowOf(log.body.querySelector<HTMLElement>('tr.current'))

  function mark(version: EditLogVersion | undefined) {
    if (!version) return
    const at = place(version)
    marked = marked.includes(at) ? marked.filter(other => other !== at) : [...marked, at].slice(-2)
    log.draw()
    cursor.markRow(keyOf(version))
  }
  log.body.addEventListener('mousedown', event => event.shiftKey && event.preventDefault()) // it would select the text between two rows
  log.body.addEventListener('click', ({ target, ctrlKey, shiftKey }) => {
    const version = log.rowOf((target as Element).closest<HTMLElement>('tr[data-place]'))
    if (version) ctrlKey || shiftKey ? mark(version) : withPrevious(version)
  })

  // ---- in and out

  const read = latest(
    async (rk: string, v: number) => ({
      rk,
      v,
      answer: await must('getAuditEditLog', { rk }).catch((error: unknown) => {
        if (error instanceof Unanswered) return error
        throw error
      }),
    }),
    ({ rk, v, answer }) => {
      if (answer instanceof Unanswered) return log.showUnread(answer.message || 'Unable to load edit log')
      versions = answer.versions ?? []
      for (const title of document.querySelectorAll('[data-title]')) title.textContent = answer.title || rk
      log.show(versions.toReversed(), { anew: true })
      const asked = versions.find(version => version.v === Number(v)) ?? versions.at(-1)
      if (asked && view === 'log') cursor.markRow(keyOf(asked))
    },
  )
  /** Shows the versions of the record with the key `rk`, such as "sales:12", with the cursor on version `v`, or on the last one. */
  async function open(rk: string, v = 0, fromTrail = true) {
    isFromTrail = fromTrail
    ;[versions, marked] = [[], []]
    for (const title of document.querySelectorAll('[data-title]')) title.textContent = ''
    log.show([], { anew: true, empty: 'Loading…' })
    turn('log')
    await read(rk, v)
  }
  function back() {
    if (view === 'trail') return leave('screen')
    if (view === 'diff') {
      turn('log')
      log.draw()
      return cursor.markRow(keyOf(differences.newer()))
    }
    turn('trail')
    return leave(isFromTrail ? 'trail' : 'screen')
  }
  for (const button of document.querySelectorAll('[data-back]')) button.addEventListener('click', back)
  addKeys([
    { key: 'Alt+B', label: 'Back', group: 'Go to', act: () => back() },
    { key: 'Escape', when: inDiff, act: () => back() },
    { key: 'ArrowLeft', face: '← →', label: 'Older / Newer', listed: true, when: inDiff, act: () => differences.move(-1) },
    { key: 'ArrowRight', when: inDiff, act: () => differences.move(1) },
    { key: 'Space', label: 'Select Version', listed: true, when: inLog, once: true, act: () => mark(current()) },
    {
      key: 'Alt+D',
      label: 'Compare Selected',
      listed: true,
      says: 'Compare selected versions',
      when: inLog,
      act() {
        const [one, other] = marked.toSorted((a, b) => a - b)
        const version = current()
        if (other !== undefined) compare(one!, other)
        else if (version) withPrevious(version)
      },
    },
    { key: 'Alt+D', keeps: /^Alt\+D$/, when: inDiff, act() {} }, // pressed once more, it makes no PDF
  ])
  return { open, isOpen: () => view !== 'trail' }
}
