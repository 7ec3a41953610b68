// Opens a database that other programs have filled for years. It isn't converted: its data stays as it is. New columns are filled from those beside them, and
// the few ids that Nivra needs for itself are made free.
import { among, type Database, dayPart } from '../../books/database.ts'
import { besideHeads, CAPITAL, documents, trades } from '../../books/documents.ts'
import { type GroupRole, groupFor, groupRoles, heads } from '../../books/heads.ts'
import { returnKinds } from '../../books/returns.ts'
import { ONLY_IN_DAY_SUM } from '../../books/stock.ts'
import { walkIn } from '../../masters/rules/party.ts'
import { states } from '../../server/core.ts'
import { addUnits } from '../../server/masters.ts'
import { columnsReferringTo } from '../../server/tables.ts'
import { chart, ledgerHeads } from '../../server/vouchers.ts'
import { storedTime } from '../../toolkit/rules/calendar.ts'
import { sameName } from '../../toolkit/rules/name-master.ts'

type IsNew = (table: string) => boolean

/**
 * Prepares the data of an earlier program for Nivra. Does nothing in a new company, or when that was done before. Call this before new tables get their first
 * rows. `isNew`: returns true for a table that was added just now.
 */
export async function takeOver(db: Database, isNew: IsNew) {
  if (!isNew('acc_role') || isNew('per_mas')) return // a new company, or one that Nivra knows
  for (const step of [
    findGroups,
    freeHeads,
    freeParty,
    codeStates,
    nameRates,
    nameUnits,
    makeBatches,
    tellStock,
    tellBills,
    tellReturns,
    (db: Database) => partReturned(db),
    tellMoney,
    findOwners,
    (db: Database) => openBlocks(db, '1 = 1', amt => amt !== 0),
    tellCompany,
    tellUsers,
  ])
    await step(db, isNew)
}

/**
 * Finds the company's own groups of accounts for each role that Nivra needs, by what belongs to them. Only 1 and 2 are the same everywhere, and 3 is the cost
 * of goods.
 */
const mapped: Record<GroupRole, string> = {
  liabilities: 'SELECT 1 AS id',
  assets: 'SELECT 2 AS id',
  directExpenses: 'SELECT 3 AS id',
  sales: `SELECT acc_map_id AS id FROM per_mas WHERE id = ${heads.sales}`,
  purchases: `SELECT acc_map_id AS id FROM per_mas WHERE id = ${heads.purchases}`,
  indirectExpenses: `SELECT acc_map_id AS id FROM per_mas WHERE id = ${heads.unmapped}`,
  indirectIncomes: 'SELECT id FROM acc_sub_map WHERE acc_main_id = 3 AND stat = 1 AND del_flag = 0 ORDER BY id',
  capital: `SELECT bal_map AS id FROM invest_type_mas WHERE id = ${CAPITAL}`,
  loans: `SELECT bal_map AS id FROM invest_type_mas WHERE id <> ${CAPITAL} AND del_flag = 0 ORDER BY id`,
  fixedAssets: 'SELECT acc_map_id AS id FROM block_mas WHERE del_flag = 0 ORDER BY id',
}
async function findGroups(db: Database) {
  for (const role of groupRoles) {
    const [acc_main_id, stat, descr, categary_order] = chart[role]
    const [found] = await db.query<{ id: number }>(`SELECT g.id FROM acc_sub_map g JOIN (${mapped[role]}) m ON m.id = g.id LIMIT 1`)
    const group_id = found?.id ?? (await db.insert('acc_sub_map', { acc_main_id, stat, descr, categary_order }))
    await db.insert('acc_role', { role, group_id })
    await db.update('acc_sub_map', { id: group_id, categary_order: 0 }, { categary_order })
  }
  for (const role of ['liabilities', 'assets', 'sales', 'directExpenses', 'indirectExpenses', 'indirectIncomes'] as const) {
    const [acc_main_id, stat, , categary_order] = chart[role]
    await db.update('acc_sub_map', { acc_main_id, stat, categary_order: 0 }, { categary_order })
  }
}

/** The columns that refer to an account, and for some tables which rows. */
const namingHeads: [table: string, column: string, which?: object][] = [
  ['per_mas_trans', 'per_id'],
  ['per_sub', 'per_id'],
  ['exp_mas', 'per_sub_id'],
  ['exp_det', 'per_id'],
  ['acc_det', 'per_id'],
  ['pur_acc_det', 'per_id'],
  ['adv_pay', 'cus_id', { adv_stat: 1 }],
]
/** True for the accounts that every program books to. */
const isShared = (head: number) => head <= heads.igst || head === heads.employeeAdvance

/** Moves the company's own accounts away from the ids that Nivra uses: they start at 25, where Nivra books wages and discounts. */
async function freeHeads(db: Database) {
  const own: readonly number[] = Object.values(heads)
  for (const [id, p_name, status, group] of ledgerHeads.filter(([id]) => own.includes(id))) {
    const [there] = await db.find('per_mas', { id })
    if (there && (isShared(id) || sameName(there.p_name, p_name))) continue
    if (there) {
      const [last] = await db.query<{ id: number }>('SELECT MAX(id) AS id FROM per_mas')
      const free = Math.max(last!.id, ...own) + 1
      await db.update('per_mas', { id }, { id: free, ord_id: free })
      for (const [table, column, which] of namingHeads) await db.update(table, { ...which, [column]: id }, { [column]: free })
    }
    await db.insert('per_mas', { id, ord_id: id, p_name, status, acc_map_id: await groupFor(db, group) })
  }
}

async function freeParty(db: Database) {
  const [there] = await db.find('cus_mas', { id: walkIn })
  if (there) {
    const [last] = await db.query<{ id: number }>('SELECT MAX(id) AS id FROM cus_mas')
    const free = last!.id + 1
    await db.update('cus_mas', { id: walkIn }, { id: free })
    for (const { table, column } of columnsReferringTo('cus_mas')) {
      // For advances to employees and for expenses the column doesn't refer to a party. `adv_stat` is 0 for the others, or missing.
      const ofParties = [heads.advancePaid, heads.advanceReceived].flatMap(per_sub_id => [0, null].map(adv_stat => ({ per_sub_id, adv_stat })))
      const parties = table === 'adv_pay' ? ofParties : [{}]
      for (const which of parties) await db.update(table, { ...which, [column]: walkIn }, { [column]: free })
    }
  }
  await db.insert('cus_mas', { id: walkIn, cus_name: 'Walk-in Customer', cus_cat: 0 })
}

/** Adds codes to the states, which had only names. Where one is spelled in another way, its parties know its code. Parties get the name of their state. */
async function codeStates(db: Database) {
  for (const { id, st_name } of await db.find('state_mas', { st_code: '' })) {
    const known = states.find(([, , name]) => sameName(name, st_name))
    const [party] = await db.query<{ code: string }>(
      "SELECT state_code AS code FROM cus_mas WHERE st_id = ? AND state_code <> '' GROUP BY state_code ORDER BY COUNT(*) DESC LIMIT 1",
      id,
    )
    await db.update('state_mas', { id }, { st_code: known?.[1] ?? party?.code ?? '' })
  }
  await db.query("UPDATE cus_mas c JOIN state_mas s ON s.id = c.st_id SET c.state_name = s.st_name WHERE COALESCE(c.state_name, '') = ''")
}

/** Makes the missing table of tax rates. Products refer to rates by id, and what they charge shows which rate each id is. */
async function nameRates(db: Database, isNew: IsNew) {
  if (!isNew('tax_mas')) return
  const named = await db.query<{ tax_id: number; tax_val: number }>(
    `SELECT tax_id, cgst + sgst AS tax_val FROM prod_mas WHERE tax_id > 0 GROUP BY tax_id, cgst + sgst ORDER BY COUNT(*) DESC, tax_id`,
  )
  const ids = new Map<number, number>()
  const keep = async (tax_val: number, id?: number) =>
    ids.set(tax_val, await db.insert('tax_mas', { id, tax_name: `${tax_val}%`, tax_val: Math.round(tax_val), active: 1 }))
  const taken = new Set<number>()
  for (const { tax_id, tax_val } of named)
    if (!taken.has(tax_id) && !ids.has(tax_val)) {
      taken.add(tax_id)
      await keep(tax_val, tax_id)
    }
  for (const { tax_val } of named) if (!ids.has(tax_val)) await keep(tax_val)
  for (const [tax_val, tax_id] of ids)
    await db.query('UPDATE prod_mas SET tax_id = ? WHERE cgst + sgst = ? AND COALESCE(tax_id, 0) <> ?', tax_id, tax_val, tax_id)
}

/** Fills an empty list of units. Products refer to units by id, and know their names. */
async function nameUnits(db: Database) {
  if ((await db.find('uom_mas', {})).length > 0) return
  const named = await db.query<{ id: number; uom_name: string }>(
    "SELECT uom_id AS id, uom AS uom_name FROM prod_mas WHERE uom_id > 0 AND uom <> '' GROUP BY uom_id, uom ORDER BY COUNT(*)",
  )
  for (const unit of new Map(named.map(unit => [unit.id, unit])).values()) await db.insert('uom_mas', unit) // of two names the more frequent
  await addUnits(db)
}

const prices = ['mrp', 'ret_sel_price', 'dis_sel_price', 'wh_sel_price'] as const
/** SQL: a price of the product `p` with its GST. */
const taxed = (price: string) => `ROUND(${price} * (1 + (p.cgst + p.sgst) / 100), 2)`

/** Gives each product without a batch one at its price. */
async function makeBatches(db: Database) {
  const missing = 'FROM prod_mas p LEFT JOIN prod_batch b ON b.prod_id = p.id WHERE b.id IS NULL'
  // Looks before it writes: a list that writes is read twice, and waits until no other PC is saving.
  if ((await db.query(`SELECT p.id ${missing} LIMIT 1`)).length === 0) return
  // By `query`, which the audit trail doesn't hear: who opens a list has changed no product.
  await db.query(
    `INSERT INTO prod_batch (prod_id, prod_price, ${prices}, cp, barcode_type, create_date) SELECT p.id, COALESCE(p.prod_price, 0), ${prices.map(() => taxed('p.prod_price'))},
       COALESCE((SELECT s.stock_amt FROM stock_mas s WHERE s.prod_id = p.id AND s.del_flag = 0 ORDER BY s.stock_date DESC, s.id DESC LIMIT 1), 0), 'none', ?
     ${missing} ORDER BY p.id`,
    storedTime(new Date()),
  )
}

/**
 * Brings the prices of other programs into the batches. Call this before prices are read or saved: these programs add products without batches, and change only
 * the product's own price. Nivra always saves that together with the newest batch, so where both differ, another program has changed it.
 */
export async function tellPrices(db: Database) {
  await makeBatches(db)
  const changed = await db.query<Record<'id' | 'prod_price' | (typeof prices)[number], number>>(
    `SELECT b.id, p.prod_price, ${prices.map(name => `CASE WHEN b.${name} = ${taxed('b.prod_price')} THEN ${taxed('p.prod_price')} ELSE b.${name} END AS ${name}`)}
     FROM prod_mas p JOIN prod_batch b ON b.prod_id = p.id AND b.del_flag = 0
     WHERE p.prod_price > 0 AND ABS(p.prod_price - b.prod_price) >= 0.01
       AND b.id = (SELECT MAX(n.id) FROM prod_batch n WHERE n.prod_id = p.id AND n.del_flag = 0)`,
  )
  for (const { id, ...row } of changed)
    await db.query(`UPDATE prod_batch SET ${Object.keys(row).map(name => `${name} = ?`)} WHERE id = ?`, ...Object.values(row), id)
}

/**
 * Marks stock that earlier programs have noted. They wrote one row for all that went out on a day, so old bills have no stock of their own until they are
 * corrected.
 */
async function tellStock(db: Database) {
  const batch = (table: string) => `(SELECT MIN(b.id) FROM prod_batch b WHERE b.prod_id = ${table}.prod_id)`
  await db.query(`UPDATE stock_mas SET kind = CASE WHEN pur_id > 0 THEN 'purchase' ELSE 'entry' END, doc_id = CASE WHEN pur_id > 0 THEN pur_id ELSE 0 END,
    batch_id = ${batch('stock_mas')} WHERE kind = ''`)
  await db.query(`UPDATE stock_use_mas SET kind = 'mixed', batch_id = ${batch('stock_use_mas')} WHERE kind = ''`)
  await db.query(`UPDATE bill_mas SET stock_skip = ${ONLY_IN_DAY_SUM} WHERE COALESCE(sales_type, 0) = 0`)
}

// Other programs may still write to the same database. The functions `tell…` that are exported add what Nivra needs to know of new entries. They look first
// whether there are any, for a list that writes is read twice. They write by `query`, which the audit trail doesn't hear: who opens a list has changed nothing.

/** Marks the stock entries of other programs as such. Call this before entries are listed. */
export async function tellEntries(db: Database) {
  const unknown = "WHERE kind = '' AND COALESCE(pur_id, 0) <= 0"
  if ((await db.query(`SELECT id FROM stock_mas ${unknown} LIMIT 1`)).length === 0) return
  const batch = '(SELECT MIN(b.id) FROM prod_batch b WHERE b.prod_id = stock_mas.prod_id)'
  await db.query(`UPDATE stock_mas SET batch_id = COALESCE(${batch}, 0), kind = 'entry' ${unknown}`)
}

async function tellBills(db: Database) {
  const [party, bill] = ['SELECT c.tax_type FROM cus_mas c WHERE c.id = ', 'WHERE b.id = ']
  await db.query(
    `UPDATE acc_mas SET tax_type = COALESCE((${party}acc_mas.cus_id), 0), sales_type = COALESCE((SELECT b.sales_type FROM bill_mas b ${bill}acc_mas.inv_id), 0)`,
  )
  await db.query(
    `UPDATE pur_acc_mas SET tax_type = COALESCE((${party}pur_acc_mas.cus_id), 0),
       purchase_type = COALESCE((SELECT b.purchase_type FROM pur_order_mas b ${bill}pur_acc_mas.inv_id), 0)`,
  )
  await db.query(
    `UPDATE bill_det SET book_value = CASE WHEN part = 1 THEN part_wdv ELSE (SELECT i.prod_price FROM block_sub i WHERE i.id = bill_det.prod_id) END
     WHERE bill_mas_id IN (SELECT b.id FROM bill_mas b WHERE b.sales_type = 1)`,
  )
  await db.query('UPDATE pur_order_det SET cost = tot_price WHERE bill_mas_id IN (SELECT b.id FROM pur_order_mas b WHERE b.purchase_type = 1)')
}

/** The tables of both sides of trade with fixed assets, and SQL for what a line `l` adds to the block of its asset `i`, or takes out for each piece. */
const assetTrades = [
  ['bill_mas', 'bill_det', 'acc_mas', 'sales_type', 'book_value', 'CASE l.part WHEN 1 THEN l.part_wdv ELSE i.prod_price END'],
  ['pur_order_mas', 'pur_order_det', 'pur_acc_mas', 'purchase_type', 'cost', 'l.tot_price'],
] as const
/**
 * Adds what Nivra needs to know of fixed assets that another program has sold or bought since: that their bill isn't one for goods, and their value in the
 * books. Blocks that the other program has added with a value get it as their opening balance.
 */
export async function tellAssets(db: Database) {
  for (const [bills, lines, header, type, column, value] of assetTrades) {
    const found = await db.query<{ id: number }>(`SELECT id FROM ${bills} WHERE ${type} = 1 AND created_usr = 0 AND del_flag = 0`)
    if (found.length === 0) continue
    const ids = among(found.map(({ id }) => id))
    const which = `WHERE inv_id IN ${ids} AND ${type} = 0 AND del_flag = 0`
    if ((await db.query(`SELECT id FROM ${header} ${which} LIMIT 1`)).length > 0) await db.query(`UPDATE ${header} SET ${type} = 1 ${which}`)
    // A bill that the other program has corrected has new lines.
    const unvalued = await db.query<{ id: number; value: number }>(
      `SELECT l.id, ${value} AS value FROM ${lines} l JOIN block_sub i ON i.id = l.prod_id
       WHERE l.bill_mas_id IN ${ids} AND l.del_flag = 0 AND l.${column} = 0 AND ${value} <> 0`,
    )
    for (const { id, value } of unvalued) await db.query(`UPDATE ${lines} SET ${column} = ? WHERE id = ?`, value, id)
  }
  const unopened = `k.blk_amt > 0 AND NOT EXISTS (SELECT 1 FROM opening_mas o WHERE o.ledger = 'block' AND o.ledger_id = k.id)`
  if ((await db.query(`SELECT k.id FROM block_mas k WHERE k.del_flag = 0 AND ${unopened} LIMIT 1`)).length === 0) return
  // Nivra changes a block's value shortly after its own bill or withdrawal, so that both may differ for a moment.
  const own = assetTrades.map(
    ([bills, lines, , type]) => `SELECT 1 FROM ${bills} b JOIN ${lines} l ON l.bill_mas_id = b.id JOIN block_sub i ON i.id = l.prod_id
      WHERE b.${type} = 1 AND b.created_usr <> 0 AND i.block_id = k.id`,
  )
  const isOthers = [...own, 'SELECT 1 FROM withdrawal_mas w WHERE w.block_id = k.id'].map(entries => `NOT EXISTS (${entries})`)
  await openBlocks(db, [unopened, ...isOthers].join(' AND '), amt => amt > 0)
}

/** The table of stock that a bill or purchase moves, and SQL that is true while Nivra hasn't taken over the stock of the bill `b`. */
const untold = [
  ['sale', 'stock_use_mas', 'b.stock_skip = 0'],
  ['purchase', 'stock_mas', '1 = 1'],
] as const
/** Books the tax of bills and purchases that other programs have entered since as IGST, where the party is in another state: these programs look there. */
async function tellTaxes(db: Database) {
  for (const [trade, stock, which] of untold) {
    const { header } = documents[trade]
    const found = await db.query<{ id: number }>(
      `SELECT h.id FROM ${header} h JOIN cus_mas c ON c.id = h.cus_id AND c.tax_type = 1 JOIN ${trades[trade].bill} b ON b.id = h.inv_id
       WHERE h.tax_type = 0 AND h.del_flag = 0 AND b.created_usr = 0 AND ${which}
         AND NOT EXISTS (SELECT 1 FROM ${stock} s WHERE s.kind = '${trade}' AND s.doc_id = b.id)`,
    )
    if (found.length > 0) await db.query(`UPDATE ${header} SET tax_type = 1 WHERE id IN ${among(found.map(({ id }) => id))}`)
  }
}

/** Adds what Nivra needs to know of bills, purchases and returns that other programs have entered. */
export async function tellTrade(db: Database) {
  await tellTaxes(db)
  await tellReturns(db)
}

/** Adds party and number to returns that other programs have entered, and keeps day and tax of their refunds as these programs change them. */
async function tellReturns(db: Database) {
  for (const kind of ['salesReturn', 'purchaseReturn'] as const) {
    const { header, refund, number, usual, trade } = returnKinds[kind]
    const fresh = await db.query<{ id: number }>(`SELECT id FROM ${header} WHERE COALESCE(${number}, '') = ''`)
    if (fresh.length > 0) {
      const which = `WHERE id IN ${among(fresh.map(({ id }) => id))}`
      const whose = `SELECT b.cus_id FROM ${trades[trade].bill} b WHERE b.id = ${header}.inv_id`
      await db.query(`UPDATE ${header} SET cus_id = COALESCE((${whose}), 0), ${number} = CONCAT('${usual}', id) ${which}`)
      await db.query(`UPDATE ${header} SET tax_type = COALESCE((SELECT c.tax_type FROM cus_mas c WHERE c.id = ${header}.cus_id), 0) ${which}`)
    }
    // Other programs mark only the return itself as deleted.
    const gone = await db.query<{ id: number }>(`SELECT a.id FROM ${refund} a JOIN ${header} h ON h.id = a.sales_rt_id WHERE h.del_flag = 1 AND a.del_flag = 0`)
    if (gone.length > 0)
      await db.updateAmong(
        refund,
        gone.map(({ id }) => id),
        { del_flag: 1 },
      )
    const day = dayPart('h.salesrt_date')
    const taxed = ['tot_cgst', 'tot_sgst'].map(tax => `OR (a.${tax} > 0 AND a.${tax} <> h.${tax})`).join(' ')
    const refunds = await db.query<{ id: number }>(
      `SELECT a.id FROM ${refund} a JOIN ${header} h ON h.id = a.sales_rt_id WHERE h.created_usr = 0 AND h.inv_id > 0 AND (a.inv_id = 0 OR a.date <> ${day} ${taxed})`,
    )
    if (refunds.length === 0) continue
    const own = (value: string) => `(SELECT ${value} FROM ${header} h WHERE h.id = ${refund}.sales_rt_id)`
    const same = ['inv_id', 'cus_id', 'tax_type'].map(name => `${name} = ${own(`COALESCE(h.${name}, 0)`)}`)
    // Where Nivra has saved a refund without tax, the tax was a part of the cost. MySQL changes the columns one by one: `inv_id` must come later.
    const taxes = ['tot_cgst', 'tot_sgst'].map(tax => `${tax} = CASE WHEN inv_id > 0 AND ${tax} = 0 THEN 0 ELSE ${own(`COALESCE(h.${tax}, 0)`)} END`)
    await db.query(`UPDATE ${refund} SET ${taxes}, date = ${own(day)}, ${same} WHERE id IN ${among(refunds.map(({ id }) => id))}`)
  }
}

/**
 * Shows goods that went back to a supplier as returned: other programs take them off what had come in. `bill`: only those of this purchase. Call this for later
 * returns only before Nivra changes them: a program that changes its return again does so in each row of the purchase's stock.
 */
export async function partReturned(db: Database, bill?: number) {
  for (const [kind, doc, qty] of [['purchase', 'h.inv_id', 'l.qty'] as const, ['purchaseReturn', 'h.id', '-l.qty'] as const])
    await db.query(
      `INSERT INTO stock_mas (kind, doc_id, pur_id, prod_id, qty, stock_amt, stock_date, batch_id)
       SELECT '${kind}', ${doc}, h.inv_id, l.prod_id, ${qty}, s.stock_amt, s.stock_date, s.batch_id FROM purchase_return_sub l
       JOIN purchase_return_mas h ON h.id = l.sales_rt_id AND h.del_flag = 0 ${bill === undefined ? '' : 'AND h.inv_id = ?'}
       JOIN stock_mas s ON s.id = (SELECT MIN(i.id) FROM stock_mas i WHERE i.pur_id = h.inv_id AND i.prod_id = l.prod_id AND i.del_flag = 0)
       WHERE l.del_flag = 0 AND NOT EXISTS (SELECT 1 FROM stock_mas k WHERE k.kind = 'purchaseReturn' AND k.doc_id = h.id)`,
      ...(bill === undefined ? [] : [bill]),
    )
}

/** Keeps entries for the money of incomes, which other programs note on the voucher itself, and names the owners of withdrawals. */
export async function tellMoney(db: Database) {
  const isNew = 'NOT EXISTS (SELECT 1 FROM other_income_det d WHERE d.other_id = o.id)'
  if ((await db.query(`SELECT o.id FROM other_income o WHERE ${isNew} LIMIT 1`)).length > 0)
    await db.query(
      `INSERT INTO other_income_det (other_id, in_cash, in_bank, entry_stat, entry_date)
       SELECT o.id, COALESCE(o.in_cash, 0), COALESCE(o.in_bank, 0), 0, o.other_date FROM other_income o WHERE ${isNew}`,
    )
  const corrected = await db.query<{ id: number; in_cash: number; in_bank: number; at: string }>(
    `SELECT d.id, COALESCE(o.in_cash, 0) AS in_cash, COALESCE(o.in_bank, 0) AS in_bank, o.other_date AS at FROM other_income o
     JOIN other_income_det d ON d.other_id = o.id AND d.entry_stat = 0 AND d.del_flag = 0 WHERE o.created_usr = 0 AND o.del_flag = 0
       AND (d.in_cash <> COALESCE(o.in_cash, 0) OR d.in_bank <> COALESCE(o.in_bank, 0) OR ${dayPart('d.entry_date')} <> ${dayPart('o.other_date')})`,
  )
  for (const { id, in_cash, in_bank, at } of corrected)
    await db.query('UPDATE other_income_det SET in_cash = ?, in_bank = ?, entry_date = ? WHERE id = ?', in_cash, in_bank, at, id)
  if ((await db.query('SELECT id FROM withdrawal_mas WHERE invest_withdrawal_id = 0 LIMIT 1')).length > 0)
    await db.query(`UPDATE withdrawal_mas SET invest_withdrawal_id = ${CAPITAL}, invest_own_id = COALESCE((SELECT MIN(m.id) FROM invest_mas m
      WHERE m.invest_type = ${CAPITAL} AND m.del_flag = 0 AND LOWER(m.investor_name) = LOWER(TRIM(withdrawal_mas.owner_name))), 0) WHERE invest_withdrawal_id = 0`)
}

/** Finds the owners of capital that was noted with a name alone. Who isn't among the owners is added, without a share of the profit. */
async function findOwners(db: Database) {
  const unknown = await db.query<{ id: number; name: string }>(
    `SELECT id, TRIM(investor_name) AS name FROM invest_mas WHERE invest_type = ${CAPITAL} AND COALESCE(investor_id, 0) = 0 AND TRIM(investor_name) <> '' AND del_flag = 0`,
  )
  for (const { id, name } of unknown) {
    const owner = (await db.find('investor_mas', { del_flag: 0 })).find(({ investor_name }) => sameName(investor_name, name))
    const investor_id = owner?.id ?? (await db.insert('investor_mas', { investor_name: name, inactive: 1 }))
    await db.update('invest_mas', { id }, { investor_id })
  }
}

/**
 * Gives blocks of assets an opening balance: what is beyond their purchases and sales was entered by hand when the company began. `which`: SQL for the blocks `k`
 * that get one. `isOpening`: tells whether an amount is an opening balance.
 */
async function openBlocks(db: Database, which: string, isOpening: (amt: number) => boolean) {
  const [year] = await db.query<{ from_dt: string }>('SELECT MIN(from_dt) AS from_dt FROM fy_mas WHERE del_flag = 0')
  const blocks = await db.query<{ id: number; amt: number }>(
    `SELECT k.id, ROUND(k.blk_amt - COALESCE(SUM(p.amount), 0), 2) AS amt FROM block_mas k LEFT JOIN ${besideHeads} p ON p.ledger = 'block' AND p.ledger_id = k.id
     WHERE k.del_flag = 0 AND ${which} GROUP BY k.id, k.blk_amt`,
  )
  for (const { id, amt } of blocks.filter(({ amt }) => isOpening(amt)))
    await db.query("INSERT INTO opening_mas (ledger, ledger_id, amt, op_date) VALUES ('block', ?, ?, ?)", id, amt, year!.from_dt)
}

/** Adds the company's state, which is a part of its GSTIN, and its type: a company that keeps bags for production is a manufacturer. */
const tellCompany = (db: Database) =>
  db.query(`UPDATE org_mas SET state_code = CASE WHEN org_gst <> '' THEN SUBSTR(org_gst, 1, 2) + 0 ELSE 29 END, org_gst_type = CASE WHEN org_gst <> '' THEN 'regular' ELSE '' END,
    org_type = CASE WHEN EXISTS (SELECT 1 FROM bag_mas b) THEN 1 ELSE 2 END`)

/** Adds types to the users, which had none. The first may do everything; a company that has bills isn't asked for its organisation. */
async function tellUsers(db: Database) {
  const [first] = await db.query<{ id: number }>('SELECT MIN(id) AS id FROM user_mas WHERE del_flag = 0')
  await db.query('UPDATE user_mas SET user_type = CASE WHEN id = ? THEN 1 ELSE 2 END, f_name = username WHERE user_type = 0', first?.id ?? 0)
}
