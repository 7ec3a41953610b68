// Saves the wages of a day in three steps: what employees pay back of their advances, the amounts of the accounts, then the wages themselves. A refusal undoes
// all of it. The record is named after the day, so the next try continues there, on whichever page.
import type { UserCloud } from '../../core/host/cloud.ts'
import type { Page } from '../../shell/windows.ts'
import { type AnyKept, arrivedChange, settleChange } from '../../toolkit/host/made.ts'
import type { SaveRecord, Unfinished } from '../../toolkit/host/unfinished.ts'
import { Unsure, type Write, writeSteps } from '../../toolkit/host/write-steps.ts'
import { type Day, slashedDay } from '../../toolkit/rules/calendar.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import { balanceDeltas, holdings } from '../../trade/rules/balance-deltas.ts'
import { vouchers } from '../../vouchers/operations.ts'
import { type DayOfWages, payroll } from '../operations.ts'
import { wageHeads } from '../rules/wage-heads.ts'
import { fromStored, textOf, totalsOf, type WageRow, wagesAfterSave } from '../rules/wages.ts'

type Own = AnyKept<DayOfWages>
type Saving = SaveRecord<Own>

const mark = 'wages'
const word = 'payroll'
/** The mark under which the record notes an employee's recovered advance. */
const recovery = (emp_id: number) => `advance ${emp_id}`
/** Takes the name of a sum apart: "advance 7" is the advances of employee 7, "head 12" the account 12. */
const partsOf = (sum: string) => ({ sort: sum.split(' ')[0], id: Number(sum.split(' ')[1]) })
/** The record's id: 20261219 for 19 December 2026. */
const idOf = (day: Day) => Number(day.replaceAll('-', ''))
const stored = async (cloud: UserCloud, day: Day) => (await cloud.must(payroll.getPayrollByDate, day)).map(fromStored)

/** Returns how much the wages move each sum: every employee's advances ("advance 7") and the accounts ("head 12"). */
function held(rows: readonly WageRow[]) {
  const heads = Object.entries(holdings(wageHeads, totalsOf(rows))).map(([head, amount]): [string, number] => [`head ${head}`, amount])
  return new Map([...rows.map((row): [string, number] => [recovery(row.emp_id), row.rfd]), ...heads])
}
/** Returns by how much each sum changes when the wages `after` replace those `before`. */
function changes(before: readonly WageRow[], after: readonly WageRow[]) {
  const [was, is] = [held(before), held(after)]
  return Object.fromEntries([...new Set([...was.keys(), ...is.keys()])].map(sum => [sum, roundMoney((is.get(sum) ?? 0) - (was.get(sum) ?? 0))]))
}

const moveAdvances = (write: Write, emp_id: number, name: string, by: number, date_d: Day) =>
  write(
    `The recovery of ${name}`,
    payroll.applyRfdToAdvance,
    { emp_id, rfd_amt: by, date_d },
    { mark: recovery(emp_id), by, undo: { emp_id, rfd_amt: -by, date_d } },
  )
/**
 * Moves an employee's advances. The server undoes no more than was recovered: if it refuses, an earlier recovery without an answer hasn't arrived, and is left
 * out.
 */
async function recover(write: Write, record: Saving, { date, rows }: DayOfWages, emp_id: number, by: number) {
  const name = rows.find(row => row.emp_id === emp_id)?.emp_name ?? 'an employee'
  try {
    await moveAdvances(write, emp_id, name, by, date)
  } catch (error) {
    const unsure = record.unanswered().filter(({ mark, fate }) => mark === recovery(emp_id) && fate === 'sent')
    if (!(error instanceof Refusal && error.reply) || error instanceof Unsure || by > 0 || unsure.length === 0) throw error
    for (const { place } of unsure) record.ended(place, 'refused')
    const left = roundMoney(unsure.reduce((sum, { by = 0 }) => sum + by, by))
    if (left !== 0) await moveAdvances(write, emp_id, name, left, date)
  }
}
const moveHead = (write: Write, per_id: number, name: string, by: number, date_d: Day) =>
  write(name, vouchers.changePerMasAmount, { per_id, delta: by, date_d }, { mark: `head ${per_id}`, by, undo: { per_id, delta: -by, date_d } })

/** Returns the wages to save. An employee into whose row nobody has typed keeps the `stored` wages, which may be another PC's. */
const wagesToSave = ({ rows }: DayOfWages, stored: readonly WageRow[]) =>
  rows.map(({ emp_name: _name, isUntouched, ...row }) => (isUntouched && stored.find(({ emp_id }) => emp_id === row.emp_id)) || row)

/** Saves the wages. If another PC saves the same day meanwhile, all is worked out again from its wages. */
async function save(cloud: UserCloud, record: Saving, asked: DayOfWages) {
  const { date } = asked
  let before = await stored(cloud, date)
  settleChange(record, mark, word, textOf(before))
  record.change({ number: `Payroll ${slashedDay(date)}`, amount: totalsOf(asked.rows).net, own: { asked, found: textOf(before) } })
  await writeSteps(cloud, record, async write => {
    for (let isFirst = true; ; isFirst = false) {
      const after = wagesAfterSave(before, wagesToSave(asked, before))
      const says = changes(before, after)
      /** What earlier tries have already moved, from the record. */
      const booked = record.owed()
      const missing = (sum: string) => roundMoney((says[sum] ?? 0) + (booked.get(sum) ?? 0))
      // An earlier try may have moved the advances of employees who aren't in these rows, as those of a workbook.
      for (const sum of new Set([...Object.keys(says), ...booked.keys()])) {
        const { sort, id } = partsOf(sum)
        const by = missing(sum)
        if (sort === 'advance' && by !== 0) await recover(write, record, asked, id, by)
      }
      const earlier = Object.fromEntries(
        Object.entries(holdings(wageHeads, totalsOf(before))).map(([head, amount]) => [head, roundMoney(amount - (booked.get(`head ${head}`) ?? 0))]),
      )
      for (const { per_id, name, diff } of balanceDeltas(wageHeads, totalsOf(after), earlier))
        if (isFirst || diff !== 0) await moveHead(write, per_id, name, diff, date)

      // Another PC may have saved the day meanwhile: then the typed wages replace that PC's.
      const now = await stored(cloud, date)
      const [was, is] = [textOf(before), textOf(now)]
      before = now
      if (was !== is) continue
      // The others' wages go along: some servers replace the whole day.
      await write('The payroll', payroll.savePayroll, { date, rows: after }, { mark, was, is: textOf(after), says })
      return
    }
  })
  record.end()
}

/** Moves advances and accounts to what the stored wages of the day say: an earlier try has moved them, and its wages never arrived or were replaced since. */
async function follow(cloud: UserCloud, record: Saving, asked: DayOfWages) {
  await writeSteps(cloud, record, async write => {
    for (const [sum, by] of record.owed()) {
      const { sort, id } = partsOf(sum)
      if (by === 0) continue
      if (sort === 'head') await moveHead(write, id, wageHeads.find(({ head }) => head === id)!.name, by, asked.date)
      else await recover(write, record, asked, id, by)
    }
  })
  record.end()
}

/**
 * Returns the function that saves the wages of a day. The employees' advances and the accounts change with the wages. A save that was cut off can be completed
 * later.
 */
export function wagesOfDay(unfinished: Unfinished) {
  const inRecord = unfinished.saverOf<Own, DayOfWages>('payrollDay', {
    screen: 'payroll',
    made: {
      word,
      mark,
      contentOf: ({ rows }) => textOf(rows),
      read: async (cloud, _id, { date }) => textOf(await stored(cloud, date)),
      like: async () => [],
    },
    async complete(cloud, record) {
      const { asked, found } = record.now.own
      const now = textOf(await stored(cloud, asked!.date))
      if (now === found && !arrivedChange(record, mark)) await save(cloud, record, asked!)
      else {
        settleChange(record, mark, word, now)
        await follow(cloud, record, asked!)
      }
      return { success: true }
    },
  })
  return async (asked: DayOfWages, from: Page) => {
    await inRecord({ id: idOf(asked.date) }, from, (cloud, record) => save(cloud, record, asked))
    return { success: true }
  }
}
