// Reads the opening balances of customers and suppliers from boxes and workbooks, and finds what is wrong with them.
import { carriedText } from '../../masters/rules/party-opening.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { compareMoney, money, roundHalfUp, roundMoney } from '../../toolkit/rules/inr.ts'
import { readAmount } from '../../toolkit/rules/read-amount.ts'
import { comparableCell, recordsIn, type Sheet, type SheetCell, type SheetLine, singleSpaced } from '../../toolkit/rules/sheet-import.ts'
import type { OpeningImportRow, OpeningParty } from '../operations.ts'

export type PartyKind = 'debtors' | 'creditors'

export const partyKinds = {
  debtors: {
    title: 'Debtors Opening Balance',
    subtitle: 'Customers who owe you money, or who paid you in advance.',
    head: 'Customer Name',
    about: html`<b>Debit</b> = old amount the customer still has to pay you · <b>Credit</b> = advance the customer already paid you. Enter only one of them — the other side becomes 0. Leave both empty for parties with no opening balance.`,
    nameless: 'Enter customer name',
  },
  creditors: {
    title: 'Creditors Opening Balance',
    subtitle: 'Suppliers you owe money to, or whom you paid in advance.',
    head: 'Supplier Name',
    about: html`<b>Credit</b> = old amount you still have to pay the supplier · <b>Debit</b> = advance you already paid the supplier. Enter only one of them — the other side becomes 0. Leave both empty for parties with no opening balance.`,
    nameless: 'Enter supplier name',
  },
}

/** The opening that was entered for a party. */
export interface PartyItem {
  party: OpeningParty
  debit: number
  credit: number
}
export const hasOpening = ({ op_dr = 0, op_cr = 0 }: OpeningParty) => op_dr > 0 || op_cr > 0

/** Returns what a new amount does to the balance that a party has: it replaces an opening, and is added to what was carried over. */
function changeOf(party: OpeningParty) {
  if (hasOpening(party)) return 'Already has an opening — this amount will replace it'
  if (party.carried) return `Has ${carriedText(party.carried)} carried over from last year — this amount will be added to it`
}

/** Returns why the box for a party's opening debit or credit can't be changed. False when it can. */
export function whyLocked({ op_dr_used, op_cr_used }: OpeningParty, side: 'debit' | 'credit') {
  const [own, other] = side === 'debit' ? [op_dr_used, op_cr_used] : [op_cr_used, op_dr_used]
  const [word, against] = side === 'debit' ? ['Debit', 'Credit'] : ['Credit', 'Debit']
  if (own) return `Opening ${word} already used — cannot be changed`
  return other ? `Opening ${against} already used — cannot be changed to ${word}` : false
}

/** Reads an amount, and rounds half a paisa up: "5.555" is 5.56. Null when the text is no amount. */
function amountIn(value: unknown) {
  const amount = readAmount(value)
  return amount === null ? null : roundHalfUp(amount)
}

/** Returns the opening in a party's two boxes. Returns 'bad' when an amount is invalid, or when both are filled. Undefined: both are empty or 0. */
export function typedOpening(party: OpeningParty, texts: { debit: string; credit: string }): PartyItem | 'bad' | undefined {
  const [debit, credit] = [amountIn(texts.debit), amountIn(texts.credit)]
  if (debit === null || credit === null || debit < 0 || credit < 0 || (debit > 0 && credit > 0)) return 'bad'
  return debit > 0 || credit > 0 ? { party, debit, credit } : undefined
}

/** Returns the opening of a party in the form in which it is sent. */
export const partyToImport = ({ party, debit, credit }: PartyItem): OpeningImportRow => ({
  cus_id: party.id,
  debit,
  credit,
  amount: 0,
  ledger_type: 0,
  is_bank: 0,
})

/* ---- workbooks ---- */

const sheet: Sheet<'name' | 'debit' | 'credit'> = {
  name: 'Opening Balances',
  notes: [],
  fields: {
    name: { head: 'Name', width: 40, known: heading => /name|party|customer|supplier|ledger/.test(heading) },
    debit: { head: 'Debit', width: 16, known: heading => /^(debit|dr)\b/.test(heading) },
    credit: { head: 'Credit', width: 16, known: heading => /^(credit|cr)\b/.test(heading) },
  },
  isHead: found => found.has('name') && (found.has('debit') || found.has('credit')),
}
/** A sheet without headings is read as the template has it: from its fourth row on. */
const FIRST_ROW = 4
const asTemplate = (rows: readonly SheetCell[][]) =>
  rows.slice(FIRST_ROW - 1).map(([name = '', debit = '', credit = ''], place) => ({ row: place + FIRST_ROW, cells: { name, debit, credit } }))

export interface PartyLine extends SheetLine {
  name: string
  /** Null when the cell has no valid amount. */
  debit: number | null
  credit: number | null
  /** The opening to save, if there are no faults. */
  item?: PartyItem
}

const same = (one: number, other: number) => compareMoney(one, other) === 0

/** Returns the errors when these amounts would change an opening that is used already. */
function usedFaults({ op_dr = 0, op_cr = 0, op_dr_used, op_cr_used }: OpeningParty, debit: number, credit: number) {
  const faults = []
  if (op_dr_used && debit > 0 && !same(debit, op_dr)) faults.push('Opening Debit already used — cannot be changed')
  if (op_cr_used && credit > 0 && !same(credit, op_cr)) faults.push('Opening Credit already used — cannot be changed')
  if (op_cr_used && op_cr > 0 && debit > 0) faults.push('Opening Credit already used — cannot be changed to Debit')
  if (op_dr_used && op_dr > 0 && credit > 0) faults.push('Opening Debit already used — cannot be changed to Credit')
  return faults
}

function amountFault(amount: number | null, word: string) {
  if (amount === null) return [`Invalid ${word}`]
  return amount < 0 ? [`${word.charAt(0).toUpperCase()}${word.slice(1)} cannot be negative`] : []
}

/**
 * Reads the opening balances of parties in a workbook. `lines`: the rows with an amount, each with its faults. `withoutAmount`: how many rows have only a name.
 */
export function partyLines(kind: PartyKind, rows: readonly SheetCell[][], parties: readonly OpeningParty[]) {
  const byName = new Map<string, OpeningParty[]>()
  for (const party of parties) {
    const key = comparableCell(party.cus_name)
    const namesakes = byName.get(key)
    if (namesakes) namesakes.push(party)
    else if (key) byName.set(key, [party])
  }
  const earlier = new Map<string, number>()
  const lines: PartyLine[] = []
  let withoutAmount = 0
  for (const { row, cells } of recordsIn(sheet, rows) ?? asTemplate(rows)) {
    const name = singleSpaced(cells.name)
    const [debit, credit] = [amountIn(cells.debit), amountIn(cells.credit)]
    if (!name && !debit && !credit) continue
    if (name && debit === 0 && credit === 0) {
      withoutAmount++
      continue
    }
    const faults: string[] = []
    if (!name) faults.push(partyKinds[kind].nameless)
    faults.push(...amountFault(debit, 'debit'), ...amountFault(credit, 'credit'))
    if ((debit ?? 0) > 0 && (credit ?? 0) > 0) faults.push('Enter only Debit or Credit, not both')
    const key = name.toLowerCase()
    const found = byName.get(key) ?? []
    const party = found.length === 1 ? found[0] : undefined
    if (name) {
      if (found.length === 0) faults.push('Party not found in Customer Master')
      if (found.length > 1) faults.push('More than one party has this name — enter it in the list instead')
      const first = earlier.get(key)
      if (first) faults.push(`Repeated — same name on row ${first}`)
      else earlier.set(key, row)
    }
    if (faults.length === 0 && party) faults.push(...usedFaults(party, debit!, credit!))
    const isGood = faults.length === 0 && party !== undefined
    lines.push({
      row,
      name,
      debit,
      credit,
      faults,
      item: isGood ? { party, debit: debit!, credit: credit! } : undefined,
      warning: isGood ? changeOf(party) : undefined,
    })
  }
  return {
    lines,
    /** The number of rows with a name but no amount, which `lines` lacks. */
    withoutAmount,
  }
}

const sum = (items: readonly PartyItem[], side: 'debit' | 'credit') => roundMoney(items.reduce((total, item) => total + item[side], 0))
/** Returns the sum of the debits and that of the credits. */
export const totalsOf = (items: readonly PartyItem[]) => ({ debit: sum(items, 'debit'), credit: sum(items, 'credit') })

/** Returns badges about a workbook's rows, such as "12 ready to import" and "1 with errors". */
export function partySummary(lines: readonly PartyLine[], withoutAmount: number): Markup {
  const good = lines.flatMap(({ item }) => item ?? [])
  const replacing = good.filter(({ party }) => hasOpening(party)).length
  const { debit, credit } = totalsOf(good)
  const badges = [
    ['good', `${good.length} ready to import`],
    ['bad', good.length < lines.length && `${lines.length - good.length} with errors`],
    ['warn', replacing > 0 && `${replacing} already have opening`],
    ['off', withoutAmount > 0 && `${withoutAmount} without amount (ignored)`],
    ['info', good.length > 0 && `Dr ₹ ${money(debit)} · Cr ₹ ${money(credit)}`],
  ] as const
  return html`${badges.map(([look, text]) => text && html`<span class="badge-soft ${look}">${text}</span> `)}`
}
