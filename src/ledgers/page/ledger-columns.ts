// The columns that lists of ledgers share.
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { exactMoney } from '../../toolkit/rules/inr.ts'
import { balanceText } from '../rules/entries.ts'
import { linesOf } from '../rules/names.ts'
import { balanceMarkup } from '../rules/sheets.ts'

/** Returns the column with a ledger's name, as it was sent. A name can have several lines, such as "Capital" and then "Asha - 500.00". */
export const nameColumn = <Row>(head: string, nameOf: (row: Row) => string): Column<Row> => ({
  name: 'name',
  head,
  rest: true,
  value: nameOf,
  words: row => linesOf(nameOf(row)).join('\n'),
  show(row) {
    const [first, ...others] = linesOf(nameOf(row))
    return html`<span class="name">${first}</span>${others.map(line => html`<span class="part"><span>${line}</span></span>`)}`
  },
})
/** Returns a column of amounts. An amount of 0 is blank, also in files. */
export function amountColumn<Row>(name: keyof Row & string, head: string): Column<Row> {
  const text = (row: Row) => (Number(row[name]) ? exactMoney(Number(row[name])) : '')
  return { name, head, kind: 'amount', words: text, show: text }
}
/** Returns a column of balances, each with Dr or Cr. */
export const balanceColumn = <Row>(name: keyof Row & string, head: string): Column<Row> => ({
  name,
  head,
  kind: 'amount',
  words: row => balanceText(Number(row[name])),
  show: row => balanceMarkup(Number(row[name])),
})
