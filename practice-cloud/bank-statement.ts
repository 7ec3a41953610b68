// Writes the practice company's bank entries as a bank's statement, for no bank can be asked here.
import { utils, write } from '@e965/xlsx'
import type { Database } from '../src/books/database.ts'
import { documents, entriesOf, type Kind, kinds } from '../src/books/documents.ts'
import { slashedDay } from '../src/toolkit/rules/calendar.ts'
import { money, roundMoney } from '../src/toolkit/rules/inr.ts'

export type StatementFile = 'xlsx' | 'csv' | 'biff8' | 'html'
interface Wanted {
  from: string
  to: string
  newestFirst?: boolean
  /** The balance before the first entry. Below zero the account is overdrawn. */
  opening?: number
}

interface Line {
  day: string
  says: string
  ref: string
  /** Below zero for money that went out. */
  amount: number
}

/**
 * Returns a bank statement as rows, and its closing balance. It has interest and charges that the books lack, and not the last cheque, which isn't cleared yet.
 */
export async function bankStatement(db: Database, { from, to, newestFirst = false, opening = 50_000 }: Wanted) {
  const all = kinds.map(
    kind => `SELECT kind, row_id, day, at, name, bank, bank_ref_no FROM ${entriesOf[kind]} ${kind} WHERE bank > 0 AND day >= ? AND day <= ?`,
  )
  const rows = await db.query<{ kind: Kind; row_id: number; day: string; name: string | null; bank: number; bank_ref_no: string | null }>(
    `SELECT * FROM (${all.join(' UNION ALL ')}) e ORDER BY at, row_id`,
    ...all.flatMap(() => [from, to]),
  )
  const lines: Line[] = rows.map(({ kind, day, name, bank, bank_ref_no }) => ({
    day,
    says: `NEFT ${name ?? kind}`.toUpperCase(),
    ref: bank_ref_no ?? '',
    amount: documents[kind].flow * bank,
  }))
  const unpresented = lines.findLastIndex(({ amount }) => amount < 0)
  if (unpresented >= 0) lines.splice(unpresented, 1)
  lines.push({ day: to, says: 'INTEREST CREDITED', ref: '', amount: 410 }, { day: to, says: 'SMS CHARGES', ref: '', amount: -236 })

  let balance = opening
  const said = lines.map(({ day, says, ref, amount }) => {
    balance = roundMoney(balance + amount)
    const now = `${money(Math.abs(balance))} ${balance < 0 ? 'Dr' : 'Cr'}`
    return [slashedDay(day), says, ref, amount < 0 ? money(-amount) : '', amount > 0 ? money(amount) : '', now]
  })
  const sum = (sign: 1 | -1) => money(roundMoney(lines.reduce((total, { amount }) => total + Math.max(amount * sign, 0), 0)))
  return {
    closing: balance,
    rows: [
      ['State Bank of Bengaluru'],
      ['Shree Lakshmi Traders', '', 'Account No.', '000050120099887'],
      [`Statement from ${slashedDay(from)} to ${slashedDay(to)}`],
      [],
      ['Txn Date', 'Narration', 'Chq./Ref.No.', 'Withdrawal Amt.', 'Deposit Amt.', 'Closing Balance'],
      ...(newestFirst ? said.reverse() : said),
      ['', 'Total', '', sum(-1), sum(1), ''],
    ],
  }
}

export const statementFile = (rows: string[][], bookType: StatementFile): Buffer =>
  write({ SheetNames: ['Statement'], Sheets: { Statement: utils.aoa_to_sheet(rows) } }, { bookType, type: 'buffer' })
