import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { doubleClick } from '../../test/double-click.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

const said = (page: Page, text: string) => page.waitForSelector(`::-p-text(${text})`, { visible: true })
const cards = (page: Page, area: number) =>
  page.$$eval(`#tableAreas section:nth-child(${area}) .table-card`, cards =>
    cards.map(card => `${card.querySelector('b')!.textContent}${card.querySelector('.muted')?.textContent ?? ''}`),
  )
const heads = (page: Page) => page.$$eval('#tableAreas h2', heads => heads.map(head => head.textContent!.replace(/\s+/g, ' ')))

test('a manager can set up a new floor with keys alone, and move a table there', async () => {
  const { page, cloud } = await openScreen('table_master', { company: 'NIVRA3' })
  await page.waitForSelector('.table-card')
  await doubleClick(page, '.table-card')
  await page.waitForSelector('#tableModal.show') // the second click hasn't closed it
  await press(page, 'Escape')
  await page.waitForSelector('#tableModal', { hidden: true })
  await press(page, 'Alt+n')
  await page.waitForSelector('#tableModal.show')
  await page.keyboard.type('R1')
  await page.click('#tableModal .new-one')
  await page.keyboard.type('roof')
  await press(page, 'Tab')
  await page.keyboard.type('12.5')
  await press(page, 'Enter')
  await said(page, 'POS adds +₹12.5 to every item on this floor.')
  await press(page, 'Alt+s')
  await said(page, 'Table added')
  await page.waitForFunction(() => document.querySelectorAll('#tableAreas section').length === 5)

  await press(page, 'Alt+u')
  await page.waitForSelector('#runModal.show')
  await page.keyboard.type('R')
  await press(page, 'Tab')
  await press(page, 'Tab')
  await page.keyboard.type('3')
  await said(page, 'Sequence: R1 to R3 (3 tables) — 1 already there, will be skipped')
  cloud.misbehave('createDiningTablesBulk_desk', 'lost', 1)
  await press(page, 'Enter')
  await said(page, 'Could not create')
  await press(page, 'Enter')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await said(page, '3 already there, will be skipped') // the first try has worked although its answer got lost
  await press(page, 'Escape')
  await page.waitForSelector('#runModal', { hidden: true })
  expect(await cards(page, 5)).toEqual(['R1#1', 'R2#2', 'R3#3'])

  await page.focus('#tableAreas section:nth-child(5) .table-card')
  await press(page, 'Control+ArrowRight')
  await press(page, 'Control+ArrowRight')
  await press(page, 'Control+ArrowRight') // the table is the last one already
  expect(await cards(page, 5)).toEqual(['R2#1', 'R3#2', 'R1#3'])
  const kept = () => cloud.books('NIVRA3').query("SELECT table_name FROM dining_table_mas WHERE area = 'roof' ORDER BY sort_order")
  await expect.poll(kept).toEqual([{ table_name: 'R2' }, { table_name: 'R3' }, { table_name: 'R1' }])
  cloud.misbehave('storeDiningTableOrder_desk', 'refuse', 1)
  await press(page, 'Control+ArrowLeft')
  await said(page, 'Could not save the order')
  await press(page, 'Enter')
  await expect.poll(() => cards(page, 5)).toEqual(['R2#1', 'R3#2', 'R1#3'])

  const remove = async () => {
    await page.locator('#deleteTable').click()
    await page.locator('.swal2-confirm::-p-text(Yes, Delete)').click()
  }
  await page.click('#tableAreas section:nth-child(5) .table-card')
  cloud.misbehave('removeDiningTable_desk', 'refuse', 1)
  await remove()
  await said(page, 'Could not delete')
  await press(page, 'Enter')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await remove() // its form is still open
  await expect.poll(() => cards(page, 5)).toEqual(['R3#1', 'R1#2'])
})

test('the tables of a renamed area follow its name; a user who is no manager sees the tables but can’t change them', async () => {
  const { page, cloud } = await openScreen('table_master', { company: 'NIVRA3' })
  await page.waitForSelector('.table-card')
  await press(page, 'Alt+o')
  await page.locator('[aria-label="Delete Garden"]').click()
  await said(page, 'Garden has 7 tables')
  await press(page, 'Enter')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await page.locator('[aria-label="Edit Garden"]').click()
  await page.type('#areaPrice', '-1') // it must not become 1
  await press(page, 'Enter')
  await page.waitForSelector('.swal2-popup ::-p-text(Extra price must be between)')
  await press(page, 'Enter')
  await page.waitForSelector('#areaName:focus')
  await page.locator('[aria-label="Edit Garden"]').click()
  await page.keyboard.type('Lawn')
  await press(page, 'Enter')
  await said(page, 'Area updated')
  expect(await heads(page)).toEqual([
    'Ground Floor10 tables · 40 seats',
    'AC Hall +₹10 per item8 tables · 50 seats',
    'Lawn7 tables · 30 seats',
    'Juice Counter5 tables · 24 seats',
  ])
  cloud.misbehave('storeDiningArea_desk', { status: 200, success: true }, 1) // without the list of areas
  await page.keyboard.type('Terrace')
  await press(page, 'Enter')
  await said(page, 'Area added')
  expect(await page.$('[aria-label="Edit Lawn"]')).not.toBeNull()
  await press(page, 'Escape')
  await page.locator('#severalAtOnce').click()
  await said(page, 'A table can now have several parties (T1-A, T1-B)')

  await press(page, 'Alt+n')
  await page.locator('#tableModal .new-one').click()
  cloud.misbehave('storeDiningArea_desk', 'lost', 1)
  await page.keyboard.type('Deck')
  await press(page, 'Enter')
  await said(page, 'Could not save')
  await press(page, 'Enter')
  await page.waitForSelector('#table_area option[value=Deck]') // it was saved all the same

  const { page: other } = await openScreen('table_master', { company: 'NIVRA3', cloud, as: 3 })
  await other.waitForSelector('.table-card')
  await other.click('.table-card')
  await press(other, 'Alt+n')
  await press(other, 'Alt+o')
  await other.waitForSelector('#areasModal.show')
  expect(
    await other.$$eval('button, input', all =>
      all.filter(one => one.checkVisibility() && !one.disabled && one.closest('#page, .modal')).map(one => one.textContent || one.title || one.id),
    ),
  ).toEqual(['Areas / FloorsALT+O', 'tableSearch', ...Array(30).fill('QR code'), 'Close (Esc)'])
})
