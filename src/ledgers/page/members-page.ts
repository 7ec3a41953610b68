// The ledger page with the accounts behind a row of a statement, such as the customers behind "Sundry Debtors".
import { sumOf } from '../../toolkit/rules/inr.ts'
import type { BankBalance, Period } from '../operations.ts'
import { isNamedInEntries, type LedgerRef, type Rollup } from '../rules/ledger-kinds.ts'
import { shortName } from '../rules/names.ts'
import type { FootRow } from '../rules/sheets.ts'
import { amountColumn, balanceColumn, nameColumn } from './ledger-columns.ts'
import { ledgerSheet } from './ledger-sheet.ts'
import { bankMembers, type Member, namedMembers, partyMembers, type Reader } from './read-members.ts'

/** Returns the foot of the list. `isWhole`: all accounts have been read, so they can be summed. */
function footOf(members: readonly Member[], isWhole: boolean): FootRow[] {
  if (!isWhole) return [{ text: `${members.length} accounts so far…`, figures: {} }]
  const sum = (name: 'opening' | 'debit' | 'credit' | 'closing') => sumOf(members.map(member => member[name]))
  const figures = {
    opening: { balance: sum('opening') },
    debit: { amount: sum('debit') },
    credit: { amount: sum('credit') },
    closing: { balance: sum('closing') },
  }
  return [{ text: 'Total', figures, grand: true }]
}

interface MembersPage {
  /** Returns the period of the page. */
  period: () => Promise<Period>
  /** Returns the period that decides which parties are listed, for a page with this period. */
  partiesIn: (period: Period) => Period | Promise<Period>
  /** Returns the company's bank accounts. */
  banks: () => readonly BankBalance[]
  /** Called when the user has chosen another period, before the page is read again. */
  periodChosen: (period: Period) => void
  /** Called with the account that the user has pressed. */
  open: (ledger: LedgerRef) => unknown
  back: () => void
}

/**
 * Returns the page with the accounts behind a ledger. Put `sheet.element` on the screen; it is hidden until you show it. `read` reads a ledger's accounts, and
 * fills the page with them.
 */
export function membersPage({ period: periodNow, partiesIn, banks, periodChosen, open, back }: MembersPage) {
  let shown: { ledger: LedgerRef; rollup: Rollup } | undefined
  const sheet = ledgerSheet<Member>({
    id: 'sectionBsGroupBreakdown',
    columns: [
      nameColumn('Account', ({ ledger }) => ledger.name),
      balanceColumn('opening', 'Opening'),
      amountColumn('debit', 'Debit'),
      amountColumn('credit', 'Credit'),
      balanceColumn('closing', 'Closing'),
    ],
    emptyText: 'No individual accounts',
    periodChanged(period) {
      periodChosen(period)
      void read(shown!.ledger, shown!.rollup)
    },
    openerOf:
      ({ ledger }) =>
      () =>
        open(ledger),
    enterLabel: 'Open',
    back,
  })

  async function read(ledger: LedgerRef, rollup: Rollup) {
    const own = { ledger, rollup }
    shown = own
    const period = await periodNow()
    const title = `${shortName(ledger.name) || 'Accounts'} — Individual Accounts`
    const reader: Reader = {
      isWaiting: () => shown === own,
      showSoFar: members => sheet.isActive() && sheet.show({ title, period, rows: members, foot: footOf(members, false) }, { anew: false }),
    }
    await sheet.load(title, period, async () => {
      const members = isNamedInEntries(rollup)
        ? await namedMembers(ledger, period)
        : rollup === 'bank'
          ? await bankMembers(banks(), period, reader)
          : await partyMembers(rollup, period, await partiesIn(period), reader)
      const rows = members ?? [] // parties who owe only other income are accounts, too: then the list stays empty, and doesn't say that there are none
      return { title, period, rows, none: members && '', foot: footOf(rows, true) }
    })
  }

  return { sheet, read }
}
