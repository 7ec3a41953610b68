// A line of a journal as it is typed: its side, ledger, reference and amount.
import { the } from '../../toolkit/page/dom.ts'
import { goOn } from '../../toolkit/page/focus-flow.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { html } from '../../toolkit/rules/html.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { Ledger, SavedJournalLine } from '../operations.ts'
import { journalTotals, settledOf, sideName, type TypedLine } from '../rules/journal.ts'
import type { JournalChoices } from './journal-choices.ts'
import { journalReference, referenceMarkup } from './journal-reference.ts'

const rowMarkup = html`<td><input class="side-box" readonly aria-label="Dr or Cr" title="D = Dr, C = Cr, Space toggles"></td>
  <td class="wide"><input class="cell ledger" placeholder="Select ledger"><i class="second"></i></td>
  <td class="wide">${referenceMarkup}</td>
  <td><input class="cell amount" data-side="1" inputmode="decimal" data-inr-amt data-allow-blank autocomplete="off" aria-label="Debit amount"></td>
  <td><input class="cell amount" data-side="0" inputmode="decimal" data-inr-amt data-allow-blank autocomplete="off" aria-label="Credit amount" hidden></td>
  <td><button type="button" class="icon-row remove" title="Remove line" tabindex="-1"><i class="bi bi-x-lg"></i></button></td>`

export interface LineOptions {
  choices: JournalChoices
  /** Returns the id of the open journal; 0 for a new one. */
  journalId: () => number
  /** Returns all lines of the journal as they are typed. */
  lines: () => readonly TypedLine[]
  /** Called after each change. */
  changed: () => void
}

export type LineBoxes = ReturnType<typeof journalLine>

/**
 * Fills a `row` of the table with the boxes of a new line. `fill` shows a saved line, `typed` returns the line in the boxes. `begins`: the line's side, 1 for
 * debit and 0 for credit.
 */
export function journalLine(row: HTMLElement, begins: number, { choices, journalId, lines, changed }: LineOptions) {
  row.innerHTML = rowMarkup.text
  const side = the<HTMLInputElement>('.side-box', row)
  const name = the<HTMLInputElement>('.ledger', row)

  let dr_cr = 1
  let ledger: TypedLine['ledger']
  const amountBox = () => the<HTMLInputElement>(`[data-side="${dr_cr}"]`, row)
  const amount = () => roundMoney(Number(amountBox().value) || 0)
  function setAmount(sum: number) {
    const box = amountBox()
    box.value = sum ? roundMoney(sum).toFixed(2) : ''
    if (box === document.activeElement) box.select() // what the user types replaces it
  }

  /** The amount that came from the bill that the user has chosen. It changes with the bill, as the keys pass other bills before the right one. */
  let offered = 0
  const reference = journalReference(row, {
    line: () => ({ dr_cr, ledger }),
    owners: choices.owners,
    journalId,
    settled: bill => settledOf(lines(), typed(), bill),
    billChosen(pending, isByUser) {
      if (amount() && !(isByUser && amount() === offered)) return
      setAmount(pending)
      offered = isByUser ? amount() : 0
    },
    changed,
  })

  /** Gives the line another ledger, whatever its box says. */
  function hold(next: TypedLine['ledger'], { note = next?.group ?? '', saved }: { note?: string; saved?: SavedJournalLine } = {}) {
    ledger = next
    the('.second', row).textContent = note
    reference.begin(saved)
  }
  function setLedger(next: TypedLine['ledger'], more?: Parameters<typeof hold>[1]) {
    list.settle(next?.name ?? '')
    hold(next, more)
  }

  function setSide(next: number) {
    const held = amountBox().value
    amountBox().value = ''
    dr_cr = next
    side.value = sideName(next)
    for (const box of row.querySelectorAll<HTMLInputElement>('[data-side]')) box.hidden = box.dataset.side !== String(next)
    amountBox().value = held
    changed()
    reference.follow()
  }

  /** Returns the amount's box, filled with what is missing on this side. */
  function toAmount() {
    const { ahead } = journalTotals(lines())
    if (!amount() && ahead !== 0 && ahead > 0 === (dr_cr === 0)) setAmount(Math.abs(ahead))
    changed()
    return amountBox()
  }

  function typed(): TypedLine {
    const ref = reference.typed()
    return { dr_cr, ledger, amount: amount(), ...(ref && { ref }) }
  }

  // Before the list is made anew: it begins at the line's ledger.
  name.addEventListener('input', () => {
    if (ledger && name.value !== ledger.name) hold(undefined)
  })
  const list = suggest<Ledger>(name, {
    id: 'ledgerList',
    rows: choices.like,
    most: 300,
    text: ({ name }) => name,
    line: ({ name, group }) => html`<span>${name}</span><small>${group}</small>`,
    pick(picked, leaving) {
      setLedger(picked)
      const box = toAmount()
      if (leaving) return
      box.focus()
      box.select()
    },
    nothing: () => (choices.areLoaded() ? 'No matching ledger' : 'No ledgers found'),
    begins: ({ src, id }) => src === ledger?.src && id === ledger.id,
    eager: 'empty',
    best: true,
    tabTakes: true,
    enter: () => !ledger || goOn(name),
  })
  name.addEventListener('blur', () => {
    if (!ledger && choices.areLoaded()) setLedger(choices.named(name.value))
  })
  side.addEventListener('click', () => setSide(1 - dr_cr))
  side.addEventListener('keydown', event => {
    if (event.altKey || event.ctrlKey || event.metaKey) return
    const next = { d: 1, b: 1, c: 0, t: 0, ' ': 1 - dr_cr }[event.key.toLowerCase()]
    if (next === undefined) return
    event.preventDefault()
    if (!event.repeat) setSide(next)
  })
  for (const box of row.querySelectorAll<HTMLInputElement>('[data-side]')) {
    box.addEventListener('input', changed)
    box.addEventListener('focus', ({ relatedTarget }) => relatedTarget === name && toAmount()) // also by Tab or a click, and before a ledger is chosen
  }
  side.value = sideName(dr_cr)
  if (begins === 0) setSide(0)

  return {
    row,
    /** The box of the ledger. */
    name,
    reference,
    setSide,
    setAmount,
    toAmount,
    isFilled: () => ledger !== undefined,
    clear() {
      reference.clear()
      setLedger(undefined)
      setAmount(0)
    },
    typed,
    /** Puts a saved line into the boxes. */
    fill(saved: SavedJournalLine) {
      const known = choices.ofLine(saved)
      if (known) setLedger(known, { saved })
      else setLedger({ src: saved.led_src, id: saved.led_id, name: saved.led_name, group: '' }, { note: '(ledger not found)', saved })
      setAmount(saved.amount)
    },
  }
}
