/*
 * Operates message boxes by real keys and checks three things: what the box answered, where the
 * cursor is afterwards, and that the page behind got none of the keys. Answers pile up in one text
 * within a test, so each expectation repeats the earlier ones.
 */
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

const answers = (page: Page) => page.$eval('#answers', said => said.textContent)
const focused = (page: Page) => page.evaluate(() => document.activeElement!.id)
/**
 * A new question may only be asked once the old box has left the page, or its selector would match
 * the old one.
 */
const gone = (page: Page) => page.waitForFunction(() => !document.querySelector('.swal2-popup'))

async function alt(page: Page, letter: 's' | 'o') {
  await page.keyboard.down('Alt')
  await page.keyboard.press(letter)
  await page.keyboard.up('Alt')
}

/**
 * Opens the question by Enter on a focused button, so that the cursor has a place to return to.
 * The keys must close the box, or `gone` runs into its time limit.
 */
async function asked(page: Page, by: string, ...keys: string[]) {
  await page.focus(by)
  await page.keyboard.press('Enter')
  await page.waitForSelector('.swal2-popup')
  for (const key of keys) await page.keyboard.press(key as 'Enter')
  await gone(page)
}

test('in a message Enter agrees, Esc goes back, and a chosen button answers; the page behind gets no key', async () => {
  const { page } = await openScreen('boxes')
  await asked(page, '#ask', 'Enter')
  expect(await focused(page)).toBe('next') // where the screen put the cursor afterwards
  await asked(page, '#ask', 'Escape')
  await asked(page, '#ask', 'Tab', 'Enter') // on "Keep it"
  await asked(page, '#ask', 'y')
  expect(await answers(page)).toBe('true;false;false;true;')

  await page.click('#ask')
  await page.waitForSelector('.swal2-popup')
  // Alt+S would add "saved;" if it reached the page; the answers below show only the "false" that
  // comes from the n.
  await alt(page, 's')
  await page.keyboard.press('n')
  await gone(page)
  expect(await answers(page)).toBe('true;false;false;true;false;')

  await page.click('#secret')
  await page.waitForSelector('.swal2-popup')
  // In a password box y and n are ordinary letters and must not answer the question.
  await page.keyboard.type('yn')
  await page.keyboard.press('Enter')
  await gone(page)
  expect(await answers(page)).toBe('true;false;false;true;false;yn;')
})

test('a question over a pop-up gets the keys, and the pop-up stays open', async () => {
  const { page } = await openScreen('boxes')
  await alt(page, 'o')
  await page.waitForSelector('#popup.show')
  // The pop-up takes the focus when it has opened; going on earlier could let it pull the cursor
  // away from the button.
  await page.waitForFunction(() => document.activeElement!.id === 'popup')
  await asked(page, '#askAbove', 'Escape')
  expect([await answers(page), await page.$eval('#popup', popup => popup.matches('.show'))]).toEqual(['false;', true])
})

test('a message that takes the place of another one gets the keys, and leads back to where the cursor was before both', async () => {
  const { page } = await openScreen('boxes')
  await page.focus('#next')
  await page.$eval('#secret', button => {
    // Both clicks happen in one go, so the second box replaces the first before anyone can answer.
    // The first then ends with undefined, and "ab" belongs to the second.
    for (let press = 0; press < 2; press++) (button as HTMLElement).click()
  })
  await expect.poll(() => answers(page)).toBe('undefined;')
  await page.keyboard.type('ab')
  await page.keyboard.press('Enter')
  await gone(page)
  // The empty value of `#next` proves that no letter landed in the box behind.
  expect([await answers(page), await focused(page), await page.$eval('#next', box => (box as HTMLInputElement).value)]).toEqual(['undefined;ab;', 'next', ''])
})

test("Esc doesn't remove the cover while something runs that must not be interrupted", async () => {
  const { page } = await openScreen('boxes')
  await page.click('#cover')
  await page.waitForSelector('.swal2-popup')
  await page.keyboard.press('Escape')
  expect(await page.$('.swal2-popup')).not.toBe(null)
  await page.evaluate(() => dispatchEvent(new Event('saved')))
  await gone(page)
  expect(await focused(page)).toBe('cover')
})

test('an amount whose first digits were typed while the page was covered is dropped whole', async () => {
  const { page } = await openScreen('boxes')
  await page.focus('#next')
  await page.$eval('#cover', button => (button as HTMLButtonElement).click()) // the cursor stays in the box
  await page.waitForSelector('.swal2-popup')
  // Ten keys at 60 ms take about 600 ms, so the cover goes away in the middle of the number.
  // Keeping the later digits would leave a wrong amount that looks right.
  await page.evaluate(() => setTimeout(() => dispatchEvent(new Event('saved')), 300))
  await page.keyboard.type('4567890123', { delay: 60 })
  const typed = () => page.$eval('#next', box => (box as HTMLInputElement).value)
  expect(await typed()).toBe('')
  // A pause ends the run of dropped keys; what is typed after it counts again.
  await new Promise(done => setTimeout(done, 500))
  await page.keyboard.type('80')
  expect(await typed()).toBe('80')
})

test('a key of the payment box works only while that box is in use', async () => {
  const { page } = await openScreen('boxes')
  // The key is pressed in both places, but a single answer is expected, since its condition holds
  // only in `#next`.
  for (const box of ['#ask', '#next']) {
    await page.focus(box)
    await page.keyboard.down('Control')
    await page.keyboard.press('d')
    await page.keyboard.up('Control')
  }
  expect(await answers(page)).toBe('all in cash;')
})
