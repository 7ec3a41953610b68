// The entries that the user picks for a bank line, each with the amount to match. The foot of the drawer says whether they add up to the line.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money, roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import type { Entry } from '../rules/entries.ts'
import { type Candidate, fitting, type LineNow, type Pick } from '../rules/matching.ts'

/** Returns the sum of the amounts to match. */
export const totalOf = (picks: readonly Pick[]) => sumOf(picks.map(({ amount }) => amount))

/** A row for an entry, of which `pending` is still open. `place`: its place among the picks. */
const pickRow = (
  { entry, amount }: Pick,
  pending: number,
  place: number,
) => html`<tr><td>${entry.label}<span class="second">Pending ₹${money(pending)}</span></td>
    <td><input class="cell amount" data-pick="${place}" value="${money(amount)}" inputmode="decimal" aria-label="Match ₹" data-inr-amt data-keep-zero></td>
    <td><button type="button" class="icon-row remove" data-drop="${place}" title="Take out" tabindex="-1"><i class="bi bi-x-lg"></i></button></td></tr>`

/** Whether the picks add up to what is open on the line. `left`: what would stay open; below 0 they exceed it. */
function verdict(total: number, left: number): Markup {
  if (left < 0) return html`<span class="bad"><b>₹${money(-left)}</b>Exceeds bank line by ₹${money(-left)}</span>`
  if (left > 0) return html`<span class="warn"><b>₹${money(left)}</b>will stay pending on this bank line (partial)</span>`
  return html`<span class="good"><b>₹${money(total)}</b>Fully matched ✔</span>`
}

interface Options {
  /** Returns how much of an entry is still open. */
  pendingOf: (entry: Entry) => number
  /** True while the keys belong to the drawer. */
  isOpen: () => boolean
}

/**
 * Returns functions for the drawer's list of picked entries. Call `begin` for each bank line, and `add` for each entry that the user picks. `all` returns the
 * picks. The caller handles clicks on `#matchBtn`.
 */
export function pickedEntries(drawer: HTMLElement, { pendingOf, isOpen }: Options) {
  const foot = the('footer', drawer)
  let line: LineNow | undefined
  let picks: Pick[] = []

  function drawSums() {
    if (!line || line.state === 'matched') return void (foot.hidden = true)
    const total = totalOf(picks)
    foot.hidden = false
    the('.match-sum output', foot).textContent = money(total)
    the('.verdict > span', foot).outerHTML = verdict(total, roundMoney(line.remaining - total)).text
  }
  function draw() {
    const head = picks.length > 0 && html`<tr class="muted"><td>Entry</td><td class="amount">Match ₹</td><td></td></tr>`
    the('.picked', drawer).innerHTML = html`${head}${picks.map((pick, place) => pickRow(pick, pendingOf(pick.entry), place))}`.text
    drawSums()
  }

  const boxes = () => [...drawer.querySelectorAll<HTMLInputElement>('[data-pick]')]
  /** Selects an amount; after the last one the cursor goes to the button that matches. */
  function select(box: HTMLInputElement | undefined) {
    if (!box) return drawer.querySelector<HTMLElement>('#matchBtn')?.focus()
    box.focus()
    box.select()
  }

  drawer.addEventListener('input', ({ target }) => {
    const box = target as HTMLInputElement
    const pick = picks[Number(box.dataset.pick ?? -1)]
    if (!pick) return
    picks = picks.map(one => (one === pick ? { ...one, amount: roundMoney(Number(box.value.replaceAll(',', '')) || 0) } : one))
    drawSums()
  })
  drawer.addEventListener('click', ({ target }) => {
    const { drop } = (target as Element).closest('button')?.dataset ?? {}
    if (!drop) return
    picks = picks.filter((_, place) => place !== Number(drop))
    draw()
  })
  addKeys([
    {
      key: 'Enter',
      layer: 'popup',
      when: isOpen,
      act() {
        const at = boxes().indexOf(document.activeElement as HTMLInputElement)
        return at < 0 ? false : select(boxes()[at + 1])
      },
    },
  ])

  return {
    /** Forgets the picks, and shows another line. */
    begin(next: LineNow) {
      line = next
      picks = []
      foot.innerHTML =
        html`<div class="match-sum"><span>Bank line pending</span><b>₹${money(line.remaining)}</b></div><div class="match-sum"><span>Selected total</span><b>₹<output></output></b></div>
      <div class="verdict"><span></span><button type="button" class="btn btn-primary" id="matchBtn">Match <span class="key">ENTER</span></button></div>`.text
      draw()
    },
    /** Picks an entry, with the amount that is open on both the entry and the line. */
    add({ entry, pending }: Candidate) {
      picks = [...picks, { entry, amount: fitting(line!, pending, picks) }]
      draw()
    },
    all: (): readonly Pick[] => picks,
    selectFirstAmount: () => select(boxes()[0]),
  }
}
