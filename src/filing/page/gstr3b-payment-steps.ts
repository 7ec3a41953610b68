// The steps by which the tax of a GSTR-3B is paid: the portal's summary, the set-off, and the summary after it.
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money, rupees } from '../../toolkit/rules/inr.ts'
import { figuresOf } from '../rules/gstr3b.ts'
import { cashLines, creditLines, type Gstr3bSummary, type PaymentLine, payableLines, paymentTotals, type SetOff, setOffOf } from '../rules/gstr3b-payment.ts'
import { endsQuarter, monthOf, spanOf } from '../rules/portal.ts'
import { isTaken } from '../rules/progress.ts'
import { compareSales, type Gstr3bVisit, isReviewed, isSetOff, type OwnOfGstr3b, refusedSays, sinceSaved } from './gstr3b-return.ts'
import { portalSite } from './portal.ts'
import type { FilingPage, Step } from './profile.ts'
import { sentShown } from './sent-shown.ts'
import { tile } from './tile.ts'

/** Draws lines of the payment as a table. `none`: the text without any. */
const table = (title: string, note: string, heads: readonly string[], lines: (PaymentLine | ReturnType<typeof creditLines>[number])[], none: string) =>
  html`<table class="list payment"><caption>${title}${note && html` <small>${note}</small>`}</caption><thead><tr>${heads.map((head, place) => html`<th class="${place > 0 && 'amount'}">${head}</th>`)}</tr></thead><tbody>${
    lines.length === 0
      ? html`<tr><td colspan="${heads.length}">${none}</td></tr>`
      : lines.map(
          ([name, ...amounts]) =>
            html`<tr><td>${name}</td>${amounts.map(amount => html`<td class="amount ${!amount && 'muted'}">${amount === undefined ? '—' : money(amount)}</td>`)}</tr>`,
        )
  }</tbody></table>`
/**
 * Shared by the tables of tax payable and of cash. The first head stands over the name of a line,
 * the other six over its amounts, so their order must match that of the amounts in `payableLines`
 * and `cashLines`.
 */
const heads = ['Type', 'IGST', 'CGST', 'SGST', 'Cess', 'Interest', 'Late fee']

/** Draws the portal's summary. `isPaid`: the tax is set off, so nobody is asked to pay it. */
function summaryMarkup(summary: Gstr3bSummary, isPaid = false): Markup {
  // `figuresOf` also reads the draft's tables in the Save step, so the figures shown before and
  // after saving are reckoned in the same way.
  const { outward, credit } = figuresOf(summary)
  // The portal's summary can come without this part. Only the first two tiles are drawn then,
  // since no total can be reckoned.
  const payment = summary.tx_pmt
  const first = [tile(outward.label, rupees(outward.value), `Tax ${rupees(outward.tax)}`), tile(credit.label, rupees(credit.value))]
  if (!payment)
    return html`<dl class="tiles">${first}</dl><p class="note">The summary has no tax-payment details yet. Wait a minute and click <b>Load summary</b> again.</p>`
  const { payable, credit: fromCredit, cash } = paymentTotals(payment)
  // With `isPaid` the amount is a plain statement. Otherwise the hint and the last argument depend
  // on the amount: cash of 500 gives "pay by challan first" and true, cash of 0 gives "nothing to
  // pay in cash" and false.
  const inCash = isPaid
    ? tile('Paid in cash', rupees(cash))
    : tile('To pay in cash', rupees(cash), cash > 0 ? 'pay by challan first' : 'nothing to pay in cash', cash > 0)
  return html`<dl class="tiles of-five">${first}${tile('Tax payable', rupees(payable), 'incl. interest / late fee')}${tile('Paid from ITC', rupees(fromCredit))}${inCash}</dl>${table('Tax payable', '', heads, payableLines(payment), 'No tax payable.')}${table(
    'Paid from ITC',
    'tax head ← credit used',
    ['Tax', 'from IGST ITC', 'from CGST ITC', 'from SGST ITC', 'from Cess ITC'],
    creditLines(payment),
    '',
  )}${table('Paid in cash', 'needs balance in your electronic cash ledger', heads, cashLines(payment), 'Nothing to pay in cash.')}`
}

/** Returns the request for the portal's summary. The sales are compared at the same time. */
const summaryOf = (page: FilingPage<OwnOfGstr3b>, final: boolean) => async (visit: Gstr3bVisit) =>
  (await Promise.all([page.call('gstr3bSummary', { ret_period: visit.period, final }), compareSales(page, visit)]))[0]

/** How the sales differ from the saved tables, and what to do about it; false when they don't. */
const saveAgain = (now: Gstr3bVisit) =>
  sinceSaved(now) &&
  html`<span class="warn">${sinceSaved(now)} To take it in, clear the tables, fill them from Nivra and save again${
    spanOf(now) === 'month' && endsQuarter(monthOf(now.period)) && ': who files by the quarter chooses that at the top before'
  }.</span>`

/** Returns the step that loads the portal's summary, with the tax to pay. */
export function summaryStep(page: FilingPage<OwnOfGstr3b>): Step<OwnOfGstr3b> {
  return {
    title: 'Summary & tax to pay',
    results: 'summaryResult',
    // `hadSummary` lets the step count as done for a visit whose summary was loaded earlier but
    // isn't held in `own` now. Saving a new draft clears both, so the step is open again.
    isDone: ({ own, hadSummary }) => own.summary !== undefined || hadSummary,
    // Looks at the held summary and not at `hadSummary`: a step that is done can still be missed,
    // because the set-off takes its amounts from the held summary. Once a set-off was sent, that
    // need is gone.
    isMissed: ({ own, sent }) => !own.summary && !sent.OFFSET,
    acts: [
      {
        id: 'btnSummary',
        text: 'Load summary',
        // `summaryOf` starts the request and the comparison of sales together and passes on only
        // the portal's reply. It waits for both, so the comparison's result can be shown along
        // with the summary.
        act: button =>
          page.read(button, 'Loading…', 'Could not load the summary', summaryOf(page, false), ({ summary: told }, visit) => {
            // A reply without a summary becomes an empty object, which still counts as loaded.
            // `shown` then finds no `tx_pmt` and asks the user to wait and load again.
            const summary: Gstr3bSummary = told ?? {}
            visit.own.summary = summary
            visit.hadSummary = true
            // There is one box for whichever month is open, so a reply for another month is kept
            // on its visit but doesn't touch the box. `JSON.stringify` gives undefined for an
            // undefined value, hence the fallback to empty text.
            if (visit === page.now) details().value = JSON.stringify(setOffOf(summary), null, 2) ?? ''
          }),
      },
    ],
    shown(now) {
      const { label, hadSummary, filed } = now
      const { summary } = now.own
      const head = `The tax of ${label}`
      if (!summary) {
        // Said only when a summary was loaded before and isn't held now. A filed return needs no
        // further step, so it gets neither this nor a `next`.
        const says = hadSummary && !filed && 'Load the summary again to see the tax payable and continue.'
        return { head, says, next: filed ? undefined : 'load the summary: it tells what is to pay, and what the credit covers.', ahead: 'act' }
      }
      const shown = { head, says: saveAgain(now), more: summaryMarkup(summary) }
      // Without payment details the set-off has no amounts to work with, so loading again stays
      // the thing to do and the user isn't sent ahead.
      if (!summary.tx_pmt) return { ...shown, next: 'wait a minute, then load the summary again.', ahead: 'act' }
      // Cash decides the advice: with 1200 left after credit, the user is told to pay that by
      // challan first; with 0 he can set off at once.
      const { cash } = paymentTotals(summary.tx_pmt)
      return {
        ...shown,
        next: cash > 0 ? `pay ${rupees(cash)} by challan on ${portalSite()}, then set off.` : 'set off the tax.',
      }
    },
  }
}

/** The box with the set-off as it is sent. It is filled from the summary. */
const details = () => the<HTMLTextAreaElement>('#offsetDetails')

/** Reads the set-off from its box; undefined when the text is wrong, which the user is told. */
async function setOffSent(): Promise<SetOff | undefined> {
  let sent: unknown
  try {
    // An empty box is read as `null`. That passes the parser and is caught by the next check, so
    // the user is told to load the summary and not that the JSON is wrong.
    sent = JSON.parse(details().value.trim() || 'null')
  } catch (error) {
    return void (await ui.alert('Offset details are not valid JSON', (error as Error).message, 'error'))
  }
  // `typeof` gives "object" for null and for arrays too, so both are ruled out by name.
  if (typeof sent !== 'object' || sent === null || Array.isArray(sent)) return void (await ui.alert('No offset details', 'Load the summary again.', 'error'))
  return sent
}

/** Returns the step that pays the tax from credit and cash, exactly as the portal's summary says. */
export function offsetStep(page: FilingPage<OwnOfGstr3b>): Step<OwnOfGstr3b> {
  // Set by `first` when the box was read, and sent by `ask`. The amounts the user agreed to are
  // thus the ones that go out, even if the box is emptied or refilled in between.
  let sending: SetOff = {}
  return {
    title: 'Set off',
    results: 'offsetResult',
    sending: { step: 'OFFSET', check: 'btnOffsetStatus', unasked: 'Submitted — check status', works: 'The GST portal is processing the set-off.' },
    isDone: isSetOff,
    form: html`<details class="set-off"><summary>What is sent to the portal</summary><textarea class="form-control" id="offsetDetails" rows="8" readonly spellcheck="false" aria-label="What is sent to the portal" data-no-unsaved></textarea></details>`,
    // Empties the box so that amounts from an earlier state don't linger in it. An empty box is
    // refused by `setOffSent` until a summary is loaded again.
    renewed: () => void (details().value = ''),
    acts: [
      {
        id: 'btnOffset',
        text: 'Set off',
        act: button =>
          page.send(button, 'Submitting…', 'OFFSET', {
            title: 'Set-off failed',
            async first({ own }) {
              // The visit must hold a summary before the box is read at all. The user is led to
              // the step that loads it, and nothing is sent.
              if (!own.summary) {
                await ui.alert('Load the summary first', 'The set-off amounts come from the summary.', 'info')
                return page.go('summary')
              }
              const sent = await setOffSent()
              if (!sent) return
              sending = sent
              // The totals come from the text that will be sent, not from the summary on the
              // visit, so the question names the sums that are really submitted.
              const { credit, cash } = paymentTotals(sent)
              const warning = html`<br><span class="warn">Make sure you have paid <b>${rupees(cash)}</b> by challan and it shows in your electronic cash ledger.</span>`
              // The warning about the challan is added only when cash is needed. With credit of
              // 900 and cash of 0 the question shows both sums and nothing else.
              const text = html`From ITC <b>${rupees(credit)}</b> · From cash ledger <b>${rupees(cash)}</b>${cash > 0 && warning}`
              return ui.ask({ title: 'Set off the tax liability?', text, yes: 'Set off', no: 'Cancel', icon: 'warning' })
            },
            ask: ({ period }) => page.call('gstr3bOffset', { ret_period: period, payload: sending }),
            // A final summary loaded before this set-off no longer fits, so it goes together with
            // the user's review of it. `own.summary` stays, as the tiles of this step are drawn
            // from it.
            taken: ({ own }) => void Object.assign(own, { final: undefined, isReviewed: false }),
          }),
      },
    ],
    shown({ label, own: { summary }, sent: { OFFSET: sent } }) {
      // Saving replaces `own` and so drops the summary, but the text in the box is part of the
      // page and would remain. It is cleared here to keep the two in step.
      if (!summary) details().value = '' // the tables were saved again since
      // Undefined in two cases, no summary and a summary without payment details. They are told
      // apart further down, as each has its own message.
      const totals = summary?.tx_pmt && paymentTotals(summary.tx_pmt)
      const more =
        totals &&
        html`<dl class="tiles of-three">${tile('Tax payable', rupees(totals.payable))}${tile('From ITC', rupees(totals.credit))}${tile(
          'From cash ledger',
          rupees(totals.cash),
          totals.cash > 0 ? 'must already be paid by challan' : 'no cash needed',
          totals.cash > 0,
        )}</dl>`
      // A set-off that was sent is shown first, even when no summary is held. `more` is then
      // undefined and the tiles are left out.
      if (sent) {
        // With neither a reference nor a message there is nothing of the portal's to show, so the
        // step gives its own words for a tax that is already set off.
        if (isTaken(sent) && !sent.ref && !sent.message)
          return { head: `The tax of ${label} is set off`, look: 'good', says: 'Liability already set off for this period.', next: 'load the final summary.' }
        const shown = sentShown(
          sent,
          {
            taken: `The tax of ${label} is set off`,
            waits: 'The portal is working through the set-off',
            refused: 'The set-off was refused',
          },
          {
            taken: 'Tax set off. Go to the next step to load the final summary.',
            refused: refusedSays,
            next: 'load the final summary. The return isn’t filed yet.',
            mend: 'correct this, then set off again.',
          },
        )
        // Where `sentShown` would lead the user back, this step leads him to its own button
        // instead, because a refused set-off is sent again from here. The way back is still
        // offered.
        return { ...shown, more: shown.more ? html`${shown.more}${more}` : more, ahead: shown.ahead === 'back' ? 'act' : shown.ahead, back: 'Back' }
      }
      const head = `The tax of ${label} isn’t set off yet`
      // This case must come before the next one: without a summary `totals` is missing too, and
      // the user would be told that the summary lacks its payment details.
      if (!summary)
        return { head, says: 'Load the summary first (previous step) — the set-off amounts are taken from it.', next: 'load the summary.', ahead: 'back' }
      if (!totals)
        return {
          head,
          look: 'bad',
          says: 'The summary has no tax-payment details. Go back and load the summary again.',
          next: 'load the summary again.',
          ahead: 'back',
        }
      return { head, more, next: 'set off the tax, exactly as the portal has reckoned it.' }
    },
  }
}

/** Returns the step that loads the portal's summary again after the tax is paid. The user must confirm the summary. */
export function finalStep(page: FilingPage<OwnOfGstr3b>): Step<OwnOfGstr3b> {
  return {
    title: 'Final summary',
    results: 'finalResult',
    isDone: isReviewed,
    boxes: html`<label class="declare"><input type="checkbox" class="form-check-input" id="finalVerified"> I have reviewed the final summary, and it is right.</label>`,
    acts: [
      {
        id: 'btnFinal',
        text: 'Load final summary',
        // Loading again replaces the final summary and takes back the review, since the tick was
        // given for the one shown before. As in the earlier step, a missing summary becomes an
        // empty object and counts as loaded.
        act: button =>
          page.read(button, 'Loading…', 'Could not load the summary', summaryOf(page, true), ({ summary }, visit) =>
            Object.assign(visit.own, { final: summary ?? {}, isReviewed: false }),
          ),
      },
    ],
    wire(panel) {
      const tick = the<HTMLInputElement>('#finalVerified', panel)
      tick.addEventListener('change', () => {
        // There is nothing to review before the final summary is loaded, so the tick is undone.
        // This happens before the state is stored below, which therefore stores false. Setting
        // `checked` from code fires no `change` event, so the handler doesn't run again.
        if (tick.checked && !page.now.own.final) {
          tick.checked = false
          // Not awaited: the state is stored and the page redrawn while the message is still open.
          void ui.alert('Load the final summary first', '', 'info')
        }
        page.now.own.isReviewed = tick.checked
        page.redraw()
      })
    },
    shown(now) {
      const { label, own, filed } = now
      const head = `${label}, as it ${filed ? 'was' : 'will be'} filed`
      // The one checkbox serves whichever month is open, so it is set from the visit here.
      // Otherwise the tick given for one month would still stand when another is shown.
      the<HTMLInputElement>('#finalVerified').checked = isReviewed(now)
      if (!own.final) return { head, next: filed ? undefined : 'load the final summary.' }
      return {
        head,
        says: saveAgain(now),
        more: summaryMarkup(own.final, isSetOff(now)),
        next: isReviewed(now) ? 'sign the return.' : 'read it once more, then tick that you have reviewed it.',
        ahead: isReviewed(now) ? 'next' : 'none',
      }
    },
  }
}
