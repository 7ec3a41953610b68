import type { Database } from '../../src/books/database.ts'
import { compareMoney, money } from '../../src/toolkit/rules/inr.ts'

const documents = [
  { name: 'Bill', table: 'bill_mas', accounts: 'acc_mas' },
  { name: 'Fee bill', table: 'edu_bill_mas', accounts: 'edu_acc_mas' },
  { name: 'Purchase', table: 'pur_order_mas', accounts: 'pur_acc_mas', canBeCost: true },
]

/** Finds documents whose accounts have another tax than the document itself: the return declares one of them, and the customer has paid the other. */
export async function documentTax(db: Database) {
  const found: string[] = []
  for (const { name, table, accounts, canBeCost } of documents) {
    const rows = await db.query<{ number: string; cgst: number; sgst: number; booked_cgst: number; booked_sgst: number }>(
      `SELECT b.inv_num AS number, b.tot_cgst AS cgst, b.tot_sgst AS sgst, a.tot_cgst AS booked_cgst, a.tot_sgst AS booked_sgst
       FROM ${table} b JOIN ${accounts} a ON a.inv_id = b.id AND a.del_flag = 0 WHERE b.del_flag = 0`,
    )
    for (const { number, cgst, sgst, booked_cgst, booked_sgst } of rows) {
      const isCost = canBeCost && booked_cgst + booked_sgst === 0 // tax that can't be claimed back is a cost
      if (isCost || (compareMoney(cgst, booked_cgst) === 0 && compareMoney(sgst, booked_sgst) === 0)) continue
      found.push(`${name} ${number}, tax: ${money(cgst)} + ${money(sgst)}, in its accounts ${money(booked_cgst)} + ${money(booked_sgst)}`)
    }
  }
  return found
}
