// The entries of a ledger for a period. Users can hide lines, and the totals follow.
import { shownDay } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { exactMoney, money, roundMoney } from '../../toolkit/rules/inr.ts'
import type { ScreenName } from '../../toolkit/rules/screens.ts'
import type { Period } from '../operations.ts'
import {
  type Account,
  dayOf,
  type KnownBalance,
  type Line,
  openingFrom,
  toThirdDecimal,
  typeText,
  voucherNumber,
  voucherType,
  withReturns,
  withTaxes,
} from '../rules/entries.ts'
import type { LedgerRef } from '../rules/ledger-kinds.ts'
import { shortName } from '../rules/names.ts'
import type { FootRow } from '../rules/sheets.ts'
import { typedRecord } from '../rules/sources.ts'
import { addLineHiding } from './hidden-lines.ts'
import { ledgerSheet } from './ledger-sheet.ts'
import { canOpenSource, openSource, recordKeyOf } from './open-source.ts'
import { readAccount, withKnownId } from './read-ledger.ts'

interface EntriesPage {
  screen: ScreenName
  /** The entries of a return over several bills are added up into one line. */
  addsUpReturns?: true
  /** Returns what the screen needs to open again as it is now. */
  state: () => object
  /** Called when the user has chosen another period, before the entries are read again. */
  periodChosen: (period: Period) => void
  back: () => void
}

const side = (name: 'debit' | 'credit', head: string): Column<Line> => ({
  name,
  head,
  kind: 'amount',
  sum: true,
  total: money,
  value: line => (line.side === name ? line.amount : ''),
  words: line => (line.side === name ? exactMoney(line.amount) : ''),
  show: line => (line.side === name ? exactMoney(line.amount) : ''),
})

const columns: Column<Line>[] = [
  // Page and file show the day as the server has written it; filters and sorting need the day itself.
  { name: 'date', head: 'Date', kind: 'date', value: dayOf, words: ({ date }) => date },
  {
    name: 'particulars',
    head: 'Particulars',
    rest: true,
    words: ({ particulars }) => particulars,
    show({ particulars }) {
      const [, toBy, name] = /^(To|By)\s+(.*)$/s.exec(particulars) ?? []
      return name === undefined ? particulars : html`<span class="to-by">${toBy}</span> <span class="name">${name}</span>`
    },
  },
  {
    name: 'type',
    head: 'Vch Type',
    value: typeText,
    show: line => (voucherType(line) && line.details ? html`<span title="${line.details}">${typeText(line)}</span>` : typeText(line)),
    wide: true,
  },
  { name: 'number', head: 'Vch No.', value: voucherNumber },
  side('debit', 'Debit'),
  side('credit', 'Credit'),
]

const balanceLine = (balance: number, date: string): Line => ({
  side: balance > 0 ? 'debit' : 'credit',
  date,
  particulars: `${balance > 0 ? 'To' : 'By'} Balance B/D`,
  amount: Math.abs(balance),
  isBalance: true,
})

/** Returns the foot of the page. The totals leave out the hidden lines, and the balance brought down, which is no entry of the period. */
function footRows({ opening = 0, debit: allDebit, credit: allCredit }: Account, hidden: readonly Line[]): FootRow[] {
  const gone = (name: Line['side']) => hidden.reduce((sum, line) => sum + (line.side === name && !line.isBalance ? line.amount : 0), 0)
  const [debit, credit] = [toThirdDecimal(allDebit - gone('debit')), toThirdDecimal(allCredit - gone('credit'))]
  const closing = roundMoney(opening + debit - credit)
  const row = (text: string, name: string, balance: number): FootRow => ({
    text,
    figures: { [balance < 0 ? 'credit' : 'debit']: { balance } },
    ids: { debit: `bsVoucher${name}BalanceDebit`, credit: `bsVoucher${name}BalanceCredit` },
  })
  return [
    row('Opening Balance', 'Opening', opening),
    {
      text: 'Total',
      figures: { debit: { exact: debit }, credit: { exact: credit } },
      ids: { debit: 'bsVoucherCurrentDebit', credit: 'bsVoucherCurrentCredit' },
    },
    { ...row('Closing Balance', 'Closing', closing), grand: true },
  ]
}

/**
 * Returns the page with a ledger's entries. Put `sheet.element` on the screen; it is hidden until you show it. `open` reads a ledger's entries of a period, and
 * fills the page with them.
 */
export function entriesPage({ screen, addsUpReturns, state, periodChosen, back }: EntriesPage) {
  /** What the user has chosen last. Its entries come later; those of an earlier choice may come later still. */
  let shown: { ledger: LedgerRef; period: Period; known?: KnownBalance; account?: Account; lines: readonly Line[] } | undefined

  const sheet = ledgerSheet<Line>({
    id: 'sectionBsVoucherRegister',
    bodyId: 'bsVoucherRegisterBody',
    columns,
    emptyText: 'No transactions',
    periodChanged(period) {
      periodChosen(period)
      void open({ ...shown!.ledger, unusedOn: undefined }, period)
    },
    openerOf: line => (canOpenSource(line) ? () => openSource(line, screen, () => left(line)) : undefined),
    recordKey: recordKeyOf,
    attributes(line) {
      const { type, pass } = typedRecord(line) ?? {}
      return html`${type && html`data-deep-type="${type}" data-deep-pass="${pass}"`}`
    },
    isBalance: line => line.isBalance,
    enterLabel: 'Open entry',
    back,
  })
  for (const box of sheet.element.querySelectorAll<HTMLElement>('[type=date]')) box.dataset.steps = '' // ↑ and ↓ change the period, and leave the lines alone
  /** Returns what the page needs to come back to a line. `row`: the line's place among all lines, for those that are hidden now will show again. */
  const left = (line: Line): object => {
    const { ledger, period, known, lines } = shown!
    const { day: openingDay, balance: openingBalance } = known ?? { balance: 0 }
    return {
      ...state(),
      rowData: { ...withKnownId(ledger), held: undefined },
      fromStr: period.from,
      toStr: period.to,
      openingBalance,
      openingDay,
      row: lines.indexOf(line),
    }
  }
  const forgetHidden = addLineHiding(sheet, hidden => {
    const { account, lines } = shown!
    const gone = new Set(hidden)
    // With all lines hidden the list stays empty, and doesn't say that there are no transactions.
    sheet.change({ rows: lines.filter(line => !gone.has(line)), none: gone.size > 0 ? '' : undefined, foot: footRows(account!, hidden) })
  })

  /** `known`: the ledger's balance at the start of a day, where the server may send none. */
  async function open(ledger: LedgerRef, period: Period, known?: KnownBalance) {
    const own: NonNullable<typeof shown> = { ledger, period, known, lines: [] }
    shown = own
    forgetHidden()
    const title = `${shortName(ledger.name) || 'Ledger'} Account`
    await sheet.load(title, period, async () => {
      const read = await readAccount(ledger, period)
      const opening = openingFrom(read, known)
      own.account = { ...read, opening }
      const taxed = withTaxes(read.lines)
      const entries = addsUpReturns ? withReturns(taxed) : taxed
      own.lines = opening ? [balanceLine(opening, read.brought || shownDay(period.from)), ...entries] : entries
      return { title, period, rows: own.lines, foot: footRows(own.account, []) }
    })
  }

  return { sheet, open }
}
