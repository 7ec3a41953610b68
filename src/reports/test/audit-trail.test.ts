import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { dayLabel, factsOf, isWayBack, partsOfChange, shortTime, summaryOf } from '../rules/audit.ts'
import { changesBetween, inShort, movedPair, type Particulars, sideBySide } from '../rules/versions.ts'

test('the differences between two versions are named in words, and both versions are shown side by side in the order of the newer one', () => {
  const older: Particulars = [
    ['A', '1'],
    ['X', '5'],
    ['Item: Ink', '1'],
    ['Item: Cap', '1'],
    ['B', '2'],
  ]
  const newer: Particulars = [
    ['A', '1'],
    ['B', ''],
    ['Item: Pen', '3'],
    ['Item: Cap', '2'],
    ['C', ''],
  ]
  expect(changesBetween(older, newer)).toEqual(['X cleared', 'Ink removed', 'Cap changed', 'B: 2 → —', 'Pen added', 'C set'])
  expect([inShort(['a', 'b', 'c', 'd', 'e', 'f']), inShort([])]).toEqual(['a · b · c · d · +2 more', 'No changes'])
  expect(
    sideBySide(
      [
        ['A', '1'],
        ['X', '5'],
        ['B', '2'],
      ],
      [
        ['A', '1'],
        ['B', '2'],
      ],
    ),
  ).toEqual([
    { label: 'A', was: '1', is: '1' },
    { label: 'X', was: '5', is: undefined },
    { label: 'B', was: '2', is: '2' },
  ])
})

test('a pair of versions moves on together, and only the first version is shown alone', () => {
  const moves = (
    [
      [[0, 1], -1],
      [[-1, 0], -1],
      [[-1, 0], 1],
      [[0, 2], -1],
      [[0, 2], 1],
      [[1, 3], 1],
    ] as const
  ).map(([[a, b], by]) => movedPair([a, b], by, 4))
  expect(moves).toEqual([[-1, 0], undefined, [0, 1], [0, 1], [1, 3], undefined])
})

test('the audit trail writes times, days, facts and changes as people do; the way back leads only to Nivra’s own screens', () => {
  expect(['00:00', '12:05:09', '15:5', '3', '', 'noon'].map(shortTime)).toEqual(['12:00 AM', '12:05 PM', '3:05 PM', '3:00 AM', '', 'noon'])
  expect(['2026-09-29', '2026-09-28', '2026-09-27'].map(day => dayLabel(day, '2026-09-29'))).toEqual([
    'Today · 29-09-2026',
    'Yesterday · 28-09-2026',
    'Sunday · 27-09-2026',
  ])
  expect(factsOf({ info: ['Amount: 175300', 'Amount: n/a', 'Date: 2026-09-29 10:00', 'nothing'] })).toEqual([
    ['Amount', '₹1,75,300.00'],
    ['Amount', 'n/a'],
    ['Date', '29-09-2026'],
  ])
  expect([partsOfChange('GST %: 12 → 18'), partsOfChange('Pen added')]).toEqual([['GST %', '12', '18'], undefined])
  expect(summaryOf({ total: 1, fromDate: '2026-09-29', toDate: '2026-09-30', truncated: false })).toBe('1 entry · 29-09-2026 to 30-09-2026')
  expect(['billing?edit=17', 'product', '../x', 'https://x', 'a?b=<'].map(isWayBack)).toEqual([true, true, false, false, false])
})

test('an auditor finds the changes of a contra, sees two versions side by side, and gets there from the contra itself too', async () => {
  const { page, origin, cloud } = await openScreen('contra?edit=1')
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#contra_desc')!.value === 'Cash of the week')
  await page.type('#contra_desc', ' 51')
  await press(page, 'Alt+S')
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#contra_desc')!.value === '')

  await page.goto(`${origin}/audit_trail`)
  await page.waitForSelector('#auditList .version')
  expect(await page.$eval('#auditList tr[data-place] .rest', cell => cell.textContent)).toMatch(/week 51\s+v2.*Cash of the week → Cash of the week 51/)
  await page.$eval('#fromDate', box => ((box as HTMLInputElement).value = '2026-12-01'))
  await page.focus('#fromDate')
  await press(page, 'Enter')
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('toDate')
  await press(page, 'Enter')
  await page.waitForSelector('#auditSummary ::-p-text(01-12-2026 to)')
  await page.type('#auditSearch', 'week 51')
  await press(page, 'Enter')
  await page.waitForSelector('#auditList tr.current')
  await press(page, 'Enter') // opens what was found
  await page.waitForSelector('#editLog tr.current ::-p-text(Updated)')
  await page.waitForSelector('#shortcutPanel ::-p-text(Compare Selected)') // and not the PDF, which has this key elsewhere
  for (let held = 0; held < 2; held++) await page.keyboard.down('Space')
  await page.keyboard.up('Space')
  await page.waitForSelector('#editLog tr.current ::-p-text(✓)', { timeout: 3000 }) // marked once, however long the key is held
  for (const key of ['ArrowDown', 'ArrowUp', 'Enter']) await press(page, key)
  await page.waitForSelector('#differences .changed')
  expect(await page.$$eval('#differences .changed td', cells => cells.map(({ textContent }) => textContent))).toEqual([
    'Description',
    'Cash of the week',
    'Description',
    'Cash of the week 51',
  ])
  for (const key of ['Alt+B', 'Alt+B']) await press(page, key)
  await page.waitForSelector('#trailView:not([hidden])')
  await page.focus('#includeSteps')
  for (const key of ['ArrowDown', 'Enter'] as const) await press(page, key) // the tick box keeps no key for itself
  await page.waitForSelector('#trailView', { hidden: true })
  await press(page, 'Alt+B')
  await page.waitForSelector('#trailView:not([hidden])')
  cloud.misbehave('getAuditTrail_desk', 'refuse')
  await press(page, 'Alt+G')
  await page.waitForSelector('#auditList ::-p-text(The server refused this request)') // instead of entries that other filters have found

  await page.goto(`${origin}/contra?edit=1`)
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#contra_desc')!.value !== '')
  await Promise.all([page.waitForNavigation(), press(page, 'Alt+O')])
  await page.waitForSelector('#editLog tr.current')
  await Promise.all([page.waitForNavigation(), press(page, 'Alt+B')])
  expect(page.url()).toBe(`${origin}/contra?edit=1`)
})
