// The columns that lists of ledgers share.
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { exactMoney, money } from '../../toolkit/rules/inr.ts'
import { balanceText } from '../rules/entries.ts'
import { type NamePart, splitName } from '../rules/names.ts'
import { balanceMarkup } from '../rules/sheets.ts'

/**
 * Returns the column with a ledger's name. A name can have several lines, such as "Capital" and then "Asha - 500.00". Further lines are shown below the first,
 * with their amounts. `write`: how amounts are written, if without commas.
 */
export function nameColumn<Row>(head: string, nameOf: (row: Row) => string, write = money): Column<Row> {
  const lineText = ({ text, amount }: NamePart) => (amount === undefined ? text : `${text} - ${write(amount)}`)
  return {
    name: 'name',
    head,
    rest: true,
    value: row => nameOf(row),
    words(row) {
      const { parts, ...first } = splitName(nameOf(row))
      return [first, ...parts].map(lineText).join('\n')
    },
    show(row) {
      const { parts, ...first } = splitName(nameOf(row))
      return html`<span class="name">${lineText(first)}</span>${parts.map(part => html`<span class="part"><span>${part.text}</span><span>${part.amount !== undefined && write(part.amount)}</span></span>`)}`
    },
  }
}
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
