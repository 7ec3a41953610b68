// Opens the payment of a bill as soon as it is saved. Printing, sharing and e-way bills add buttons to its popup with `offer`; whoever must know of a payment
// listens to `bill.paid`.

import { the } from '../../toolkit/page/dom.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { blockAmounts } from '../rules/balance-deltas.ts'
import { betweenStates } from '../rules/bill-state.ts'
import type { Bill, SavedSale } from './bill.ts'
import { changedSince, comesTo } from './changed-elsewhere.ts'
import { keepRates } from './late-gst.ts'
import { type Due, type Payment, paymentPopup } from './payment-popup.ts'
import type { Payments } from './side.ts'

/**
 * Opens the payment pop-up after each save of the bill. Returns the pop-up's functions and two more. `openSaved` opens the pop-up for a bill that was saved
 * earlier. `settledBy` adds a function that may settle a bill without the pop-up. `autoAdvance`: advances are used without asking.
 */
export function takePayments(bill: Bill, { autoAdvance }: { autoAdvance: boolean }, payments: Payments) {
  const { money, settled, advances, owed, finish } = payments

  async function save(due: Due, payment: Payment): Promise<boolean> {
    const there = await changedSince(bill) // while its payment was open here
    if (there) {
      const text = `It was changed on another PC, and ${comesTo(Number(there.grand_tot_amt))} there. Open it again to enter the payment.`
      await ui.alert(`${bill.side.words.document} Changed Elsewhere`, text)
      return false
    }
    const { advances, ...received } = payment
    const { id, number, party, total } = due
    const { date, salesType, lines } = bill.now
    const { cgst, sgst } = payments.bearsTax?.(bill, due.old) ? { cgst: 0, sgst: 0 } : bill.totals()
    const toSave = {
      ...received,
      invoiceId: id,
      number,
      date,
      cus_id: party.id,
      taxType: betweenStates(bill.now) ? 1 : 0,
      salesType,
      blocks: payments.blocks?.(bill) ?? blockAmounts(lines),
      total,
      cgst: roundMoney(cgst),
      sgst: roundMoney(sgst),
      applied: advances.applied,
      advances: advances.parts,
      found: due.old?.old_det ?? null,
      isGone: there === null,
    }
    const answer = await ui.busy('Please wait...', () => payments.save(toSave))
    if (!answer.success) {
      const { title, message, isOver, cleared, used, now } = answer
      if (cleared !== undefined) due.cleared = cleared
      if (used !== undefined) due.used = used
      if (now) await popup.beginAnew(now)
      await ui.alert(title, message, isOver || now ? 'info' : 'error')
      return isOver === true
    }
    publish({ __lastOldBalance: answer.oldBalance ?? 0 })
    if (answer.advanceProblem) await ui.alert('Advance Not Updated', money.words.notKept(answer.advanceProblem), 'error')
    await bill.paid.run({ ...payment.split, invoiceId: id, oldBalance: answer.oldBalance }).catch(console.error) // the payment stands
    ui.toast('Success', 'success', 'Accounting entry saved!', 1500)
    return true
  }

  const isBlank = () =>
    !topModal() && !bill.now.party && bill.now.lines.length === 0 && ['#customerSearch', '#productSearch'].every(box => the<HTMLInputElement>(box).value === '')
  const popup = paymentPopup({ ...money, autoAdvance, advances, owed, save, isBlank, close: bill.close, reopen: bill.reopen, renew: bill.renew })
  let opened: (value?: unknown) => void = () => {}
  popup.whenOpened(() => {
    bill.typeOn()
    opened()
  })
  popup.offer(finish)

  const open = (id: number, old: Due['old']) => {
    const { now, side } = bill
    const isOfAssets = now.salesType === 1 && Boolean(side.buys || side.fees)
    return popup.show({ id, old, isOfAssets, number: now.number, party: now.party!, total: bill.totals().rounded })
  }
  const otherwise: ((saved: SavedSale) => Promise<boolean>)[] = []
  bill.saved.on(async saved => {
    for (const settles of otherwise) if (await settles(saved)) return
    await open(saved.invoiceId, saved.old)
  })

  /**
   * Opens the payment of a bill that was saved earlier and is open on the page, and returns true as soon as the pop-up is there. False when the page is empty,
   * or when the server doesn't say how the bill is settled. `wasPaid` is called instead when it is paid by now.
   */
  async function openSaved(invoiceId: number, wasPaid?: () => unknown) {
    if (!bill.now.party) return false // its next bill would be saved over this one
    const old = await settled(invoiceId).catch(() => null) // "not answered" is not "never paid"
    if (!old) return false
    if (old.acc_id && wasPaid) {
      await wasPaid()
      return true
    }
    bill.change({ savedId: invoiceId })
    keepRates(bill) // what was saved is to be paid
    await new Promise((done, fail) => {
      opened = done
      open(invoiceId, old).then(done, fail)
    })
    return true
  }

  publish({ __openAccountingForSavedBill: (id: unknown) => openSaved(Number(id)), __advanceAutoApplyEnabled: autoAdvance })
  return {
    ...popup,
    openSaved,
    /** Adds a function that may settle a bill which was just saved. If it returns true, the user isn't asked how the bill is paid. */
    settledBy: (settles: (typeof otherwise)[number]) => void otherwise.push(settles),
  }
}
