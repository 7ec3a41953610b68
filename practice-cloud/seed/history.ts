// A year of trade: bills, purchases, expenses, receipts and advances up to today, booked by the same rules as any other.

import { saveAccounts, settleBill } from '../../src/books/accounts.ts'
import { saveAdvance } from '../../src/books/advances.ts'
import { rebook } from '../../src/books/balances.ts'
import { saveBill } from '../../src/books/bills.ts'
import type { Database } from '../../src/books/database.ts'
import type { Trade } from '../../src/books/documents.ts'
import { heads } from '../../src/books/heads.ts'
import { saveJournal } from '../../src/books/journals.ts'
import { type Split, writeSplit } from '../../src/books/money.ts'
import { pending } from '../../src/books/pending.ts'
import { unitCost } from '../../src/books/purchase-cost.ts'
import { settle } from '../../src/books/settlements.ts'
import { bookStock } from '../../src/books/stock.ts'
import { walkIn } from '../../src/masters/rules/party.ts'
import { addDays, type Day, monthStart, storedTime, today } from '../../src/toolkit/rules/calendar.ts'
import { roundMoney, roundToRupee } from '../../src/toolkit/rules/inr.ts'
import { billTotals, lineFigures } from '../../src/trade/rules/trade-math.ts'

/**
 * Plays a year of trade day by day, from 360 days ago up to today, through the functions that the
 * books offer for it. The goods are read once and then counted in memory: bills lower what is
 * left, and a monthly purchase fills it up again. Bills and purchases take the same path: save the
 * document, set its time, book the stock, then book the accounts with what was paid. Customers,
 * goods and quantities come from one row of dice, so an added, dropped or moved roll changes
 * everything after it. Single documents such as advances, income and a journal follow at the end.
 */
interface Good {
  id: number
  batch_id: number
  prod_price: number
  cp: number
  mrp: number
  cgst: number
  sgst: number
  /**
   * The stock as this seed counts it. It is not read again from the tables, so each booking of
   * stock must change it, too.
   */
  left: number
  /** How much of it the shop usually has. */
  usual: number
}
/**
 * A customer or supplier; cus_cat is 0 for the first and 1 for the second.
 */
interface Known {
  id: number
  cus_cat: number
  tax_type: number
}

/** Returns dice that roll the same numbers in each run, so that the shop is always the same. */
function dice(seed = 7) {
  return (sides: number) => {
    // The product stays far below 2^53, so it is exact. From 7 the first value is 337,897, and
    // roll(5) gives 2. A seed of 0 would stay 0 for ever.
    seed = (seed * 48271) % 2147483647
    return seed % sides
  }
}

/**
 * The books must already hold products with a batch and stock, at least three customers besides
 * the walk-in one, and a supplier; otherwise a lookup below finds nothing and throws.
 */
export async function seedYearOfTrade(db: Database) {
  const now = today(new Date())
  const roll = dice()
  // Takes the newest batch of each product and the sum of its stock. A product without a batch or
  // without stock rows drops out through the joins. left and usual start equal.
  const goods = await db.query<Good>(
    `SELECT p.id, b.id AS batch_id, b.prod_price, b.cp, b.mrp, p.cgst, p.sgst, s.qty AS "left", s.qty AS usual
     FROM prod_mas p JOIN prod_batch b ON b.id = (SELECT MAX(id) FROM prod_batch WHERE prod_id = p.id)
     JOIN (SELECT prod_id, SUM(qty) AS qty FROM stock_mas GROUP BY prod_id) s ON s.prod_id = p.id ORDER BY p.id LIMIT 44`,
  )
  // The order by id is part of what keeps runs alike, since the dice pick customers by their
  // place.
  const parties = await db.query<Known>(`SELECT id, cus_cat, tax_type FROM cus_mas WHERE id > ${walkIn} ORDER BY id`)
  const regulars = parties.filter(({ cus_cat }) => cus_cat === 0)
  const suppliers = parties.filter(({ cus_cat }) => cus_cat === 1)

  // Sales are priced by prod_price and purchases by cp. Each line keeps its good, so that the
  // caller can book and count the stock afterwards.
  const linesOf = (chosen: [good: Good, qty: number][], price: 'prod_price' | 'cp') =>
    chosen.map(([good, qty]) => {
      const line = { qty, prod_price: good[price], productDiscount: 0, cgst: good.cgst, sgst: good.sgst }
      return { ...line, ...lineFigures(line, false), good }
    })

  const totalsOf = (lines: ReturnType<typeof linesOf>) => {
    const { subtotal, cgst, sgst, rounded } = billTotals(lines, { taxed: true, overallDiscount: 0 })
    return { discount: 0, subtotal: roundMoney(subtotal), cgst: roundMoney(cgst), sgst: roundMoney(sgst), grandTotal: rounded }
  }
  type Totals = ReturnType<typeof totalsOf>
  const itemsOf = (lines: ReturnType<typeof linesOf>) =>
    lines.map(line => ({
      prod_id: line.good.id,
      qty: line.qty,
      price: line.prod_price,
      totalPrice: line.amount,
      p_tot_cgst: line.cgstAmount,
      p_tot_sgst: line.sgstAmount,
      taxPercent: line.cgst + line.sgst,
    }))

  // saveAccounts comes first, because settleBill needs the id it returns. Both run inside rebook,
  // so that the balances are worked out around the whole change.
  const account = (trade: Trade, inv_id: number, day: Day, cus_id: number, { grandTotal, cgst, sgst }: Totals, paid: Split) =>
    rebook(db, trade, null, async () => {
      const id = await saveAccounts(db, trade, null, { inv_id, date: day, inv_amt: grandTotal, cus_id, adv_inv_amt: 0, tot_cgst: cgst, tot_sgst: sgst })
      await settleBill(db, trade, id, day, paid)
      return id
    })

  // Counts bills and purchases of past days together.
  let entered = 0
  /** Returns when a document of this day was entered: while the shop was open, or just now for one of today. */
  function enteredOn(day: Day) {
    const opened = Date.parse(`${day}T09:30+05:30`)
    // Each document comes 7 minutes after the one before, and after 480 minutes it starts again at
    // the opening: the first is at 09:37, the 68th at 17:26 and the 69th at 09:33. Times stay
    // before 17:30, but need not rise within a day.
    return { created_at: storedTime(day === now ? new Date() : new Date(opened + ((++entered * 7) % 480) * 60_000)) }
  }

  async function bill(day: Day) {
    // Two of five rolls give the walk-in customer.
    const party = roll(5) < 2 ? { id: walkIn, tax_type: 0 } : regulars[roll(regulars.length)]!
    const chosen = new Map<Good, number>()
    // The dice are rolled anew at each check, not once for the bill. The first two passes are
    // certain and a sixth is impossible, so there are two to five tries.
    for (let line = 0; line < 2 + roll(4); line++) {
      const good = goods[roll(goods.length)]!
      // Never sells more than is left: a walk-in customer wants 1 to 3 pieces, a regular one 1 to
      // 14. A good that is sold out or already chosen is skipped, so a bill can have fewer lines
      // than tries.
      const qty = Math.min(1 + roll(party.id === walkIn ? 3 : 14), good.left)
      if (qty > 0 && !chosen.has(good)) chosen.set(good, qty)
    }
    if (chosen.size === 0) return
    const lines = linesOf([...chosen], 'prod_price')
    const totals = totalsOf(lines)
    // itemsOf keeps the order of the lines, so the same place finds the good that the mrp belongs
    // to.
    const items = itemsOf(lines).map((item, place) => ({ ...item, mrp: lines[place]!.good.mrp }))
    const created_usr = 1 + roll(3)
    const { invoiceId } = await saveBill(db, 'sale', { customerId: party.id, invDate: day, created_usr, totals, items })
    await db.update('bill_mas', { id: invoiceId }, enteredOn(day))
    for (const { good, qty } of lines) {
      // Lowered at once, because the next bill takes its limit from it.
      good.left -= qty
      await bookStock(db, 'sale', { prod_id: good.id, qty, day, doc_id: invoiceId, created_usr })
    }
    // 0 is cash, 1 is bank, and 2 or 3 is credit. A walk-in customer pays at once, by cash or
    // bank; a regular one pays by bank or, in two of three cases, later.
    const way = party.id === walkIn ? roll(2) : 1 + roll(3)
    const due = totals.grandTotal
    const paid = { in_cash: way === 0 ? due : 0, in_bank: way === 1 ? due : 0, in_credit: way > 1 ? due : 0, org_bank_id: 1 }
    await account('sale', invoiceId, day, party.id, totals, paid)
  }

  async function purchase(day: Day, number: number) {
    const supplier = suppliers[number % suppliers.length]!
    // Each supplier has its own fixed share of the goods, by their place. Ordered is what has
    // fallen below 80 %: with a usual stock of 50, 39 left is low and 40 is not.
    const low = goods.filter((good, place) => place % suppliers.length === number % suppliers.length && good.left < good.usual * 0.8)
    const lines = linesOf(
      low.map(good => [good, good.usual - good.left]),
      'cp',
    )
    const totals = totalsOf(lines)
    const sent = { customerId: supplier.id, invNum: String(4100 + number * 7), invDate: day, created_usr: 3, totals, items: itemsOf(lines) }
    const { invoiceId: pur_id } = await saveBill(db, 'purchase', sent)
    await db.update('pur_order_mas', { id: pur_id }, enteredOn(day))
    for (const { good, qty } of lines) {
      const row = { prod_id: good.id, qty, doc_id: pur_id }
      // The cost is worked out from the saved purchase, and before its stock is booked, since
      // arguments are evaluated before the call.
      await bookStock(db, 'purchase', { ...row, batch_id: good.batch_id, day, cost: await unitCost(db, row), created_usr: 3 })
      good.left += qty
    }
    // The credit is the total less the half, not a second half, so both parts always add up
    // however the half is rounded.
    const half = roundToRupee(totals.grandTotal / 2)
    await account('purchase', pur_id, day, supplier.id, totals, { in_cash: 0, in_bank: half, in_credit: totals.grandTotal - half, org_bank_id: 1 })
  }

  const expense = (day: Day, exp_descr: string, per_sub_id: number, exp_amt: number, cash = true) =>
    rebook(db, 'expense', null, async () => {
      const id = await db.insert('exp_mas', { exp_date: day, exp_descr, per_sub_id, exp_amt, created_usr: 3 })
      await writeSplit(db, 'expense', id, day, { in_cash: cash ? exp_amt : 0, in_bank: cash ? 0 : exp_amt, org_bank_id: 1 })
      return id
    })

  /** Books a receipt that pays the older half of a customer's open bills. */
  async function receipt(day: Day, party: Known) {
    const bills = await pending(db, 'sale', { party: party.id, to: day })
    // Of three open bills two are paid in full, and a single one is paid, too. With none open the
    // amount is 0 and nothing is booked.
    const payments = bills.slice(0, Math.ceil(bills.length / 2)).map(({ acc_id, final_credit }) => ({ acc_id, amount: final_credit }))
    const amount = roundMoney(payments.reduce((sum, payment) => sum + payment.amount, 0))
    if (amount) await settle(db, 'sale', { cus_id: party.id, entry_date: day, in_cash: 0, in_bank: amount, payments, org_bank_id: 1, created_usr: 3 })
  }

  // Runs from the oldest day to the newest, because stock left and open bills depend on what
  // happened before.
  for (let ago = 360; ago >= 0; ago--) {
    const day = addDays(now, -ago)
    // Twelve purchases, from 345 days ago with number 11 down to 15 days ago with number 0, each
    // before the bills of its day.
    if (ago % 30 === 15) await purchase(day, (ago - 15) / 30)
    // Trade grows denser towards today: one bill every seventh day at first, one every third day
    // from 150 days ago, one to three a day in the last 30 days, and three today.
    const bills = ago === 0 ? 3 : ago <= 30 ? 1 + roll(3) : ago <= 150 ? Number(ago % 3 === 0) : Number(ago % 7 === 0)
    for (let count = 0; count < bills; count++) await bill(day)
    // The customers take turns: 17 days ago it is place 1 and 5 days ago place 0.
    if (ago % 12 === 5) await receipt(day, regulars[Math.floor(ago / 12) % regulars.length]!)
    // Falls on the fifth of a month, within the last 120 days.
    if (ago < 120 && day === addDays(monthStart(day), 4)) {
      await expense(day, 'Shop rent', 110, 8_500, false)
      await expense(day, 'Electricity bill', 111, 1_460, false)
    }
    if (ago % 35 === 3) await expense(day, 'Tea and snacks', 116, 420)
  }
  await expense(addDays(now, -2), 'Repair of the weighing scale', heads.unmapped, 650)
  const advance = {
    adv_date: addDays(now, -6),
    per_sub_id: heads.advanceReceived,
    cus_id: regulars[2]!.id,
    in_cash: 5_000,
    in_bank: 0,
    description: 'For the Sankranti order',
  }
  await rebook(db, 'advanceReceived', null, () => saveAdvance(db, null, advance))
  const paid = {
    adv_date: addDays(now, -9),
    per_sub_id: heads.advancePaid,
    cus_id: suppliers[0]!.id,
    in_cash: 0,
    in_bank: 15_000,
    org_bank_id: 1,
    description: 'For the next load of rice',
  }
  await rebook(db, 'advancePaid', null, () => saveAdvance(db, null, paid))

  const wages = { adv_date: addDays(now, -4), per_sub_id: heads.employeeAdvance, cus_id: 1, in_cash: 1_500, in_bank: 0, description: 'Festival advance' }
  await rebook(db, 'employeeAdvance', null, () => saveAdvance(db, null, wages))
  // The row comes first because writeSplit needs its id; all of this income goes to the bank.
  const income = (day: Day, inc_id: number, inc_descr: string, other_amt: number) =>
    rebook(db, 'otherIncome', null, async () => {
      const id = await db.insert('other_income', { other_date: day, inc_id, inc_descr, other_amt, created_usr: 3 })
      await writeSplit(db, 'otherIncome', id, day, { in_cash: 0, in_bank: other_amt, org_bank_id: 1 })
      return id
    })
  await income(addDays(now, -8), 2, 'Sales target of November', 1_200)
  await income(addDays(now, -20), 5, 'Cartons and sacks', 450)
  const deposit = { contra_stat: 0, contra_amt: 3_000, contra_date: addDays(now, -5), contra_desc: 'Cash of the week', to_bank: 1, created_usr: 3 }
  await rebook(db, 'contra', null, () => db.insert('contra_mas', deposit))
  const line = (dr_cr: number, led_id: number) => ({
    dr_cr,
    led_src: 'head',
    led_id,
    amount: 18_000,
    ref_type: null,
    ref_no: null,
    ref_acc_id: null,
    ref_party_id: null,
    ref_date: null,
  })
  // The same amount once with dr_cr 1 and once with 0, so the journal balances.
  const salaries = [line(1, heads.grossSalary), line(0, heads.netSalary)]
  // Dated on the last day of the previous month.
  await saveJournal(db, { id: null, jvDate: addDays(monthStart(now), -1), narration: 'Salaries of the month', lines: salaries }, 3)
}
