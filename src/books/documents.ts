// The kinds of documents that carry money, and what each of them posts. Every ledger, balance and statement is a sum over these postings.
import { heads } from './heads.ts'

/**
 * A document has a header `h` and money rows `m`: one of its own (`entry_stat` 0), saying how it was settled at first,
 * and one for every later payment against its credit (`entry_stat` 1).
 */
export interface DocumentKind {
  header: string
  money: string
  /** The column by which money rows name their header. */
  link: string
  date: string
  party: string
  /** Which headers of the table are of this kind. */
  which?: string
  /** 1: money comes in, -1: it goes out. */
  flow: 1 | -1
  /** The head that the part left on credit raises and every later payment lowers. */
  credit?: number
  /** The head that takes what a later payment waives. */
  discount?: number
  /** What else the document moves: a head (or the header's column that names it) and the amount. */
  moves: [head: number | string, amount: string][]
  /** Who moves the yearly balances when it is saved: the screen, by requests of its own, or the server. Deletions are always the server's. */
  balances: 'screen' | 'server'
}

/** A document's tax goes to two heads within the state and to one between states. */
const taxes = (central: number, state: number, integrated: number, cgst = 'h.tot_cgst', sgst = 'h.tot_sgst'): DocumentKind['moves'] => [
  [central, `CASE WHEN h.tax_type = 1 THEN 0 ELSE ${cgst} END`],
  [state, `CASE WHEN h.tax_type = 1 THEN 0 ELSE ${sgst} END`],
  [integrated, `CASE WHEN h.tax_type = 1 THEN ${cgst} + ${sgst} ELSE 0 END`],
]

const bill = { link: 'acc_id', date: 'date', party: 'cus_id', balances: 'screen' } as const
const advance = { header: 'adv_pay', money: 'adv_det', link: 'adv_id', date: 'adv_date', party: 'cus_id', balances: 'screen' } as const

// Opening bills (`inv_id` 0) are old debts: nothing was sold or bought with them.
const table = {
  sale: {
    ...bill,
    header: 'acc_mas',
    money: 'acc_det',
    flow: 1,
    credit: heads.debtors,
    discount: heads.discountAllowed,
    moves: [
      [heads.sales, 'CASE WHEN h.inv_id > 0 AND h.sales_type = 0 THEN h.inv_amt - h.tot_cgst - h.tot_sgst ELSE 0 END'],
      ...taxes(heads.cgst, heads.sgst, heads.igst),
      [heads.advanceReceived, '-h.adv_inv_amt'],
    ],
  },
  purchase: {
    ...bill,
    header: 'pur_acc_mas',
    money: 'pur_acc_det',
    flow: -1,
    credit: heads.purchaseCreditors,
    discount: heads.discountReceived,
    moves: [
      [heads.purchases, 'CASE WHEN h.inv_id > 0 AND h.purchase_type = 0 THEN h.inv_amt - h.tot_cgst - h.tot_sgst ELSE 0 END'],
      ...taxes(heads.inputCgst, heads.inputSgst, heads.inputIgst),
      [heads.advancePaid, '-h.adv_inv_amt'],
    ],
  },
  expense: {
    header: 'exp_mas',
    money: 'exp_det',
    link: 'exp_id',
    date: 'exp_date',
    party: 'cus_id',
    flow: -1,
    credit: heads.expenseCreditors,
    moves: [
      ['per_sub_id', 'h.exp_amt'],
      ...taxes(heads.inputCgst, heads.inputSgst, heads.inputIgst, 'h.cgst', 'h.sgst'),
      [heads.advancePaid, '-h.adv_inv_amt'],
    ],
    balances: 'screen',
  },
  // What a payment brings beyond what was owed becomes an advance too; the server makes and books that one itself.
  advanceReceived: {
    ...advance,
    which: `h.per_sub_id = ${heads.advanceReceived}`,
    flow: 1,
    moves: [[heads.advanceReceived, 'h.adv_amt']],
  },
  advancePaid: {
    ...advance,
    which: `h.per_sub_id <> ${heads.advanceReceived}`,
    flow: -1,
    // An advance towards an expense head is a prepaid expense, which the statements read from the advance itself.
    moves: [['per_sub_id', 'CASE WHEN h.adv_stat = 0 THEN h.adv_amt ELSE 0 END']],
  },
} satisfies Record<string, DocumentKind>

export type Kind = keyof typeof table
export const documents: Record<Kind, DocumentKind> = table
export const kinds = Object.entries(documents) as [Kind, DocumentKind][]

/** What a document does to one ledger head, on the head's own side: a positive amount raises its balance. */
export interface Posting {
  kind: Kind
  /** The header's id. */
  doc: number
  /** The money row's id; 0 when the header itself posts. */
  entry: number
  day: string
  party: number
  head: number
  amount: number
}

const posted = (kind: Kind, { header, money, link, date, party, which = '1 = 1', flow, credit, discount, moves }: DocumentKind) => {
  const select = (entry: string, day: string, head: number | string, amount: string) =>
    `SELECT '${kind}' AS kind, h.id AS doc, ${entry} AS entry, ${day} AS day, h.${party} AS party, ${typeof head === 'number' ? head : `h.${head}`} AS head, ${amount} AS amount`
  const settled = (head: number, amount: string) =>
    `${select('m.id', `CASE m.entry_stat WHEN 0 THEN h.${date} ELSE DATE(m.entry_date) END`, head, amount)}
     FROM ${money} m JOIN ${header} h ON h.id = m.${link} WHERE h.del_flag = 0 AND m.del_flag = 0 AND ${which}`
  return [
    settled(heads.cash, `${flow} * m.in_cash`),
    settled(heads.bank, `${flow} * m.in_bank`),
    ...(credit ? [settled(credit, 'CASE m.entry_stat WHEN 0 THEN m.in_credit ELSE -m.in_credit END')] : []),
    ...(discount ? [settled(discount, 'm.discount')] : []),
    ...moves.map(([head, amount]) => `${select('0', `h.${date}`, head, amount)} FROM ${header} h WHERE h.del_flag = 0 AND ${which}`),
  ]
}

const union = (selects: string[]) => `(${selects.join('\nUNION ALL\n')})`

/** The postings of one kind of documents, or of all, as a table to select from: `SELECT … FROM ${postings} p WHERE p.day …`. */
export const postingsOf = Object.fromEntries(kinds.map(([kind, document]) => [kind, union(posted(kind, document))])) as Record<Kind, string>
export const postings = union(kinds.flatMap(([kind, document]) => posted(kind, document)))
