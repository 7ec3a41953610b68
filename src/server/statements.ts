// The statements as screens get them: each line has marks that say which ledger it opens.

import { bankBalances } from '../books/banks.ts'
import { findBill } from '../books/bills.ts'
import { type Database, dayPart, inPeriod } from '../books/database.ts'
import { dayBook } from '../books/day-book.ts'
import { entriesOf, kinds, postingsOf, trades } from '../books/documents.ts'
import { heads } from '../books/heads.ts'
import { balanceOn, isNominal, type LedgerKey, ledgerAccount, type PartySide, partyBalances, partySides } from '../books/ledgers.ts'
import { returnedIn } from '../books/returns.ts'
import {
  allLedgers,
  balanceSheet,
  type Ledger,
  ledgerHead,
  onGroupSide,
  openingAndClosingStock,
  ownerType,
  resultParts,
  type Span,
  trialBalance,
} from '../books/statements.ts'
import type { Year } from '../books/years.ts'
import { student } from '../masters/rules/party.ts'
import { roundMoney, sumOf } from '../toolkit/rules/inr.ts'
import { bookedKinds } from '../toolkit/rules/records.ts'
import { type Answer, done, type Request, refuse, type Subsystem } from './answers.ts'

/** Makes an answer with figures of a financial year, or of a part of it. */
const ofPeriod =
  (figures: (db: Database, span: Required<Span>, request: Request) => Promise<unknown>): Answer =>
  async (request, { db }) => {
    // The year is looked up even when the request brings its own days, so a fy_id without a row is
    // refused with 404 whatever those days are. The query does not look at del_flag, so a year
    // with that flag set answers too.
    const [year] = await db.query<Year>('SELECT * FROM fy_mas WHERE id = ?', Number(request.fy_id))
    if (!year) return refuse('Financial year not found', 404)
    // Each end falls back for itself: with only customTo given, the span runs from the year's
    // first day to that day. `??` replaces null and undefined only, so an empty text would pass as
    // a day. The whole request goes along because some figures need more of it, such as the profit
    // typed for the balance sheet.
    return done(await figures(db, { from: request.customFrom ?? year.from_dt, to: request.customTo ?? year.to_dt }, request))
  }

/**
 * line() spreads these into its result, and a kind without an entry adds nothing. The 'gain' in
 * `categ` is the value by which getParticularTransactionslblock_desk tells the gain on a block
 * from the block itself, as both carry the same two block flags.
 */
const marks: Partial<Record<Ledger['kind'], object>> = {
  income: { is_otherincome: 1 },
  block: { is_block: 1, is_blk: 1 },
  gain: { is_block: 1, is_blk: 1, categ: 'gain' },
  prepaid: { is_prepaid: 1 },
  deposit: { categ: 'deposit' },
  fund: { is_ownerfund: 1, categ: 'ownerfund' },
  stock: { is_stock: 1 },
  surplus: { is_surplus: 1 },
}

/** A ledger as a line of a statement. Capital and loans have no id: screens find them by their name. */
function line({ kind, id, name, isDebit, debit, group, sort }: Ledger) {
  const { acc_main_id: acc_mn_id, title: main_title, stat, descr, categary_order } = group
  // The sign of `debit` names a gain: -500 reads "Profit on Sale of", while 500 and also 0 read
  // "Loss on Sale of". The marks come late in the spread, so a mark with the name of an earlier
  // field would replace it.
  return {
    ...(kind === 'investment' ? {} : { per_id: id, ord_id: id }),
    p_name: kind === 'prepaid' ? `Prepaid\n   ${name}` : kind === 'gain' ? `${debit < 0 ? 'Profit' : 'Loss'} on Sale of ${name}` : name,
    status: Number(isDebit),
    stat,
    acc_mn_id,
    sub_id: group.id,
    main_title,
    main_head: descr,
    sub_head: descr,
    categary_order,
    sort_id: sort,
    ...marks[kind],
    ...(kind === 'fund' && { owner_fund_id: id }),
  }
}
/** Lines with an amount above 0 when it is on the usual side: of the ledger itself, or of its group. */
export const onOwnSide = (ledger: Ledger) => ({ ...line(ledger), per_amt: ledger.isDebit ? ledger.debit : -ledger.debit })
/**
 * The trading account and the balance sheet take their lines from here. The trial balance and the
 * list of ledgers use onOwnSide, so the same ledger can have another sign there.
 */
const inGroup = (ledger: Ledger) => ({ ...line(ledger), per_amt: onGroupSide(ledger) })

/** Adds to the lines of sales and purchases what was returned. Their amount is without it already. */
async function withReturns(db: Database, { from, to }: Span, row: ReturnType<typeof inGroup>) {
  // The row's ord_id picks the kind of return and its label. Any row that is neither the sales nor
  // the purchases head gets the empty list, which leaves both undefined, so no query runs for it.
  const [kind, says] =
    ({ [heads.sales]: ['salesReturn', 'By Sales Return'], [heads.purchases]: ['purchaseReturn', 'To Purchase Return'] } as const)[row.ord_id ?? 0] ?? []
  // `from` is optional in Span, but the only caller passes the span of ofPeriod, where both ends
  // are set. The `!` relies on that.
  const back = kind ? await returnedIn(db, kind, { from: from!, to }) : 0
  // The amount before returns is rebuilt for the name only. With a per_amt of 900 and returns of
  // 100, the name gains "1000.00" and a second line with "100.00", while per_amt stays 900 and the
  // totals are not touched.
  return back ? { ...row, p_name: `${row.p_name} - ${(row.per_amt + back).toFixed(2)}\n   ${says} - ${back.toFixed(2)}` } : row
}

/** Returns the two sides of a ledger with their totals. */
export function withTotals<Debit extends { amount: number }, Credit extends { amount: number }>(debitRows: Debit[], creditRows: Credit[]) {
  const [debitTotal, creditTotal] = [sumOf(debitRows.map(({ amount }) => amount)), sumOf(creditRows.map(({ amount }) => amount))]
  // The two totals need not agree: with 300 on the debit and 450 on the credit side, maxTotal is
  // 450.
  return { debitRows, creditRows, debitTotal, creditTotal, maxTotal: Math.max(debitTotal, creditTotal) }
}

/** Makes the answer with the entries of a ledger. `key` says which ledger a request means. */
const entriesOfLedger =
  (key: (args: Request) => LedgerKey): Answer =>
  async ({ args }, { db }) => {
    // These requests carry their fields in `args`, while the answers made by ofPeriod read them
    // from the request itself. The one key serves all three reads below, so head, entries and
    // `nominal` speak of the same ledger.
    const wanted = key(args)
    // `||` also catches empty texts, so a cleared date field opens the ledger over the whole range
    // from 2000 to 2099. An empty `pl` becomes undefined in the same way.
    const { debit, credit } = await ledgerAccount(db, wanted, { from: args.from || '2000-04-01', to: args.to || '2099-03-31' }, args.pl || undefined)
    return done({ per_id: wanted.id, ...(await ledgerHead(db, wanted)), ...withTotals(debit, credit), nominal: await isNominal(db, wanted) })
  }
/**
 * The index is the `categ` that getLedgerBalance_desk gives each party: 0 for sales, 1 for
 * purchases, 2 for both. The two must change together. A missing or unreadable value counts as 0.
 */
const sidesOf = (categ: unknown): PartySide[] => [['sale'], ['purchase'], ['sale', 'purchase']][Number(categ) || 0] as PartySide[]
/**
 * Gives a function from a request to its key. Parties are excluded by the type because their key
 * also needs the sides of trade. A missing per_id becomes 0.
 */
const byId =
  (kind: Exclude<LedgerKey['kind'], 'party'>) =>
  ({ per_id }: Request): LedgerKey => ({ kind, id: Number(per_id) || 0 })
/** SQL: the parties with entries up to a day, and on which sides of trade. */
const withParties = `SELECT c.id, c.cus_name, c.cus_cat, MAX(sales) AS sales, MAX(purchases) AS purchases FROM (
    SELECT party, 1 AS sales, 0 AS purchases, day FROM ${entriesOf.sale} s UNION ALL SELECT party, 1, 0, day FROM ${entriesOf.feeBill} f UNION ALL SELECT party, 1, 0, day FROM ${entriesOf.salesReturn} k UNION ALL SELECT party, 1, 0, day FROM ${entriesOf.advanceReceived} r
    UNION ALL SELECT party, 1, 0, day FROM ${entriesOf.otherIncome} o UNION ALL SELECT party, 0, 1, day FROM ${entriesOf.purchase} b UNION ALL SELECT party, 0, 1, day FROM ${entriesOf.purchaseReturn} g UNION ALL SELECT party, 0, 1, day FROM ${entriesOf.advancePaid} p
    UNION ALL SELECT party, head IN (${partySides.sale.heads}), head IN (${partySides.purchase.heads}), day FROM ${postingsOf.journal} j
  ) e JOIN cus_mas c ON c.id = e.party WHERE e.day <= ? GROUP BY c.id, c.cus_name, c.cus_cat ORDER BY c.cus_name`

/**
 * `which` goes into the SQL as it stands, so it must be fixed text from this code and hold no
 * placeholder: the callers bind just the first and last day. Bills of one day follow in the order
 * of their ids.
 */
const billsOf = (table: 'bill_mas' | 'pur_order_mas', which: string) =>
  `SELECT id, inv_date, inv_num, cus_id, tot_amt, grand_tot_amt FROM ${table} WHERE ${which} AND del_flag = 0 AND ${inPeriod('inv_date')} ORDER BY ${dayPart('inv_date')}, id`
/**
 * Takes the same two days as billsOf, in the same order, so the answers built from yearlyLists can
 * run either kind of list with one call.
 */
const advancesOf = (which: string) =>
  `SELECT id, adv_date, cus_id, adv_name, adv_amt, rem_adv_amt FROM adv_pay WHERE ${which} AND del_flag = 0 AND ${inPeriod('adv_date')} ORDER BY ${dayPart('adv_date')}, id`
/** SQL for the documents of a year, by the middle of their endpoint's name. No screen asks for these lists. */
const yearlyLists = {
  Sales: billsOf('bill_mas', 'sales_type = 0 AND est_stat = 0'),
  capitalsales: billsOf('bill_mas', 'sales_type = 1 AND est_stat = 0'),
  capitalpurchase: billsOf('pur_order_mas', 'purchase_type = 1'),
  AdvanceCustomer: advancesOf(`per_sub_id = ${heads.advanceReceived}`),
  Advancesupllier: advancesOf(`per_sub_id = ${heads.advancePaid} AND adv_stat = 0`),
  Advanceexpense: advancesOf(`per_sub_id = ${heads.advancePaid} AND adv_stat = 1`),
  Advanceemployee: advancesOf(`per_sub_id = ${heads.employeeAdvance}`),
}

/** What each fee has brought. The last row has what bills come to beyond their lines: a concession on the whole, or the round-off. */
async function feesByItem(db: Database, { from, to }: Required<Span>) {
  // The join leaves out lines whose product has no row in prod_mas. Their amount is not lost,
  // because it ends up in the difference that the last row shows.
  const items = await db.query<{ p_name: string; per_amt: number }>(
    `SELECT p.prod_name AS p_name, ROUND(SUM(l.tot_price), 2) AS per_amt FROM edu_bill_det l JOIN edu_acc_mas h ON h.inv_id = l.bill_mas_id AND h.del_flag = 0 AND h.sales_type = 0
     JOIN prod_mas p ON p.id = l.prod_id WHERE l.del_flag = 0 AND h.date BETWEEN ? AND ? GROUP BY p.id, p.prod_name ORDER BY per_amt DESC, p.id`,
    from,
    to,
  )
  // This total comes from the postings to the fee head and not from the lines, so that the
  // finished list adds up to what the books say. SUM over no rows gives null, hence the fallback
  // below.
  const [earned] = await db.query<{ sum: number | null }>(
    `SELECT SUM(amount) AS sum FROM ${postingsOf.feeBill} p WHERE head = ${heads.feeCollection} AND day BETWEEN ? AND ?`,
    from,
    to,
  )
  // With items of 5000 and 3000 but 7500 posted, this is -500, and the list adds up to 7500 again.
  // The rounding has to come before the comparison with 0, or the tiny remainders of adding
  // fractions would bring up a last row worth nothing. A SUM without GROUP BY gives one row even
  // when nothing matches, so `earned` is there.
  const beyond = roundMoney((earned!.sum ?? 0) - items.reduce((sum, { per_amt }) => sum + per_amt, 0))
  return beyond === 0 ? items : [...items, { p_name: 'Concessions and round-off', per_amt: beyond }]
}

/**
 * One answer under two endpoints, so both give the same figures. When no days are asked, ofPeriod
 * fills in those of the year.
 */
const otherIncome = ofPeriod(async (db, span) => (await resultParts(db, span)).otherIncome)

export const statements: Subsystem = {
  tables: {},

  answers: {
    sendBalanceSheetTallyAlert_desk: () => done(),
    getOwnerType_desk: async (_request, { db }) => done(await ownerType(db)),
    async getFYFromDates_desk({ fromDate }, { db }) {
      // Both ends of a year belong to it. Where several years hold the day, one with del_flag 0
      // comes before a flagged one, and then the lowest id wins.
      const [year] = await db.query<Year>('SELECT id FROM fy_mas WHERE ? BETWEEN from_dt AND to_dt ORDER BY del_flag, id', String(fromDate))
      // A day outside all years gives 0 as a normal answer and not a refusal, so the caller has to
      // check for it.
      return done(year?.id ?? 0)
    },

    getStockPLData_desk: ofPeriod(openingAndClosingStock),
    getTradingPL_desk: ofPeriod(async (db, span) =>
      Promise.all((await resultParts(db, span)).rows.map(({ ledger }) => withReturns(db, span, inGroup(ledger)))),
    ),
    getOtherIncomePL_desk: otherIncome,
    getBlockProfitLoss_desk: ofPeriod(async (db, span) => (await resultParts(db, span)).blockPL),
    getSchoolFeeBreakup_desk: ofPeriod(feesByItem),
    getOtherIncomePL_desknon: otherIncome, // asked without days, for a whole year
    /** With both a profit and a loss, the profit counts. */
    getBalanceSheet_desk: ofPeriod(async (db, span, { netProfitValue, netLossValue }) => {
      // A profit of 200 with a loss of 50 passes on as 200 and 0, a profit of 0 with that loss as
      // 0 and 50. Empty or unreadable values count as 0.
      const profit = Number(netProfitValue) || 0
      return (await balanceSheet(db, span, { profit, loss: profit > 0 ? 0 : Number(netLossValue) || 0 })).map(inGroup)
    }),
    getTrialBalance_desk: ofPeriod(async (db, span, { plResult }) => {
      // Without plResult nothing is made up here: trialBalance gets the missing value itself and
      // not a result of 0 and 0.
      const lastYear = plResult && { profit: Number(plResult.profit) || 0, loss: Number(plResult.loss) || 0 }
      return (await trialBalance(db, span, lastYear)).map(onOwnSide)
    }),
    // Lists whatever has a ledger: first the accounts, then parties, employees and banks. The
    // accounts always come with an amount, the other three only when `balances` is set.
    async getLedgerBalance_desk({ fromDate, toDate, balances }, { db }) {
      const span = { from: fromDate, to: toDate }
      // Only toDate is bound, so a party whose last entry lies before fromDate is still listed.
      // Its balance may well be open.
      const parties = await db.query<{ id: number; cus_name: string; cus_cat: number; sales: number; purchases: number }>(withParties, toDate)
      const banks = await db.query<{ id: number; org_bank_name: string }>('SELECT id, org_bank_name FROM org_bank WHERE del_flag = 0 ORDER BY id')
      // An employee is listed once there is a payroll entry or an advance up to the day, so toDate
      // is bound twice, once for each subquery.
      const people = await db.query<{ id: number; emp_name: string }>(
        `SELECT e.id, e.emp_name FROM emp_mas e WHERE e.id IN (SELECT emp_id FROM payroll WHERE del_flag = 0 AND pay_date <= ?)
           OR e.id IN (SELECT cus_id FROM adv_pay WHERE per_sub_id = ${heads.employeeAdvance} AND adv_stat = 0 AND del_flag = 0 AND ${dayPart('adv_date')} <= ?) ORDER BY e.emp_name`,
        toDate,
        toDate,
      )
      // One call gives a lookup for all parties, which saves a query for each. When no balances
      // are asked it stays undefined, and the lines then have no per_amt at all instead of a 0.
      const owed = balances ? await partyBalances(db, toDate) : undefined
      // `side` turns the balance to the usual side: -1 for employees, 1 for banks. An even balance
      // times -1 would be -0, and adding 0 makes it a plain 0.
      const left = async (key: LedgerKey, side: 1 | -1) => (balances ? { per_amt: (await balanceOn(db, key, toDate)) * side + 0 } : {})
      // A party that only buys from us or only sells to us shows one side, a party on both sides
      // the sum of the two. Any purchases turn the sign and set status 0: with 1000 on the sale
      // side and -400 on the purchase side, the sum of 600 goes out as -600. An investment gets
      // the ord_id here that line() leaves out, and just the first line of its name.
      return done([
        ...(await allLedgers(db, span)).map(ledger => ({
          ...onOwnSide(ledger),
          id: ledger.id,
          ...(ledger.kind === 'investment' && { ord_id: ledger.id, is_invest: 1, p_name: ledger.name.split('\n')[0] }),
        })),
        ...parties.map(({ id, cus_name: p_name, cus_cat, sales, purchases }) => ({
          id,
          ord_id: id,
          p_name,
          [cus_cat === student ? 'is_student' : 'is_customer']: 1,
          categ: sales && purchases ? 2 : purchases ? 1 : 0,
          status: Number(!purchases),
          ...(owed && { per_amt: roundMoney(((sales ? owed(id).sale : 0) + (purchases ? owed(id).purchase : 0)) * (purchases ? -1 : 1)) }),
          categary_order: purchases && !sales ? 13 : 12,
          main_head: purchases && !sales ? 'Suppliers' : 'Customers',
        })),
        ...(await Promise.all(
          people.map(async ({ id, emp_name: p_name }) => ({
            id,
            ord_id: id,
            p_name,
            is_employee: 1,
            status: 0,
            categary_order: 14,
            main_head: 'Employees',
            ...(await left({ kind: 'employee', id }, -1)),
          })),
        )),
        ...(await Promise.all(
          banks.map(async ({ id, org_bank_name: p_name }) => ({
            id,
            ord_id: id,
            p_name,
            is_orgbank: 1,
            status: 1,
            categary_order: 6.5, // a page of their own after the assets, which count them in one sum
            main_head: 'Bank Accounts',
            ...(await left({ kind: 'bank', id }, 1)),
          })),
        )),
      ])
    },

    // Without an id this is the ledger of what was withheld from wages for nobody in particular.
    getParticularTransactionsl_desk: entriesOfLedger(args => byId(Number(args.per_id) ? 'head' : 'withheld')(args)),
    getParticularTransactionslnewcus_desk: entriesOfLedger(({ per_id, categ }) => ({ kind: 'party', id: Number(per_id), sides: sidesOf(categ) })),
    getParticularTransactionslother_desk: entriesOfLedger(byId('income')),
    getParticularTransactionslinvest_desk: entriesOfLedger(byId('investment')),
    getParticularTransactionslreserve_desk: entriesOfLedger(byId('surplus')),
    getParticularTransactionslprepaid_desk: entriesOfLedger(byId('prepaid')),
    getParticularTransactionslstock_desk: entriesOfLedger(byId('stock')),
    getParticularTransactionslorgbnak_desk: entriesOfLedger(byId('bank')),
    getParticularTransactionslblock_desk: entriesOfLedger(args => byId(args.categ === 'gain' ? 'gain' : 'block')(args)),
    getParticularTransactionslemployee_desk: entriesOfLedger(byId('employee')),
    getParticularTransactionslnewstud_desk: entriesOfLedger(({ per_id }) => ({ kind: 'party', id: Number(per_id), sides: ['sale'] })),
    getOwnerFundLedger_desk: entriesOfLedger(byId('fund')),
    getDepositLedger_desk: entriesOfLedger(byId('deposit')),
    ...Object.fromEntries(
      Object.entries(yearlyLists).map(([list, sql]) => [`get${list}LedgIncome_desk`, ofPeriod((db, { from, to }) => db.query(sql, from, to))]),
    ),

    async getSalesDetails_desk({ args: { invId, invs_type } }, { db }) {
      // Only the number 2 means a purchase. Everything else, the text "2" included, is looked up
      // as a sale.
      const trade = invs_type === 2 ? 'purchase' : 'sale'
      // On a bill of type 1, prod_id points into block_sub, otherwise into prod_mas. The same
      // number may exist in both tables, so the block's name must stand first in COALESCE. The
      // left joins keep a line even when neither table has a name for it.
      const items = await db.query(
        `SELECT COALESCE(i.item_name, p.prod_name) AS prod_name, l.qty, l.price, l.tot_price
         FROM ${trades[trade].lines} l JOIN ${trades[trade].bill} b ON b.id = l.bill_mas_id
         LEFT JOIN block_sub i ON i.id = l.prod_id AND b.${trades[trade].type} = 1 LEFT JOIN prod_mas p ON p.id = l.prod_id
         WHERE l.bill_mas_id = ? AND l.del_flag = 0 ORDER BY l.id`,
        invId,
      )
      return done({ ...(await findBill(db, trade, invId)), items })
    },
    async resolveVoucherRef_desk({ ref, prefer }, { db }) {
      // The same number can be on a sale and on a purchase. The preferred trade is searched first
      // and the first hit ends the search, so the other trade counts only when the preferred one
      // has no such bill. Sales go first unless 'purchase' is asked.
      for (const trade of prefer === 'purchase' ? (['purchase', 'sale'] as const) : (['sale', 'purchase'] as const)) {
        // If several bills of one trade share the number, the one with the highest id is taken.
        const [bill] = await db.query<{ id: number }>(`SELECT id FROM ${trades[trade].bill} WHERE inv_num = ? AND del_flag = 0 ORDER BY id DESC LIMIT 1`, ref)
        if (bill) return done({ type: trade === 'sale' ? 'SALE' : 'PURCHASE', pass: bill.id })
      }
      return done(null)
    },
    /** Finds the payment behind an entry of a ledger. The ledger names the bill, but the payment opens by the accounts of that bill. */
    async resolveLedgerSettlement_desk({ kind, group_id }, { db }) {
      // Searches for the kind of document whose later payment settles the asked kind. Most of the
      // work depends on it, as it also names the entries to read below.
      const paid = kinds.find(name => bookedKinds[name].later?.settles === kind)
      if (!paid || !group_id) return done(null)
      // One payment can cover several documents, which then share the group_id, so each row here
      // is one part of it.
      const parts = await db.query<{ doc: number }>(`SELECT doc FROM ${entriesOf[paid]} e WHERE entry > 0 AND group_id = ?`, group_id)
      const provisions = await db.query('SELECT id FROM exp_det WHERE group_id = ? AND in_provision > 0 AND entry_stat = 1 LIMIT 1', group_id)
      // Only a payment of expenses has a sub_type. One provision in the group is enough to make
      // the whole group a provision.
      const sub_type = paid !== 'expense' ? '' : provisions.length > 0 ? 'provision' : 'expense'
      // Three parts give the document of the first row with full_set 1, a single part gives
      // full_set 0, and no part gives null.
      return done(parts[0] ? { pass: parts[0].doc, group_id, full_set: Number(parts.length > 1), sub_type } : null)
    },

    async getDayBook_desk(_request, { db }) {
      // Newest first. The document and the entry settle the order within a day, so entries of one
      // document stay together.
      const rows = await db.query<{ group_id: number; full_set?: number }>(`SELECT * FROM ${dayBook} b ORDER BY date DESC, doc DESC, entry DESC`)
      /** How many entries each payment has. A payment of several documents opens as a whole. */
      const parts = new Map<number, number>()
      // Rows without a positive group_id belong to no shared payment. Counted, they would all look
      // like parts of a single one.
      for (const { group_id } of rows) if (group_id > 0) parts.set(group_id, (parts.get(group_id) ?? 0) + 1)
      // This needs a second pass, since a count is complete only after the last row. Two rows of
      // group 7 both get 1, a row that is alone in its group gets 0, and so does a row without a
      // group.
      for (const row of rows) row.full_set = Number((parts.get(row.group_id) ?? 0) > 1)
      return done(rows)
    },

    getBankBreakup_desk: async ({ toDate }, { db }) => done(await bankBalances(db, toDate || '2099-03-31')),
  },
}
