// The ledger page with the months or quarters of a ledger.
import { the } from '../../toolkit/page/dom.ts'
import { nearest } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { Line as ListLine } from '../../toolkit/rules/list-lines.ts'
import type { Period } from '../operations.ts'
import { type Bucket, bucketsOf, closingOf, type KnownBalance } from '../rules/entries.ts'
import type { LedgerRef } from '../rules/ledger-kinds.ts'
import { shortName } from '../rules/names.ts'
import { balanceMarkup } from '../rules/sheets.ts'
import { amountColumn, balanceColumn } from './ledger-columns.ts'
import { ledgerSheet } from './ledger-sheet.ts'
import { readAccount } from './read-ledger.ts'

interface MonthsPage {
  /** Returns the period of the page. */
  period: () => Promise<Period>
  /** Called when the user has chosen another period, before the page is read again. */
  periodChosen: (period: Period) => void
  /** Opens the entries of a month or quarter. `known`: the balance at its beginning, where the server may send none. */
  openEntries: (ledger: LedgerRef, period: Period, known?: KnownBalance) => unknown
  back: () => void
}

/**
 * Returns the page with a ledger's months or quarters. Put `sheet.element` on the screen; it is hidden until you show it. `read` reads a ledger, and fills the
 * page.
 */
export function monthsPage({ period: periodNow, periodChosen, openEntries, back }: MonthsPage) {
  let ledger: LedgerRef
  /** The period of the months on show, and whether the ledger begins each year at 0. The first month can begin before the period. */
  let shown: { period: Period; isNominal: boolean }
  let quarterly = false
  const sheet = ledgerSheet<Bucket>({
    id: 'sectionBsLedgerMonthly',
    columns: [
      { name: 'label', head: 'Period', rest: true },
      amountColumn('debit', 'Debit'),
      amountColumn('credit', 'Credit'),
      balanceColumn('after', 'Balance'),
    ],
    emptyText: 'No data',
    tools: html`<button type="button" class="btn btn-quiet" id="bsMonthlyToggle" data-own-f5></button>`,
    periodChanged(period) {
      periodChosen(period)
      void read(ledger)
    },
    openerOf:
      ({ from, to, before }) =>
      () => {
        const { period, isNominal } = shown
        const known = { day: nearest(period.from, from, to), balance: before }
        return openEntries({ ...ledger, unusedOn: period.to }, { from, to }, isNominal ? undefined : known)
      },
    enterLabel: 'Open entries',
    back,
  })
  const toggle = the('#bsMonthlyToggle', sheet.element)
  function turn() {
    quarterly = !quarterly
    return read(ledger)
  }
  toggle.addEventListener('click', turn)
  sheet.keys([{ key: 'F5', label: 'Months / Quarters', act: turn }])

  async function read(wanted: LedgerRef) {
    ledger = wanted
    const period = await periodNow()
    toggle.innerHTML = html`${quarterly ? 'Monthly View' : 'Quarterly View'} <span class="key">F5</span>`.text
    const title = `${shortName(ledger.name) || 'Ledger'} Account`
    const own = { period, isNominal: false }
    shown = own
    await sheet.load(title, period, async () => {
      const account = await readAccount(wanted, period)
      own.isNominal = account.nominal || wanted.kind === 'other'
      const figures = { debit: { amount: account.debit }, credit: { amount: account.credit }, after: { balance: closingOf(account) } }
      return {
        title,
        period,
        rows: [
          new ListLine<Bucket>('sum', 'Opening Balance', () => ({ after: balanceMarkup(account.opening ?? 0) })),
          ...bucketsOf(account, period, quarterly),
        ],
        foot: [{ text: 'Grand Total', figures, grand: true }],
      }
    })
  }

  return { sheet, read }
}
