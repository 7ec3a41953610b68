// Checks where the cursor is after a message: in a box where the user can go on, and neither nowhere nor still on the button that was pressed.
import type { Page } from 'puppeteer-core'

const wait = (ms: number) => new Promise(done => setTimeout(done, ms))

/** Presses the main button at this place on the page, and returns what it says. */
function pressButton(place: number) {
  const button = document.querySelectorAll<HTMLElement>('#page button.btn-primary')[place]
  if (!button?.checkVisibility()) return
  button.focus()
  button.click()
  return button.textContent
}

/** Returns the title of the message on show; undefined when there is none, or when it only says that something is being done. */
function messageNow() {
  const popup = document.querySelector<HTMLElement>('.swal2-popup:not(.swal2-hide)')
  if (popup?.querySelector('.swal2-loader')?.checkVisibility()) return
  return (popup?.querySelector<HTMLElement>('.swal2-title') ?? document.querySelector<HTMLElement>('.say-toast:is(.warning, .error)'))?.textContent
}

/** Returns where the cursor is, if the user can't go on typing there although the page has boxes. */
function lostCursor() {
  const at = document.activeElement as HTMLElement
  const boxes = [...document.querySelectorAll<HTMLInputElement>('#page form :is(input:not([type=checkbox], [type=radio], [type=file]), select)')]
  if (at === document.body) return 'nowhere'
  if (at.matches('button') && boxes.some(box => box.checkVisibility() && !box.disabled && !box.readOnly)) return `on “${at.textContent}”`
}

/** Presses each main button of a page on which nothing was entered, and closes the message that follows. Returns the messages after which the cursor is lost. */
export async function byMessage(page: Page, open: () => Promise<unknown>) {
  const found: string[] = []
  await open()
  const { length } = await page.$$('#page button.btn-primary')
  for (let place = 0; place < length; place++) {
    await open()
    const button = await page.evaluate(pressButton, place)
    const message = button && (await page.waitForFunction(messageNow, { timeout: 1200, polling: 50 }).catch(() => undefined))
    if (!message) continue
    const text = await message.jsonValue()
    await wait(450) // a message takes no key as long as the user may still be typing
    const isQuestion = await page.$eval('.swal2-cancel', cancel => cancel.checkVisibility()).catch(() => false)
    if (await page.$('.swal2-popup')) await page.keyboard.press(isQuestion ? 'Escape' : 'Enter')
    await wait(300)
    const where = await page.evaluate(lostCursor).catch(() => undefined) // the button has led to another page
    if (where) found.push(`${button}: after “${text}” the cursor is ${where}`.replace(/\s+/g, ' '))
  }
  await open() // what the last button has begun must not disturb the next check
  return found
}
