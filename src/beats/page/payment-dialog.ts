// The pop-up for money that a salesman collects in a shop. The office posts it to the customer's account, or rejects it.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { compareMoney, money, roundMoney } from '../../toolkit/rules/inr.ts'
import { cash, owedText, payModes } from '../rules/runs.ts'
import type { Call, DayState } from './day.ts'
import { dialog } from './dialog.ts'
import { notDone } from './not-done.ts'
import { factsOf } from './shop-panel.ts'

/** Returns the function that opens the pop-up in which a payment of the shop is entered. */
export function paymentDialog(day: DayState): (call: Call) => Promise<unknown> {
  // Set by the returned function at each opening. `submit` reads it and `owed` later, so both must
  // be set before `open` is called.
  let call: Call
  /** What the customer owes, in rupees. */
  let owed = 0
  const { modal, box, open } = dialog({
    id: 'collectPayment',
    note: "The office checks and posts this to the customer's account (Amount Pending).",
    save: 'Save Payment',
    body: html`<p id="payOwed"></p><div class="boxes">
      <div><label for="payAmount">Amount ₹</label><input class="form-control amount" type="number" id="payAmount" name="amount" min="0" step="0.01" data-allow-blank></div>
      <div><label for="payMode">Mode</label><select class="form-select" id="payMode" name="pay_mode" data-no-search="true">${Object.entries(payModes).map(([mode, text]) => html`<option value="${mode}">${text}</option>`)}</select></div>
      <div class="whole" id="payRefRow"><label for="payRef">Reference No. (UPI / UTR / Cheque)</label><input class="form-control" id="payRef" name="ref_no" maxlength="100"></div>
      <div class="whole"><label for="payRemarks">Remarks</label><input class="form-control" id="payRemarks" name="remarks" maxlength="500"></div></div>`,
    async submit() {
      // Rounded first, so that the checks, the question, the request and the notice all use the
      // same amount.
      const [amount, pay_mode] = [roundMoney(Number(box('amount').value)), Number(box('pay_mode').value)]
      const ref_no = pay_mode === cash ? '' : box('ref_no').value // a hidden box may still have one
      const remarks = box('remarks').value
      // Written as a negation so that NaN is stopped too, along with 0 and negative amounts. An
      // empty box gives 0.
      if (!(amount > 0)) return tellFault({ title: 'Enter the amount', at: box('amount') })
      if (pay_mode !== cash && !ref_no.trim()) return tellFault({ title: 'Enter the reference number', at: box('ref_no') })
      const { cus_name, visit } = call.shop
      const text = `Outstanding is ₹${money(owed)}. The extra will be treated as advance when the office posts it. Continue?`
      // With 500 owed, a payment of 500 goes through at once and one of 600 is asked about. When
      // nothing is owed, each payment is asked about. After a no, the amount is selected for
      // retyping and `submit` ends without true, before anything is sent.
      if (compareMoney(amount, owed) > 0 && !(await ui.ask({ title: 'More than outstanding', text, yes: 'Continue', no: 'Cancel', icon: 'warning' })))
        return box('amount').select()
      const answer = await ui.busy('Saving...', () => ask('beatCollectionSave', { visit_id: visit!.id, cus_name, amount, pay_mode, ref_no, remarks }))
      if (!answer.success) return notDone(answer.message)
      ui.toast(`₹${money(amount)} collected`)
      // Reads the day again in the background, without holding up the result. It runs only after a
      // successful save.
      void day.load()
      return true
    },
  })
  /** Hides the box for the reference when cash is paid. */
  const fitMode = () => void (the('#payRefRow', modal).hidden = Number(box('pay_mode').value) === cash)
  box('pay_mode').addEventListener('change', fitMode)

  return (at: Call) => {
    call = at
    const facts = factsOf(at.shop, day.known)
    // A customer who has paid 200 in advance, with an outstanding of -200, owes 0 here, as does
    // one whose outstanding isn't known. So `owed` is never negative.
    owed = Math.max(facts.outstanding || 0, 0)
    const more = owedText(facts)
    the('#payOwed', modal).innerHTML =
      html`Outstanding: <b class="${owed > 0 && 'bad'}">₹${money(owed)}</b>${more && ` ${facts.pending_bills ? 'in' : '·'} ${more}`}`.text
    // The same pop-up serves every shop, so what was typed for the last one has to be cleared.
    for (const name of ['amount', 'ref_no', 'remarks']) box(name).value = ''
    box('pay_mode').value = String(cash)
    // Setting a value from code fires no `change` event, so the reference box would otherwise keep
    // the state from the last opening. It must follow the line that sets the mode.
    fitMode()
    return open(`Collect Payment — ${at.shop.cus_name}`)
  }
}
