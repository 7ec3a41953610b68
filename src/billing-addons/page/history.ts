// Opens the panel with what the bill's customer has bought before. It opens by itself, but never takes the cursor then.
import type { Party } from '../../masters/operations.ts'
import { isWalkIn } from '../../masters/rules/party.ts'
import { must, type Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Bill } from '../../trade/page/bill.ts'
import type { BuyHistory } from '../rules/buy-history.ts'
import { historyPanel } from './history-panel.ts'
import { type HistoryAnswer, hasNone, isHistory } from './history-view.ts'

/** A history is read again after so many milliseconds. */
const KEPT_MS = 60_000

/**
 * Reads customers' histories, and keeps the last one. Returns `read`, `known`, which gives what was read last of a customer, and `forget`. A history that can't be
 * read is an `Unanswered`.
 */
function histories(bill: Bill) {
  let kept: { id: number; at: number; answer: BuyHistory | Unanswered } | undefined
  let asked: { id: number; answer: Promise<BuyHistory | Unanswered> } | undefined
  return {
    known: (id: number): HistoryAnswer => (kept?.id === id ? kept.answer : undefined),
    forget: () => void (kept = asked = undefined), // also what is still on its way: it may lack the bill that was just saved
    read(id: number) {
      if (kept?.id === id && isHistory(kept.answer) && Date.now() - kept.at < KEPT_MS) return Promise.resolve(kept.answer)
      if (asked?.id === id) return asked.answer
      kept = undefined
      const answer = must('getPartyBuyHistory', { cus_id: id, exclude_bill_id: bill.now.savedId ?? 0 })
        .catch((error: Unanswered) => error)
        .then(read => {
          if (asked?.answer !== answer) return read
          kept = { id, at: Date.now(), answer: read }
          asked = undefined
          return read
        })
      asked = { id, answer }
      return answer
    },
  }
}

/**
 * Adds a panel that shows what the customer has bought before. From there the user can put products, or all goods of an earlier bill, on the open bill. The
 * panel opens by Alt+7 or its button, and on a new bill by itself when the customer has bought something before.
 */
export function installHistory(bill: Bill) {
  const { read, known, forget } = histories(bill)
  const panel = historyPanel(bill, party => known(party.id), dismiss)
  /** The customer for whom the user has closed the panel: it doesn't open by itself again. */
  let dismissed = 0

  const isEligible = (party: Party | null): party is Party => party !== null && party.id > 0 && !isWalkIn(party) && bill.now.salesType !== 1

  function leave() {
    panel.close()
    panel.toBill()
  }
  function dismiss() {
    dismissed = panel.shown()?.id || 0
    leave()
  }

  /** The id of the customer whom the panel has followed last; 0 for none. */
  let followed = 0
  /** Follows the bill to another customer, or to none. */
  async function follow(party: Party | null) {
    followed = party?.id ?? 0
    if (panel.shown()?.id !== followed) panel.close()
    if (!isEligible(party)) return panel.close()
    const answer = await read(party.id)
    if (bill.now.party?.id !== party.id) return
    if (panel.shown()) return panel.draw()
    if (bill.now.savedId !== null || dismissed === party.id) return
    if (isHistory(answer) ? answer.products.length : !hasNone(answer)) panel.open(party, true)
  }

  async function toggle() {
    if (panel.shown()) return dismiss()
    const { party, salesType } = bill.now
    if (!isEligible(party)) {
      const why = party && isWalkIn(party) ? 'Walk-in customer has no buying history — pick the customer first' : 'Select a customer first'
      document.querySelector('#pbhToast')?.remove()
      const note = ui.toast(party && salesType === 1 && !isWalkIn(party) ? 'Buying history is for normal sales only' : why, 'error', '', 3000)
      note.id = 'pbhToast'
      return
    }
    if (dismissed === party.id) dismissed = 0
    panel.open(party, false)
    await read(party.id)
    if (panel.shown()?.id === party.id) panel.draw()
  }

  addKeys([{ key: 'Alt+7', label: 'Buying history', says: 'Customer buying history', group: 'This bill', act: () => void toggle() }])
  the('.party-marks').insertAdjacentHTML(
    'afterbegin',
    html`<button type="button" class="icon-row" id="buyHistoryBtn" tabindex="-1" title="Customer buying history (ALT+7)"><i class="bi bi-clock-history"></i></button>`
      .text,
  )
  the('#buyHistoryBtn').addEventListener('click', () => void toggle())
  bill.partyChanged.on(party => void follow(party))
  bill.saved.on(forget)
  bill.whenChanged(({ party, salesType }) => {
    if (panel.shown() && salesType === 1) panel.close()
    if ((party?.id ?? 0) !== followed) void follow(party) // an order without a customer was opened, or an add-on has set one
  })
  publish({
    PartyBuyHistory: {
      /** Looks again whether the panel is to be open for the bill's customer; null closes it. */
      onCustomer: (party: Party | null = null) => void follow(party && bill.now.party), // an add-on's record may have its id as a text
      toggle,
      open: () => panel.shown() || toggle(),
      close: () => panel.shown() && leave(),
    },
  })
}
