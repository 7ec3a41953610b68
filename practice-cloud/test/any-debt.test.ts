// Bills, returns, payments, corrections and set-offs by chance. Whatever debts come of them, the lists lead to nothing owed.
import { expect, test } from 'vitest'
import { documents, postings, type Trade } from '../../src/books/documents.ts'
import { heads } from '../../src/books/heads.ts'
import { billsAndCredits } from '../../src/books/pending.ts'
import type { Request } from '../../src/server/answers.ts'
import { roundMoney, sumOf } from '../../src/toolkit/rules/inr.ts'
import { disagreements } from '../agree/disagreements.ts'
import { parties as partiesAgree } from '../agree/parties.ts'
import { chances } from './chances.ts'
import { day, onHead, onParty, openDebts } from './on-credit.ts'

/** The endpoints by which the pages of each kind save one payment, open it again, and save one for several bills. */
const pages = {
  sale: { one: 'saveDebtorPayment_desk', id: 'acc_id', saved: 'getGroupPaymentData_desk', many: 'saveFullSettlement_desk', whose: 'cus_id' },
  purchase: { one: 'savePurchasePayment_desk', id: 'exp_id', saved: 'getGroupPurchaseData_Desk', many: 'saveFullSettlementCreditor_desk', whose: 'cus_id_par' },
  feeBill: { one: 'saveFeePayment_desk', id: 'acc_id', saved: 'getFeeGroupPaymentData_desk', many: 'saveFeeFullSettlement_desk', whose: 'cus_id' },
} as const
const trades = Object.keys(pages) as Trade[]

test.each([1, 2, 3])('every debt and every credit can be brought to zero (%i)', async seed => {
  const { db, must, newParty, bill, giveBack, journal, listed } = await openDebts({ company: 'NIVRA4' })
  const { whole, once, of } = chances(seed * 7919)
  const people = {
    sale: [await newParty('Kaveri Stores'), await newParty('Udaya Books', 1), await newParty('Asha', 3)],
    purchase: [await newParty('Malnad Paper', 1), await newParty('Nandi Sports')],
    feeBill: [await newParty('Bhavana', 3)],
  }
  people.purchase.push(people.sale[1]!) // a party that buys and sells
  people.feeBill.push(people.sale[2]!)
  const everybody = [...new Set(Object.values(people).flat())]
  const billed: { trade: Trade; id: number; left: number }[] = []
  const received: { trade: Trade; group_id: number; acc_id: number }[] = []

  const journals: number[] = []
  const write = async (...lines: object[]) => void journals.push((await journal(...lines)).id)
  const steps = [
    async function bills() {
      const [trade, amount] = [of(trades), whole(1, 9) * 100]
      const { id } = await bill(trade, of(people[trade]), amount, once(0.5) ? amount : whole(0, amount))
      billed.push({ trade, id, left: amount })
    },
    async function returns() {
      const sold = of(billed.filter(({ trade, left }) => trade !== 'feeBill' && left > 0))
      if (!sold) return
      const amount = whole(1, sold.left)
      sold.left = 0 // a second return of the bill might be refused
      await giveBack(sold.trade as 'sale' | 'purchase', sold.id, amount)
    },
    async function onAccount() {
      const [side, amount] = [whole(0, 1), whole(1, 60_000) / 100]
      await write(onParty(side, of(everybody), amount), onHead(1 - side, heads.cash, amount))
    },
    async function opens() {
      const [side, amount] = [whole(0, 1), whole(1, 500)]
      await write(onParty(side, of(everybody), amount, 1), onHead(1 - side, heads.discountAllowed, amount))
    },
    async function settles() {
      const [side, party] = [whole(0, 1), of(everybody)]
      const open = of((await must('jvPartyBills_desk', { cus_id: party, side: side ? 2 : 1, jv_id: 0 })).data as Request[])
      if (!open) return
      const amount = once(0.5) ? open.pending : roundMoney(open.pending / 3)
      if (amount > 0) await write(onParty(side, party, amount, 2, open.acc_id), onHead(1 - side, heads.discountAllowed, amount))
    },
    async function receives() {
      const trade = of(trades)
      const open = of(await listed(trade, of(people[trade])))
      if (!open) return
      const money = {
        in_cash: once(0.5) ? open.final_credit : roundMoney(open.final_credit / 3),
        in_bank: trade === 'sale' && once(0.2) ? 10 : 0,
        org_bank_id: 1,
      }
      const { group_id } = await must(pages[trade].one, { [pages[trade].id]: open.acc_id, cus_id: open.cus_id, entry_date: day, discount: 0, ...money })
      const { header, money: rows } = documents[trade]
      const [paid] = await db.query<{ id: number }>(`SELECT h.id FROM ${header} h JOIN ${rows} m ON m.acc_id = h.id WHERE m.group_id = ?`, group_id)
      received.push({ trade, group_id, acc_id: paid!.id })
    },
    async function corrects() {
      const saved = of(received)
      if (!saved) return
      const { trade, group_id, acc_id } = saved
      const { data } = await must(pages[trade].saved, { group_id, acc_id })
      const in_cash = roundMoney(data.original_credit * of([0, 0.3, 1]))
      await must(pages[trade].one, { [pages[trade].id]: acc_id, cus_id: data.cus_id, entry_date: day, discount: 0, group_id, in_cash, in_bank: 0 })
      if (in_cash === 0) received.splice(received.indexOf(saved), 1)
    },
    async function savesAgain() {
      const saved = of(journals)
      if (!saved) return
      const { jv_date: jvDate, lines } = (await must('jvGet_desk', { id: saved })).data
      await must('jvSave_desk', { id: saved, jvDate, lines: lines.map(({ id: _id, jv_id: _journal, ...line }: Request) => line) })
    },
    async function setsOff() {
      const sale = of(billed.filter(({ trade }) => trade === 'sale'))
      const { data } = sale ? await must('getPartySetOffInfo_desk', { side: 'sale', inv_id: sale.id }) : {}
      if (data?.setOffAmount > 0) await must('applyPartySetOff_desk', { side: 'sale', inv_id: sale!.id, amount: data.setOffAmount, entry_date: day })
    },
    async function takesSetOffBack() {
      const { money } = documents[of(['sale', 'purchase'] as const)]
      const group = of(await db.query<{ group_id: number }>(`SELECT group_id FROM ${money} WHERE setoff > 0 AND del_flag = 0 ORDER BY id`))
      if (group) await must(pages.sale.many, { ...group, cus_id: 1, mode: 'cash', amount: 0, entry_date: day })
    },
  ]
  for (let step = 1; step <= 120; step++) {
    const next = of(steps)
    await next()
    const found = await partiesAgree(db)
    if (found.length > 0) throw new Error(`After step ${step}, ${next.name}: ${found.join('\n')}`)
  }
  expect(await disagreements(db)).toEqual([])

  for (const trade of trades) {
    // A payment of the net amount on a card settles the whole bill.
    const credits: Request[] = trade === 'sale' ? (await must('getDebtorsReturnCredits_desk')).data : []
    for (const party of new Set((await listed(trade)).map(({ cus_id }) => cus_id))) {
      const amount = sumOf([...(await listed(trade, party)).map(row => row.final_credit), -(credits.find(({ cus_id }) => cus_id === party)?.credit ?? 0)])
      await must(pages[trade].many, { [pages[trade].whose]: party, type: 'purchase', mode: 'cash', amount, entry_date: day })
    }
  }
  // A credit beyond the open bills is paid out, and a debt is received.
  for (const trade of ['sale', 'purchase'] as const)
    for (const { cus_id, credit } of (await billsAndCredits(db, trade, {}, true)).credits) {
      const side = Number(trade === 'sale')
      await journal(onParty(side, cus_id, credit, 1), onHead(1 - side, heads.cash, credit))
    }

  expect(await Promise.all(trades.map(trade => listed(trade)))).toEqual([[], [], []])
  const left = await db.query<{ balance: number }>(
    `SELECT head, ROUND(SUM(amount), 2) AS balance FROM ${postings} p WHERE head IN (${heads.debtors}, ${heads.purchaseCreditors}) GROUP BY head`,
  )
  expect([left.filter(({ balance }) => balance !== 0), await disagreements(db)]).toEqual([[], []])
})
