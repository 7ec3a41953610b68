// The wages of the last three months and their payments, with the provident fund and ESI, which are still owed for the last month.
import { rebook } from '../../src/books/balances.ts'
import type { Database } from '../../src/books/database.ts'
import { pay } from '../../src/books/money.ts'
import { payWages, saveWages, wagesDue, wagesOn } from '../../src/books/payroll.ts'
import { saveDue } from '../../src/books/statutory.ts'
import { addDays, addMonths, monthStart, nearest, today } from '../../src/toolkit/rules/calendar.ts'
import { roundMoney } from '../../src/toolkit/rules/inr.ts'

/**
 * Pays three employees for three months and books the provident fund and ESI that go with it. A
 * month runs in a fixed order: save the wages, pay what `wagesDue` finds pending, then record the
 * statutory dues. In the newest month something is left open at each stage. The place in this list
 * plus one is the employee's id.
 */
const grosses = [18_000, 15_600, 16_200]

const line = (nature_id: number, other_amt: number) => ({ nature_id, igst: 0, cgst: 0, sgst: 0, other_amt })

export async function seedShopWages(db: Database) {
  const now = today(new Date())
  // In order of id; the first is used for the employees' share and the second for the company's.
  const natures = async (statutory_id: number) =>
    (await db.query<{ id: number }>('SELECT id FROM nature_mas WHERE statutory_id = ? ORDER BY id', statutory_id)).map(({ id }) => id)
  for (const ago of [2, 1, 0]) {
    // Wages are dated the first of a month and pay for the month before.
    const day = addMonths(monthStart(now), -ago)
    const later = (days: number) => nearest(addDays(day, days), '', now)
    for (const [place, gross_salary] of grosses.entries()) {
      // For 18,000 that is 2,160, 135 and 200, which leaves 15,505.
      const [emp_id, pf, esi, other_pf] = [place + 1, roundMoney(gross_salary * 0.12), roundMoney(gross_salary * 0.0075), 200]
      const wages = { emp_id, gross_salary, pf, esi, rfd: 0, lwf: 0, other_pf, net_wages: roundMoney(gross_salary - pf - esi - other_pf) }
      await rebook(db, 'payroll', null, async () => {
        await saveWages(db, day, [{ ...wages, pays_for: addMonths(day, -1).slice(0, 7) }], 3)
        // Relies on the row just saved being the last of that day.
        return (await wagesOn(db, day)).at(-1)!.id
      })
    }
    for (const { emp_id, pending } of await wagesDue(db, day)) {
      if (ago === 0 && emp_id === 3) continue
      // This month the third employee gets nothing and the second 5,000 of 13,411.
      const amount = ago === 0 && emp_id === 2 ? 5_000 : pending
      await payWages(db, { emp_id, payroll_date: day, entry_date: later(2), in_cash: 0, in_bank: amount, org_bank_id: 1, created_usr: 3 })
    }
    // The company adds its own share, and pays both in the month after.
    for (const [statutory_id, part, employer] of [[3, 0.12, 1] as const, [4, 0.0075, 325 / 75] as const]) {
      // Rounded per employee before adding, so that it equals what the wages held back.
      const kept = roundMoney(grosses.reduce((sum, gross) => sum + roundMoney(gross * part), 0))
      // The fund is matched one to one, 5,976 and 5,976; for ESI the factor turns 0.75% into
      // 3.25%.
      const own = roundMoney(kept * employer)
      const [employees, company] = await natures(statutory_id)
      const net = roundMoney(kept + own)
      const id = await saveDue(db, { pay_date: later(9), statutory_id, net }, [line(employees!, kept), line(company!, own)], 3)
      // This month's dues stay unpaid.
      if (ago > 0) await pay(db, 'statutory', id, later(14), { in_cash: 0, in_bank: net, org_bank_id: 1, created_usr: 3 })
    }
  }
}
