// Turns collected money into a receipt. The collection is first taken for posting, so that nobody else posts it, and then divided among the customer's open
// bills.

import { paySeveralPopup } from '../../settlements/page/pay-several.ts'
import { inYear } from '../../toolkit/page/another-day.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { onDemand } from '../../toolkit/page/lifetime.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { dashedDay } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { Claim, CollectionRow } from '../operations.ts'
import { remarksOf, wrongShares } from '../rules/posting.ts'
import { cash, payModes } from '../rules/runs.ts'
import { notDone } from './not-done.ts'

interface Around {
  /** Reads the list and its counts again. */
  changed: () => Promise<unknown>
  /** Asks the user, and marks a collection as posted without a receipt. Returns true when that was done. */
  markPosted: (row: Pick<CollectionRow, 'id'>) => Promise<boolean>
  /** The id of the user. */
  me: number
}

/**
 * Returns `open`, which opens the pop-up that books a salesman's collection as a receipt. While the pop-up is open, colleagues can't post the same collection.
 * If nothing was booked, the collection is free again afterwards.
 */
export function posting({ changed, markPosted, me }: Around) {
  let claim: Claim
  /** How far the posting has got. When the pop-up closes, the collection is released, unless a receipt may have been booked. */
  let state: 'taken' | 'refused' | 'tried' | 'done'

  const popup = onDemand(() =>
    paySeveralPopup(
      {
        word: 'receipt',
        entry: 'Invoice',
        entries: 'invoices',
        takes: 'Adjust',
        amount: 'Amount collected',
        mode: 'Received In',
        discount: '',
        bankAnew: true,
        typed: { used: 'Adjusted against bills', extra: "Extra → customer's advance", none: 'This customer has no pending bills.' },
        fixed: {
          title: 'Post Collection to Accounts',
          date: 'Receipt Date',
          bank: 'Bank',
          save: 'Post Receipt',
          note: 'Oldest bills are filled first — you can change the split.',
          other: {
            label: 'Already entered — mark posted',
            title: 'Use only if you have already entered this receipt yourself in Amount Pending / Advance',
            async act() {
              if (!(await markPosted(claim))) return
              state = 'done'
              popup().close() // then `open` reads the list again
            },
          },
        },
      },
      () => {},
    ),
  )

  /** True when the collection is still taken by this user. If a colleague has taken it, it stays his. Not every server says who has taken it. */
  async function isMine({ id, coll_date }: Claim) {
    const taken = await must('beatCollectionList', { from: coll_date, to: coll_date, salesman_id: 0, post_stat: 2 }).catch(() => [])
    return taken.some(row => row.id === id && (row.posting_usr ?? me) === me)
  }

  async function openFor({ cus_name }: CollectionRow) {
    const { id, cus_id, amount, pay_mode, ref_no, salesman_name, coll_date } = claim
    const bills = await ui.busy('Loading pending bills...', () => must('getDebtorsList', { cus_id }))
    const due = bills.map(({ acc_id, inv_num, final_credit, doc_date }) => ({
      id: acc_id,
      number: inv_num,
      due: roundMoney(final_credit),
      date: html`${doc_date}`,
    }))
    const says = [payModes[pay_mode], ref_no && `Ref ${ref_no}`, `collected by ${salesman_name} on ${dashedDay(coll_date)}`]
    const origin = { id, day: coll_date, cus_id, due: Object.fromEntries(due.map(bill => [bill.id, bill.due])) }
    await popup().open(
      {
        says: says.filter(Boolean).join(' · '),
        discount: false,
        advance: { beyond: 'adjusted bills', no: 'Cancel' },
        lacks: { date: 'Enter the receipt date', bank: 'Select the bank' },
        selected: 'invoices',
        unsaved: 'Receipt not saved',
        done: ['Posted to Amount Pending', '', 1800],
        refusesShares: wrongShares,
        async payMany(settlement) {
          const bank_ref_no = settlement.mode === 'bank' ? (settlement.bank_ref_no ?? '') : undefined
          const receipt = { ...settlement, bank_ref_no, remarks: remarksOf(claim), origins: { collection: { ...origin, org_bank_id: settlement.org_bank_id } } }
          const answer = await ui.busy('Posting receipt...', () => ask('saveFullSettlement', receipt))
          if (answer.success) {
            state = 'done'
            const more = "But this collection could not be marked posted. Press 'Mark posted' on its row (do NOT post it again)."
            return { success: true, ...(answer.left && { says: ['Receipt saved', more] }) }
          }
          if (state !== 'tried') state = answer.unsure ? 'tried' : 'refused'
          return {
            success: false,
            why: answer.message || 'Something went wrong — nothing was posted.',
            ...(answer.unsure && { title: 'Nobody knows yet whether it is posted' }),
          }
        },
      },
      { name: cus_name, party: cus_id },
      due,
      { total_amount: amount, entry_date: inYear(coll_date), mode: pay_mode === cash ? 'cash' : 'bank', bank_ref_no: ref_no },
    )
  }

  return {
    async open(row: CollectionRow) {
      const taken = await ui.busy('Preparing...', () => ask('beatCollectionClaim', { id: row.id }))
      if (!taken.success) {
        await notDone(taken.message)
        return changed()
      }
      claim = taken.claim
      state = 'taken'
      await openFor(row).catch(error => notDone((error as Error).message))
      if (state === 'taken' || (state === 'refused' && (await isMine(claim)))) await ask('beatCollectionRelease', { id: claim.id })
      await changed()
    },
  }
}
