// Lists what a company with a database of its own is answered otherwise than one with a cloud: a row each, over the same books. Fields that today's screens
// read stay in each answer.
import { among, type Database, dayPart, inPeriod } from '../../books/database.ts'
import { besideHeads, CAPITAL, documents, prepaidId, trades } from '../../books/documents.ts'
import { groupFor, heads } from '../../books/heads.ts'
import { moment } from '../../books/money.ts'
import { DIFFERENCE } from '../../books/owners.ts'
import { returnedIn } from '../../books/returns.ts'
import { allLedgers, isCompany, ledgerHead, type Span, soldAssets, soldLedgers } from '../../books/statements.ts'
import { endOf, movesGoods, placeOf, stockOf } from '../../books/stock.ts'
import { activeYear, needOpenYear } from '../../books/years.ts'
import type { MenuAccessRow } from '../../core/operations.ts'
import type { Product } from '../../masters/operations.ts'
import { supplier } from '../../masters/rules/party.ts'
import { isBought } from '../../masters/rules/product.ts'
import type { PermissionSet } from '../../organisation/operations.ts'
import { systemHeads } from '../../server/advances.ts'
import { done, type Request } from '../../server/answers.ts'
import { tileRights } from '../../server/frame.ts'
import { gst } from '../../server/gst.ts'
import { onOwnSide, withTotals } from '../../server/statements.ts'
import { addDays, type Day, today } from '../../toolkit/rules/calendar.ts'
import { closedBy, lackedWith, offWithout } from '../../toolkit/rules/cloud-only.ts'
import { roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import { type ApiReply, Refusal } from '../../toolkit/rules/operations.ts'
import { bookedKinds } from '../../toolkit/rules/records.ts'
import { screens } from '../../toolkit/rules/screens.ts'
import { after, entered, takenOver, withAllReturns } from './entries.ts'
import { emptyLedger, formatDateSafe, headLines } from './ledgers.ts'
import { sellsPlates, soldByClass } from './more.ts'
import { hasOwnSeries, nextPurchaseNumber, nextSaleNumber, numberToSave, type Series } from './numbers.ts'
import { tellAssets, tellEntries, tellMoney, tellPrices } from './old-books.ts'
import { investmentWording, lendersOf, prepaidByName, prepaidWording, type Wording } from './owners.ts'
import { balancesBefore, ledgerWithTotals, type PartyLine, partiesIn, partyAccount } from './parties.ts'
import type { OwnAnswer as Answer, Differently, Own } from './profile.ts'

/** Makes an answer that changes the data of the usual one; a refusal stays as it is. */
const changed =
  <Data>(change: (data: Data, request: Request, db: Database, own: Own) => unknown) =>
  (usual: Answer): Answer =>
  async (request, at) => {
    const reply: ApiReply = await usual(request, at)
    return reply.success ? { ...reply, data: await change(reply.data as Data, request, at.db, at) } : reply
  }

const yearOf = async (db: Database, { fy_id, customFrom, customTo }: Request): Promise<Required<Span>> => {
  const [year] = await db.query<{ from_dt: string; to_dt: string }>('SELECT from_dt, to_dt FROM fy_mas WHERE id = ?', Number(fy_id))
  if (!year) throw new Refusal('Financial year not found')
  return { from: customFrom ?? year.from_dt, to: customTo ?? year.to_dt }
}

/** Returns the value of the goods that came back in a period, of sales and of purchases. */
const back = async (db: Database, span: Required<Span>) => ({
  [heads.sales]: await returnedIn(db, 'salesReturn', span),
  [heads.purchases]: await returnedIn(db, 'purchaseReturn', span),
})

// ---- sales

/** Returns the series that a new bill's number continues. */
const seriesOf = ({ profile }: Own, sales_type: number): Series => (profile === 'second' ? 'any' : sales_type)

interface ListedParty {
  id: number
  cus_cat: number
}
/** Returns the parties of one side of trade, the newest first: suppliers for purchases (`buys`), all others for sales. */
const partiesFor = (parties: readonly ListedParty[], buys: boolean) =>
  parties.filter(({ cus_cat }) => (cus_cat === supplier) === buys).sort((one, other) => other.id - one.id)
const catalogueFor = (buys: boolean) => changed<{ customers: ListedParty[] }>(({ customers, ...data }) => ({ ...data, customers: partiesFor(customers, buys) }))

/** The catalogue of purchases, but only with the products that are entered as bought. */
const boughtOnly = changed<{ products: Pick<Product, 'prod_cat'>[] }>(({ products, ...data }) => ({ ...data, products: products.filter(isBought) }))

/** Answers a party's details to its own side of trade; null when a sale asks for a supplier, or a purchase (`buys`) for a customer. */
const onItsSide =
  (buys: boolean) =>
  (usual: Answer): Answer =>
  async (request, at) => {
    const [party] = await at.db.find('cus_mas', { id: Number(request.customerId) || 0 })
    return (party?.cus_cat === supplier) === buys ? usual(request, at) : done(null)
  }

/** Answers the number that a new bill shows. */
const nextShown = (sales_type: number) =>
  changed<Request>(async (data, _request, db, own) =>
    (await hasOwnSeries(db)) ? data : { ...data, invoiceNumber: await nextSaleNumber(db, seriesOf(own, sales_type)) },
  )

/** Answers the next purchase number. A request with a day always gets one: that of the company's series when the newest purchase has no plain number. */
const nextBought =
  (usual: Answer): Answer =>
  async (request, at) => {
    const next = await nextPurchaseNumber(at.db)
    if (!request.invDate) return done(next)
    return next ? done(String(next)) : usual(request, at)
  }

/** The answer to a corrected bill or purchase has this text in place of its reference. In the books it keeps its reference. */
const corrected = { respNum: '(updated)' }

/** Saves a new purchase with the number that `nextBought` offers, unless the user has typed another one. */
const saveBought =
  (usual: Answer): Answer =>
  async (request, at) => {
    const { autoInvNum, invoiceId } = request.data
    const next = autoInvNum && !invoiceId && (await nextPurchaseNumber(at.db))
    const reply = (await usual(request, at)) as ApiReply & { invoiceId: number }
    if (reply.success && invoiceId) return { ...reply, ...corrected }
    if (!reply.success || !next) return reply
    await at.db.update('pur_order_mas', { id: reply.invoiceId }, { inv_num: String(next) })
    return { ...reply, invNum_pass: String(next) }
  }

/** Notes the discount of a new bill as an expense too, and later changes it with the bill's. */
async function noteDiscount(db: Database, inv_id: number, isNew: boolean, { invDate: exp_date, totals }: Request) {
  const exp_amt = Number(totals?.discount) || 0
  if (!isNew) await db.update('exp_mas', { inv_id }, { exp_amt })
  else if (exp_amt > 0) await db.insert('exp_mas', { exp_date, exp_descr: 'Discount Expense', exp_amt, inv_id })
}

const saveSale =
  (usual: Answer): Answer =>
  async (request, at) => {
    const reply = await usual(request, at)
    const { data } = request
    if (!reply.success || data.est_stat) return reply
    const saved = { ...(reply.data as { invoiceId: number }), ...(data.invoiceId && corrected) }
    await noteDiscount(at.db, saved.invoiceId, !data.invoiceId, data)
    if (await hasOwnSeries(at.db)) return { ...reply, data: saved }
    const [before] = data.invoiceId ? await at.db.find('bill_mas', { id: saved.invoiceId }) : []
    const inv_num = await numberToSave(at.db, data.invNum, seriesOf(at, Number(data.salesType) || 0), saved.invoiceId, before?.inv_num)
    await at.db.update('bill_mas', { id: saved.invoiceId }, { inv_num })
    return { ...reply, data: { ...saved, invNum_pass: inv_num } }
  }

/** Lists all bills until both days of a period are given. */
const inWholePeriod =
  (usual: Answer): Answer =>
  (request, at) =>
    usual(request.fromDate && request.toDate ? request : { ...request, fromDate: '', toDate: '' }, at)

// ---- Home

const sum = (amount: string, table: string, which: string) => `COALESCE((SELECT SUM(${amount}) FROM ${table} WHERE del_flag = 0 AND ${which}), 0)`
const count = (table: string, which = '1 = 1') => `(SELECT COUNT(*) FROM ${table} WHERE del_flag = 0 AND ${which})`
const figures = `SELECT ${count('dup_det')} AS dc, ${count('prod_mas', 'prod_cat = 0')} AS products, ${sum('inv_amt', 'pur_acc_mas', '1 = 1')} AS total_purchase_amt,
  ${sum('adv_amt', 'adv_pay', `per_sub_id = ${heads.advanceReceived}`)} AS adv_received, ${sum('adv_amt', 'adv_pay', `per_sub_id = ${heads.advancePaid}`)} AS adv_paid`
/** The order in which other programs list the figures; Nivra's own follow. */
const inOrder = Object.fromEntries(
  `total_sales daily_sales customers products expenses dc susp empCnt total_purchase_amt adv_received adv_received_rem adv_paid adv_paid_rem outstandingamt credamt
   debtamt cashRows bankRows`
    .split(/\s+/)
    .map(name => [name, undefined]),
)
/** The accounts whose balances are among the figures. */
const shown = [heads.cash, heads.bank, heads.debtors, heads.expenseCreditors, heads.purchaseCreditors]
/** Figures without a tile of their own show when the tile of this other figure does. */
const beside: Record<string, string> = { dc: 'total_sales', adv_received: 'adv_received_rem', adv_paid: 'adv_paid_rem' }

/** SQL for a text that differs once goods were moved up to a day's end, which is bound twice. It takes far less time than their value. */
const moved = `SELECT CONCAT(
  (SELECT CONCAT(COALESCE(ROUND(SUM(qty * prod_id), 2), 0), ' ', COALESCE(ROUND(SUM(qty * stock_amt), 2), 0), ' ',
     COALESCE(ROUND(SUM(qty * REPLACE(${dayPart('stock_date')}, '-', '')), 2), 0)) FROM stock_mas WHERE del_flag = 0 AND stock_date < ?), ' ',
  (SELECT COALESCE(ROUND(SUM(qty * prod_id), 2), 0) FROM stock_use_mas WHERE del_flag = 0 AND ${movesGoods} AND use_date < ?)) AS moved`

/**
 * Answers with the value of the stock at the end of some days, which is kept. All kept values are dropped first when another program has moved goods since, by
 * one of these days.
 */
const withStockOn =
  (daysOf: (db: Database, request: Request) => Promise<Day[]>) =>
  (usual: Answer): Answer =>
  async (request, at) => {
    const { db } = at
    const days = []
    for (const day of await daysOf(db, request)) {
      const [now] = await db.query<{ moved: string }>(moved, endOf(day), endOf(day))
      const [kept] = await db.find('stock_worth', { day })
      days.push({ day, now: now!, kept, isSame: kept?.moved === now!.moved })
    }
    if (days.every(({ isSame }) => isSame)) return usual(request, at)
    if (days.some(({ kept, isSame }) => kept && !isSame)) await db.remove('stock_worth', {})
    const reply = await usual(request, at)
    for (const { day, now } of days) await db.update('stock_worth', { day }, now)
    return reply
  }

const withLastDay = withStockOn(async db => {
  const { to_dt } = await activeYear(db).catch(error => {
    console.error('stock error', error)
    throw error
  })
  return [to_dt]
})
const closingStock =
  (usual: Answer): Answer =>
  async (request, at) =>
    ((await tileRights(at.db, at.user)).shows('stock') ? withLastDay(usual) : usual)(request, at)
/** For figures of a period, which begin with the stock of the day before. Without a period: of the active year. */
const withStock = withStockOn(async (db, request) => {
  try {
    const { from, to } = await yearOf(db, 'fy_id' in request ? request : { fy_id: (await activeYear(db)).id })
    return [addDays(from, -1), to]
  } catch (error) {
    if (error instanceof Refusal) return [] // there is no such year, which the usual answer says itself
    throw error
  }
})

/** Returns a day that may be written in any way, such as "31 Dec 2026". Undefined for a text that is no date. */
function dayIn(text: unknown) {
  const instant = new Date(String(text))
  return Number.isNaN(instant.getTime()) ? undefined : today(instant)
}
/**
 * Lists what came in on a day. Each product of a purchase has one row, with its `pur_id` and without what went back. What other programs entered for products
 * that are only bought isn't listed. For a text that is no date the list is empty.
 */
const cameInOnDay =
  (usual: Answer): Answer =>
  async (request, at) => {
    const date = dayIn(request.date)
    if (!date) return done([])
    await tellEntries(at.db)
    const reply = await usual({ ...request, date }, at)
    if (!reply.success) return reply
    const onDay = 'FROM stock_mas s JOIN prod_mas p ON p.id = s.prod_id WHERE s.del_flag = 0 AND s.stock_date >= ? AND s.stock_date < ?'
    const others = await at.db.query(
      `SELECT MIN(s.id) AS id, s.prod_id, p.prod_name, MIN(s.stock_date) AS stock_date, s.pur_id,
         COALESCE(ROUND(SUM(s.qty * s.stock_amt) / SUM(s.qty), 4), MAX(s.stock_amt)) AS stock_amt,
         SUM(s.qty) + COALESCE((SELECT SUM(r.qty) FROM stock_mas r WHERE r.kind = 'purchaseReturn' AND r.pur_id = s.pur_id AND r.prod_id = s.prod_id AND r.del_flag = 0), 0) AS qty
       ${onDay} AND s.kind IN ('purchase', 'opening', '') AND p.prod_cat IN (0, 2)
       GROUP BY s.prod_id, p.prod_name, s.pur_id, CASE WHEN s.pur_id > 0 THEN 0 ELSE s.id END`,
      date,
      endOf(date),
    )
    const bought = await at.db.query<{ id: number }>(`SELECT s.id ${onDay} AND s.created_usr = 0 AND p.prod_cat = 1`, date, endOf(date))
    const entered = (reply.data as Row[]).filter(row => !bought.some(({ id }) => id === row.id))
    return { ...reply, data: [...entered, ...others].toSorted(inOrderOf(({ stock_date, id }) => [stock_date as string, id as number])) }
  }
/** Moves goods on a day that may be written in any way. */
const movedOnAnyDay =
  (usual: Answer): Answer =>
  (request, at) =>
    usual({ ...request, data: { ...request.data, date: dayIn(request.data.date) ?? request.data.date } }, at)
/**
 * Books what a product has sold on a day. Other programs, which name no maker, keep one row for each product and day: what they send is added to that. On a
 * day without any, nothing can come back.
 */
const soldOnAnyDay = (usual: Answer): Answer => {
  const book = movedOnAnyDay(usual)
  return async (request, at) => {
    const { prod_id, qty, date, created_usr, bill_mas_id } = request.data
    const day = dayIn(date)
    if (created_usr || bill_mas_id || !day) return book(request, at)
    const rows = await at.db.query<{ id: number; qty: number; isSum: number }>(
      `SELECT id, qty, kind IN ('sale', 'mixed', '') AND doc_id = 0 AND created_godown_id = ? AS isSum FROM stock_use_mas
       WHERE prod_id = ? AND use_date >= ? AND use_date < ? AND kind NOT IN ('hold', 'release') AND del_flag = 0 ORDER BY id`,
      await placeOf(at.db, at.user.id),
      Number(prod_id),
      day,
      endOf(day),
    )
    const sum = rows.find(({ isSum }) => isSum)
    if (!sum) return rows[0] || qty > 0 ? book(request, at) : done()
    await needOpenYear(at.db, day)
    await at.db.remove('stock_worth', {})
    await at.db.update('stock_use_mas', { id: sum.id }, { qty: Number((sum.qty + Number(qty)).toFixed(4)), use_date: moment(day) })
    return done()
  }
}

// ---- statements

type Row = Record<string, unknown> & { per_id?: number; ord_id?: number; p_name: string; per_amt: number }

/** Returns a comparison for sorting by several keys: the first that differs decides, and a missing one comes last. Capitals make no difference, as in a database. */
const inOrderOf = <Of>(keys: (row: Of) => (string | number | undefined)[]) => {
  const keysOf = (row: Of) => keys(row).map((key = Number.POSITIVE_INFINITY) => (typeof key === 'string' ? key.toLowerCase() : key))
  return (one: Of, other: Of) => {
    const wanted = keysOf(other)
    for (const [place, key] of keysOf(one).entries()) if (key !== wanted[place]) return key < wanted[place]! ? -1 : 1
    return 0
  }
}

/** Names prepaid expenses in one line, such as "Prepaid to Rent". Only the balance sheet has two. */
const prepaidNamed = (says: 'Prepaid to ' | 'Prepaid - ', row: Row): Row => (row.is_prepaid ? { ...row, p_name: row.p_name.replace(/^Prepaid\s+/, says) } : row)

/** The rows of the trial balance for returns. With such a `per_id`, the ledger of `account` shows only its returns. */
const returnRows = [
  { account: heads.sales, per_id: -heads.sales, p_name: 'Sales return', status: 1, stat: 1, source: bookedKinds.salesReturn.source },
  { account: heads.purchases, per_id: -heads.purchases, p_name: 'Purchse return', status: 0, stat: 0, source: bookedKinds.purchaseReturn.source },
]

/** Returns the balances of accounts that other programs keep without a group: only the trial balance has a place for them. */
const ungrouped = (db: Database, { from, to }: Required<Span>) =>
  db.query<Row>(
    `SELECT m.id AS per_id, m.ord_id, m.p_name, m.status, ROUND(SUM(t.per_amt), 2) AS per_amt FROM per_mas m
     JOIN per_mas_trans t ON t.per_id = m.id AND t.del_flag = 0 JOIN fy_mas y ON y.id = t.fy AND y.from_dt >= ? AND y.to_dt <= ?
     WHERE m.del_flag = 0 AND NOT EXISTS (SELECT 1 FROM acc_sub_map g WHERE g.id = m.acc_map_id AND g.del_flag = 0)
     GROUP BY m.id, m.ord_id, m.p_name, m.status`,
    from,
    to,
  )

/**
 * Returns the trial balance with sales and purchases in full. Returns have rows of their own, and so has what sold assets have lost beside what others gained.
 * Capital and loans don't name their owners and lenders. Reserves have a row only where there are some.
 */
async function trialRows(usual: Row[], request: Request, db: Database) {
  const span = await yearOf(db, request)
  const returned: Record<number, number> = await back(db, span)
  const isHead = (row: Row) => !row.categ && !row.is_block && !row.is_otherincome && !row.is_prepaid && !row.is_stock && !row.is_surplus
  // Where as much came back as was sold or bought, the account has no row yet.
  const cleared: number[] = returnRows.flatMap(({ account }) => (returned[account] && !usual.some(row => isHead(row) && row.ord_id === account) ? account : []))
  const added = cleared.length > 0 ? (await allLedgers(db, span)).filter(({ kind, id }) => kind === 'head' && cleared.includes(id)) : []
  const rows: Row[] = [
    ...(await prepaidByName(db, usual, span.to)).filter(({ categ, per_amt }) => categ !== 'gain' && per_amt !== 0),
    ...[...added, ...(await soldLedgers(db, span))].map(onOwnSide),
    ...(await ungrouped(db, span)),
  ]
  const full = rows.map(row => ({
    ...row,
    p_name: prepaidNamed('Prepaid to ', row).p_name.split('\n')[0]!,
    id: row.per_id,
    ord_id: isHead(row) ? row.ord_id : undefined,
    per_amt: roundMoney(row.per_amt + ((isHead(row) && returned[row.ord_id ?? 0]) || 0)),
  }))
  const extra = returnRows.flatMap(({ account, ...own }) => {
    const row = full.find(row => isHead(row) && row.ord_id === account)
    return row && returned[account] ? { ...row, ...own, id: own.per_id, ord_id: undefined, per_amt: returned[account] } : []
  })
  const kept = full.filter(({ per_amt }) => per_amt !== 0) // only goods of an earlier year came back
  const [stock, others] = [kept.filter(row => 'is_stock' in row), kept.filter(row => !('is_stock' in row))]
  others.sort(inOrderOf(row => [(isHead(row) && row.ord_id) || undefined]))
  return [...others, ...extra, ...stock]
}

/** Returns the trading account. The names of sales and purchases contain both figures, the full one and the returns. */
async function tradingRows(rows: Row[], request: Request, db: Database) {
  const returned = await back(db, await yearOf(db, request))
  const named = (name: string, returns: string, amount: number, came: number) => `${name} - ${roundMoney(amount + came)}\n   ${returns} - ${came}`
  const full = rows.map((row): Row => {
    if (row.ord_id === heads.sales) return { ...row, p_name: named('Sales', 'By Sales Return', row.per_amt, returned[heads.sales]!) }
    if (row.ord_id === heads.purchases) return { ...row, p_name: named('Purchase', 'To Purchase Return', row.per_amt, returned[heads.purchases]!) }
    return row
  })
  return full.sort(inOrderOf(row => [Number(row.acc_mn_id), Number(row.stat), String(row.main_head), row.p_name]))
}

/**
 * Returns the kind of a line on the balance sheet. 0: an account, 1: a block of assets, 2: capital or a loan, 3: prepaid, 4: the closing stock, 6: profits that
 * the company keeps.
 */
const kindOf = (row: Row) => (row.is_block ? 1 : row.is_prepaid ? 3 : row.is_stock ? 4 : row.is_surplus ? 6 : row.per_id === undefined ? 2 : 0)

/** The places within their category of lines that aren't accounts, by kind. */
const places: Record<number, number> = { 1: 1, 3: 11, 6: 1.2 }

/** The categories on the balance sheet of lines that aren't accounts, by kind. Their group may stand in another one. */
const categories: Record<number, number> = { 1: 4, 2: 2, 4: 6, 6: 1 }

/** Gives the owners' capital the name of its type, which other programs may have called "Capital Account". */
const capitalNamed = changed<Row[]>(async (rows, _request, db) => {
  const [type] = await db.find('invest_type_mas', { id: CAPITAL })
  const name = type?.invest_type_name || 'Capital'
  const group = await groupFor(db, 'capital')
  const isCapital = ({ sub_id, ord_id, is_invest, p_name }: Row) => sub_id === group && (!ord_id || is_invest) && p_name.split('\n')[0] === 'Capital'
  return rows.map(row => (isCapital(row) ? { ...row, p_name: name + row.p_name.slice('Capital'.length) } : row))
})

/** The place of the owners' row on the balance sheet while none of them has brought in capital. */
const withoutCapital = {
  main_title: 'Balance Sheet',
  main_head: 'Capital',
  sub_head: 'Capital',
  acc_mn_id: 1,
  sub_id: 0,
  stat: 0,
  categary_order: 1,
  sort_id: 1.1,
}

/** Returns the balance sheet's row of the owners while they have no capital: each is named all the same. Returns nothing for a company, or without owners. */
async function ownersWithout(db: Database): Promise<Row[]> {
  const owners = (await isCompany(db)) ? [] : await db.query<{ investor_name: string }>('SELECT investor_name FROM investor_mas WHERE del_flag = 0 ORDER BY id')
  const p_name = ['Capital', ...owners.map(({ investor_name }) => `${investor_name} - 0`)].join('\n   ')
  return owners.length > 0 ? [{ ...withoutCapital, p_name, per_amt: 0, status: 0 }] : []
}

/**
 * Divides the balance sheet's row of the owners: those who have brought in no capital have a row of their own, with what they have earned. `brought`: the names
 * of the others.
 */
function capitalRows(row: Row, brought: readonly string[]): Row[] {
  if (brought.length === 0) return [{ ...row, ...withoutCapital }]
  const owners = row.p_name.split('\n   ').slice(1)
  const nameIn = (owner: string) => owner.slice(0, owner.lastIndexOf(' - '))
  const earning = owners.filter(owner => ![...brought, DIFFERENCE].includes(nameIn(owner)))
  if (earning.length === 0) return [row]
  const earned = sumOf(earning.map(owner => Number(owner.slice(nameIn(owner).length + 3))))
  const named = (names: string[]) => ['Capital', ...names].join('\n   ')
  return [
    { ...row, p_name: named(owners.filter(owner => !earning.includes(owner))), per_amt: roundMoney(row.per_amt - earned) },
    { ...row, ...withoutCapital, p_name: named(earning), per_amt: earned },
  ]
}

/**
 * Returns the balance sheet. Loans from investors have a row that names them, apart from other loans of the same type, except for companies that a code
 * chooses.
 */
async function balanceRows(rows: Row[], request: Request, db: Database, { profile }: Own) {
  const { to } = await yearOf(db, request)
  const lenders = profile === 'companies' ? () => [] : await lendersOf(db, to)
  const isCapital = (row: Row) => kindOf(row) === 2 && row.p_name.split('\n')[0] === 'Capital'
  const brought = await db.query<{ name: string }>(
    `SELECT COALESCE(i.investor_name, m.investor_name) AS name FROM invest_mas m LEFT JOIN investor_mas i ON i.id = m.investor_id
     WHERE m.invest_type = ${CAPITAL} AND m.del_flag = 0 AND m.invest_date < ?`,
    endOf(to),
  )
  const names = brought.map(({ name }) => name)
  const isShared = names.length === 0 || !(await isCompany(db)) // a company's owners have no part of the profit
  const apart = (await prepaidByName(db, rows, to)).filter(row => !row.is_prepaid || row.per_amt !== 0)
  const owned = apart.flatMap(row => (isCapital(row) && isShared ? capitalRows(row, names) : [row]))
  const [advances] = await db.find('per_mas', { id: heads.advancePaid }) // prepaid expenses are advances, and stand where these do
  const known = [...owned, ...(rows.some(isCapital) ? [] : await ownersWithout(db))].flatMap((row): Row[] => {
    const is_block = kindOf(row)
    const categary_order = isCapital(row) ? 1 : (categories[is_block] ?? row.categary_order)
    const place = { ...row, is_block, categary_order, sort_id: places[is_block] ?? row.sort_id, ord_id: is_block ? undefined : row.ord_id }
    if (is_block === 6) return [{ ...place, sub_id: 0, main_head: row.p_name, sub_head: row.p_name }] // a group of its own
    if (is_block === 3) return [{ ...place, categary_order: advances?.categary_order || row.categary_order }]
    if (is_block !== 2) return [place]
    const loan = { ...place, sort_id: Math.min(Number(row.sort_id), 2) }
    const named = lenders(row.p_name)
    if (named.length === 0) return [loan]
    const p_name = [row.p_name, ...named.map(({ lender, amount }) => `${lender} - ${roundMoney(amount)}`)].join('\n   ')
    const others = roundMoney(row.per_amt - named.reduce((sum, { amount }) => sum + amount, 0))
    return others > 0
      ? [
          { ...loan, p_name, per_amt: roundMoney(row.per_amt - others) },
          { ...loan, per_amt: others },
        ]
      : [{ ...loan, p_name }]
  })
  return known.sort(inOrderOf(row => [row.is_stock ? undefined : Number(row.is_block), Number(row.stat), Number(row.sub_id), row.ord_id]))
}

/**
 * SQL for the lines of all sold assets, on sales bills and on a school's fee bills. `worth`: what the line stood for in the books. `unbooked`: what it gained, or
 * lost when below 0, on a bill that has no accounts yet; else 0.
 */
const soldLines = (['sale', 'feeBill'] as const)
  .map(kind => {
    const { bill, lines, type } = trades[kind]
    return `SELECT ${dayPart('b.inv_date')} AS day, l.prod_id, l.tot_price, l.qty * l.book_value AS worth,
        CASE WHEN EXISTS (SELECT 1 FROM ${documents[kind].header} h WHERE h.inv_id = b.id AND h.del_flag = 0) THEN 0
          ELSE l.tot_price - l.qty * l.book_value END AS unbooked
      FROM ${bill} b JOIN ${lines} l ON l.bill_mas_id = b.id AND l.del_flag = 0 WHERE b.${type} = 1 AND b.del_flag = 0`
  })
  .join(' UNION ALL ')

/**
 * Answers what the sold assets of each block gained and lost, also what they brought and what they stood for in the books. Without a year: since the beginning,
 * also on bills without accounts. These aren't in the statements of a year.
 */
const soldBlocks: Answer = async (request, { db }) => {
  const isOfYear = Number(request.fy_id) > 0
  const { from, to } = isOfYear ? await yearOf(db, request) : { from: '0000-01-01', to: '9999-12-31' }
  const more = isOfYear ? '0' : 'l.unbooked'
  const sold = await db.query<{ id: number; block_name: string; total_sale_value: number; total_book_value: number; gained: number; lost: number }>(
    `SELECT k.id, k.block_name, ROUND(SUM(l.tot_price), 2) AS total_sale_value, ROUND(SUM(l.worth), 2) AS total_book_value,
       SUM(CASE WHEN ${more} > 0 THEN ${more} ELSE 0 END) AS gained, SUM(CASE WHEN ${more} < 0 THEN -${more} ELSE 0 END) AS lost
     FROM (${soldLines}) l JOIN block_sub i ON i.id = l.prod_id JOIN block_mas k ON k.id = i.block_id WHERE l.day BETWEEN ? AND ? GROUP BY k.id, k.block_name`,
    from,
    to,
  )
  const booked = await soldAssets(db, { from, to })
  const others = sold.filter(({ id }) => !booked.some(block => block.id === id)).map(block => ({ ...block, total_profit: 0, total_loss: 0 }))
  const blocks = [...booked, ...others].map(({ id, block_name, total_profit, total_loss }) => {
    const { total_sale_value, total_book_value, gained = 0, lost = 0 } = sold.find(block => block.id === id) ?? {}
    const result = { total_profit: roundMoney(total_profit + gained), total_loss: roundMoney(total_loss + lost) }
    return { block_id: id, block_name, total_sale_value, total_book_value, ...result, acc_mn_id: 3 }
  })
  const changed = blocks.filter(({ total_profit, total_loss }) => total_profit > 0 || total_loss > 0)
  return done(changed.sort(inOrderOf(({ block_name }) => [block_name])))
}

// ---- the day book

interface Listed {
  txn_type: string
  doc: number
  entry: number
  pass_id: number
  debit: number
  credit: number
  cash_amt: number | null
  bank_amt: number | null
  credit_amt: number | null
  ref_no: string
  name: string
}
/** Returns how much of each document an advance has paid, and what is left of each advance, by type and id. */
async function advancesIn(db: Database) {
  const found = new Map<string, number>()
  for (const kind of ['sale', 'purchase', 'expense', 'advanceReceived', 'advancePaid', 'prepaid', 'employeeAdvance'] as const) {
    const { header } = documents[kind]
    const amount = header === 'adv_pay' ? 'rem_adv_amt' : 'adv_inv_amt'
    for (const row of await db.query<{ id: number; amount: number }>(`SELECT id, ${amount} AS amount FROM ${header} WHERE ${amount} <> 0 AND del_flag = 0`))
      found.set(`${bookedKinds[kind].called} ${row.id}`, row.amount)
  }
  return found
}

const billed = ['sale', 'purchase', 'expense'] as const

/** Returns the documents whose bill or party the database doesn't have (any more), by type and id. An advance may have no party. */
async function orphansIn(db: Database) {
  const lacks = (table: string, column: string) => `h.${column} <> 0 AND NOT EXISTS (SELECT 1 FROM ${table} t WHERE t.id = h.${column})`
  const lacking = {
    sale: `${lacks(trades.sale.bill, 'inv_id')} OR ${lacks('cus_mas', 'cus_id')}`,
    purchase: `${lacks(trades.purchase.bill, 'inv_id')} OR ${lacks('cus_mas', 'cus_id')}`,
    advanceReceived: lacks('cus_mas', 'cus_id'),
    advancePaid: lacks('cus_mas', 'cus_id'),
  }
  const found = new Set<string>()
  for (const kind of ['sale', 'purchase', 'advanceReceived', 'advancePaid'] as const) {
    const { header, which = '1 = 1' } = documents[kind]
    for (const { id } of await db.query<{ id: number }>(`SELECT h.id FROM ${header} h WHERE h.del_flag = 0 AND ${which} AND (${lacking[kind]})`))
      found.add(`${bookedKinds[kind].called} ${id}`)
  }
  return found
}

/** Returns later payments' documents whose own row another program has deleted, in the form of that row. `lone`: these payments, `kind`: of what they are. */
async function withoutOwnRow(db: Database, kind: (typeof billed)[number], lone: readonly Listed[]) {
  if (lone.length === 0) return []
  const { header, total, flow, number = "''", opens = 'h.id' } = documents[kind]
  const found = await db.query<{ doc: number; pass_id: number; ref_no: string; total: number }>(
    `SELECT h.id AS doc, ${opens} AS pass_id, ${number} AS ref_no, ${total} AS total FROM ${header} h WHERE h.id IN ${among(lone.map(({ doc }) => doc))}`,
  )
  return found.map(({ total, ...row }) => ({ ...row, entry: 0, debit: flow === 1 ? 0 : total, credit: flow === 1 ? total : 0 }))
}

/** Returns what later payments clear, by type and id of the payment, where that is more than their money. */
async function clearedIn(db: Database) {
  const found = new Map<string, number>()
  for (const kind of billed) {
    const { money, owed = 'm.in_credit' } = documents[kind]
    const rows = await db.query<{ id: number; cleared: number }>(
      `SELECT m.id, ${owed} AS cleared FROM ${money} m WHERE m.entry_stat = 1 AND m.del_flag = 0 AND ${owed} <> m.in_cash + m.in_bank`,
    )
    for (const { id, cleared } of rows) found.set(`${bookedKinds[kind].called} ${id}`, cleared)
  }
  return found
}

/** Returns the fields of a day book row that differ. `taxable`: an expense's amount without its tax. */
type BookWording = (row: Listed & { amount: number }, taxable: number) => Partial<Listed & { amount: number }>
const paidOut =
  (txn_type: string): BookWording =>
  ({ amount }) => ({ txn_type, debit: 0, credit: amount })
/** The rows that other programs on the same books know in other words than today's list, by type. They have all paid advances on the credit side. */
const bookWording: Record<string, BookWording> = {
  [bookedKinds.expense.called]: (_row, taxable) => ({ txn_type: 'EXPENSE', ref_no: '', name: '', amount: taxable, debit: taxable }),
  [bookedKinds.purchase.called]: ({ pass_id }) => ({ ref_no: String(pass_id) }),
  [bookedKinds.advancePaid.called]: paidOut('ADVANCE_PAID'),
  [bookedKinds.prepaid.called]: paidOut('ADVANCE_PAID'),
  [bookedKinds.employeeAdvance.called]: paidOut(''),
}

/**
 * Returns the day book with each payment shown as its whole document, under that one's name. Rows with the same `document` show the same one. `shown` has what
 * today's list shows where the row itself is worded for other programs.
 */
async function wholeDocuments(rows: Listed[], _request: Request, db: Database) {
  const [advances, orphans, cleared] = [await advancesIn(db), await orphansIn(db), await clearedIn(db)]
  const spent = new Map((await db.query<{ id: number; exp_amt: number }>('SELECT id, exp_amt FROM exp_mas')).map(({ id, exp_amt }) => [id, exp_amt]))
  const later = new Map<string, string>(billed.map(kind => [bookedKinds[kind].later!.called, bookedKinds[kind].called]))
  const own = new Map<string, Pick<Listed, 'doc' | 'entry' | 'pass_id' | 'ref_no' | 'debit' | 'credit'>>(
    rows.flatMap(row => (row.entry === 0 ? [[`${row.txn_type} ${row.doc}`, row]] : [])),
  )
  for (const kind of billed) {
    const { called } = bookedKinds[kind]
    const lone = rows.filter(({ txn_type, doc }) => later.get(txn_type) === called && !own.has(`${called} ${doc}`))
    for (const row of await withoutOwnRow(db, kind, lone)) own.set(`${called} ${row.doc}`, row)
  }
  return rows.flatMap(row => {
    const called = later.get(row.txn_type) ?? row.txn_type
    if (orphans.has(`${called} ${row.doc}`)) return []
    const whole = own.get(`${called} ${row.doc}`) ?? row
    const amount = Math.max(whole.debit, whole.credit)
    const [in_cash, in_bank] = [row.cash_amt ?? 0, row.bank_amt ?? 0]
    const in_credit = called === row.txn_type ? (row.credit_amt ?? 0) : (cleared.get(`${called} ${row.entry}`) ?? roundMoney(in_cash + in_bank))
    const money = { in_cash, in_bank, in_credit, advance_amt: advances.get(`${called} ${whole.doc}`) ?? 0 }
    const named =
      called === row.txn_type ? {} : { txn_type: called, pass_id: whole.pass_id, ref_no: whole.ref_no, pays: { called: row.txn_type, doc: row.doc } }
    const document = `${called} ${whole.doc} ${whole.entry}`
    const listed = { ...row, ...money, ...named, document, amount, debit: whole.debit && amount, credit: whole.credit && amount }
    const wording = bookWording[called]
    if (!wording) return listed
    const { txn_type, ref_no, name, debit, credit } = listed
    return { ...listed, ...wording(listed, spent.get(row.doc) ?? 0), shown: { txn_type, ref_no, name, debit, credit } }
  })
}

// ---- ledgers

interface Lines {
  debitRows: { date: string; amount: number; sort_date?: string; isBalance?: true }[]
  creditRows: Lines['debitRows']
}
/** Returns lines with their days as these companies know them. A balance brought down comes from no table, so it has no `source`. */
const dated = (rows: Lines['debitRows'], from: string) =>
  rows.map(row => ({ ...row, date: formatDateSafe(row.sort_date || from), ...(row.isBalance && { source: undefined }) }))

const entries = changed<Lines & Request>((data, { args }) => ({
  ...data,
  debitRows: dated(data.debitRows, args.from || ''),
  creditRows: dated(data.creditRows, args.from || ''),
}))

/** Makes an answer whose lines have the wording of these companies. The opening balance stays as it is, except for the fields in `opening`. */
const worded = (wordingOf: (db: Database, rows: readonly PartyLine[]) => Wording | Promise<Wording>, named: object = {}, opening: object = {}) =>
  changed<Record<'debitRows' | 'creditRows', PartyLine[]>>(async (data, { args }, db, { profile }) => {
    const bareDay = profile === 'second' ? '' : args.from || '' // for lines without a day of their own
    const lines = async (rows: PartyLine[]) => {
      const wording = await wordingOf(
        db,
        rows.filter(({ isBalance }) => !isBalance),
      )
      const own = rows.flatMap(row => (row.isBalance ? { ...row, ...opening } : wording(row)))
      const isResult = ({ details }: PartyLine) => details === 'Profit Transfer' || details === 'Loss Transfer'
      // Last year's profit or loss comes last here. The page sorts the entries by day again.
      const [others, results] = [own.filter(row => !isResult(row)), own.filter(isResult)]
      return dated([...others, ...results.map(({ sort_date, source, ...row }) => (sort_date ? { ...row, sort_date } : row))] as Lines['debitRows'], bareDay)
    }
    return { ...data, ...named, ...withTotals(await lines(data.debitRows), await lines(data.creditRows)) }
  })
const reserves = 'Reserves & Surplus'

/** Refuses a request that doesn't say what the year before has earned. An empty text says that the ledger has no part of it. */
const needResult =
  (usual: Answer): Answer =>
  (request, at) => {
    if (request.args.pl === undefined) throw new Refusal('The profit or loss (pl) is missing')
    return usual(request, at)
  }

/** Lists the profit or loss that the request names as a line of its own, also when the period begins within a year or has no first day. */
const withResult =
  (usual: Answer): Answer =>
  (request, at) => {
    const { pl } = request.args
    if (!pl) return usual(request, at)
    const line = (particulars: string, details: string, amount: number) =>
      amount > 0 ? [{ date: '', sort_date: '', particulars, details, ref: '', amount }] : []
    return changed<Lines & Request>(data => {
      const debitRows = [...data.debitRows, ...line('To Capital', 'Loss Transfer', Number(pl.loss))]
      const creditRows = [...data.creditRows, ...line('By Capital', 'Profit Transfer', Number(pl.profit))]
      return { ...data, ...withTotals(debitRows, creditRows) }
    })(usual)({ ...request, args: { ...request.args, pl: { profit: 0, loss: 0 } } }, at)
  }

/** Makes the answer with an empty ledger. */
const withoutLines = changed<object>(data => ({ ...data, debitRows: [], creditRows: [], debitTotal: 0, creditTotal: 0, maxTotal: 0 }))

/** Returns an account's opening balance, and then each document's entries part by part. With a `per_id` of `returnRows`, only returns. */
async function headAccount(data: Lines & Request, { args }: Request, db: Database) {
  const returns = returnRows.find(({ per_id }) => per_id === Number(args.per_id))
  const head = returns?.account ?? Number(args.per_id)
  const [account] = await db.find('per_mas', { id: head, del_flag: 0 })
  if (!account) return emptyLedger(Number(args.per_id))
  const isAsked = ({ source }: { source: string }) => !returns || source === returns.source
  // Without a first day all entries are listed, also those without a date, and nothing is brought down.
  const { debit, credit } = await headLines(db, head, { from: args.from || '', to: args.to || '9999-12-31' })
  const before = (rows: Lines['debitRows']) => rows.filter(({ isBalance }) => isBalance && args.from)
  const debitRows = dated([...before(data.debitRows), ...debit.filter(isAsked)], args.from || '')
  const creditRows = dated([...before(data.creditRows), ...credit.filter(isAsked)], args.from || '')
  const named = returns && (await ledgerHead(db, { kind: 'head', id: head })) // otherwise `data` has the account's name already
  return { ...data, ...named, ...withTotals(debitRows, creditRows) }
}

/** What was withheld from wages for nobody in particular. Without such money there is no ledger with the id 0. */
const withheld = (usual: Answer) => entries(changed<Lines & Request>(data => (data.maxTotal ? data : emptyLedger(0)))(usual))

/** True when ledgers of parties and incomes start with their opening balance, as the second kind of program had it. */
const bringsDown = ({ profile }: Own) => profile === 'second'

/** The kinds of the list of ledgers, in its order. Accounts have none of these marks and come first. */
const listed = [
  'is_customer',
  'is_student',
  'is_otherincome',
  'is_invest',
  'is_prepaid',
  'is_stock',
  'is_surplus',
  'is_block',
  'is_employee',
  'is_orgbank',
  'categ',
]
const placeIn = (row: Row) => [listed.findIndex(mark => row[mark]), Number(row.categ === 1)]

/**
 * Returns the accounts that `rows` lacks though their balance began to move in a period: other programs move balances without a document, and parts of years are
 * summed up from documents.
 */
async function movedAlone(db: Database, rows: readonly Row[], from: Day, to: Day) {
  const moved = await db.query<{ per_id: number }>(
    `SELECT t.per_id FROM per_mas_trans t JOIN per_mas m ON m.id = t.per_id LEFT JOIN acc_sub_map g ON g.id = m.acc_map_id
     WHERE t.del_flag = 0 AND t.per_amt <> 0 AND t.trans_date < ? AND (t.trans_date >= ? OR g.acc_main_id = 1)`,
    endOf(to),
    from,
  )
  const known = new Set(rows.filter(row => placeIn(row)[0] === -1).map(({ id }) => id))
  const lacking = new Set(moved.flatMap(({ per_id }) => (known.has(per_id) ? [] : per_id)))
  if (lacking.size === 0) return []
  const [years] = await db.query<Required<Span>>(
    'SELECT MIN(from_dt) AS "from", MAX(to_dt) AS "to" FROM fy_mas WHERE del_flag = 0 AND from_dt <= ? AND to_dt >= ?',
    to,
    from,
  )
  if (!years?.from) return []
  const grouped = (await allLedgers(db, years)).filter(({ kind }) => kind === 'head').map(onOwnSide)
  return [...grouped, ...(await ungrouped(db, years))].flatMap(row => (lacking.has(row.per_id ?? 0) ? { ...row, id: row.per_id } : []))
}

/**
 * Returns the list of ledgers as other programs know it. `per_amt` is what a party's documents come to, all that is invested on whatever day, what was paid in
 * advance in the period, or all that was sold or bought, with what came back; screens show `balance` instead. Parties with an empty ledger are left out. Capital
 * and loans of later days are listed, too.
 */
async function forOthers(db: Database, rows: readonly Row[], from: Day, to: Day) {
  const partyIn = await partiesIn(db, from, to)
  const returned: Record<number, number> = await back(db, { from, to })
  const investments = await db.query<Row>(
    `SELECT t.id, t.id AS ord_id, t.invest_type_name AS p_name, 0 AS status, 1 AS is_invest, g.descr AS main_head, g.categary_order, SUM(m.invest_amt) AS per_amt
     FROM invest_mas m JOIN invest_type_mas t ON t.id = m.invest_type AND t.del_flag = 0 JOIN acc_sub_map g ON g.id = t.bal_map
     WHERE m.del_flag = 0 GROUP BY t.id, t.invest_type_name, g.descr, g.categary_order ORDER BY t.id`,
  )
  const advances = await db.query<{ id: number; name: string; amount: number }>(
    `SELECT ${prepaidId('a')} AS id, CONCAT('Prepaid - ', COALESCE(a.adv_name, '')) AS name, a.adv_amt AS amount FROM adv_pay a
     WHERE a.adv_stat = 1 AND a.del_flag = 0 AND ${inPeriod('a.adv_date')}`,
    from,
    to,
  )
  const later = investments.filter(({ id, per_amt }) => per_amt > 0 && !rows.some(row => row.is_invest && row.id === id))
  return [...rows, ...later.map((row): Row => ({ ...row, per_amt: 0 }))].flatMap((row): Row[] => {
    const as = (per_amt: number) => [{ ...row, per_amt, balance: row.per_amt ?? 0 }]
    if (row.is_customer) {
      const amount = partyIn(Number(row.id))
      return amount === undefined ? [] : as(amount).map(party => ({ ...party, status: 0 }))
    }
    if (row.is_invest) return as(investments.find(({ id }) => id === row.id)?.per_amt ?? 0)
    if (row.is_prepaid) return as(sumOf(advances.flatMap(({ id, name, amount }) => (id === row.id && name === row.p_name ? amount : []))))
    if (row.is_surplus) return as(0)
    const came = (placeIn(row)[0] === -1 && returned[row.ord_id ?? 0]) || 0
    return came ? as(roundMoney(row.per_amt + came)) : [row]
  })
}

/**
 * Lists ledgers by their kinds, and parties with the balances of their ledgers, in which an unused advance isn't. Without `balances`, the rows are those of
 * `forOthers`.
 */
const withPartyBalances = changed<Row[]>(async (ledgers, { fromDate, toDate, balances }, db) => {
  const others = balances ? [] : await movedAlone(db, ledgers, fromDate, toDate)
  const rows = (await prepaidByName(db, [...ledgers, ...others], toDate)).map(row => prepaidNamed('Prepaid - ', row))
  if (!balances) return (await forOthers(db, rows, fromDate, toDate)).sort(inOrderOf(placeIn))
  const next = addDays(toDate, 1)
  const [sold, bought] = [await balancesBefore(db, 'sale', next), await balancesBefore(db, 'purchase', next)]
  const balanceOf = ({ id, categ }: Row) => (categ === 1 ? 0 : sold(Number(id))) + (categ === 0 ? 0 : bought(Number(id)))
  const withParties = rows.map(row => (row.is_customer ? { ...row, per_amt: roundMoney(balanceOf(row) * (row.status ? 1 : -1)) } : row))
  return withParties.sort(inOrderOf(placeIn))
})

/** Answers a party's ledger; nothing when the request is for no party, or for none of the sides of trade. */
const party: Answer = async ({ args }, at) => {
  const isParty = Number(args.isCustomer) === 1 && [0, 1, 2].includes(Number(args.categ || 0))
  return isParty ? done({ ...(await partyAccount(at.db, args, bringsDown(at))), nominal: false }) : done(null, { instead: null })
}

/** Answers the ledger of an income. Its lines have the name of the income's type, however the money came in. */
const income = changed<{ debitRows: PartyLine[]; creditRows: PartyLine[] }>(async (data, { args }, db, own) => {
  const id = Number(args.per_id) || 0
  const [type] = await db.find('income_mas', { id })
  const named = (rows: PartyLine[], side: string) =>
    rows.flatMap(({ details, ...row }) => {
      const own = { details: details === bookedKinds.otherIncome.register ? '' : details, particulars: `${side} ${type?.income_name ?? ''}` }
      return row.isBalance ? [] : { ...row, ...own, date: formatDateSafe(row.sort_date) }
    })
  const [before] = await db.query<{ sum: number }>(
    `SELECT COALESCE(SUM(amount), 0) AS sum FROM ${besideHeads} p WHERE ledger = 'income' AND ledger_id = ? AND day < ?`,
    id,
    bringsDown(own) ? String(args.from || '') : '',
  )
  return {
    ...data,
    ...ledgerWithTotals('Other Income', id, { debit: named(data.debitRows, 'To'), credit: named(data.creditRows, 'By') }, -roundMoney(before!.sum)),
  }
})

/** Also finds accounts that aren't for expenses, such as PF Payable: such companies may spend on each of them. Other receivables are known by their documents. */
const everyAccount = changed<{ id: number; name: string; type: string }[]>(async (found, { text }, db) => {
  if (!String(text ?? '').trim()) return found
  const like = await db.query<{ id: number; name: string }>(
    `SELECT id, p_name AS name FROM per_mas WHERE del_flag = 0 AND id NOT IN ${among([...systemHeads, heads.otherReceivables])} AND INSTR(LOWER(p_name), ?) > 0 ORDER BY p_name`,
    String(text).toLowerCase(),
  )
  const isAccount = ({ type }: { type: string }) => type === 'mas'
  const others = like.filter(({ id }) => !found.some(row => isAccount(row) && row.id === id)).map(row => ({ ...row, type: 'mas' }))
  return [...found, ...others].sort((one, other) => Number(isAccount(other)) - Number(isAccount(one)))
})

/** An advance is paid to an expense account or a supplier, or to a customer from whom the company has bought, too. */
const sellersOnly = changed<{ id: number; type: string }[]>(async (found, _request, db) => {
  const sellers = await db.query<{ id: number }>('SELECT id FROM cus_mas WHERE cus_cat = ? UNION SELECT cus_id FROM pur_order_mas WHERE del_flag = 0', supplier)
  const ids = new Set(sellers.map(({ id }) => id))
  return found.filter(({ id, type }) => type !== 'customer' || ids.has(id))
})

/**
 * Lists a paid advance under the name that was entered with it. The employee of an advance is named in `emp_name`, and so is a deleted customer: other programs
 * on the same books know such an advance without a name.
 */
const payeesNamed = changed<{ id: number; name: string; adv_name: string; per_sub_id: number }[]>(async (rows, _request, db) => {
  const gone = await db.query<{ id: number }>(
    'SELECT a.id FROM adv_pay a JOIN cus_mas c ON c.id = a.cus_id AND c.del_flag = 1 WHERE a.per_sub_id = ?',
    heads.advanceReceived,
  )
  const isNameless = (row: (typeof rows)[number]) => row.per_sub_id === heads.employeeAdvance || gone.some(({ id }) => id === row.id)
  return rows.map(row => {
    if (isNameless(row)) return { ...row, name: '', emp_name: row.name }
    return row.per_sub_id === heads.advancePaid ? { ...row, name: row.adv_name || row.name } : row
  })
})

/** Answers once each product has a batch at its price, also when another program has added or changed it. */
const withBatches = after(tellPrices)

/** Answers once the books know all fixed assets that other programs have sold and bought. */
const withAssets = after(tellAssets)

/** Answers once the books know the money of all incomes and withdrawals that other programs have entered. */
const withMoney = after(tellMoney)

/** Answers once the books know all that other programs have entered beside bills, purchases and expenses. */
const withAll = (usual: Answer) => withMoney(withAllReturns(withAssets(usual)))

/** Answers with other income in the order of the names, with the account that these companies have it in. */
const incomeRows = (usual: Answer) =>
  withMoney(changed<{ income_name: string }[]>(rows => rows.map(row => ({ ...row, acc_mn_id: 3 })).sort(inOrderOf(({ income_name }) => [income_name])))(usual))

/** Keeps a product's own price the same as that of its newest batch. */
const keepPrice = (usual: Answer): Answer =>
  withBatches(async (request, at) => {
    const reply = await usual(request, at)
    if (reply.success)
      for (const { id, prod_price } of await at.db.query<{ id: number; prod_price: number }>(
        `SELECT p.id, b.prod_price FROM prod_mas p JOIN prod_batch b ON b.id = (SELECT MAX(n.id) FROM prod_batch n WHERE n.prod_id = p.id AND n.del_flag = 0)
         WHERE p.prod_price <> b.prod_price`,
      ))
        await at.db.update('prod_mas', { id }, { prod_price })
    return reply
  })

/** Also saves the price that is sent with a product, when the product has only one batch. Otherwise each batch is saved with its own price. */
const withPrice =
  (usual: Answer): Answer =>
  async (request, at) => {
    const reply = await usual(request, at)
    const { id, prod_price } = request.product
    const [batch, other] = await at.db.find('prod_batch', { prod_id: Number(id) || 0, del_flag: 0 })
    if (reply.success && prod_price !== undefined && batch && !other) await at.db.update('prod_batch', { id: batch.id }, { prod_price })
    return reply
  }

/** Sorts a list with the newest first. Only the debts of one party, asked for without a period, stay as they are: a payment settles the oldest first. */
const newestFirst = changed<{ acc_id?: number; exp_id?: number }[]>((rows, { fd, cus_id }) =>
  fd || !cus_id ? rows.toSorted((one, other) => (other.acc_id ?? other.exp_id ?? 0) - (one.acc_id ?? one.exp_id ?? 0)) : rows,
)

/** Also deletes the items of fixed assets, whose blocks are empty by then, and the balances that other programs keep with the accounts. */
const emptyAssets =
  (usual: Answer): Answer =>
  async (request, at) => {
    await at.db.remove('block_sub', {})
    await at.db.update('per_mas', {}, { per_amt: 0 })
    return usual(request, at)
  }

const lacked = lackedWith({})
const closed = closedBy(lacked).flatMap(name => screens[name].menu ?? [])
const off = offWithout(lacked)
/** Leaves out the screens that need a cloud: nobody can be allowed to use them. */
const withoutClosed = changed<PermissionSet>(set => ({ ...set, menus: set.menus.filter(({ id }) => !closed.includes(id)) }))

/** The answers that differ, by endpoint. */
export const differently: Differently = {
  ...entered,
  /** Several PCs may share a user, so logging out on one leaves the others logged in. After a login by one-time password only one PC is logged in. */
  logout_desk: usual => (request, at) => (at.profile === 'companies' ? usual(request, at) : done()),
  /** PCs with the same user share its key too. When users change their own password, all must log in again. */
  orgUsersUpdate_desk: usual => async (request, at) => {
    const reply = await usual(request, at)
    const isOwn = reply.success && request.password && Number(request.target_user_id) === at.user.id && at.profile !== 'companies'
    if (isOwn) await at.db.update('user_mas', { id: at.user.id }, { desk_auth_key: null })
    return reply
  },
  getMenuAccess: changed<MenuAccessRow[]>(rows => [...rows, ...closed.map(menu_id => ({ menu_id, stat: 0 }))]),
  accessPermGet_desk: withoutClosed,
  accessPermSave_desk: withoutClosed,
  /** Settings that need a cloud are off, whatever older programs have saved. Their saved values stay. */
  getSettings: changed<Record<string, string>>(kept => ({ ...kept, ...Object.fromEntries(off.map(name => [name, '0'])) })),
  saveSettings: usual => (fields, at) => usual(Object.fromEntries(Object.entries(fields).filter(([name]) => !off.includes(name))), at),

  addProduct_desk: keepPrice,
  updateProduct_desk: usual => keepPrice(withPrice(usual)),
  addProductBatch_desk: keepPrice,
  updateProductBatch_desk: keepPrice,
  importProductsExcel_desk: keepPrice,
  bulkCreateMenuProducts_desk: keepPrice,

  getProducts_desk: withBatches,
  getBillingData_desk: usual => withBatches(catalogueFor(false)(usual)),
  getBillingpurchaseData_desk: usual => withBatches(catalogueFor(true)(boughtOnly(usual))),
  getBillingpurchaseDataother_desk: usual => withBatches(catalogueFor(true)(usual)),
  getCustomerDetails_desk: onItsSide(false),
  getpurchaseCustomerDetails_desk: onItsSide(true),
  getPartyList_desk: changed<ListedParty[]>((parties, { cus_cat }) => partiesFor(parties, Number(cus_cat) === supplier)),
  getLastInvoiceNumber_desk: nextShown(0),
  getLastInvoiceNumberBlock_desk: nextShown(1),
  generateInvoice_desk: takenOver('sale', saveSale),
  getLastPurchaseInvoiceNumber_desk: nextBought,
  generatepurchase_invoice_desk: takenOver('purchase', saveBought),
  getInvoiceReport_desk: inWholePeriod,
  getpurchaseReport_desk: inWholePeriod,

  ...Object.fromEntries(Object.keys(gst.answers).map(name => [name, withAllReturns])),
  getSalesReport_desk: usual => async (request, at) => ((await sellsPlates(at.db)) ? soldByClass : usual)(request, at),
  getDashboardStats_desk: usual => async (request, at) => {
    const { shows } = await tileRights(at.db, at.user)
    // The second kind of program gives no figures at all where one of their accounts is gone.
    if (at.profile === 'second' && (await at.db.query(`SELECT id FROM per_mas WHERE id IN ${among(shown)} AND del_flag = 0`)).length < shown.length)
      throw new Error('Cash, bank, debtors or creditors have no account')
    const [found] = await at.db.query<Record<string, number>>(figures)
    const own = Object.entries(found!).flatMap(([name, figure]) => (shows(beside[name] ?? name) ? [[name, roundMoney(figure)]] : []))
    return changed<object>(data => ({ ...inOrder, ...data, ...Object.fromEntries(own) }))(usual)(request, at)
  },
  getClosingStock_desk: closingStock,
  getStockEntriesByDate_desk: cameInOnDay,
  saveStockUseRow_desk: movedOnAnyDay,
  saveStockSales_desk: soldOnAnyDay,
  saveStockRowpurchase_desk: movedOnAnyDay,
  /** Without a day: all that the product has, whenever and wherever. */
  getTotalPlateByProduct_desk: usual => async (request, at) =>
    request.inv_date ? usual(request, at) : done(undefined, { total_plate: await stockOf(at.db, Number(request.prod_id) || 0, '2999-12-31') }),
  /** Entries may be dated in every financial year that the company has. */
  getActiveFy_desk: changed<object | null>(
    async (year, _request, db) =>
      year && { ...year, ...(await db.query('SELECT MIN(from_dt) AS open_from, MAX(to_dt) AS open_to FROM fy_mas WHERE del_flag = 0'))[0] },
  ),

  getAdvances_desk: payeesNamed,
  searchParticular_desk: everyAccount,
  searchParticularadv_desk: usual => everyAccount(sellersOnly(usual)),
  getDebtorsList_desk: usual => withAllReturns(newestFirst(usual)),
  getPurchaseCreditorsList_desk: usual => withAllReturns(newestFirst(usual)),
  getCreditorsList_desk: newestFirst,
  deleteDemoData: emptyAssets,

  getStockPLData_desk: withStock,
  getNetSales: withAllReturns,
  getWorkingCapitalData: withAllReturns,
  getGrossProfitRatio: usual => withAllReturns(withAssets(withStock(usual))),
  getStockTurnoverRatio: withStock,
  getTrialBalance_desk: usual => withMoney(withAllReturns(withAssets(withStock(capitalNamed(changed(trialRows)(usual)))))),
  getTradingPL_desk: usual => withAllReturns(withAssets(changed(tradingRows)(usual))),
  getOtherIncomePL_desk: incomeRows,
  getOtherIncomePL_desknon: incomeRows,
  getOtherIncome_desk: withMoney,
  getOtherIncomeById_desk: withMoney,
  updateOtherIncome_desk: usual => withMoney(entered.updateOtherIncome_desk!(usual)),
  deleteOtherIncome_desk: usual => withMoney(entered.deleteOtherIncome_desk!(usual)),
  getBlockProfitLoss_desk: () => withAssets(soldBlocks),
  getActiveBlockSubs_desk: withAssets,
  getActiveBlockSubssalesdrop_desk: withAssets,
  getOldBlockAmountsForAccounting_desk: withAssets,
  getOldBlocksalesAmountsForAccounting_desk: withAssets,
  getBalanceSheet_desk: usual => withMoney(withAllReturns(withAssets(withStock(capitalNamed(changed(balanceRows)(usual)))))),
  getAllSalesReturns_desk: withAllReturns,
  getAllPurchaseReturns_desk: withAllReturns,
  getDayBook_desk: usual => withMoney(withAllReturns(changed(wholeDocuments)(usual))),
  getLedgerBalance_desk: usual => withAll(capitalNamed(withPartyBalances(usual))),

  ...Object.fromEntries(['orgbnak', 'block', 'employee', 'newstud'].map(kind => [`getParticularTransactionsl${kind}_desk`, entries])),
  getParticularTransactionslinvest_desk: usual =>
    needResult((request, at) => {
      const isCapital = Number(request.args.per_id) === CAPITAL // no profit belongs to a loan
      return worded(investmentWording, { per_name: 'Investment', ord_id: null, status: 0 })(withMoney(isCapital ? withResult(usual) : usual))(request, at)
    }),
  getParticularTransactionslreserve_desk: usual =>
    needResult((request, at) => {
      const named = { per_name: at.profile === 'second' ? 'Investment' : reserves, ord_id: null, status: 0 }
      const answer = worded(() => row => [{ ...row, particulars: reserves }], named)(withResult(usual))
      return (request.args.pl ? answer : withoutLines(answer))(request, at)
    }),
  getParticularTransactionslstock_desk: worded(
    () => row => [row],
    { per_id: null, per_name: 'Stock', ord_id: null, status: 1 },
    { details: 'Opening Stock', source: 'opening_stock', isBalance: false },
  ),
  getParticularTransactionslprepaid_desk: worded(prepaidWording, { per_name: 'Prepaid Expense', ord_id: null, status: 1 }),
  getParticularTransactionslnewcus_desk: () => withAllReturns(party),
  /** An advance is in a party's ledger only once it is used. */
  getPartyUnusedAdvances_desk: () => () => done([]),
  getParticularTransactionslother_desk: usual => withMoney(income(usual)),
  getParticularTransactions: withAll,
  getParticularTransactionsl_desk: usual => async (request, at) => withAll((Number(request.args.per_id) ? changed(headAccount) : withheld)(usual))(request, at),
}
