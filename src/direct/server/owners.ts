// The ledgers of capital and of what was paid in advance, in the words that such companies know.
import type { Database } from '../../books/database.ts'
import type { Request } from '../../server/answers.ts'
import type { PartyLine } from './parties.ts'

const idIn = ({ ref }: PartyLine) => Number(ref.split(':').at(-1)) || 0

/** Money by the way it came, and to whom and from what it went. */
export async function investmentLine(db: Database, row: PartyLine): Promise<PartyLine[]> {
  if (row.source === 'withdrawal_mas') {
    const [gone] = await db.find<Request>('withdrawal_mas', { id: idIn(row) })
    return [gone ? { ...row, particulars: `To ${gone.owner_name ?? ''}- ${gone.asset_type ?? ''}`, details: 'Cash Withdrawal' } : row]
  }
  const [came] = row.source === 'invest_mas' ? await db.find<Request>('invest_mas', { id: idIn(row) }) : []
  if (!came || came.in_cash + came.in_bank !== row.amount) return [row]
  const ways = [
    { ...row, particulars: 'By Cash in Hand', amount: came.in_cash },
    { ...row, particulars: 'By Cash at Bank', amount: came.in_bank },
  ]
  return ways.filter(({ amount }) => amount > 0)
}

/** An advance, or the expense that used it. */
export async function prepaidLine(db: Database, row: PartyLine): Promise<PartyLine[]> {
  const [expense] = row.exp_id ? await db.find<Request>('exp_mas', { id: Number(row.exp_id) }) : []
  const [advance] = await db.find<Request>('adv_pay', { id: Number(row.adv_id ?? expense?.adv_id) || 0 })
  if (!advance) return [row]
  const { adv_name, adv_no } = advance
  return [expense ? { ...row, particulars: `By ${adv_name ?? ''}`, details: '', ref: adv_no } : { ...row, particulars: 'To Prepaid', details: adv_name ?? '' }]
}
