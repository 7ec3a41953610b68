// Puts open documents together by party, for lists and for files.

import { classAndRoll } from '../../masters/rules/party.ts'
import { circle } from '../../toolkit/rules/columns.ts'
import { few } from '../../toolkit/rules/counted.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { grouped, money, roundMoney, spacedRupees, sumOf } from '../../toolkit/rules/inr.ts'
import { type Entry, Line } from '../../toolkit/rules/list-lines.ts'
import type { PendingBill, ReturnCredit } from '../../trade/operations.ts'

/** A document of any kind that isn't fully paid. */
export interface OpenEntry {
  id: number
  /** The id of the party that settles the document, or of the head that it was booked on. */
  ownerId: number
  /** Documents with the same key are one group in the list, under the name of the first. */
  key: string
  name: string
  /** A student's class and roll number, as others may have the same name. */
  place?: string
  title: string
  about: string | Markup
  due: number
  /** What is open today, when `due` is from an earlier day. */
  now?: number
  /** Why less is due than the document says: "300.00, less return credit 236.00 (INV-4)". */
  less?: string
  doc_date?: string
  doc_created_at?: string
  /** The party's name in files, when it isn't `name`. */
  party?: string
  /** The text that a search looks through, when it isn't title and name. */
  words?: string
}

const creditName = ({ returned = true }: Pick<ReturnCredit, 'returned'>) => (returned ? 'return credit' : 'credit')

function lessText({ final_credit, less_credit }: PendingBill) {
  if (!less_credit) return
  const { amount, nums } = less_credit
  return `${money(final_credit + amount)}, less ${creditName(less_credit)} ${money(amount)} (${nums})`
}

/** Returns a sales or purchase bill as a row of the list. The list shows rows with the same `key` as one group, usually those of one party. */
export const billEntry = (bill: PendingBill, key = bill.cus_name): OpenEntry => ({
  id: bill.acc_id,
  ownerId: bill.cus_id,
  key,
  name: bill.cus_name || '-',
  party: bill.cus_name,
  place: classAndRoll(bill),
  title: bill.inv_num || '-',
  about: ['Pending Collection', classAndRoll(bill)].filter(Boolean).join(' · '),
  due: bill.final_credit,
  now: bill.open_now,
  less: lessText(bill),
  doc_date: bill.doc_date,
  doc_created_at: bill.doc_created_at,
})

/** Returns the names under which this party or head has open documents: those of an expense's head can be of several parties. Empty when there are none. */
export const namesOf = (rows: readonly OpenEntry[], ownerId: number) => few([...new Set(rows.flatMap(row => (row.ownerId === ownerId ? row.name : [])))])

/** Returns what is open today, also when the list is of an earlier day. */
export const openNow = ({ due, now = due }: Pick<OpenEntry, 'due' | 'now'>) => now
/** Returns true when a document that was open on the day of the list is fully paid today. */
export const isPaidSince = (entry: Pick<OpenEntry, 'due' | 'now'>) => entry.due > 0 && openNow(entry) <= 0
/** Returns what was paid since the day of the list, as text. */
const paidSince = (entry: Pick<OpenEntry, 'due' | 'now'>) => {
  const paid = roundMoney(entry.due - openNow(entry))
  return paid > 0 && (openNow(entry) > 0 ? `${spacedRupees(paid)} paid since` : 'Paid since')
}

/** A party with its open documents. `net` is what they come to, less the `credit` that the party has with the company. */
export interface Card {
  key: string
  name: string
  rows: OpenEntry[]
  credit: number
  /** The numbers of the bills and journals that the credit is from, and its name: "return credit" or "credit". */
  returned: string
  called: string
  net: number
}

/**
 * Returns a card for each party, with its open documents, its credit, and what it owes after that (`net`). The order is that of `rows`. Parties that have only
 * a credit come last.
 */
export function partyCards(rows: readonly OpenEntry[], credits: readonly ReturnCredit[] = []) {
  const cards = new Map<string, Card>()
  const cardOf = (key: string, name: string) => cards.get(key) ?? cards.set(key, { key, name, rows: [], credit: 0, returned: '', called: '', net: 0 }).get(key)!
  for (const row of rows) {
    const card = cardOf(row.key, row.name)
    card.rows.push(row)
    card.net += row.due
  }
  for (const held of credits) {
    const { cus_name, credit, inv_nums } = held
    const card = cardOf(cus_name, cus_name)
    card.called = creditName(held)
    card.credit += credit
    card.net -= credit
    card.returned = [card.returned, inv_nums].filter(Boolean).join(', ')
  }
  for (const card of cards.values()) card.net = roundMoney(card.net)
  return [...cards.values()]
}

/** Returns what a party still owes after its credit: "Owes ₹ 300.00 after return credit of ₹ 236.00". Undefined when the party has no credit. */
export function holdsText({ credit, called, net }: Card) {
  if (credit <= 0) return
  const held = `${called} of ${spacedRupees(credit)}`
  return net > 0 ? `Owes ${spacedRupees(net)} after ${held}` : `Owes nothing after ${held}`
}

/** Returns what all parties together owe, after their credits. */
export const totalDue = (cards: readonly Card[]) => sumOf(cards.map(({ net }) => net))

const outstanding = html`<b>Total outstanding</b>`

/**
 * Returns the rows of the list. Each party has a heading, its documents, its credit, and its total, unless `noTotal`. In a search, the heading counts what is
 * found, and has the name of the first document found: those of an expense's head can be of several parties. `noun`: the word after the number of documents,
 * "Invoice(s)".
 */
export function listEntries(cards: readonly Card[], { noun, noTotal }: { noun: string; noTotal?: true }) {
  const entries: Entry<OpenEntry>[] = []
  for (const [place, { key, name, rows, credit, returned, called, net }] of cards.entries()) {
    const text = (found: readonly OpenEntry[]) => {
      const shown = (found.length < rows.length && found[0]?.name) || name
      return html`<span class="card-name"><span class="muted">${place + 1}</span>${circle(shown.trim() || '? ?')}<span>${shown}</span></span>`
    }
    const count = (found: readonly OpenEntry[]) => html`<span class="count">${grouped(found.length)}</span> <span class="muted">${noun}</span>`
    const due = (found: readonly OpenEntry[]) => spacedRupees(found.length < rows.length ? sumOf(found.map(({ due }) => due)) : net)
    entries.push(new Line<OpenEntry>('head', text, found => ({ title: count(found), due: due(found) }), 0, key))
    for (const row of rows) entries.push(row)
    if (credit > 0) {
      const bills = returned && ` (${returned})`
      const from = called === 'credit' ? 'Booked on account' : 'Sales return booked on credit after the invoice was paid'
      const why = `${from}${bills}. The customer holds this amount; the Debtors ledger already nets it.`
      const less = html`<span title="${why}" data-pgt-credit="${credit}">Less: ${called}<span class="muted">${bills}</span></span>`
      entries.push(new Line('sum', less, () => ({ due: `− ${spacedRupees(credit)}` }), 1))
    }
    if (!noTotal) entries.push(new Line('sum', outstanding, () => ({ due: html`<b>${spacedRupees(net)}</b>` }), 1))
  }
  return entries
}

/**
 * Returns the small text below a document: its date, when it was entered, why less is due, and what was paid since. Undefined when there is nothing to say.
 * `dateLabel`: the word before the date.
 */
export function dateLine(entry: Pick<OpenEntry, 'doc_date' | 'doc_created_at' | 'due' | 'now' | 'less'>, dateLabel = 'Date') {
  const { doc_date, doc_created_at, less } = entry
  const since = paidSince(entry)
  if (!doc_date && !doc_created_at && !less && !since) return
  return html`<span class="date-line">${doc_date && html`<span><i class="bi bi-calendar4"></i> ${dateLabel}: ${doc_date}</span>`}${
    doc_created_at && html`<span><i class="bi bi-clock"></i> Created: ${doc_created_at}</span>`
  }${less && html`<span>${less}</span>`}${since && html`<span>${since}</span>`}</span>`
}

/** Returns the open documents of one party or head (`ownerId`), oldest first. `dateLabel`: the word before a document's date. */
export const openBills = (rows: readonly OpenEntry[], ownerId: number, dateLabel: string) =>
  rows
    .filter(row => row.ownerId === ownerId && openNow(row) > 0)
    .sort((one, other) => Date.parse(one.doc_date ?? '') - Date.parse(other.doc_date ?? '') || 0)
    .map(row => ({ id: row.id, number: row.title, due: openNow(row), date: dateLine(row, dateLabel) || ('' as const) }))

/** Returns the rows of a file: the documents, then each party's credit as a negative amount. Empty when there are no documents. */
export const withCredits = (
  rows: readonly OpenEntry[],
  credits: readonly ReturnCredit[],
): Pick<OpenEntry, 'name' | 'title' | 'due' | 'doc_date' | 'party'>[] =>
  rows.length === 0
    ? []
    : [
        ...rows.map(row => ({ ...row, title: [row.title, row.less].filter(Boolean).join(' · ') })),
        ...credits.map(held => ({
          name: held.cus_name,
          title: `Less: ${creditName(held)}${held.inv_nums ? ` (${held.inv_nums})` : ''}`,
          due: -held.credit,
        })),
      ]
