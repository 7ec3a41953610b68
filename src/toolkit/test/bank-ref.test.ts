/*
 * Goes through the life of a bank reference by keyboard and mouse: typed in a small box beside the
 * selector, kept, changed, cleared and reset. `forSave` asks the page what would be saved, and
 * `buttonOf` reads what the button tells the user.
 */
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

/**
 * Undefined means that no reference was entered or cleared; an empty text means that there is to
 * be none.
 */
const forSave = (page: Page, amount: number, id = 'org_bank_id') => page.evaluate(`BankRef.forSave('${id}', ${amount})`)
const buttonOf = (page: Page, id = 'org_bank_id') =>
  page.$eval(`#${id} ~ .bank-ref-add`, button => [(button as HTMLElement).title, button.classList.contains('has-ref'), button.checkVisibility()])

test('a reference is typed beside the bank, kept when the user clicks away, and dropped when no bank money moves', async () => {
  const { page } = await openScreen('bank-ref')
  await page.waitForSelector('.bank-ref-add')
  expect([await forSave(page, 500), await buttonOf(page)]).toEqual([undefined, ['Add bank reference no.', false, true]])

  await page.focus('[data-for=org_bank_id]')
  await page.keyboard.type('+') // not searched for
  await page.waitForSelector('.bank-ref-box')
  await page.keyboard.type(' 1234567 ')
  // A click on an empty spot closes the box and keeps the number, without the blanks around it.
  await page.mouse.click(700, 600)
  expect(await page.$('.bank-ref-box')).toBeNull()
  // With the amount 0 nothing is given to save, yet the number stays on the button.
  expect([await forSave(page, 500), await forSave(page, 0), await buttonOf(page)]).toEqual([
    '1234567',
    '',
    ['Bank Ref. No.: 1234567 (click to change)', true, true],
  ])

  await page.click('.bank-ref-add')
  await page.keyboard.type('wrong')
  // Escape throws away "wrong" and leaves the earlier number.
  await page.keyboard.press('Escape')
  expect(await forSave(page, 500)).toBe('1234567')
  await page.click('.bank-ref-add')
  await page.click('.bank-ref-box [data-clear]')
  await page.keyboard.press('Enter')
  expect([await forSave(page, 500), (await buttonOf(page))[1]]).toEqual(['', false])
  // After a reset the answer is undefined again, not empty as after clearing, and hiding the
  // selector hides its button too.
  await page.evaluate(`BankRef.reset('org_bank_id'); document.getElementById('org_bank_id').classList.add('d-none')`)
  expect([await forSave(page, 500), (await buttonOf(page))[2]]).toEqual([undefined, false])
})

test('in a pop-up the box keeps the cursor, and Esc closes only the box', async () => {
  const { page } = await openScreen('bank-ref')
  await page.click('#pay')
  await page.waitForSelector('#settle.show')
  await page.focus('#fs_bankDropdown')
  await page.keyboard.type('+')
  await page.keyboard.type('UTR 9')
  await page.keyboard.press('Enter')
  expect([await forSave(page, 1, 'fs_bankDropdown'), await page.evaluate(() => document.activeElement!.id)]).toEqual(['UTR 9', 'fs_bankDropdown'])
  await page.keyboard.type('+')
  // Three steps lead round the controls of the box and back to its input, so the focus never
  // reaches the pop-up behind.
  for (let press = 0; press < 3; press++) await page.keyboard.press('Tab')
  expect(await page.evaluate(() => document.activeElement!.id)).toBe('bankRefNo')
  await page.keyboard.press('Escape')
  expect([await page.$('.bank-ref-box'), await page.$('#settle.show')]).toEqual([null, expect.anything()])
})
