// The ledgers of capital and of what was paid in advance, in the words that such companies know.
import type { Database } from '../../books/database.ts'
import { CAPITAL, invested } from '../../books/documents.ts'
import type { Request } from '../../server/answers.ts'
import { addDays, type Day } from '../../toolkit/rules/calendar.ts'
import { toPaise } from '../../toolkit/rules/inr.ts'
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

/** What each lender has still lent at the end of a day, as lines below the name of the loan's type. */
export async function lentBy(db: Database, to: Day) {
  const before = addDays(to, 1)
  const rows = await db.query<{ type: string; lender: string; amount: number }>(
    `SELECT t.invest_type_name AS type, MIN(TRIM(m.investor_name)) AS lender, SUM(${invested('m')} - COALESCE(w.repaid, 0)) AS amount
     FROM invest_mas m JOIN invest_type_mas t ON t.id = m.invest_type LEFT JOIN (
       SELECT invest_own_id, SUM(amt - interest) AS repaid FROM withdrawal_mas WHERE del_flag = 0 AND withdraw_date < ? GROUP BY invest_own_id
     ) w ON w.invest_own_id = m.id
     WHERE m.invest_type <> ${CAPITAL} AND m.del_flag = 0 AND m.invest_date < ? AND TRIM(m.investor_name) <> ''
     GROUP BY t.invest_type_name, LOWER(TRIM(m.investor_name)) ORDER BY MIN(m.id)`,
    before,
    before,
  )
  return (type: string) => rows.flatMap(row => (row.type === type && toPaise(row.amount) !== 0 ? `\n   ${row.lender} - ${toPaise(row.amount)}` : [])).join('')
}
