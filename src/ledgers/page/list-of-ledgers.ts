// Reads the list of ledgers. Servers send names alone, and two customers may have the same one.
import { phoneOf } from '../../masters/rules/party.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { groupsOf } from '../../toolkit/rules/groups.ts'
import type { StatementRow } from '../operations.ts'

const isParty = ({ is_customer, is_student }: StatementRow) => is_customer === 1 || is_student === 1

/** Returns all ledgers of a period. Parties with the same name are told apart: students by class and roll number, others by phone. */
export async function readLedgers(asked: Parameters<typeof must<'getLedgerBalance'>>[1]): Promise<readonly StatementRow[]> {
  const rows = (await must('getLedgerBalance', asked)).map(row => (row.balance === undefined ? row : { ...row, per_amt: row.balance }))
  const byName = groupsOf(rows.filter(isParty), ({ p_name }) => p_name)
  const alike = new Set([...byName.values()].filter(({ length }) => length > 1).flat())
  if (alike.size === 0) return rows
  const parties = new Map((await ask('getCustomers')).map(party => [party.id, party]))
  return rows.map(row => {
    if (!alike.has(row)) return row
    const party = parties.get(row.id ?? 0)
    const own = [party?.class_name, party?.roll_no].filter(Boolean).join(' ') || phoneOf(party ?? {}) || row.id
    return { ...row, p_name: `${row.p_name} (${own})` }
  })
}
