import { expect, test } from 'vitest'
import { commandsIn, onlySaid } from '../rules/command.ts'

const argsOf = (...args: [string, string][]) => {
  const [command] = commandsIn({ commands: [{ action: 'add_item', name: null, candidate_ids: [], confident: false, args: args.map(([k, v]) => ({ k, v })) }] })
  const { action, candidate_ids, confident, ...said } = onlySaid(command!)
  return said
}

test('What the service writes in short is read as it was said', () => {
  const cases: [[string, string][], object][] = [
    [[], {}],
    [[['qty', '2.5 kg'], ['price', '₹1,500'], ['mrp', 'two']], { qty: 2.5, price: 1500 }],
    [[['price', 'Rs. 1,500'], ['mrp', 'Rs.45.50'], ['amount', 'रु. 500']], { price: 1500, mrp: 45.5, amount: 500 }],
    [[['row', '#3'], ['choice', '-1']], { row: 3, choice: -1 }],
    [[['row', '2.0'], ['all_rows', 'Yes'], ['per_unit', 'no']], { row: 2, all_rows: true, per_unit: false }],
    [[['payment_mode', 'Cash'], ['text', ' NULL '], ['date', ' ']], { payment_mode: 'cash' }],
    [[['qty', '3'], ['qty', '4'], ['__proto__', 'x']], { qty: 4 }],
  ] // biome-ignore format: a table
  for (const [given, read] of cases) expect(argsOf(...given)).toEqual({ all_rows: false, ...read })
  expect(argsOf(['payment_mode', 'UPI']).payment_mode).toBeUndefined()
})

test('A command that nobody knows is dropped, and the others stay in their order', () => {
  const named = (action: string) => ({ action, name: 'salt', candidate_ids: ['7'], confident: true, args: [] })
  expect(commandsIn({ commands: [named('undo'), named('delete_company'), null, named('add_item')] }).map(({ action }) => action)).toEqual(['undo', 'add_item'])
  expect(commandsIn({ commands: [named('undo')] })[0]).toMatchObject({ name: 'salt', qty: null, field: null, all_rows: false }) // add-ons get every field
  expect(commandsIn({ commands: 'none' })).toEqual([])
  expect(commandsIn(undefined)).toEqual([])
})
