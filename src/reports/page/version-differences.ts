// Shows two versions of a record side by side.
import { the } from '../../toolkit/page/dom.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { EditLogVersion } from '../operations.ts'
import { madeAt } from '../rules/audit.ts'
import { movedPair, type Pair, sideBySide, type VersionPair } from '../rules/versions.ts'

export const differencesMarkup = html`<section id="diffView" hidden><div class="page-head"><button type="button" class="btn btn-quiet" data-back title="Back (Alt+B)">Back <span class="key">ALT+B</span></button>
    <h1>Differences Between Edit Log Versions</h1><span class="muted" data-title></span>
    <div class="head-tools"><button type="button" class="btn btn-quiet" id="olderBtn" title="Older pair (←)">Older</button><button type="button" class="btn btn-quiet" id="newerBtn" title="Newer pair (→)">Newer</button>
    <label class="form-check"><input type="checkbox" class="form-check-input" id="onlyChanges"> Only changes</label></div></div>
    <div class="versions" id="versionHeads"></div><div class="report-list" id="differences"></div>
    <p class="muted hint"><b>← / →</b> Older / newer versions · <b>Alt+B</b> Back to Edit Log</p></section>`

const isChanged = ({ was, is }: Pair) => was !== is
const value = (text: string | undefined) => (text === undefined ? html`<span class="muted">—</span>` : text)
const facts = (version: EditLogVersion) =>
  html`<b>Version : ${version.v}</b><span>Activity : ${version.act}</span><span>Username : ${version.user || '—'}</span><span>Date & Time : ${madeAt(version)}</span>`

/**
 * Returns functions that fill `differencesMarkup` with two versions of a record, side by side. The markup must be on the page, and the caller unhides it. Call
 * `show` first. `about`: returns the record's name, for files.
 */
export function versionDifferences(about: () => string) {
  let versions: readonly EditLogVersion[] = []
  let pair: VersionPair = [-1, 0]
  const only = the<HTMLInputElement>('#onlyChanges')
  /** Returns the newer version on show. */
  const newer = () => versions[pair[1]]!
  const hasOlder = () => pair[0] >= 0
  const list = listTable<Pair>({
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

  function draw() {
    const older = versions[pair[0]]
    the('#versionHeads').innerHTML =
      html`<div>${older ? facts(older) : html`<b>Version : —</b><span>No earlier version — this is the first one.</span>`}</div><div>${facts(newer())}</div>`.text
    the<HTMLButtonElement>('#olderBtn').disabled = !movedPair(pair, -1, versions.length)
    the<HTMLButtonElement>('#newerBtn').disabled = !movedPair(pair, 1, versions.length)
    const rows = sideBySide(older?.f ?? [], newer().f)
    list.show(only.checked && older ? rows.filter(isChanged) : rows, { anew: true })
  }
  /** Goes on to the next older (-1) or newer (1) pair. */
  function move(by: 1 | -1) {
    const moved = movedPair(pair, by, versions.length)
    if (!moved) return
    pair = moved
    draw()
  }
  only.addEventListener('change', draw)
  the('#olderBtn').addEventListener('click', () => move(-1))
  the('#newerBtn').addEventListener('click', () => move(1))

  return {
    /** Compares two versions of a record. */
    show(all: readonly EditLogVersion[], chosen: VersionPair) {
      versions = all
      pair = chosen
      draw()
    },
    move,
    newer,
  }
}
