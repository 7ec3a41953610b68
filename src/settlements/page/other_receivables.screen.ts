// Other Receivables: lists income that is no sale and hasn't been received yet, and takes the payments.
import { ask, must } from '../../toolkit/page/ask.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { roundToRupee } from '../../toolkit/rules/inr.ts'
import { receivedIn } from '../../trade/rules/money-split.ts'
import type { OpenIncome } from '../operations.ts'
import { pendingScreen } from './pending-list.ts'
import { openReceivables, receivables, receiving } from './receivables.ts'

const asked = (cus_id: number | null, fd = '', td = '') => ({ cus_id, fd: fd || '1970-01-01', td: td || today(new Date()) })
const entryOf = ({ oi_id, cus_id, cus_name, income_name, inc_descr, final_credit, open_now, doc_date, doc_created_at }: OpenIncome) => ({
  id: oi_id,
  ownerId: cus_id,
  key: cus_name,
  name: cus_name,
  title: income_name,
  about: inc_descr || 'Pending Collection',
  due: final_credit,
  now: open_now,
  doc_date,
  doc_created_at,
})

const screen = pendingScreen({
  ...receivables,
  words: { ...receiving, discount: '', entry: 'Entry', entries: 'entries', zero: '0', plainIfSaved: true },
  kinds: [
    {
      read: async ({ cus_id, fd, td }) => ({ rows: (await must('getOtherReceivablesList', asked(cus_id, fd, td))).map(entryOf) }),
      heads: ['Customer', 'Entries'],
      noun: 'Entry(ies)',
      dateLabel: 'Date',
      lost: 'Entry',
      empty: '',
      file: { title: 'Other Receivables Pending', fileBase: 'Other_Receivables_Pending', docLabel: 'Particulars', partyNoun: ['party', 'parties'] },

      discount: false,
      selected: 'entries',
      unsaved: 'Error',
      nothing: ['Nothing to settle', 'All entries already cleared', 'info'],
      refusesOne: (_due, paid) => (paid <= 0 ? ['Enter an amount'] : undefined),
      refusesMany: (amount, spread) =>
        roundToRupee(amount) === roundToRupee(spread)
          ? undefined
          : ['Amount Mismatch', 'Entered amount must equal the amount used across selected entries (no advance allowed).'],
      async payOne({ id, party, discount: _none, ...payment }) {
        const { in_cash, in_bank: _rest, group_id: _new, ...entered } = payment
        const { success, error } = id
          ? await ask('saveOtherReceivablePayment', { oi_id: id, cus_id: party, ...payment })
          : // Some servers list an amount without an entry of its own.
            await ask('saveOtherReceivableFullSettlement', { cus_id: party, mode: in_cash > 0 ? 'cash' : 'bank', amount: receivedIn(payment), ...entered })
        return { success, why: error || 'Failed to save payment' }
      },
      async payMany({ payments, amount: _typed, discounts: _none, in_cash, in_bank, ...settlement }) {
        const own = payments.map(({ acc_id, amount }) => ({ oi_id: acc_id, amount }))
        const { success, error } = await ask('saveOtherReceivableFullSettlement', {
          ...settlement,
          ...(in_cash && in_bank && { in_cash, in_bank }),
          payments: own,
        })
        return { success, why: error || 'Failed to settle' }
      },
      savedOne: (group_id, oi_id) => ask('getOtherReceivableGroupData', { group_id, oi_id }),
      groupPayment: group_id => ask('getOtherReceivableFullSettlementGroupData', { group_id }),
    },
  ],
})
await openReceivables(screen)
