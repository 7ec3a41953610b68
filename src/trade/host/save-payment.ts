// Recording how a saved bill is paid: the older bills that an overpayment clears, the advances that the bill uses, its accounts, the ledger heads,
// and the advance that stays. The bill stands already, so what is booked when a write fails mostly stands too: the answer tells it, and the next
// try goes on from there.

import type { Cloud } from '../../core/host/cloud.ts'
import { CutShort, isDone, Unsure, type Write, writeSteps } from '../../toolkit/host/write-steps.ts'
import { bankReference } from '../../toolkit/rules/bank-reference.ts'
import { compareMoney, money, toPaise } from '../../toolkit/rules/inr.ts'
import { type ApiReply, Refusal } from '../../toolkit/rules/operations.ts'
import type { Received } from '../../toolkit/rules/received.ts'
import { type BookedPayment, type OldInvoiceDetails, type PaymentAnswer, type PendingBill, type SalePayment, trade } from '../operations.ts'
import { balanceDeltas, holdings } from '../rules/balance-deltas.ts'
import type { Money, OlderBills } from '../rules/money.ts'
import { receivedIn, type Split, sameMoney, sumOf } from '../rules/money-split.ts'

const nothing: Received = { in_cash: 0, in_bank: 0 }

/** What is known of the bill's accounts before this save. */
interface Before extends OldInvoiceDetails {
  /** The advance that its accounts name. */
  adv_id: number
  settlement_group_id: number
  /** What its overpayment cleared for the same customer. */
  cleared: Received
}

/** A payment, with what its kind of document answers about money. */
export type Paying = SalePayment & Money

export async function savePayment(cloud: Cloud, payment: Paying): Promise<PaymentAnswer> {
  const { invoiceId, cus_id, keeps, accounts } = payment
  const settled = await receiptSoFar(cloud, payment)
  const old = await before(cloud, payment, settled)
  await needOwed(cloud, payment, old)
  const booked: BookedPayment = {
    heads: payment.booked?.heads ?? (old.old_det ? holdings(payment.heads, postedBefore(old.old_det, old, payment)) : {}), // they move once the payment is there
    free: payment.advances ? { ...(await freeAdvances(cloud, payment, old)), ...payment.booked?.free } : {},
    settled,
  }
  if (!payment.advances && compareMoney(payment.applied, old.adv_inv_amt) !== 0)
    throw new Refusal('This bill was paid in another window meanwhile. Please open it again.')
  const advances = advancesLeft(payment, booked, old)

  let balance: ApiReply = {}
  try {
    await writeSteps(async write => {
      const group = accounts.older ? await clearOlderBills(cloud, write, payment, accounts.older, old, booked) : old.settlement_group_id
      const leave = (adv_id: number, left: number) => () => cloud.send(trade.applyAdvanceAmount, { adv_id, amt: 0 - left })
      for (const { adv_id, left, was } of advances) await write('The advance', leave(adv_id, left), { undo: leave(adv_id, was) })
      await writeAccounts(cloud, write, payment, old, group)
      const claimed = !old.acc_id && accounts.claimReturns && cloud.send(accounts.claimReturns, { cus_id, inv_id: invoiceId })
      const others = accounts.balance ? cloud.send(accounts.balance, { cus_id, exclude_inv_id: invoiceId }) : {}
      await moveHeads(cloud, write, payment, booked)
      await claimed
      balance = await others
    })
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    const isBegun = error instanceof Unsure || error instanceof CutShort
    return {
      success: false,
      title: error instanceof Unsure ? 'No Answer' : 'Accounts Not Saved',
      message: error.message,
      booked: isBegun ? booked : undefined,
    }
  }

  const group = booked.settled?.settlement_group_id ?? old.settlement_group_id
  const advance = old.linkedAdvance || receivedIn(keeps) > 0 ? await keepAdvance(cloud, payment, old, group) : undefined
  return {
    success: true,
    oldBalance: Number(balance.final_credit) || 0,
    advanceProblem: advance && !isDone(advance) ? advance.message || 'unknown error' : undefined,
  }
}

async function before(cloud: Cloud, { invoiceId, cus_id, accounts }: Paying, settled: BookedPayment['settled']): Promise<Before> {
  const saved = await cloud.must(accounts.settled, invoiceId)
  const old = saved.settlement_group_id ? saved : { ...saved, ...settled } // the server knows the receipt that its accounts name
  const header = old.acc_id ? await cloud.must(accounts.header, old.acc_id) : null
  const isSameParty = settled !== undefined || (old.cus_id ?? cus_id) === cus_id
  return {
    ...old,
    adv_id: header?.adv_id ?? 0,
    settlement_group_id: old.settlement_group_id ?? 0,
    cleared: (isSameParty && old.settlementAmount) || nothing,
  }
}

/** What the bill says to the ledgers as it was saved before. */
const postedBefore = (split: Split, { old_inv_amt, tot_cgst, tot_sgst, adv_inv_amt, tax_type }: Before, { taxType, salesType }: SalePayment) => ({
  ...split,
  total: old_inv_amt,
  cgst: tot_cgst,
  sgst: tot_sgst,
  taxType: tax_type ?? taxType,
  advance: adv_inv_amt,
  assets: salesType,
})

// ---- the customer's older bills

const olderBills = async (cloud: Cloud, { cus_id, invoiceId, accounts: { older } }: Paying) =>
  older ? cloud.must(older.owed, { cus_id, exclude_inv_id: invoiceId }) : []

const owedOn = (bills: PendingBill[]) => sumOf(bills.map(({ final_credit }) => final_credit))

/**
 * The receipt of an earlier try. One that was not answered shows in what is owed: when that fell by its amount it stands, though nobody knows
 * its group. When the user has taken the money out of this payment since, it stands on its own.
 */
async function receiptSoFar(cloud: Cloud, payment: Paying): Promise<BookedPayment['settled']> {
  const { booked, clears, keeps } = payment
  if (booked?.settled?.settlement_group_id) return booked.settled
  if (!booked || receivedIn(clears) + receivedIn(keeps) === 0) return
  if (!booked.unanswered) return booked.settled
  const { owed, received } = booked.unanswered
  const stands = compareMoney(owedOn(await olderBills(cloud, payment)), owed - receivedIn(received)) === 0
  return stands ? { settlement_group_id: 0, settlementAmount: received } : undefined
}

async function needOwed(cloud: Cloud, payment: Paying, { cleared }: Before) {
  const clears = receivedIn(payment.clears)
  if (clears === 0) return
  const owed = owedOn(await olderBills(cloud, payment)) + receivedIn(cleared)
  if (compareMoney(clears, owed) > 0)
    throw new Refusal(
      `The customer now owes only ₹ ${money(owed)} on older bills; a part of this payment may be booked there already. Please check the amounts.`,
    )
}

/** Pays the oldest first, as one receipt. That of an earlier save is emptied and filled again. Answers its group. */
async function clearOlderBills(cloud: Cloud, write: Write, payment: Paying, older: OlderBills, old: Before, booked: BookedPayment) {
  const { number, cus_id, date, clears, org_bank_id, bankRef } = payment
  let group = old.settlement_group_id
  const hadReceipt = receivedIn(old.settlementAmount ?? nothing) > 0
  const isSame = sameMoney(clears, old.cleared) && (!hadReceipt || (receivedIn(clears) > 0 && (old.date ?? date) === date))
  if (isSame) return group
  if (hadReceipt && !group)
    throw new CutShort(`₹ ${money(receivedIn(old.cleared))} of this payment has cleared older bills of the customer already. Please save it once more.`)

  async function settle(received: Received, payments: { acc_id: number; amount: number }[], owed = 0) {
    const settlement = {
      ...received,
      cus_id,
      entry_date: date,
      mode: received.in_bank > 0 && received.in_cash === 0 ? ('bank' as const) : ('cash' as const),
      amount: receivedIn(received),
      payments,
      discounts: [],
      org_bank_id: received.in_bank > 0 ? org_bank_id : 0,
      bank_ref_no: bankReference(bankRef, received.in_bank),
      group_id: group || null,
      remarks: `Paid with invoice ${number}`,
    }
    const { group_id } = await write("The payment of the customer's older bills", () => cloud.send(older.settle, settlement), {
      stands: () => void (booked.unanswered = group ? undefined : { owed, received }),
    })
    booked.unanswered = undefined
    group = Number(group_id) || group
    booked.settled = { settlement_group_id: group, settlementAmount: received }
  }

  if (hadReceipt) await settle(nothing, [])
  let left = receivedIn(clears)
  if (left === 0) return group
  const bills = await olderBills(cloud, payment)
  const payments = bills.flatMap(({ acc_id, final_credit }) => {
    const amount = toPaise(Math.min(final_credit, left))
    left = toPaise(left - amount)
    return amount > 0 ? { acc_id, amount } : []
  })
  await settle(clears, payments, owedOn(bills))
  return group
}

// ---- advances

/**
 * By advance, what it would have left without this bill. All that the bill had used goes back to the one advance that its accounts name,
 * listed or not: one that is used up isn't.
 */
async function freeAdvances(cloud: Cloud, { invoiceId, cus_id, advances = [], accounts }: Paying, old: Before) {
  const parties = [...new Set([cus_id, old.cus_id ?? cus_id])]
  const open = await Promise.all(parties.map(party => cloud.must(accounts.advances, { cus_id: party, exclude_invoice_adv_id: invoiceId })))
  const leftOf = (id: number) => open.flat().find(advance => advance.id === id)?.rem_adv_amt ?? 0
  const free = Object.fromEntries(advances.map(({ id }) => [id, leftOf(id)]))
  if (old.adv_inv_amt > 0) free[old.adv_id] = toPaise(leftOf(old.adv_id) + old.adv_inv_amt)
  return free
}

/** What each has left once the bill uses it, and what it has by the accounts that stand. */
function advancesLeft({ advances = [] }: SalePayment, { free }: BookedPayment, old: Before) {
  const used = new Map(advances.map(({ id, amount }) => [id, amount]))
  const left = Object.entries(free).map(([id, amount]) => {
    const adv_id = Number(id)
    return { adv_id, left: toPaise(amount - (used.get(adv_id) ?? 0)), was: toPaise(amount - (adv_id === old.adv_id ? old.adv_inv_amt : 0)) }
  })
  if (left.some(({ left }) => left < 0)) throw new Refusal("The customer's advances have changed meanwhile. Please enter the advance again.")
  return left
}

/** Money beyond the bill makes, changes or cancels the one advance that belongs to it. */
const keepAdvance = (cloud: Cloud, { invoiceId, number, date, cus_id, keeps, org_bank_id, bankRef }: SalePayment, old: Before, group_id: number) =>
  cloud.send(trade.reconcileInvoiceAdvance, {
    cus_id,
    invoice_adv_id: invoiceId,
    adv_id: old.linkedAdvance?.adv_id ?? null,
    target_cash: keeps.in_cash,
    target_bank: keeps.in_bank,
    entry_date: date,
    org_bank_id,
    bank_ref_no: bankReference(bankRef, keeps.in_bank),
    description: `Excess from Invoice ${number}`,
    cancel_if_zero: true,
    group_id,
  })

// ---- the bill's own accounts

async function writeAccounts(cloud: Cloud, write: Write, payment: Paying, old: Before, group_id: number) {
  const { invoiceId, date, total, cus_id, applied, advances, cgst, sgst, split, org_bank_id, bankRef, accounts } = payment
  const advId = (advances ? advances.at(-1)?.id : applied > 0 && old.adv_id) || 0
  const header = { date, inv_amt: total, cus_id, adv_inv_amt: applied, advId, tot_cgst: cgst, tot_sgst: sgst, settlement_group_id: group_id }
  const row = { ...split, org_bank_id, bank_ref_no: bankReference(bankRef, split.in_bank), group_id }

  const reply = await write("The bill's entry in the accounts", () =>
    old.acc_id ? cloud.send(accounts.updateHeader, { id: old.acc_id, ...header }) : cloud.send(accounts.insertHeader, { inv_id: invoiceId, ...header }),
  )
  const acc_id = old.acc_id ?? Number(reply.insertId)
  if (!acc_id) throw new Unsure("The server did not name the bill's accounts. They may have been saved.")
  await write('The payment', () =>
    old.old_det
      ? cloud.send(accounts.updateSplit, { acc_id, ...row, entry_stat: 0, ed_date: date })
      : cloud.send(accounts.insertSplit, { acc_id, per_id: 0, ...row, ent_dt: date }),
  )
}

async function moveHeads(cloud: Cloud, write: Write, payment: Paying, { heads }: BookedPayment) {
  const { split, total, cgst, sgst, taxType, applied, salesType, date, accounts } = payment
  const now = { ...split, total, cgst, sgst, taxType, advance: applied, assets: salesType }
  await Promise.all(
    balanceDeltas(payment.heads, now, heads).map(({ per_id, name, diff }) =>
      write(`${name} (₹ ${money(diff)})`, () => cloud.send(accounts.moveHead, { per_id, diff, date_d: date }), {
        stands: () => void (heads[per_id] = toPaise((heads[per_id] ?? 0) + diff)),
      }),
    ),
  )
}
