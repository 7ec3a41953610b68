// The foot of a ledger page, and the page as a file.

import { markupText } from '../../print/rules/list-model.ts'
import type { TableModel } from '../../print/rules/statement-model.ts'
import { type Day, isDay, months } from '../../toolkit/rules/calendar.ts'
import { type Column, cellText, isFigure } from '../../toolkit/rules/columns.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { exactMoney, money } from '../../toolkit/rules/inr.ts'
import { type Entry, isLine } from '../../toolkit/rules/list-lines.ts'
import type { Period } from '../operations.ts'
import { balanceSide, balanceText } from './entries.ts'

/** "1-Apr-26"; empty for a text that begins with no day. */
export const briefDay = (day: Day) => (isDay(day.slice(0, 10)) ? `${Number(day.slice(8, 10))}-${months[Number(day.slice(5, 7)) - 1]}-${day.slice(2, 4)}` : '')
/** Returns the period as "1-Apr-26 to 31-Mar-27". */
export const briefPeriod = ({ from, to }: Period) => `${briefDay(from)} to ${briefDay(to)}`

/** An amount, one that keeps its third decimal (`exact`), a balance that is shown with Dr or Cr, or an amount without commas (`plain`). */
export type Figure = { amount: number } | { exact: number } | { balance: number } | { plain: number }

export interface FootRow {
  text: string
  /** By the names of their columns. `ids` are ids for the cells, by which scripts find them. */
  figures: Record<string, Figure>
  ids?: Record<string, string>
  /** The figure that the user came for: it stands out. */
  grand?: true
  isWrong?: boolean
}

function figureText(figure: Figure) {
  if ('plain' in figure) return figure.plain.toFixed(2)
  if ('exact' in figure) return exactMoney(figure.exact)
  return 'amount' in figure ? money(figure.amount) : balanceText(figure.balance)
}
/** Returns a balance without its sign, followed by Dr or Cr. The letters hang outside the column, so that the figures are in line. */
export const balanceMarkup = (balance: number) => html`${money(Math.abs(balance))}<span class="dr-cr"> ${balanceSide(balance)}</span>`
const figureMarkup = (figure: Figure) =>
  'balance' in figure ? balanceMarkup(figure.balance) : html`<span class="${'plain' in figure && 'no-comma'}">${figureText(figure)}</span>`

/** Returns the rows of a list's foot as markup, with each figure below its column. `columnsBefore`: how many columns the list has before `columns`. */
export function footMarkup<Row>(rows: readonly FootRow[], columns: readonly Column<Row>[], columnsBefore = 0): Markup {
  return html`${rows.map(({ text, figures, ids, grand, isWrong }) => {
    const named = ids ?? {}
    const first = columns.findIndex(({ name }) => name in figures || name in named)
    return html`<tr class="${grand && 'grand'} ${isWrong && 'bad'}"><td class="label" colspan="${first + columnsBefore}">${text}</td>${columns
      .slice(first)
      .map(({ name }) => html`<td class="amount" id="${named[name]}">${figures[name] && figureMarkup(figures[name])}</td>`)}</tr>`
  })}`
}

/** Returns the name of a page's file: "Cash at Bank Account" → "Cash_at_Bank_Account" */
export const fileBaseOf = (title: string) => title.replace(/[^A-Za-z0-9]+/g, '_').replace(/^_|_$/g, '') || 'Ledger'

/**
 * Returns a ledger page as the model from which its Excel and PDF files are made. `isBalance` is true for a balance brought down, which looks different from
 * the entries.
 */
export function sheetModel<Row>(
  title: string,
  period: string,
  columns: readonly Column<Row>[],
  rows: readonly Entry<Row>[],
  foot: readonly FootRow[],
  isBalance: (row: Row) => boolean | undefined = () => false,
): TableModel {
  const widths: [RegExp, number][] = [
    [/particular|account|name|ledger/i, 40],
    [/date/i, 13],
  ]
  const cells = (texts: (string | undefined)[]) => texts.map(text => ({ text: text ?? '' }))
  return {
    type: 'table',
    title,
    period,
    fileBase: fileBaseOf(title),
    columns: columns.map(column => ({
      label: column.head,
      align: isFigure(column) ? 'right' : 'left',
      width: widths.find(([words]) => words.test(column.head))?.[1] ?? (isFigure(column) ? 16 : 14),
    })),
    rows: [
      ...rows.map(row =>
        isLine(row)
          ? { kind: 'balance' as const, cells: cells([markupText(row.text()), ...columns.slice(1).map(({ name }) => markupText(row.cells([])[name]))]) }
          : { kind: isBalance(row) ? ('balance' as const) : ('normal' as const), cells: cells(columns.map(column => cellText(column, row))) },
      ),
      ...foot.map(({ text, figures }) => {
        const first = columns.findIndex(({ name }) => name in figures)
        const figuresOf = columns.slice(first).map(({ name }) => figures[name] && figureText(figures[name]))
        return { kind: 'total' as const, cells: [{ text, span: first, align: 'right' as const }, ...cells(figuresOf)] }
      }),
    ],
  }
}
