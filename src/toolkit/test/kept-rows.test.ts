import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import type { ListTable } from '../page/list-table.ts'
import type { Good } from './rows.screen.ts'

declare const goods: ListTable<Good>

const good = (id: number, more: Partial<Good> = {}): Good => ({ id, name: `Rice ${id}`, place: 'Shelf', rate: 10 * id, ...more })

test('when a list is read again, the cursor, a half-typed text and the marked row stay, whatever changes around them', async () => {
  const { page } = await openScreen('rows')
  const read = (...rows: Good[]) => page.evaluate(rows => goods.show(rows), rows)
  const rows = () => page.$$eval('#goods tbody tr', rows => rows.map(row => [...row.querySelectorAll('td')].map(cell => cell.textContent).join(' ')))
  const typing = () =>
    page.evaluate(() => {
      const box = document.activeElement as HTMLInputElement
      return [box.closest('tr')?.dataset.rk, box.value, box.selectionStart, document.querySelector<HTMLElement>('tr.current')?.dataset.rk]
    })
  await read(good(1), good(2), good(3))
  await page.click('[data-rk="good:3"] td')
  await page.type('[data-rk="good:2"] input', '25')
  await page.keyboard.press('ArrowLeft')
  expect(await typing()).toEqual(['good:2', '25', 1, 'good:3'])
  expect(await rows()).toEqual(['1 Rice 1Shelf PCS ₹10.00  ₹0.00', '2 Rice 2Shelf PCS ₹20.00  ₹500.00', '3 Rice 3Shelf PCS ₹30.00  ₹0.00'])

  await read(good(4), good(3, { rate: 7 }), good(1), good(2, { rate: 22, place: '' })) // its own row moves down, and loses a line
  expect(await typing()).toEqual(['good:2', '25', 1, 'good:3'])
  expect(await rows()).toEqual([
    '1 Rice 4Shelf PCS ₹40.00  ₹0.00',
    '2 Rice 3Shelf PCS ₹7.00  ₹0.00',
    '3 Rice 1Shelf PCS ₹10.00  ₹0.00',
    '4 Rice 2 PCS ₹22.00  ₹550.00',
  ])
  await page.keyboard.type('0')
  await read(good(2), good(2), good(1)) // and up; a record may stand there twice, and the row in place of the marked one is marked
  expect(await typing()).toEqual(['good:2', '205', 2, 'good:2'])
  expect(await rows()).toEqual(['1 Rice 2Shelf PCS ₹20.00  ₹4,100.00', '2 Rice 2Shelf PCS ₹20.00  ₹4,100.00', '3 Rice 1Shelf PCS ₹10.00  ₹0.00'])
  await read(good(1), good(2)) // a row from below it comes first
  expect(await typing()).toEqual(['good:2', '205', 2, 'good:2'])
})

test('a box in a list takes only what belongs to an amount', async () => {
  const { page } = await openScreen('rows')
  await page.evaluate(rows => goods.show(rows), [good(1)])
  await page.type('#goods input', '14+2.5')
  expect(await page.$eval('#goods tr:has(input)', row => [row.querySelector('input')!.value, row.lastElementChild!.textContent])).toEqual([
    '142.5',
    '₹1,425.00',
  ])
})
