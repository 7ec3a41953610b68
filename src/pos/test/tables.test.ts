import { expect, test } from 'vitest'
import { openTill } from '../../../practice-cloud/test/till.ts'
import { type BulkRun, chairsOf, extraOf, extraText, planRun, seatsOf } from '../rules/tables.ts'

test('the number of seats is from 1 to 99, whatever is typed, and a card draws some of the chairs', () => {
  expect(['0', '', '-3', 'abc', '150', '4.7'].map(seatsOf)).toEqual([1, 1, 1, 1, 99, 4])
  const drawn = (seats: number, kind: 'table' | 'counter' = 'table') => Object.values(chairsOf({ seats, kind }))
  expect([drawn(15), drawn(7), drawn(5), drawn(10, 'counter')]).toEqual([
    [6, 6],
    [4, 3],
    [3, 2],
    [0, 8],
  ])
})

test('an extra price is shown without empty paise, also that of an older record', () => {
  expect([{ price_amt: 10 }, { price_amt: 12.5 }, { price_amt: null, price_pct: 5 }].map(area => extraText(extraOf(area)))).toEqual(['+₹10', '+₹12.5', '+₹5'])
})

test.for<[what: string, Partial<BulkRun>, plan: object]>([
  ['backwards', { from: 3, to: 1 }, { names: ['T1', 'T2', 'T3'], taken: ['T3'] }],
  ['a prefix that ends in a blank', { prefix: ' T ', to: 2 }, { names: ['T 1', 'T 2'], taken: [] }],
  ['another area', { area: 'Roof', from: 3, to: 3 }, { names: ['T3'], taken: [] }],
  ['from nothing', { from: 0 }, { error: 'Enter a valid number range.' }],
  ['from no number', { from: Number.NaN }, { error: 'Enter a valid number range.' }],
  ['one too many', { to: 201 }, { error: 'At most 200 tables at once.' }],
])('a run of tables: %s', ([, run, plan]) => {
  expect(planRun({ prefix: 'T', from: 1, to: 5, area: 'Main Hall', ...run }, [{ table_name: 't3', area: 'main hall' }])).toEqual(plan)
})

test('tables are numbered without gaps in their area, follow its name, and can’t be deleted while they have an order', async () => {
  const { db, must, ask } = await openTill({ onBoth: true })
  const table = { table_name: 'T9', area: 'garden', seats: 4, kind: 'table', sort_order: 0, stat: 1 }
  const shown = async () => (await must('listDiningTables_desk')).data.map((row: typeof table) => `${row.area} ${row.table_name} #${row.sort_order}`)
  const idOf = async (name: string) => (await must('listDiningTables_desk')).data.find((row: typeof table) => row.table_name === name).id

  await must('storeDiningArea_desk', { area_name: 'Garden', price_amt: 12.5 })
  const run = { prefix: 'T', from: '1', to: '3', area: 'Garden', seats: 4, kind: 'table' }
  expect((await must('createDiningTablesBulk_desk', run)).data).toMatchObject({ added: 3, skipped: [] })
  await must('storeDiningTable_desk', { ...table, sort_order: 2 })
  expect(await shown()).toEqual(['Garden T1 #1', 'Garden T9 #2', 'Garden T2 #3', 'Garden T3 #4'])
  expect(await ask('storeDiningTable_desk', { ...table, table_name: 't2' })).toMatchObject({ message: 'Garden has a table "T2" already' })

  const [area] = (await must('listDiningAreas_desk')).data
  expect(area).toMatchObject({ area_name: 'Garden', price_amt: 12.5, tables: 4 })
  await must('storeDiningTable_desk', { ...table, id: await idOf('T1'), table_name: 'R1', area: 'Roof' })
  await must('storeDiningArea_desk', { id: area.id, area_name: 'Lawn', price_amt: 0 })
  expect(await shown()).toEqual(['Lawn T9 #1', 'Lawn T2 #2', 'Lawn T3 #3', 'Roof R1 #1'])
  expect((await ask('removeDiningArea_desk', { id: area.id })).message).toContain('Lawn still has tables')

  const id = await idOf('T2')
  await db.insert('pos_hold_mas', { hold_key: 'A', table_id: id, party_no: 1, entry: '{}' })
  expect((await ask('removeDiningTable_desk', { id })).message).toContain('T2 has a running order')
  await db.update('pos_hold_mas', { hold_key: 'A' }, { status: 2 })
  await must('removeDiningTable_desk', { id })
  expect(await shown()).toEqual(['Lawn T9 #1', 'Lawn T3 #2', 'Roof R1 #1'])
  expect((await ask('removeDiningTable_desk', { id: await idOf('T3') }, 3)).message).toBe('You are not allowed to do this')
})
