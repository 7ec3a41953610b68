// The kinds of documents that carry money, and what each of them posts, on both sides. Every ledger, balance, statement and the day book is a sum or a list
// over these postings: a new kind has its row here, and is in all of them then. Its names are in its row of `records.ts`.
import { type BookedName, recordKinds, type records } from '../toolkit/rules/records.ts'
import { dayPart } from './database.ts'
import { heads } from './heads.ts'

/** Ledgers that are no heads. Their ids are those of their own masters. */
export const otherLedgers = {
  /** Of `income_mas`. */
  income: { debit: false },
  /** Of `invest_type_mas`: what the owners brought in, and loans. */
  investment: { debit: false },
  /** Of `block_mas`: fixed assets at what they stand for in the books. */
  block: { debit: true },
  /** What sold assets of a block brought beyond their value in the books, or less. */
  gain: { debit: false },
  /** Of `deposit_type_mas`. */
  deposit: { debit: true },
  /** Of `owner_fund_mas`: capital that is set aside. */
  fund: { debit: false },
  /** Paid in advance towards an expense; the id is `prepaidId`. */
  prepaid: { debit: true },
  /** What of the wages is neither a named deduction nor paid out, where a workbook had such a part. */
  withheld: { debit: false },
  /** What a party's sales and purchases have cleared of each other. Its balance is always 0. */
  setOff: { debit: true },
} as const
export type OtherLedger = keyof typeof otherLedgers
/** The investment type of the owners' capital, against which openings are posted. */
export const CAPITAL = 1
/** The income type under which deposits bear their interest. */
export const INTEREST = 3

/**
 * Returns SQL for the id of the `prepaid` ledger that an advance belongs to: the party's id, or without a party an id below 0, one for each name. `row`: the
 * name of `adv_pay` in the query.
 */
export const prepaidId = (row: string) => `CASE WHEN ${row}.cus_id > 0 THEN ${row}.cus_id ELSE -COALESCE(
  (SELECT MIN(n.id) FROM adv_pay n WHERE n.adv_stat = 1 AND COALESCE(n.cus_id, 0) = 0 AND n.adv_name = ${row}.adv_name), 0) END`

/** What a document moves beside cash, bank and credit. Amounts and ids are SQL over its header `h`. */
interface Move {
  /** A head's id, or SQL for it. */
  head?: number | string
  /** SQL for the party, where that isn't the header's. */
  party?: string
  /** SQL for the employee, where that isn't the header's. */
  employee?: string
  ledger?: readonly [OtherLedger, id: number | string]
  /** Raises the balance of its ledger. */
  amount: string
  /** A condition in SQL: only these documents move the ledger. */
  when?: string
  /** Joined to the header, when it doesn't tell enough. */
  and?: string
  /** The bank account, where money moves. */
  bank?: string
}

export interface DocumentKind {
  header: string
  date: string
  /** Other programs on the same books also write the time into the date. */
  isTimed?: true
  /** The column with the party; not every kind has one. */
  party?: string
  /** The column with the employee. */
  employee?: string
  /** Which headers of the table are of this kind. */
  which?: string
  /** Which of them are openings, brought along from before: no money moved. */
  opening?: string
  /** Its header has the bank's reference, and says whether the bank's statement has the entry. */
  isBanked?: true
  /** Which of them have postings of their own. A journal posts for the bills that it opens; of these only later payments count. */
  posts?: string
  moves: Move[]
  /** Who moves the yearly balances when it is saved: the screen, by requests of its own, or the server. Deletions are always the server's. */
  balances: 'screen' | 'server'
  /**
   * SQL for the number in lists, the id by which its screen opens the document, and the user who made it. Without them these are the reference ("Contra:12"),
   * `id` and `created_usr`.
   */
  number?: string
  opens?: string
  maker?: string
  narration?: string
  total: string
  /** 1: money comes in, -1: it goes out, 0: it only changes its place. */
  flow: 1 | -1 | 0
}

/**
 * Most documents have money rows `m` beside their header: one of their own (`entry_stat` 0), saying how they were settled at first,
 * and one for every later payment against their credit (`entry_stat` 1).
 */
export interface PaidKind extends DocumentKind {
  money: string
  /** The column by which money rows name their header. */
  link: string
  /** The head, or SQL for it, that the part left on credit raises and every later payment lowers. */
  credit?: number | string
  /** SQL for what is owed, where that is more than `in_credit`. */
  owed?: string
  /** The head that takes what a later payment waives. */
  discount?: number
  /** What is owed can be set off against the party's other side; by which sign that moves `setOff`. */
  setOff?: 1 | -1
  /** What a later payment is for, as the ledgers of the money name it. */
  paysFor?: string
}

/** A document's tax goes to two heads within the state and to one between states. */
const taxes = (central: number, state: number, integrated: number, cgst = 'h.tot_cgst', sgst = 'h.tot_sgst'): Move[] => [
  { head: central, amount: cgst, when: 'h.tax_type <> 1' },
  { head: state, amount: sgst, when: 'h.tax_type <> 1' },
  { head: integrated, amount: `${cgst} + ${sgst}`, when: 'h.tax_type = 1' },
]

/**
 * Where sales, purchases and fee bills keep their bills: the tables of headers and lines, the column that says whether the lines are assets, what references
 * begin with, and the head of the advances that pay them.
 */
export const trades = {
  sale: { bill: 'bill_mas', lines: 'bill_det', type: 'sales_type', reference: 'RESP', advance: heads.advanceReceived },
  purchase: { bill: 'pur_order_mas', lines: 'pur_order_det', type: 'purchase_type', reference: 'Pur', advance: heads.advancePaid },
  /** What a school bills its students. */
  feeBill: { bill: 'edu_bill_mas', lines: 'edu_bill_det', type: 'sales_type', reference: 'FEE', advance: heads.advanceReceived },
} as const
export type Trade = keyof typeof trades
/** Returns the remarks of a receipt for older bills that was saved together with the bill `number`. */
export const paidWith = (number: string) => `Paid with invoice ${number}`

const net = 'h.inv_amt - h.tot_cgst - h.tot_sgst'
/** Opening bills are old debts: nothing was sold or bought with them, so they stand against the capital. */
const isOpening = 'h.inv_id = 0'
const capital = ['investment', CAPITAL] as const
/** Returns SQL for the whole amount of an investment or its opening, whatever was withdrawn since. `row`: the name of `invest_mas` in the query. */
export const invested = (row: string) => `(${row}.in_cash + ${row}.in_bank + ${row}.opening_amt)`

/**
 * Returns SQL for the assets on a bill, line by line. What the bill's total has beyond them, such as the round-off, is gained or lost with the first. `worth`:
 * the column with what a line comes to.
 */
function assets({ lines, type }: (typeof trades)[Trade], worth: 'tot_price' | 'cost' = 'tot_price') {
  const live = (line: string) => `FROM ${lines} ${line} WHERE ${line}.bill_mas_id = h.inv_id AND ${line}.del_flag = 0`
  return {
    rows: { when: `h.${type} = 1`, and: `JOIN ${lines} l ON l.bill_mas_id = h.inv_id AND l.del_flag = 0 JOIN block_sub i ON i.id = l.prod_id` },
    beyond: `CASE WHEN l.id = (SELECT MIN(f.id) ${live('f')}) THEN ${net} - (SELECT SUM(s.${worth}) ${live('s')}) ELSE 0 END`,
  }
}
const sold = assets(trades.sale)
const bought = assets(trades.purchase, 'cost')
const soldBySchool = assets(trades.feeBill)
const bookValue = 'l.qty * l.book_value'
/** Returns SQL for a gain without what binary fractions leave behind: an asset sold for its value in the books has gained nothing. */
const gained = (amount: string) => `ROUND(${amount}, 4)`

/** SQL for the sign of what is spent on a head `p`. It is always a debit, also on a head whose balance grows on the other side: a loan that is paid back. */
export const spentSign = 'CASE p.status WHEN 0 THEN -1 ELSE 1 END'
const spentOn = (head: string, amount: string, and = ''): Move => ({
  head,
  amount: `${spentSign} * (${amount})`,
  and: `${and} LEFT JOIN per_mas p ON p.id = ${head}`,
})

const dueLines = 'JOIN payable_line l ON l.pay_id = h.id AND l.del_flag = 0 JOIN nature_mas n ON n.id = l.nature_id'
/** Returns what the lines of a GST due take from the heads of their section, or add to them. */
const gstLines = (sign: '-' | '', when: string, ...taxed: [igst: number, cgst: number, sgst: number]): Move[] =>
  (['igst', 'cgst', 'sgst'] as const).map((tax, place) => ({
    head: taxed[place],
    amount: `${sign}l.${tax}`,
    when: `${when} AND l.cost_head = 0`,
    and: dueLines,
  }))

const account = {
  posts: 'h.inv_id >= 0',
  opening: isOpening,
  link: 'acc_id',
  date: 'date',
  isTimed: true,
  party: 'cus_id',
  balances: 'screen',
  opens: 'h.inv_id',
  total: 'h.inv_amt',
} as const
const advance = {
  header: 'adv_pay',
  money: 'adv_det',
  link: 'adv_id',
  date: 'adv_date',
  isTimed: true,
  balances: 'screen',
  number: 'h.adv_no',
  narration: 'h.description',
  total: 'h.adv_amt',
  opening: 'h.opening = 1',
} as const

const table = {
  sale: {
    ...account,
    header: 'acc_mas',
    money: 'acc_det',
    number: '(SELECT b.inv_num FROM bill_mas b WHERE b.id = h.inv_id)',
    maker: '(SELECT b.created_usr FROM bill_mas b WHERE b.id = h.inv_id)',
    flow: 1,
    credit: heads.debtors,
    discount: heads.discountAllowed,
    setOff: 1,
    moves: [
      { head: heads.sales, amount: net, when: 'h.inv_id > 0 AND h.sales_type = 0' },
      ...taxes(heads.cgst, heads.sgst, heads.igst),
      { head: heads.advanceReceived, amount: '-h.adv_inv_amt' },
      { ledger: capital, amount: 'h.inv_amt', when: isOpening },
      { ledger: ['block', 'i.block_id'], amount: `-(${bookValue})`, ...sold.rows },
      { ledger: ['gain', 'i.block_id'], amount: gained(`l.tot_price - ${bookValue} + ${sold.beyond}`), ...sold.rows },
    ],
  },
  feeBill: {
    ...account,
    header: 'edu_acc_mas',
    money: 'edu_acc_det',
    number: '(SELECT b.inv_num FROM edu_bill_mas b WHERE b.id = h.inv_id)',
    maker: '(SELECT b.created_usr FROM edu_bill_mas b WHERE b.id = h.inv_id)',
    flow: 1,
    credit: heads.debtors,
    moves: [
      { head: heads.feeCollection, amount: net, when: 'h.sales_type = 0' },
      ...taxes(heads.cgst, heads.sgst, heads.igst),
      { head: heads.advanceReceived, amount: '-h.adv_inv_amt' },
      { ledger: ['block', 'i.block_id'], amount: `-(${bookValue})`, ...soldBySchool.rows },
      { ledger: ['gain', 'i.block_id'], amount: gained(`l.tot_price - ${bookValue} + ${soldBySchool.beyond}`), ...soldBySchool.rows },
    ],
  },
  purchase: {
    ...account,
    header: 'pur_acc_mas',
    money: 'pur_acc_det',
    number: '(SELECT b.inv_num FROM pur_order_mas b WHERE b.id = h.inv_id)',
    maker: '(SELECT b.created_usr FROM pur_order_mas b WHERE b.id = h.inv_id)',
    flow: -1,
    credit: heads.purchaseCreditors,
    discount: heads.discountReceived,
    setOff: -1,
    moves: [
      { head: heads.purchases, amount: net, when: 'h.inv_id > 0 AND h.purchase_type = 0' },
      ...taxes(heads.inputCgst, heads.inputSgst, heads.inputIgst),
      { head: heads.advancePaid, amount: '-h.adv_inv_amt' },
      { ledger: capital, amount: '-h.inv_amt', when: isOpening },
      { ledger: ['block', 'i.block_id'], amount: 'l.cost', ...bought.rows },
      { ledger: ['gain', 'i.block_id'], amount: gained(`-(${bought.beyond})`), ...bought.rows },
    ],
  },
  expense: {
    header: 'exp_mas',
    money: 'exp_det',
    link: 'exp_id',
    date: 'exp_date',
    isTimed: true,
    party: 'cus_id',
    posts: '1 = 1', // all of them; of what is paid later not what a journal settles, which that posts itself
    which: 'h.inv_id = 0', // others only note the discount of a bill, which has taken it off already
    balances: 'screen',
    narration: 'h.exp_descr',
    total: 'h.exp_amt + h.cgst + h.sgst',
    flow: -1,
    credit: heads.expenseCreditors,
    owed: 'm.in_credit + m.in_provision',
    paysFor: "(SELECT CONCAT('Outstanding expense (', p.p_name, ')') FROM per_mas p WHERE p.id = h.per_sub_id)",
    moves: [
      spentOn('h.per_sub_id', 'h.exp_amt'),
      ...taxes(heads.inputCgst, heads.inputSgst, heads.inputIgst, 'h.cgst', 'h.sgst'),
      // It uses up what was paid in advance, to its supplier or towards its head.
      { head: heads.advancePaid, amount: '-h.adv_inv_amt', when: 'COALESCE(a.adv_stat, 0) = 0', and: 'LEFT JOIN adv_pay a ON a.id = h.adv_id' },
      { ledger: ['prepaid', prepaidId('a')], amount: '-h.adv_inv_amt', when: 'a.adv_stat = 1', and: 'JOIN adv_pay a ON a.id = h.adv_id' },
    ],
  },
  // What a payment brings beyond what was owed becomes an advance too; the server makes and books that one itself.
  advanceReceived: {
    ...advance,
    party: 'cus_id',
    which: `h.per_sub_id = ${heads.advanceReceived} AND h.adv_stat = 0 AND h.jv_id = 0`,
    flow: 1,
    moves: [
      { head: heads.advanceReceived, amount: 'h.adv_amt' },
      { ledger: capital, amount: '-h.adv_amt', when: 'h.opening = 1' },
    ],
  },
  advancePaid: {
    ...advance,
    party: 'cus_id',
    which: `h.per_sub_id = ${heads.advancePaid} AND h.adv_stat = 0 AND h.jv_id = 0`,
    flow: -1,
    moves: [
      { head: heads.advancePaid, amount: 'h.adv_amt' },
      { ledger: capital, amount: 'h.adv_amt', when: 'h.opening = 1' },
    ],
  },
  // Of these two `cus_id` names no party, but an employee or the head that the money is for.
  employeeAdvance: {
    ...advance,
    employee: 'cus_id',
    which: `h.per_sub_id = ${heads.employeeAdvance} AND h.adv_stat = 0 AND h.jv_id = 0`,
    flow: -1,
    moves: [
      { head: heads.employeeAdvance, amount: 'h.adv_amt' },
      { ledger: capital, amount: 'h.adv_amt', when: 'h.opening = 1' },
    ],
  },
  prepaid: {
    ...advance,
    which: 'h.adv_stat = 1',
    flow: -1,
    moves: [{ ledger: ['prepaid', prepaidId('h')], amount: 'h.adv_amt' }],
  },
  otherIncome: {
    header: 'other_income',
    money: 'other_income_det',
    link: 'other_id',
    date: 'other_date',
    isTimed: true,
    party: 'cus_id',
    balances: 'screen',
    narration: 'h.inc_descr',
    total: 'h.other_amt + h.cgst + h.sgst',
    flow: 1,
    credit: heads.otherReceivables,
    moves: [...taxes(heads.cgst, heads.sgst, heads.igst, 'h.cgst', 'h.sgst'), { ledger: ['income', 'h.inc_id'], amount: 'h.other_amt' }],
  },
  /** The refund of goods that came back: the sale mirrored. */
  salesReturn: {
    header: 'sales_return_acc',
    isBanked: true,
    date: 'date',
    party: 'cus_id',
    balances: 'server',
    number: '(SELECT r.sales_return_inv_num FROM sales_return_mas r WHERE r.id = h.sales_rt_id)',
    opens: 'h.sales_rt_id',
    total: 'h.in_cash + h.in_bank + h.in_credit',
    flow: -1,
    moves: [
      { head: heads.cash, amount: '-h.in_cash' },
      { head: heads.bank, amount: '-h.in_bank', bank: 'h.org_bank_id' },
      { head: heads.debtors, amount: '-h.in_credit' },
      { head: heads.sales, amount: 'h.tot_cgst + h.tot_sgst - h.in_cash - h.in_bank - h.in_credit' },
      ...taxes(heads.cgst, heads.sgst, heads.igst, '-h.tot_cgst', '-h.tot_sgst'),
    ],
  },
  /** What a supplier gives back for returned goods: the purchase mirrored. */
  purchaseReturn: {
    header: 'purchase_return_acc',
    isBanked: true,
    date: 'date',
    party: 'cus_id',
    balances: 'server',
    number: '(SELECT r.purchase_return_inv_num FROM purchase_return_mas r WHERE r.id = h.sales_rt_id)',
    opens: 'h.sales_rt_id',
    total: 'h.in_cash + h.in_bank + h.in_credit',
    flow: 1,
    moves: [
      { head: heads.cash, amount: 'h.in_cash' },
      { head: heads.bank, amount: 'h.in_bank', bank: 'h.org_bank_id' },
      { head: heads.purchaseCreditors, amount: '-h.in_credit' },
      { head: heads.purchases, amount: 'h.tot_cgst + h.tot_sgst - h.in_cash - h.in_bank - h.in_credit' },
      ...taxes(heads.inputCgst, heads.inputSgst, heads.inputIgst, '-h.tot_cgst', '-h.tot_sgst'),
    ],
  },
  /** The wages of an employee on a day, owed until they are paid. A journal posts for those that it opens. */
  payroll: {
    header: 'payroll',
    money: 'payroll_pay',
    link: 'payroll_id',
    date: 'pay_date',
    employee: 'emp_id',
    posts: 'h.jv_id = 0',
    opening: 'h.opening = 1',
    balances: 'screen',
    narration: "CASE h.opening WHEN 1 THEN 'Opening salary' ELSE 'Salary' END",
    total: 'CASE h.gross_salary WHEN 0 THEN ABS(h.net_wages) ELSE h.gross_salary END',
    flow: -1,
    credit: heads.netSalary,
    moves: [
      { head: heads.grossSalary, amount: 'h.gross_salary' },
      { head: heads.pf, amount: 'h.pf' },
      { head: heads.esi, amount: 'h.esi' },
      { head: heads.professionalTax, amount: 'h.other_pf' },
      { head: heads.labourWelfare, amount: 'h.lwf' },
      { head: heads.employeeAdvance, amount: '-h.rfd' },
      { ledger: ['withheld', 0], amount: 'ROUND(h.gross_salary - h.pf - h.esi - h.rfd - h.lwf - h.other_pf - h.net_wages, 2)', when: 'h.opening = 0' },
      { ledger: capital, amount: '-h.net_wages', when: 'h.opening = 1' },
    ],
  },
  // What is owed to the state. Of the provident fund and the like, wages have kept back a part already, and a due adds the rest. GST is on the heads of sales
  // and purchases: a due takes off them what its lines name, but for tax that nobody was charged, which is the company's own cost. Tax on reverse charge is
  // paid in place of a supplier, and becomes credit by that. Where credit pays all of it, nothing is to be paid, and the lines are taken off all the same
  // (`clears`, which older rows lack). A due below 0 is kept, and posts nothing.
  statutory: {
    header: 'payable_mas',
    money: 'payable_det',
    link: 'pay_id',
    date: 'pay_date',
    which: '(h.amount > 0 OR h.clears = 1)',
    posts: '1 = 1', // as for expenses
    balances: 'server',
    narration: 'h.name',
    total: 'h.amount',
    flow: -1,
    credit: 'h.per_sub_id',
    moves: [
      { head: 'h.per_sub_id', amount: 'h.extra - h.amount', when: `h.per_sub_id <> ${heads.gstDue}` },
      { head: heads.grossSalary, amount: 'h.extra', when: `h.per_sub_id <> ${heads.gstDue}` },
      ...gstLines('-', 'n.stat = 1 AND l.is_credit = 0', heads.igst, heads.cgst, heads.sgst),
      ...gstLines('', 'l.is_credit = 1', heads.inputIgst, heads.inputCgst, heads.inputSgst),
      ...gstLines('-', 'n.stat <> 1', heads.inputIgst, heads.inputCgst, heads.inputSgst),
      { ...spentOn('l.cost_head', 'l.igst + l.cgst + l.sgst', dueLines), when: 'l.cost_head > 0' },
    ],
  },
  // Cash to the bank (0), from the bank (1), or from one account to another (2).
  contra: {
    header: 'contra_mas',
    date: 'contra_date',
    isTimed: true,
    balances: 'server',
    narration: 'h.contra_desc',
    total: 'h.contra_amt',
    flow: 0,
    moves: [
      { head: heads.cash, amount: 'CASE h.contra_stat WHEN 0 THEN -h.contra_amt ELSE h.contra_amt END', when: 'h.contra_stat <> 2' },
      { head: heads.bank, amount: 'h.contra_amt', when: 'h.contra_stat <> 1', bank: 'h.to_bank' },
      { head: heads.bank, amount: '-h.contra_amt', when: 'h.contra_stat <> 0', bank: 'h.from_bank' },
    ],
  },
  // Line by line. What its lines open and settle of bills and advances posts nothing more.
  journal: {
    header: 'jv_mas',
    date: 'jv_date',
    balances: 'server',
    number: 'h.vch_no',
    narration: 'h.narration',
    total: 'h.tot_dr',
    flow: 0,
    moves: [
      {
        head: 'l.head',
        party: 'l.party',
        employee: `CASE WHEN l.head IN (${heads.employeeAdvance}, ${heads.netSalary}) THEN COALESCE(l.ref_party_id, 0) ELSE 0 END`,
        bank: 'l.bank',
        amount: 'CASE WHEN l.dr_cr = m.status THEN l.amount ELSE -l.amount END',
        and: 'JOIN jv_det l ON l.jv_id = h.id AND l.del_flag = 0 JOIN per_mas m ON m.id = l.head',
      },
    ],
  },
  investment: {
    header: 'invest_mas',
    isBanked: true,
    date: 'invest_date',
    isTimed: true,
    // The capital stands there already, against what was opened: an owner's opening only says whose it is.
    which: `NOT (h.opening_amt > 0 AND h.invest_type = ${CAPITAL})`,
    opening: 'h.opening_amt > 0',
    balances: 'server',
    narration: 'h.investor_name',
    total: invested('h'),
    flow: 1,
    moves: [
      { head: heads.cash, amount: 'h.in_cash' },
      { head: heads.bank, amount: 'h.in_bank', bank: 'h.org_bank_id' },
      { ledger: ['investment', 'h.invest_type'], amount: invested('h') },
      { ledger: capital, amount: '-h.opening_amt' },
    ],
  },
  // An owner may take assets instead of money; `in_bank` of a loan is what pays it back, and its interest leaves the bank with that.
  withdrawal: {
    header: 'withdrawal_mas',
    isBanked: true,
    date: 'withdraw_date',
    isTimed: true,
    balances: 'screen',
    narration: 'h.owner_name',
    total: 'h.amt',
    flow: -1,
    moves: [
      { head: heads.cash, amount: '-h.in_cash' },
      { head: heads.bank, amount: '-(h.in_bank + h.interest)', bank: 'h.org_bank_id' },
      { head: heads.loanInterest, amount: 'h.interest' },
      { ledger: ['block', 'h.block_id'], amount: '-h.amt', when: 'h.block_id > 0' },
      { ledger: ['investment', 'h.invest_withdrawal_id'], amount: 'h.interest - h.amt' },
    ],
  },
  deposit: {
    header: 'deposit_mas',
    isBanked: true,
    date: 'deposit_date',
    balances: 'server',
    narration: 'h.depositor_name',
    total: 'h.in_cash + h.in_bank',
    flow: -1,
    moves: [
      { head: heads.cash, amount: '-h.in_cash' },
      { head: heads.bank, amount: '-h.in_bank', bank: 'h.org_bank_id' },
      { ledger: ['deposit', 'h.deposit_type'], amount: 'h.in_cash + h.in_bank' },
    ],
  },
  depositWithdrawal: {
    header: 'deposit_withdrawal_mas',
    isBanked: true,
    date: 'withdraw_date',
    balances: 'server',
    narration: `(SELECT CASE WHEN COALESCE(h.withdraw_descr, '') = '' THEN d.depositor_name ELSE CONCAT(d.depositor_name, ' - ', h.withdraw_descr) END
      FROM deposit_mas d WHERE d.id = h.deposit_id)`,
    total: 'h.amt',
    flow: 1,
    moves: [
      { head: heads.cash, amount: 'h.in_cash' },
      { head: heads.bank, amount: 'h.in_bank', bank: 'h.org_bank_id' },
      { ledger: ['deposit', 'd.deposit_type'], amount: 'h.interest - h.amt', and: 'JOIN deposit_mas d ON d.id = h.deposit_id' },
      { ledger: ['income', INTEREST], amount: 'h.interest' },
    ],
  },
  /** What a ledger held when the company began to keep its books here. */
  opening: {
    opening: '1 = 1',
    header: 'opening_mas',
    date: 'op_date',
    balances: 'server',
    narration: "'Opening balance'",
    total: 'ABS(h.amt)',
    flow: 0,
    moves: [
      { head: 'h.ledger_id', amount: 'h.amt', when: "h.ledger = 'head'" },
      { head: heads.bank, amount: 'h.amt', bank: 'h.ledger_id', when: "h.ledger = 'bank'" },
      { ledger: ['block', 'h.ledger_id'], amount: 'h.amt', when: "h.ledger = 'block'" },
      { ledger: ['fund', 'h.ledger_id'], amount: 'h.amt', when: "h.ledger = 'fund'" },
      {
        ledger: capital,
        amount: "CASE WHEN h.ledger IN ('bank', 'block') OR m.status = 1 THEN h.amt ELSE -h.amt END",
        and: "LEFT JOIN per_mas m ON h.ledger = 'head' AND m.id = h.ledger_id",
      },
    ],
  },
} satisfies { [K in BookedName]?: (DocumentKind | PaidKind) & ((typeof records)[K] extends { ref: string } ? object : { number: string }) }

export type Kind = keyof typeof table
/** The kinds with money rows. */
export type Paid = { [K in Kind]: (typeof table)[K] extends { money: string } ? K : never }[Kind]
/** The kinds whose balances the host moves, when it saves them. `any-entry.test.ts` enters one of each. */
export type MovedByHost = { [K in Kind]: (typeof table)[K] extends { balances: 'screen' } ? K : never }[Kind]
export const documents: Record<Paid, PaidKind> & Record<Exclude<Kind, Paid>, DocumentKind> = table
export const kinds = Object.keys(table) as Kind[]
const hasMoney = (document: DocumentKind | PaidKind): document is PaidKind => 'money' in document

/** What a document does to one ledger, on the ledger's own side: a positive amount raises its balance. */
export interface Posting {
  kind: Kind
  /** The header's id. */
  doc: number
  /** The money row's id of a later payment; 0 for the document itself. */
  entry: number
  day: string
  party: number
  employee: number
  /** The head; null when the ledger is none. */
  head: number | null
  ledger: OtherLedger | null
  ledger_id: number | null
  /** The company's bank account, on postings to Cash at Bank. */
  bank: number
  amount: number
}

/** Returns SQL for the day of a document. */
export const dayOf = ({ date, isTimed }: DocumentKind) => (isTimed ? dayPart(`h.${date}`) : `h.${date}`)

function postedBy(kind: Kind) {
  const { header, party: owner, employee: earner, which = '1 = 1' } = documents[kind]
  const [whose, whoseWork] = [owner, earner].map(column => (column ? `h.${column}` : '0'))
  return (
    { head, party = whose, employee = whoseWork, ledger, amount, bank = '0', and = '', when = '1 = 1' }: Move,
    entry = '0',
    day = dayOf(documents[kind]),
  ) =>
    `SELECT '${kind}' AS kind, h.id AS doc, ${entry} AS entry, ${day} AS day, ${party} AS party, ${employee} AS employee,
       ${head ?? 'NULL'} AS head, ${ledger ? `'${ledger[0]}'` : 'NULL'} AS ledger, ${ledger ? ledger[1] : 'NULL'} AS ledger_id,
       ${bank} AS bank, ${amount} AS amount
     FROM ${header} h ${and} WHERE h.del_flag = 0 AND ${which} AND ${when}`
}

/** Returns what the documents of a kind put on other ledgers than cash, bank and credit. */
const ownMoves = (kind: Kind) => {
  const { posts, moves } = documents[kind]
  return posts ? moves.map(move => ({ ...move, when: move.when ? `${posts} AND ${move.when}` : posts })) : moves
}
/** Returns SQL for the money rows `m` that post: not those of a journal, nor the first ones of the bills that a journal has opened. */
const countedRows = ({ posts }: DocumentKind) => `m.del_flag = 0${posts ? ` AND m.jv_id = 0 AND (${posts} OR m.entry_stat = 1)` : ''}`

function posted(kind: Kind) {
  const document = documents[kind]
  const select = postedBy(kind)
  const own = ownMoves(kind).map(move => select(move))
  if (!hasMoney(document)) return own
  const { money, link, flow, credit, owed = 'm.in_credit', discount, setOff } = document
  const settled = (place: number | string | Pick<Move, 'ledger'>, amount: string, bank?: string) =>
    select(
      { ...(typeof place === 'object' ? place : { head: place }), amount, bank, and: `JOIN ${money} m ON m.${link} = h.id`, when: countedRows(document) },
      'CASE m.entry_stat WHEN 0 THEN 0 ELSE m.id END',
      `CASE m.entry_stat WHEN 0 THEN ${dayOf(document)} ELSE DATE(m.entry_date) END`,
    )
  return [
    settled(heads.cash, `${flow} * m.in_cash`),
    settled(heads.bank, `${flow} * m.in_bank`, 'm.org_bank_id'),
    ...(credit ? [settled(credit, `CASE m.entry_stat WHEN 0 THEN ${owed} ELSE -(${owed}) END`)] : []),
    ...(discount ? [settled(discount, 'm.discount')] : []),
    ...(setOff ? [settled({ ledger: ['setOff', 0] }, `${setOff} * m.setoff`)] : []),
    ...own,
  ]
}

/** A document itself, or a later payment of it, as lists show it. */
export interface Entry {
  kind: Kind
  doc: number
  entry: number
  day: string
  /** With the time of day, where it is known. */
  at: string
  party: number
  name: string | null
  number: string | null
  opens: number
  narration: string
  /** 1: it was brought along from before. */
  is_opening: number
  maker: number | null
  total: number
  /** What of it is cash, came or went through a bank, and stays open; null where there is no such part. */
  cash: number | null
  bank: number | null
  credit: number | null
  group_id: number
  pays_for: string | null
  /** The row with the money, its bank reference, and 1 once the bank's statement has it. */
  row_id: number
  bank_ref_no: string | null
  match_stat: number
}

function listed(kind: Kind) {
  const document = documents[kind]
  const {
    header,
    date,
    party,
    employee,
    which = '1 = 1',
    opening = '1 = 0',
    number = `CONCAT('${recordKinds[kind].ref}:', h.id)`,
    opens = 'h.id',
    maker = 'h.created_usr',
    narration = "''",
    total,
    flow,
    moves,
    isBanked,
  } = document
  const name = employee ? `(SELECT e.emp_name FROM emp_mas e WHERE e.id = h.${employee})` : 'NULL'
  const whose = party ? `h.${party} AS party, (SELECT c.cus_name FROM cus_mas c WHERE c.id = h.${party}) AS name` : `0 AS party, ${name} AS name`
  const facts = `'${kind}' AS kind, h.id AS doc, ${whose}, ${number} AS number, ${opens} AS opens`
  const isOpening = `CASE WHEN ${opening} THEN 1 ELSE 0 END`
  if (!hasMoney(document)) {
    const moved = (...own: unknown[]) => {
      const amounts = moves.flatMap(({ head, amount }) => (own.includes(head) ? [amount] : []))
      return flow && amounts.length > 0 ? `ABS(${amounts.join(' + ')})` : 'NULL'
    }
    return `SELECT ${facts}, ${narration} AS narration, ${isOpening} AS is_opening, 0 AS entry, ${dayOf(document)} AS day, h.${date} AS at, ${maker} AS maker, ${total} AS total,
        ${moved(heads.cash)} AS cash, ${moved(heads.bank)} AS bank, ${moved(heads.debtors, heads.purchaseCreditors)} AS credit, 0 AS group_id, NULL AS pays_for,
        h.id AS row_id, ${isBanked ? 'h.bank_ref_no' : 'NULL'} AS bank_ref_no, ${isBanked ? 'COALESCE(h.match_stat, 0)' : '0'} AS match_stat
      FROM ${header} h WHERE h.del_flag = 0 AND ${which}`
  }
  const { money, link, credit, owed = 'm.in_credit', discount, setOff, paysFor = 'NULL' } = document
  const first = (own: string, later: string) => `CASE m.entry_stat WHEN 0 THEN ${own} ELSE ${later} END`
  const cleared = setOff ? "CASE WHEN m.setoff > 0 THEN 'Set-off' END, " : ''
  /** A payment has remarks of its own. */
  const told = `CONCAT_WS(' · ', NULLIF(${narration}, ''), ${cleared}(SELECT NULLIF(g.remarks, '') FROM money_group g WHERE g.id = m.group_id))`
  return `SELECT ${facts}, ${first(narration, told)} AS narration, ${first(isOpening, '0')} AS is_opening, ${first('0', 'm.id')} AS entry, ${first(dayOf(document), 'DATE(m.entry_date)')} AS day, m.entry_date AS at, ${first(maker, 'm.created_usr')} AS maker,
      ${first(total, `m.in_cash + m.in_bank${discount ? ' + m.discount' : ''}${setOff ? ' + m.setoff' : ''}`)} AS total,
      m.in_cash AS cash, m.in_bank AS bank, ${credit ? first(owed, 'NULL') : 'NULL'} AS credit, m.group_id AS group_id, ${first('NULL', paysFor)} AS pays_for,
      m.id AS row_id, m.bank_ref_no AS bank_ref_no, COALESCE(m.match_stat, 0) AS match_stat
    FROM ${header} h JOIN ${money} m ON m.${link} = h.id WHERE h.del_flag = 0 AND ${countedRows(document)} AND ${which}`
}

const union = (selects: string[]) => `(${selects.join('\nUNION ALL\n')})`

/** The postings of one kind of documents, or of all, as a table to select from: `SELECT … FROM ${postings} p WHERE p.day …`. */
export const postingsOf = Object.fromEntries(kinds.map(kind => [kind, union(posted(kind))])) as Record<Kind, string>
export const postings = union(kinds.flatMap(posted))
/** Postings of returned goods. They lower sales and purchases everywhere but in the sums that are kept for a year: old books have those in full. */
export const cameBack = {
  postings: `(SELECT * FROM ${postingsOf.salesReturn} s WHERE head = ${heads.sales} UNION ALL SELECT * FROM ${postingsOf.purchaseReturn} p WHERE head = ${heads.purchases})`,
  /** Which postings `p` are among them. */
  which: `(p.kind = 'salesReturn' AND p.head = ${heads.sales} OR p.kind = 'purchaseReturn' AND p.head = ${heads.purchases})`,
}
/** The postings to ledgers that are no heads. They are few, and no yearly sum of them is kept. */
export const besideHeads = union(kinds.flatMap(kind => ownMoves(kind).flatMap(move => (move.ledger ? postedBy(kind)(move) : []))))

const debitLedgers = Object.entries(otherLedgers).flatMap(([name, { debit }]) => (debit ? `'${name}'` : []))
/**
 * Returns SQL for a table: the postings `rows`, with a column `debit`. It is above 0 on the debit side and below 0 on the credit side. The debits of a document
 * add up to 0.
 */
export const withDebit = (rows: string) =>
  `(SELECT p.*, CASE WHEN COALESCE(m.status, p.ledger IN (${debitLedgers})) = 1 THEN p.amount ELSE -p.amount END AS debit
    FROM ${rows} p LEFT JOIN per_mas m ON m.id = p.head)`

/** What documents leave open, to be settled later. */
interface DueKind {
  kind: Paid
  /** Which part of their money rows is open. */
  part: 'in_credit' | 'in_provision'
  /** The header's column with the owner: the party, the employee, or the head that it was booked on. */
  whose: 'cus_id' | 'per_sub_id' | 'emp_id'
  /** What lists say of it, and from where that is joined. */
  told: string
  and: string
  /** The table of refunds for returned goods: those on credit lower what is owed. */
  refunds?: string
  /** The head of the advance that money beyond the due becomes. Without it such money is refused. */
  advance?: number
}

const withParty = 'LEFT JOIN cus_mas c ON c.id = h.cus_id'
const bill = (trade: Trade): DueKind => ({
  kind: trade,
  part: 'in_credit',
  whose: 'cus_id',
  told: "h.inv_id, h.cus_id, c.cus_name, b.created_at, COALESCE(b.inv_num, NULLIF(h.ref_no, ''), 'Opening Balance') AS inv_num",
  and: `${withParty} LEFT JOIN ${trades[trade].bill} b ON b.id = h.inv_id`,
  advance: trades[trade].advance,
})
const expense = {
  kind: 'expense',
  whose: 'per_sub_id',
  told: "h.per_sub_id, COALESCE(NULLIF(h.exp_descr, ''), p.p_name) AS exp_descr, c.cus_name AS exp_party, h.party_name",
  and: `${withParty} LEFT JOIN per_mas p ON p.id = h.per_sub_id`,
} as const

/** What can be open, by kind. A provision is on the rows of an expense, beside what is owed at once. */
export const dues = {
  sale: { ...bill('sale'), refunds: documents.salesReturn.header },
  purchase: { ...bill('purchase'), refunds: documents.purchaseReturn.header },
  feeBill: {
    ...bill('feeBill'),
    told: `${bill('feeBill').told}, c.roll_no, k.class_name`,
    and: `${bill('feeBill').and} LEFT JOIN class_mas k ON k.id = c.class_id AND k.del_flag = 0`,
  },
  expense: { ...expense, part: 'in_credit' },
  provision: { ...expense, part: 'in_provision' },
  otherIncome: {
    kind: 'otherIncome',
    part: 'in_credit',
    whose: 'cus_id',
    told: 'h.cus_id, COALESCE(c.cus_name, h.other_cus_name) AS cus_name, i.income_name, h.inc_descr',
    and: `${withParty} LEFT JOIN income_mas i ON i.id = h.inc_id`,
  },
  statutory: { kind: 'statutory', part: 'in_credit', whose: 'per_sub_id', told: 'h.per_sub_id, h.name', and: '' },
  payroll: { kind: 'payroll', part: 'in_credit', whose: 'emp_id', told: 'h.emp_id, e.emp_name', and: 'LEFT JOIN emp_mas e ON e.id = h.emp_id' },
} satisfies Record<string, DueKind>
export type Due = keyof typeof dues
export const dueKinds: Record<Due, DueKind> = dues

/** SQL for what lists show: the entries of one kind (`entriesOf`), or of all (`entries`). */
export const entriesOf = Object.fromEntries(kinds.map(kind => [kind, `(${listed(kind)})`])) as Record<Kind, string>
export const entries = union(kinds.map(listed))
