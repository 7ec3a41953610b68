// The lines of the bank's statement, each with the entry that it is matched with, or that fits. They can be narrowed down to those that are still open.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { html } from '../../toolkit/rules/html.ts'
import { grouped, money } from '../../toolkit/rules/inr.ts'
import type { LineNow, MatchProgress, Suggestion } from '../rules/matching.ts'
import { dmy } from '../rules/report-tables.ts'
import type { State, Store } from '../rules/store.ts'
import { addFoot, sided, sumsOfOpen } from './says.ts'
import { scores } from './suggestions.ts'

const chips: [State | 'all', string][] = [
  ['all', 'All'],
  ['open', 'Pending'],
  ['partial', 'Partial'],
  ['matched', 'Matched'],
]
/** The search and the buttons that narrow down the lines, for the page's filters. */
export const lineFilters = html`<input type="search" class="form-control party" id="lineSearch" placeholder="Search ref / narration / amount (ALT+F)" aria-label="Search ref, narration or amount">
    <div class="tabs" role="group" aria-label="Lines">${chips.map(([state, text]) => html`<button type="button" class="tab" data-state="${state}">${text}<b></b></button>`)}</div>`

/** What stands in place of the lines: before a statement is uploaded, when all are matched, and when none fits the filter. */
const empty = {
  unread: html`<i class="bi bi-cloud-upload"></i><b>No bank statement yet</b><br>Click <b>Upload Statement</b> and choose the Excel file from your bank.<br>Need a format? Use <b>Template</b> — columns: Date, Withdrawals, Deposits, Description, Reference Number.<br>It is saved on this PC, so you can continue matching later.`,
  done: html`<i class="bi bi-check2-circle"></i><b>All lines are matched</b><br>Open <b>Report</b> to review the reconciliation.`,
  filtered: html`<i class="bi bi-funnel"></i>No lines for this filter`,
}

const looks: Record<State, string> = { open: 'is-open', partial: 'is-partial', matched: 'settled' }

export interface Matching {
  store: Store
  now: MatchProgress
  /** The suggested match of each line that has one, by the line's id. */
  offers: ReadonlyMap<string, Suggestion>
  /** The entries have been read. Until then a line without a match says nothing. */
  isKnown: boolean
}

/** What a line is matched with, or could be. */
function pairOf(line: LineNow, { store, offers, isKnown }: Matching) {
  const own = store.allocations.filter(({ lineId }) => lineId === line.id)
  const labels = own.map(({ label }) => label).join(' + ')
  const offer = offers.get(line.id)
  if (line.state === 'matched')
    return html`<i class="bi bi-check-lg good"></i>${labels}<span class="second">${own.flatMap(({ sysDate }) => dmy(sysDate ?? '') || []).join(', ')}</span>`
  if (line.state === 'partial')
    return html`<i class="bi bi-circle-half warn"></i>${labels}<span class="second"><b class="warn">Matched ₹${money(line.allocated)} · Pending ₹${money(line.remaining)}</b></span>`
  if (line.lost > 0)
    return html`<i class="bi bi-exclamation-triangle warn"></i>${labels}<span class="second warn">Its entry was corrected or deleted since</span>`
  if (offer)
    return html`<i class="bi bi-link-45deg"></i>${offer.entry.label}<span class="second">${[dmy(offer.entry.date ?? ''), scores[offer.score].says].filter(Boolean).join(' · ')}</span>`
  return html`<span class="muted">${isKnown ? 'No sure match' : ''}</span>`
}

interface Options {
  /** Called with the line that the user has chosen. */
  open: (line: LineNow) => unknown
  /** False while the keys belong to the drawer. */
  active: () => boolean
  /** Called when the user wants to remove the statement from this PC. */
  clear: () => unknown
}

/** Makes the list of bank lines in `into`. `lineFilters` must be on the page already. Call `draw` to fill the list. */
export function statementSide(into: HTMLElement, { open, active, clear }: Options) {
  let matching: Matching | undefined
  let filter: State | 'all' = 'all'
  const search = the<HTMLInputElement>('#lineSearch')

  const list = listTable<LineNow>({
    into,
    number: false,
    grows: true,
    search,
    words: ({ ref, desc, amount, date }) => [ref, desc, amount, dmy(date)].join(' '),
    columns: [
      {
        name: 'desc',
        head: 'Bank Statement',
        note: 'click a line to match',
        rest: true,
        show: ({ desc }) => desc || 'No narration',
        second: ({ date, ref }) => [dmy(date), ref || 'No Ref'].filter(Boolean).join(' · '),
      },
      { name: 'amount', head: 'Amount', kind: 'amount', show: ({ amount, type }) => html`₹${sided(amount, type)}` },
      { name: 'pair', head: 'In Nivra', value: () => '', show: line => pairOf(line, matching!) },
    ],
    record: ({ id }) => `line:${id}`,
    look: ({ state }) => looks[state],
    empty: '',
    unfound: 'No lines for this filter',
  })
  const cursor = listCursor(list, { active, leave: () => the('#uploadBtn').focus(), search, open: { label: 'Match', act: open } })
  const isOnLine = () => active() && document.activeElement === document.body
  addKeys([
    { key: 'ArrowRight', when: isOnLine, act: () => cursor.press('ArrowDown') },
    { key: 'ArrowLeft', when: isOnLine, act: () => cursor.press('ArrowUp') },
  ])
  list.body.addEventListener('click', ({ target }) => {
    const line = list.rowOf((target as Element).closest<HTMLElement>('tr[data-place]'))
    if (line) open(line)
  })
  const foot = addFoot(into)
  foot.addEventListener('click', ({ target }) => void ((target as Element).closest('#clearBtn') && clear()))

  function draw() {
    if (!matching) return
    const { store, now } = matching
    const { lines } = now
    for (const [state] of chips) {
      const chip = the(`[data-state=${state}]`)
      chip.classList.toggle('active', state === filter)
      chip.ariaPressed = String(state === filter)
      the('b', chip).textContent = grouped(state === 'all' ? lines.length : lines.filter(line => line.state === state).length)
    }
    const shown = filter === 'all' ? lines : lines.filter(({ state }) => state === filter)
    const isDone = filter === 'open' && !search.value.trim()
    list.show(shown, { empty: empty[lines.length === 0 ? 'unread' : isDone ? 'done' : 'filtered'] })
    const last = store.statements.at(-1)?.fileName
    foot.hidden = lines.length === 0
    foot.innerHTML =
      html`<span class="muted"><i class="bi bi-device-ssd"></i> Saved on this PC${last && ` · last: ${last}`}</span><button type="button" class="icon-row remove" id="clearBtn" title="Clear saved statement from this PC" aria-label="Clear saved statement from this PC"><i class="bi bi-trash3"></i></button>${sumsOfOpen(
        ['line', 'lines'],
        lines.flatMap(({ remaining, type, state }): [number, string][] => (state === 'matched' ? [] : [[remaining, type]])),
      )}`.text
  }
  for (const [state] of chips)
    the(`[data-state=${state}]`).addEventListener('click', () => {
      filter = state
      draw()
    })
  search.addEventListener('input', () => list.rows().length === 0 && draw()) // the text of an empty list depends on the search, too

  /** Puts the cursor on a line. */
  const select = ({ id }: LineNow) => cursor.markRow(`line:${id}`)
  /** Marks the next open line after this one, or the first of all. */
  function markNext(after?: LineNow) {
    const lines = matching?.now.lines ?? []
    const place = lines.findIndex(({ id }) => id === after?.id) + 1
    const next = [...lines.slice(place), ...lines.slice(0, place)].find(({ state }) => state !== 'matched')
    if (next) select(next)
    return next
  }
  return {
    /** Shows the lines as they are matched. */
    draw(fresh: Matching) {
      matching = fresh
      draw()
    },
    select,
    markNext,
    /** Marks the same line, and takes the cursor out of any box or button: Enter then opens the line. */
    selectNext(after?: LineNow) {
      if (markNext(after)) (document.activeElement as HTMLElement | null)?.blur()
    },
    /** Marks the first line on the page, and takes the cursor out of the button that was pressed. */
    selectFirst() {
      if (list.rows().length === 0) return
      cursor.markRow()
      ;(document.activeElement as HTMLElement | null)?.blur()
    },
  }
}
