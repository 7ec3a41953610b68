// Wages of the last three months, what is paid on them, and the provident fund and ESI that are owed for the last one.
import { rebook } from '../../src/books/balances.ts'
import type { Database } from '../../src/books/database.ts'
import { payWages, saveWages, wagesDue, wagesOn } from '../../src/books/payroll.ts'
import { saveDue } from '../../src/books/statutory.ts'
import { addDays, addMonths, monthStart, nearest, today } from '../../src/toolkit/rules/calendar.ts'
import { toPaise } from '../../src/toolkit/rules/inr.ts'
import { inThePast } from './history.ts'

const grosses = [18_000, 15_600, 16_200]

export const seedPayroll = (db: Database) =>
  inThePast(db, async () => {
    const now = today(new Date())
    for (const ago of [2, 1, 0]) {
      const day = addMonths(monthStart(now), -ago)
      for (const [place, gross_salary] of grosses.entries()) {
        const [emp_id, pf, esi, other_pf] = [place + 1, toPaise(gross_salary * 0.12), toPaise(gross_salary * 0.0075), 200]
        const wages = { emp_id, gross_salary, pf, esi, rfd: 0, lwf: 0, other_pf, net_wages: toPaise(gross_salary - pf - esi - other_pf) }
        await rebook(db, 'payroll', null, async () => {
          await saveWages(db, day, [{ ...wages, pays_for: addMonths(day, -1).slice(0, 7) }], 3)
          return (await wagesOn(db, day)).at(-1)!.id
        })
      }
      const paid_on = nearest(addDays(day, 2), '', now)
      for (const { emp_id, pending } of await wagesDue(db, day)) {
        if (ago === 0 && emp_id === 3) continue
        const amount = ago === 0 && emp_id === 2 ? 5_000 : pending
        await payWages(db, { emp_id, payroll_date: day, entry_date: paid_on, in_cash: 0, in_bank: amount, org_bank_id: 1, created_usr: 3 })
      }
    }
    const [pf, esi] = [0.12, 0.0075].map(part => toPaise(grosses.reduce((sum, gross) => sum + toPaise(gross * part), 0))) as [number, number]
    const line = (nature_id: number, other_amt: number) => ({ nature_id, igst: 0, cgst: 0, sgst: 0, other_amt })
    const natures = async (statutory_id: number) =>
      (await db.query<{ id: number }>('SELECT id FROM nature_mas WHERE statutory_id = ? ORDER BY id', statutory_id)).map(({ id }) => id)
    const pay_date = addDays(now, -1)
    const [ofPf, ofEsi] = [await natures(3), await natures(4)]
    await saveDue(db, { pay_date, statutory_id: 3, net: toPaise(2 * pf) }, [line(ofPf[0]!, pf), line(ofPf[1]!, pf)], 3)
    const employer = toPaise((esi * 325) / 75)
    await saveDue(db, { pay_date, statutory_id: 4, net: toPaise(esi + employer) }, [line(ofEsi[0]!, esi), line(ofEsi[1]!, employer)], 3)
  })
