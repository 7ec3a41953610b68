// Changes each record that entries name, field by field, and then deletes it. Refused or not, a closed year keeps its figures.
import { expect, test } from 'vitest'
import type { Request } from '../../src/server/answers.ts'
import { financialYear, startYear, today } from '../../src/toolkit/rules/calendar.ts'
import { roundMoney } from '../../src/toolkit/rules/inr.ts'
import { figuresOf } from '../agree/locked-years.ts'
import { everyYear } from '../agree/years.ts'
import { openTill } from './till.ts'

type Step = [endpoint: string, asked: (row: Request) => object]
const byId = (row: Request) => ({ id: row.id })
const turns = (endpoint: string): Step[] => [true, false].map(active => [endpoint, row => ({ id: row.id, active })])

/** How the records of each table are saved, and what else can happen to them. */
const masters: Record<string, { save: Step; after: Step[] }> = {
  per_mas: { save: ['updateParticular_desk', row => row], after: [['deleteParticular_desk', byId]] },
  prod_batch: {
    save: ['updateProductBatch_desk', batch => ({ batch })],
    after: [['addProductBatch_desk', ({ id, ...batch }) => ({ batch: { ...batch, cp: 999 } })]],
  },
  prod_mas: { save: ['updateProduct_desk', product => ({ product })], after: [['deleteProduct_desk', byId]] },
  org_bank: {
    save: ['updateOrganisation_desk', row => ({ data: { org_id: row.org_id, banks: [row] } })],
    after: [['deleteOrgBank_desk', row => ({ bank_id: row.id })]],
  },
  investor_mas: {
    save: ['saveInvestorShares_desk', ({ id, investor_name }) => ({ shares: [{ id, perc: '100', name: investor_name }] })],
    after: [
      ['addInvestor_desk', row => ({ name: `Partner of ${row.investor_name}`, perc: '60' })],
      ...turns('setInvestorActive_desk'),
      ['deleteInvestor_desk', byId],
    ],
  },
  block_sub: {
    save: ['updateBlockSub_desk', ({ black_sub_mas_id, prod_price, ...row }) => ({ ...row, block_sub_mas_id: black_sub_mas_id, item_amount: prod_price })],
    after: [['deleteBlockSub_desk', byId]],
  },
  invest_type_mas: {
    save: ['saveInvestType_desk', row => ({ id: row.id, name: row.invest_type_name })],
    after: [...turns('setInvestTypeActive_desk'), ['deleteInvestType_desk', byId]],
  },
  deposit_type_mas: {
    save: ['saveDepositType_desk', row => ({ id: row.id, name: row.deposit_type_name })],
    after: [...turns('setDepositTypeActive_desk'), ['deleteDepositType_desk', byId]],
  },
  income_mas: { save: ['saveIncomeType_desk', row => row], after: [['deleteIncomeType_desk', byId]] },
  tax_mas: { save: ['saveTax_desk', row => row], after: [...turns('setTaxActive_desk'), ['deleteTax_desk', byId]] },
  cus_mas: { save: ['updateCustomer_desk', customer => ({ customer })], after: [['deleteCustomer_desk', byId]] },
  emp_mas: { save: ['updateEmployee', row => row], after: [['deleteEmployee', byId]] },
  godown_mas: { save: ['updateGodown_desk', data => ({ data })], after: [['deleteGodown_desk', byId]] },
}

/** Another value of the same kind: a switch is turned, a number names the next record, a text gets longer. */
const otherThan = (value: unknown) => (typeof value === 'number' ? (value === 1 ? 0 : value + 1) : `${value ?? ''}1`)

test.each(Object.entries(masters))('changing or deleting records of %s leaves a closed year as it was', async (table, { save, after }) => {
  const { db, ask } = await openTill()
  const next = financialYear(startYear(today(new Date())) + 1)
  await db.update('fy_mas', {}, { active: 0 })
  await db.insert('fy_mas', { fy: 'next', from_dt: next.from, to_dt: next.to, active: 1 })
  const closed = async () =>
    (await everyYear({ ...db })).filter(({ active }) => !active).map(year => [...figuresOf(year)].map(([what, { amount }]) => [what, roundMoney(amount)]))
  const before = await closed()

  const moved: string[] = []
  let taken = 0
  async function walk([endpoint, asked]: Step, row: Request, how: string) {
    if (!(await ask(endpoint, asked(row))).success) return
    taken++
    if (JSON.stringify(await closed()) !== JSON.stringify(before)) moved.push(`${endpoint} of ${row.id}: ${how}`)
  }
  /** A few records from all over the table: fewer when they have many fields. */
  async function records() {
    const all = await db.query<Request>(`SELECT * FROM ${table} WHERE del_flag = 0 ORDER BY id`)
    const some = Math.max(3, Math.round(80 / Object.keys(all[0] ?? {}).length))
    return all.filter((_row, place) => place % Math.ceil(all.length / some) === 0)
  }
  for (const row of await records()) {
    const changed = Object.fromEntries(
      Object.entries(row).map(([field, value]) => [field, ['id', 'org_id', 'del_flag'].includes(field) ? value : otherThan(value)]),
    )
    for (const field of Object.keys(row)) if (changed[field] !== row[field]) await walk(save, { ...row, [field]: changed[field] }, field)
    await walk(save, changed, 'all')
  }
  for (const step of after) for (const row of await records()) await walk(step, row, 'done')
  expect(moved).toEqual([])
  expect(taken).toBeGreaterThan(0)
})
