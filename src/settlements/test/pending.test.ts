import { expect, test } from 'vitest'
import { html, lineText } from '../../toolkit/rules/html.ts'
import type { Line } from '../../toolkit/rules/list-lines.ts'
import { allocate } from '../../toolkit/rules/received.ts'
import { holdsText, listEntries, openBills, partyCards, totalDue } from '../rules/pending.ts'

test('an amount is spread in whole paise, then a discount over what it leaves open', () => {
  const given = (due: number[], amount: number, discount = 0) => allocate(due, amount, discount).map(share => [share.amount, share.discount])
  expect(given([600, 300, 500], 1000, 100)).toEqual([
    [600, 0],
    [300, 0],
    [100, 100],
  ])
  expect(given([500, 200], 0, 600)).toEqual([
    [0, 500],
    [0, 100],
  ])
  expect(given([33.1, 66.2, 0.1], 99.3)).toEqual([
    [33.1, 0],
    [66.2, 0],
    [0, 0],
  ])
})

test('a customer’s credit for returned goods lowers what he owes, and the total', () => {
  const bill = (name: string, due: number) => ({ id: 1, ownerId: 1, key: name, name, title: '', about: '', due })
  const credits = [
    { cus_id: 2, cus_name: 'Meena', credit: 250, inv_nums: 'INV/7' },
    { cus_id: 3, cus_name: 'Ravi', credit: 100 },
  ]
  const cards = partyCards([bill('Meena', 1000), bill('Anand', 2000), bill('Meena', 500)], credits)
  expect(cards.map(({ name, rows, net }) => [name, rows.length, net])).toEqual([
    ['Meena', 2, 1250],
    ['Anand', 1, 2000],
    ['Ravi', 0, -100],
  ])
  expect(totalDue(cards)).toBe(3150)
  expect(cards.map(holdsText)).toEqual(['Owes ₹ 1,250.00 after return credit of ₹ 250.00', undefined, 'Owes nothing after return credit of ₹ 100.00'])
})

test('a party pays its oldest bill first, however the list is sorted, and only what is still open today', () => {
  const bill = (id: number, ownerId: number, doc_date: string, now?: number) => ({
    id,
    ownerId,
    key: '',
    name: '',
    title: `INV/${id}`,
    about: '',
    due: 100,
    now,
    doc_date,
  })
  const list = [bill(1, 7, '2026-12-03'), bill(2, 7, '2026-11-30', 40), bill(3, 8, '2026-11-01'), bill(4, 7, '2026-11-02', 0)]
  expect(openBills(list, 7, 'Inv').map(({ number, due }) => [number, due])).toEqual([
    ['INV/2', 40],
    ['INV/1', 100],
  ])
})

test('the heading of an expense’s head names the party whose documents a search leaves', () => {
  const rows = ['Anu', 'Bala'].map((name, id) => ({ id, ownerId: 4, key: '4', name, title: 'Rent', about: '', due: 10 }))
  const head = listEntries(partyCards(rows), { noun: 'Entry(s)' })[0] as Line<(typeof rows)[number]>
  expect([rows, rows.slice(1)].map(found => lineText(html`${head.text(found)}`))).toEqual([expect.stringContaining('Anu'), expect.stringContaining('Bala')])
})
