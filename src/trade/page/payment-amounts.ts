// The amounts in the payment pop-up: cash, bank, credit and advances. When one of them changes, the others follow, so that all come to what is to be paid.
import { isWalkIn } from '../../masters/rules/party.ts'
import { the } from '../../toolkit/page/dom.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { moneySplit, type Typed, typedBefore } from '../rules/money-split.ts'
import type { MoneyBoxes } from './money-boxes.ts'
import { type Advances, showAdvances } from './payment-advances.ts'
import type { Due, PaymentProfile } from './payment-popup.ts'

interface Around extends Pick<PaymentProfile, 'autoAdvance' | 'advanceBoxes' | 'staysTyped' | 'fillsRest' | 'opensOnCredit' | 'sharing'> {
  boxes: MoneyBoxes<keyof Typed>
  /** Returns the document that is being paid. */
  due(): Due | undefined
  /** Called after each change of the amounts. */
  changed(): void
}

/** Keeps the boxes of the payment pop-up in step with each other while the user types. Call `begin` for each document. */
export function paymentAmounts({ boxes, due, changed, autoAdvance, advanceBoxes, staysTyped, fillsRest, opensOnCredit, sharing }: Around) {
  const { amount: amountIn } = boxes
  const total = () => due()?.total ?? 0
  const hasCredit = () => !isWalkIn(due()?.party ?? null)
  /** What is left to pay once the advance is used. */
  const needed = () => Math.max(roundMoney(total() - advances.now.applied), 0)
  /** What cash and bank leave open. */
  const open = () => Math.max(roundMoney(total() - amountIn('cash') - amountIn('bank')), 0)

  const advances = showAdvances({ boxes: advanceBoxes, automatic: autoAdvance, needed: open, changed: () => fillCredit() })

  function fillCredit() {
    if (hasCredit()) boxes.box('credit').value = Math.max(open() - advances.now.applied, 0).toFixed(2)
    changed()
  }
  function write(amounts: Partial<Typed>) {
    for (const way of boxes.names) boxes.box(way).value = amounts[way] ? amounts[way].toFixed(2) : '0'
  }

  /** Shows the credit box, but not for a walk-in customer, who has no account to leave anything on. */
  function showCredit() {
    the('#creditWay').hidden = !hasCredit()
    the('#sharing').hidden = hasCredit() || !sharing
    if (hasCredit()) return
    boxes.box('credit').value = '0'
  }

  /**
   * Fills the boxes as they are when the popup opens: all on credit, less the advance; a walk-in bill in cash. Accounts that are changed are entered anew, or
   * shown as they were. With `opensOnCredit` the whole total is on credit: the save takes off the advance.
   */
  function reset() {
    const old = due()?.old
    const before = staysTyped && old ? typedBefore(old) : undefined
    const { cash, bank, credit } = before ?? { cash: 0, bank: 0, credit: opensOnCredit ? total() : old?.acc_id ? 0 : needed() }
    write(hasCredit() ? { cash, bank, credit } : { cash: cash + credit, bank })
    if (staysTyped) boxes.box('credit').value = credit.toFixed(2) // also 0.00
    boxes.tick()
    showCredit()
  }

  /**
   * Puts the whole total into one box, or what the advance leaves of it where the key fills in the rest. An advance that the user has typed stays, and the save
   * asks about the money beyond. Does nothing for the credit of a walk-in customer, who has none.
   */
  function payAllBy(chosen: keyof Typed) {
    if (chosen === 'credit' && !hasCredit()) return
    isEntered = true
    const put = (way: keyof Typed) => void (boxes.box(way).value = way === chosen ? (fillsRest ? needed() : total()).toFixed(2) : '0')
    boxes.names.forEach(put)
    boxes.tick(chosen)
    advances.cover()
    put('credit') // the advance has changed it
    changed()
  }

  /** While the user hasn't typed the cash of a walk-in bill, it is what the bank didn't get. Where both share the amount, each gets what the other didn't. */
  let cashTyped = false
  /** The user, or somebody for him, has entered how the document is paid. */
  let isEntered = false
  for (const [way, other] of [['cash', 'bank'] as const, ['bank', 'cash'] as const])
    boxes.whenTyped(way, () => {
      isEntered = true
      cashTyped ||= way === 'cash'
      if (!hasCredit() && (sharing || !cashTyped)) boxes.box(other).value = Math.max(needed() - amountIn(way), 0).toFixed(2)
      advances.cover()
      if (boxes.isEmpty()) changed()
      else fillCredit()
    })
  boxes.whenTyped('credit', () => {
    isEntered = true
    changed()
  })

  return {
    advances,
    /** False for a walk-in customer, who can't buy on credit. */
    hasCredit,
    needed,
    open,
    reset,
    showCredit,
    payAllBy,
    /** False while the boxes have only what the pop-up has filled in by itself. */
    isEntered: () => isEntered,
    /** Begins with another document, of which an advance may have paid a part already. `split`: how it is paid, where that is known. */
    begin(used: Advances, split?: Typed) {
      cashTyped = false
      isEntered = split !== undefined
      advances.start(used)
      reset()
      if (!split) return
      for (const way of boxes.names) boxes.box(way).value = split[way].toFixed(2)
      if (!moneySplit(needed(), split)) fillCredit()
    },
    /** Fills several boxes at once, the others with 0, and ticks the ways that pay something. Credit that isn't given is what they and the advance leave. */
    fill(amounts: Partial<Typed>) {
      isEntered = true
      cashTyped ||= amounts.cash !== undefined
      write(amounts)
      advances.cover()
      if (amounts.credit === undefined) fillCredit()
      else if (hasCredit()) boxes.box('credit').value = amounts.credit.toFixed(2) // the advance has changed it
      boxes.tick(...boxes.names.filter(way => amountIn(way) > 0))
      changed()
    },
  }
}
