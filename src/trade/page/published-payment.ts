// Lets other makers' add-ons read how the document in the payment pop-up was settled before, and what is entered now.
import { publishLive } from '../../toolkit/page/publish.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { extraFigures, type Typed } from '../rules/money-split.ts'
import type { Due } from './payment-popup.ts'

/** Puts the figures on the window. `paying` returns the document that is being paid, with its advance and the amounts in the boxes, or undefined. */
export function publishPayment(paying: () => (Due & { applied: number; typed: Typed }) | undefined) {
  const old = () => paying()?.old
  publishLive({
    oldInfo: () => old() ?? null,
    tot_incash: () => old()?.old_det?.in_cash ?? 0,
    tot_inbank: () => old()?.old_det?.in_bank ?? 0,
    tot_incredit: () => old()?.old_det?.in_credit ?? 0,
    oldAmount() {
      const { old_inv_amt = 0, tot_cgst = 0, tot_sgst = 0 } = old() ?? {}
      return paying()?.isOfAssets ? 0 : roundMoney(old_inv_amt - tot_cgst - tot_sgst)
    },
    originalCreditAmount: () => old()?.old_det?.in_credit ?? paying()?.total ?? 0,
    oldCGSTVal: () => old()?.tot_cgst ?? 0,
    oldSGSTVal: () => old()?.tot_sgst ?? 0,
    linkedAdvanceInfo: () => old()?.linkedAdvance ?? null,
    settlementGroupId: () => old()?.settlement_group_id ?? 0,
    settlementAmountInfo: () => old()?.settlementAmount ?? null,
    appliedAdvanceTotal: () => paying()?.applied ?? 0,
    extraAdvanceAmount() {
      const now = paying()
      return now ? extraFigures(now.total, now.typed, 0).extra : 0
    },
    oldBalanceAvailable: () => paying()?.debt ?? 0,
  })
}
